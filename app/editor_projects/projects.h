// The scenes of cut films in the database, and their earlier versions.
#pragma once

#include <optional>
#include <string>

#include "base/json/value.h"
#include "base/result.h"
#include "system/database.h"

namespace app {

template <class T>
using ProjectAnswer = stage::Result<T, std::string>;  // the error is shown to users

bool has_tracks(const stage::JsonValue& scene);
// The error says where in the text the problem is.
ProjectAnswer<stage::JsonValue> read_project_json(std::string_view text);
// Returns a stored scene if it can still be read.
ProjectAnswer<stage::JsonValue> check_stored_composition(std::string_view text);

struct SavedProject {
    bool changed = false;                 // false if the same scene was stored already
    std::vector<std::string> media = {};  // hidden media that are listed again, since clips use them
};
// Stores a scene. It is also kept as a version, but automatic saves only make one every three minutes. They
// never overwrite a scene that can't be read any more: that only happens when the user goes back to an
// earlier version.
ProjectAnswer<SavedProject> save_editor_project(Database& database, const std::string& id,
                                                const stage::JsonValue& scene, bool manual, int64_t now);

// Keeps a scene as a version before an agent or a model changes it.
ProjectAnswer<void> snapshot_editor_version(const std::string& id, const stage::JsonValue& scene);
// Does the same for the stored scene of a project or an analysed video, if there is one.
ProjectAnswer<void> snapshot_foundry_composition(const std::string& id);

// Returns nothing if no scene was ever saved. A scene that can't be read is an error, so that nobody saves
// over it.
ProjectAnswer<std::optional<stage::JsonValue>> load_foundry_composition(const std::string& id);
ProjectAnswer<void> store_foundry_composition(const std::string& id, const stage::JsonValue& scene);
// Saves what a page hadn't saved when it ended. `at` is when it reported that scene, in milliseconds. Scenes
// that were saved since then and deleted projects are left alone.
ProjectAnswer<void> save_later_composition(const std::string& id, const stage::JsonValue& scene, int64_t at);

// Deletes hidden media that no scene or version uses any more, optionally only those of one project.
ProjectAnswer<void> remove_unused_media(const std::string& project = {});

}  // namespace app
