// The environment variables of this process, which its children inherit.
#pragma once

#include <string>
#include <vector>

namespace stage {

// Sets a variable for this process during its lifetime, for libraries that read their settings only from
// there. Children that other threads start in the meantime get the old value.
class OwnVariable {
  public:
    OwnVariable(const char* name, const char* value);
    ~OwnVariable();
    OwnVariable(const OwnVariable&) = delete;

  private:
    const char* name_;
};

// The variables as "name=value", in the form that children get them.
std::vector<std::string> environment_of_children();

}  // namespace stage
