// The commands with which pages manage the projects of the timeline editor.
#pragma once

#include "command/life.h"

namespace app {

extern const std::span<const CommandRow> editor_project_commands;
extern const std::span<const CommandRow> brand_commands;
extern const std::span<const CommandRow> template_commands;

// Deletes media that were removed from their project, once no undo or version can bring their clips back.
extern const FolderLife editor_projects_life;

}  // namespace app
