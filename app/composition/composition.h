// The scenes of the timeline editor. They are plain JSON, so that members known only to the page are
// preserved.
#pragma once

#include <string>

#include "base/json/value.h"
#include "base/result.h"

namespace app {

template <class T>
using SceneAnswer = stage::Result<T, std::string>;  // the error is shown to users

// Returns the scene of a new project: empty and 9 seconds long.
stage::JsonValue blank_composition();

// Returns the first problem that would keep the editor from showing the scene.
SceneAnswer<void> check_composition(const stage::JsonValue& scene);

}  // namespace app
