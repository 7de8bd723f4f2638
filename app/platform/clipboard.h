// Reads what other programs have copied, where the web view doesn't give it to pages.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace app {

class Clipboard {
  public:
    virtual ~Clipboard() = default;

    // Both wait for the other program, so never call them on the main thread.

    // Returns a PNG, or nothing if there is no picture.
    virtual std::string picture() = 0;
    // Returns files that were copied in a file manager, for example.
    virtual std::vector<std::filesystem::path> files() = 0;
};

}  // namespace app
