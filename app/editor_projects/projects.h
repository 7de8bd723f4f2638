// What the database keeps of cut films: their scenes and earlier versions of them.
#pragma once

#include <optional>
#include <string>

#include "base/json/value.h"
#include "base/result.h"

namespace app {

template <class T>
using ProjectAnswer = stage::Result<T, std::string>;  // the error is a text for users

// Keeps a scene as a version before an agent or a model changes it.
ProjectAnswer<void> snapshot_editor_version(const std::string& id, const stage::JsonValue& scene);
// The same for the stored scene of a project or an analysed video. Does nothing where there is none.
ProjectAnswer<void> snapshot_foundry_composition(const std::string& id);

// None where nothing was ever saved. A scene that can't be read is an error: it must not be saved over.
ProjectAnswer<std::optional<stage::JsonValue>> load_foundry_composition(const std::string& id);
ProjectAnswer<void> store_foundry_composition(const std::string& id, const stage::JsonValue& scene);

}  // namespace app
