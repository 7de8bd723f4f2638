#pragma once

#include "command/command.h"

namespace app {

struct HtmlIdArgs {
    std::string id;  // of a component
};
inline constexpr stage::JsonMember html_id_members[] = {stage::json_member<&HtmlIdArgs::id>("id", stage::Required)};
inline constexpr stage::JsonRecord html_id_record = {"HtmlIdArgs", html_id_members};

// stage_html_render, stage_html_source, stage_html_particles
extern const std::span<const CommandRow> html_movie_commands;

}  // namespace app
template <>
inline constexpr stage::JsonForm<app::HtmlIdArgs> stage::json_form<app::HtmlIdArgs> =
    record_form<app::HtmlIdArgs>(app::html_id_record);
