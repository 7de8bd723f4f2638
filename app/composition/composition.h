// The timeline editor's scenes. A scene is JSON, since members that only the page knows must stay.
#pragma once

#include <string>

#include "base/json/value.h"
#include "base/result.h"

namespace app {

template <class T>
using SceneAnswer = stage::Result<T, std::string>;  // the error is a text for users

// What a project begins with: an empty scene of 9 seconds.
stage::JsonValue blank_composition();

// The first thing that would keep the editor from showing it.
SceneAnswer<void> check_composition(const stage::JsonValue& scene);

}  // namespace app
