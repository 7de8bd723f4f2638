// Operations on the project as a whole, its fonts and its media.
#include <algorithm>

#include "base/message.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/check/text.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/new_ids.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/ops/users.h"
#include "stage-doc/edit/targets.h"

namespace stage {
namespace {

// Errors that concern no single layer or part name "project" as their target.
std::unexpected<edit_error::Invalid> refuse_project(std::string reason) {
    return fail(edit_error::Invalid{"project", std::move(reason)});
}

// The color is stored rounded to 8 bits per channel, so reading it back can give slightly
// different numbers than the command had.
EditResult set_background(Project& project, Rgba color) {
    if (auto checked = check_background(color); !checked) {
        return fail(edit_error::BadValue{"project", "background", std::move(checked).error()});
    }
    project.background = quantize_color_8bit(color);
    return {};
}

// Compares the whole family name and returns the end iterator if there is no such font.
auto find_font(std::vector<DocFont>& fonts, std::string_view family) {
    return std::ranges::find(fonts, family, &DocFont::family);
}

}  // namespace

// Sets those project fields that the command carries and keeps the rest.
template <>
EditResult run_command(CommandContext& context, const command::SetProject& command) {
    Project& project = context.project();
    // A new optional field must be listed here too, or a command that sets nothing else would be
    // refused as empty.
    bool is_empty = !command.width && !command.height && !command.fps && !command.background &&
                    !command.working_space && !command.soundtrack && !command.overlay && !command.camera;
    if (is_empty) return refuse_project("바꿀 칸이 하나도 없다");
    if (command.camera) project.camera = *command.camera;
    if (command.overlay) project.overlay = *command.overlay;
    if (command.soundtrack) project.soundtrack = *command.soundtrack;
    if (command.working_space) project.working_space = *command.working_space;
    // Stores what check_size returns, not the raw number from the command.
    if (command.width) project.width = TRY(check_size("project", "width", *command.width));
    if (command.height) project.height = TRY(check_size("project", "height", *command.height));
    if (command.fps) project.fps = *command.fps;
    if (command.background) TRY(set_background(project, *command.background));
    return {};
}

// Replaces the optics settings as a whole, after checking them together. Nothing is merged with
// the old ones.
template <>
EditResult run_command(CommandContext& context, const command::SetOptics& command) {
    if (auto checked = check_optics_settings(command.optics); !checked) {
        return fail(edit_error::BadValue{"project", "optics", std::move(checked).error()});
    }
    context.project().optics = command.optics;
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::AddFont& command) {
    std::vector<DocFont>& fonts = context.project().fonts;
    // An empty family in a text layer means that it names no font, so a font of that name could
    // not be chosen.
    if (command.family.empty()) return refuse_project("글꼴 이름(family)이 비어 있다");
    // Families serve as keys: find_font returns the first match, so a second entry of the same
    // name could not be reached.
    if (find_font(fonts, command.family) != fonts.end()) {
        return refuse_project(fill("이미 있는 글꼴이다: {}", command.family));
    }
    TRY(check_file_path(command.family, command.path));
    // Appending keeps the first font, and with it the default, as it is. In an empty list the new
    // font becomes the default.
    fonts.push_back({command.family, command.path});
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::RemoveFont& command) {
    Project& project = context.project();
    auto font = find_font(project.fonts, command.family);
    if (font == project.fonts.end()) return refuse_project(fill("없는 글꼴이다: {}", command.family));
    // Texts that name no font use the first one.
    bool is_default = font == project.fonts.begin();
    // A text layer uses the font if its fixed font.family names it, or if that value is missing or
    // empty and the font is the first. With the fonts A and B, a text without a family keeps A
    // from being removed but not B. Once A is gone, B is the default.
    TRY(check_unused(command.family, layers_where(project, [&](const DocLayer& layer) {
                         if (layer_type(layer.kind) != LayerType::Text) return false;
                         auto* family = fixed_value<std::string>(layer.props, "font.family");
                         return family && !family->empty() ? *family == command.family : is_default;
                     })));
    project.fonts.erase(font);
    return {};
}

// The path is checked before there is an id, so its error names "media" as the target.
template <>
EditResult run_command(CommandContext& context, const command::AddMedia& command) {
    TRY(check_file_path("media", command.path));
    std::string id = TRY(resolve_new_id(context, command.id, "media"));
    context.project().media.push_back({std::move(id), command.kind, command.path});
    return {};
}

namespace {

// True just for layers whose kind is this media. Layers filled with it are a separate case, which
// RemoveMedia tests with is_filled_with.
bool shows_media(const DocLayer& layer, std::string_view media) {
    auto* shown = std::get_if<layer_kind::Media>(&layer.kind);
    return shown && shown->media == media;
}

}  // namespace

template <>
EditResult run_command(CommandContext& context, const command::SetMediaPath& command) {
    Project& project = context.project();
    size_t index = TRY(find_media_index(context, command.media));
    TRY(check_file_path(command.media, command.path));
    // A new path changes what these layers show, so a locked one among them blocks the command.
    // The path is written after the whole loop has passed.
    for (const std::string& layer :
         layers_where(project, [&](const DocLayer& layer) { return shows_media(layer, command.media); })) {
        TRY(check_unlocked(context, layer, command.media));
    }
    project.media[index].path = command.path;
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::RemoveMedia& command) {
    Project& project = context.project();
    size_t index = TRY(find_media_index(context, command.media));
    // Both kinds of use block the removal: layers that show the media and layers that are filled
    // with it.
    TRY(check_unused(command.media, layers_where(project, [&](const DocLayer& layer) {
                         return shows_media(layer, command.media) || is_filled_with(layer, command.media);
                     })));
    // Erasing shifts the entries behind it. Layers refer to media by id, not by position, so they
    // need no update.
    project.media.erase(project.media.begin() + ptrdiff_t(index));
    return {};
}

}  // namespace stage
