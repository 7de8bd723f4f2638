// Tries out the shaders that users and agents have written. Only the graphics driver can tell whether one
// works, and a single wrong one keeps its layer's frames from being drawn.
#pragma once

#include "command/command.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace app {

// Returns an error for each effect whose shader can't be compiled. Waits for the drawing thread if there are
// shaders, and finds nothing if the program has none.
stage::Issues find_wrong_shaders(App& app, const stage::Project& project);

}  // namespace app
