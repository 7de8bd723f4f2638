// The variables of this process, which it hands to its children.
#pragma once

#include <string>
#include <vector>

namespace stage {

// While it lives, a variable has this value for the process itself: some libraries can only be told so.
// Children that other threads start meanwhile get what it was before.
class OwnVariable {
  public:
    OwnVariable(const char* name, const char* value);
    ~OwnVariable();
    OwnVariable(const OwnVariable&) = delete;

  private:
    const char* name_;
};

// "name=value", as children get them.
std::vector<std::string> environment_of_children();

}  // namespace stage
