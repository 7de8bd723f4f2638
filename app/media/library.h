// The films, pictures and sounds that were brought into a project of the timeline: one row for each.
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
    // Not in the row:
    bool missing = false;  // the file has gone
    // On the media server. What a web view plays has no sound; it is the film itself or a stand-in, which may
    // still be on its way: pages are told when it is there.
    std::string url = {}, strip_url = {}, play_url = {};
};
template <class T>
using MediaAnswer = stage::Result<T, std::string>;  // the error is a text for users

// Measures a file and writes its row, in place of one with that id. Its strip and outline are made behind
// that; pages are then told.
MediaAnswer<EditorMediaEntry> import_editor_media_file(App& app, const std::string& project_id,
                                                       const std::string& id, const std::string& name,
                                                       const std::filesystem::path& path);
MediaAnswer<EditorMediaEntry> load_editor_media(const std::string& id);
MediaAnswer<std::vector<EditorMediaEntry>> list_editor_media(App& app, const std::string& project_id);
// Whether an item of any project is this very file.
MediaAnswer<bool> is_editor_media_file(const std::filesystem::path& path);
// Files that came together are listed as they were chosen, not as they were read.
MediaAnswer<void> order_editor_media(std::span<const EditorMediaEntry> entries);
// With all that was made from them. The files themselves stay.
MediaAnswer<void> remove_editor_media_items(std::span<const std::string> ids);
// Only out of its project's list: whoever undoes a step or goes back to a version brings its clips back.
MediaAnswer<void> hide_editor_media_item(const std::string& id);

// What makes the tables `editor_media` and `editor_media_hidden`, which has the ids of hidden items.
extern const std::string_view editor_media_tables;

extern const std::span<const CommandRow> editor_media_commands;

}  // namespace app
