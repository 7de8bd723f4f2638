#pragma once

#include "command/command.h"
#include "html_movies/component.h"

namespace app {

// Returns the folder of the open films. Components from other places aren't read.
HtmlResult<std::filesystem::path> projects_of(const Caller& caller);

// stage_html_render, stage_html_source, stage_html_particles
extern const std::span<const CommandRow> html_movie_commands;

}  // namespace app
