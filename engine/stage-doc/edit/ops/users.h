// Who still uses what a command is to remove.
#pragma once

#include "base/text/text.h"
#include "stage-doc/edit/context.h"

namespace stage {

// The IDs of the layers that fulfil a condition, in the order of the document.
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

inline EditResult check_unused(std::string_view target, std::span<const std::string> users) {
    if (users.empty()) return {};
    return fail(edit_error::InUse{std::string(target), join(users)});
}

}  // namespace stage
