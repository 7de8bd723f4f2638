// Finds out who still uses something that a command wants to remove.
#pragma once

#include <algorithm>

#include "base/text/text.h"
#include "stage-doc/check/text.h"
#include "stage-doc/edit/context.h"

namespace stage {

// The IDs of the layers that meet a condition, in the order of the document.
template <class Condition>
std::vector<std::string> layers_where(const Project& project, Condition&& condition) {
    std::vector<std::string> ids;
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) {
            if (condition(*layer)) ids.push_back(layer->id);
        }
    }
    return ids;
}

// Shapes can be filled with media and artboards.
inline bool is_filled_with(const std::vector<Part>& parts, std::string_view picture) {
    return std::ranges::any_of(parts, [&](const Part& part) {
        const auto* image = fixed_value<std::string>(part.props, "image");
        return (image && *image == picture) || is_filled_with(part.children, picture);
    });
}
inline bool is_filled_with(const DocLayer& layer, std::string_view picture) {
    const auto shapes = layer.parts.find(PartList::Shapes);
    return shapes != layer.parts.end() && is_filled_with(shapes->second, picture);
}

inline EditResult check_unused(std::string_view target, std::span<const std::string> users) {
    if (users.empty()) return {};
    return fail(edit_error::InUse{std::string(target), join(users)});
}

}  // namespace stage
