// The films, pictures and sounds imported into a project of the timeline. Each has a row in the database.
#pragma once

#include <string>
#include <vector>

#include "command/command.h"
#include "system/database.h"

namespace app {

struct EditorMediaEntry {
    std::string id = {}, project_id = {}, kind = {}, name = {}, path = {};
    double duration = 0;  // seconds; 0 for pictures
    uint32_t width = 0, height = 0;
    double fps = 0;
    bool has_audio = false;
    // Not stored in the database:
    bool missing = false;  // whether the file is gone
    // Addresses on the media server. `play_url` is for the web view and has no sound. It leads to the film
    // itself or to a stand-in that may still be in the making: pages are told when it is ready.
    std::string url = {}, strip_url = {}, play_url = {};
    bool operator==(const EditorMediaEntry&) const = default;
};
template <class T>
using MediaAnswer = stage::Result<T, std::string>;  // the error is a text for users

// Reads the file's properties and stores them, replacing an item with the same id. Its strip and outline are
// made in the background, and pages are told when they are ready.
MediaAnswer<EditorMediaEntry> import_editor_media_file(App& app, const std::string& project_id,
                                                       const std::string& id, const std::string& name,
                                                       const std::filesystem::path& path);
MediaAnswer<EditorMediaEntry> load_editor_media(const std::string& id);
MediaAnswer<std::vector<EditorMediaEntry>> list_editor_media(App& app, const std::string& project_id);
// The items of all projects that use the file.
MediaAnswer<std::vector<std::string>> find_editor_media(const std::filesystem::path& path);
// Whether the file belongs to an item of any project.
MediaAnswer<bool> is_editor_media_file(const std::filesystem::path& path);
// Lists files imported together in the order in which they were chosen, not in which they were read.
MediaAnswer<void> order_editor_media(std::span<const EditorMediaEntry> entries);
// Also removes everything made from them. The original files stay.
MediaAnswer<void> remove_editor_media_items(std::span<const std::string> ids);
// Removes the item only from its project's list, since undoing or returning to an older version may bring its
// clips back.
MediaAnswer<void> hide_editor_media_item(const std::string& id);

// Creates the tables `editor_media` and `editor_media_hidden`. The latter contains the ids of hidden items.
extern const std::string_view editor_media_tables;

extern const std::span<const CommandRow> editor_media_commands;

}  // namespace app
