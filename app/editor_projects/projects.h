// What the database keeps of cut films: their scenes and earlier versions of them.
#pragma once

#include <optional>
#include <string>

#include "base/json/value.h"
#include "base/result.h"
#include "system/database.h"

namespace app {

template <class T>
using ProjectAnswer = stage::Result<T, std::string>;  // the error is a text for users

bool has_tracks(const stage::JsonValue& scene);
// The fault says where in the text it is.
ProjectAnswer<stage::JsonValue> read_project_json(std::string_view text);
// A stored scene, where it can still be read.
ProjectAnswer<stage::JsonValue> check_stored_composition(std::string_view text);

struct SavedProject {
    bool changed = false;                 // otherwise it was stored already
    std::vector<std::string> media = {};  // hidden ones that clips brought back into the project's list
};
// Stores a scene. It also becomes a version, but of the changes that come
// by themselves only one in three minutes does. Those never replace a scene that can't be read any more: an
// earlier version does that, when the user goes back to it.
ProjectAnswer<SavedProject> save_editor_project(Database& database, const std::string& id,
                                                const stage::JsonValue& scene, bool manual, int64_t now);

// Keeps a scene as a version before an agent or a model changes it.
ProjectAnswer<void> snapshot_editor_version(const std::string& id, const stage::JsonValue& scene);
// The same for the stored scene of a project or an analysed video. Does nothing where there is none.
ProjectAnswer<void> snapshot_foundry_composition(const std::string& id);

// None where nothing was ever saved. A scene that can't be read is an error: it must not be saved over.
ProjectAnswer<std::optional<stage::JsonValue>> load_foundry_composition(const std::string& id);
ProjectAnswer<void> store_foundry_composition(const std::string& id, const stage::JsonValue& scene);
// Saves what a page hadn't saved when it ended. `at` says when it told of that scene, in milliseconds: one
// that was saved since, or a project that was deleted, stays as it is.
ProjectAnswer<void> save_later_composition(const std::string& id, const stage::JsonValue& scene, int64_t at);

// Forgets the hidden media that no scene and no version names any more; with a project, only its own.
ProjectAnswer<void> remove_unused_media(const std::string& project = {});

}  // namespace app
