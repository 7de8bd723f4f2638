// The tables for cut films in the program's database. They aren't part of its numbered versions: whoever
// opens them creates what is missing.
#pragma once

#include "editor_projects/projects.h"
#include "system/database.h"

namespace app {

ProjectAnswer<Database> open_editor_versions_db();  // scenes, versions and media
ProjectAnswer<Database> open_foundry_db();          // scenes and modules

// Reads and writes stored scenes by the id of their project or analysed video.
ProjectAnswer<std::optional<std::string>> read_composition_text(Database& database, const std::string& id);
ProjectAnswer<void> write_composition_text(Database& database, const std::string& id, const std::string& text,
                                           int64_t now);

}  // namespace app
