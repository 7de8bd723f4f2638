#pragma once

#include "command/command.h"
#include "html_movies/component.h"

namespace app {

struct HtmlIdArgs {
    std::string id;  // of a component
};
inline constexpr stage::JsonMember html_id_members[] = {
    stage::json_member<&HtmlIdArgs::id>("id", stage::Required)};
inline constexpr stage::JsonRecord html_id_record = {"HtmlIdArgs", html_id_members};
constexpr const stage::JsonRecord& json_record(HtmlIdArgs*) {
    return html_id_record;
}

// The folder of the session's films; components of no other place are read.
HtmlResult<std::filesystem::path> projects_of(const Caller& caller);

// stage_html_render, stage_html_source, stage_html_particles
extern const std::span<const CommandRow> html_movie_commands;

}  // namespace app
