// Reads what other programs have copied, where the web view doesn't give it to pages.
#pragma once

#include <string>

namespace app {

class Clipboard {
  public:
    virtual ~Clipboard() = default;

    // Returns a PNG, or nothing if there is no picture. Waits for the other program, so never call it on the
    // main thread.
    virtual std::string picture() = 0;
};

}  // namespace app
