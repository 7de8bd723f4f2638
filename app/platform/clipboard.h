// What other programs have copied, where the web view doesn't tell its pages.
#pragma once

#include <string>

namespace app {

class Clipboard {
  public:
    virtual ~Clipboard() = default;

    // As PNG, and empty when something else lies there. Waits for the other program, so never on the main
    // thread.
    virtual std::string picture() = 0;
};

}  // namespace app
