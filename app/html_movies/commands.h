#pragma once

#include "command/command.h"
#include "html_movies/component.h"

namespace app {

// The folder of the session's films; components of no other place are read.
HtmlResult<std::filesystem::path> projects_of(const Caller& caller);

// stage_html_render, stage_html_source, stage_html_particles
extern const std::span<const CommandRow> html_movie_commands;

}  // namespace app
