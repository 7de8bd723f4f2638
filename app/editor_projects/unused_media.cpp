// Deletes media that were removed from their project, once nothing can bring their clips back.
#include <algorithm>
#include <set>

#include "base/text/ascii.h"
#include "editor_projects/tables.h"
#include "media/library.h"
#include "system/sql_row.h"

namespace app {

using namespace stage;

// Removes every id from the set that appears in the text. Ids can be anywhere in a scene, even within
// addresses, so every word is looked up.
static void erase_named(std::set<std::string, std::less<>>& ids, std::string_view text) {
    const auto is_part = [](char c) { return c == '_' || is_ascii_word(c); };
    for (auto at = text.begin(); at != text.end() && !ids.empty();) {
        const auto begin = std::find_if(at, text.end(), is_part);
        at = std::find_if_not(begin, text.end(), is_part);
        const auto named = ids.find(std::string_view(begin, at));
        if (named != ids.end()) ids.erase(named);
    }
}

ProjectAnswer<void> remove_unused_media(const std::string& project) {
    Database database = TRY(open_editor_versions_db());
    std::set<std::string, std::less<>> unused;
    for (const SqlRow& row : TRY(database.query(
             "SELECT id FROM editor_media_hidden WHERE ?1 = '' OR id IN (SELECT id FROM editor_media WHERE "
             "project_id = ?1)",
             {project}))) {
        std::string id;
        if (read_columns(row, id)) unused.insert(std::move(id));
    }
    if (unused.empty()) return {};
    TRY(database.each_row(
        "SELECT spec_json FROM foundry_compositions UNION ALL SELECT spec_json FROM editor_versions", {},
        [&](SqlRow& row) {
            if (const auto* text = std::get_if<std::string>(&row[0])) erase_named(unused, *text);
        }));
    return remove_editor_media_items(std::vector(unused.begin(), unused.end()));
}

}  // namespace app
