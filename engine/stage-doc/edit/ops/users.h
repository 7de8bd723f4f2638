// Who still uses what a command is to remove.
#pragma once

#include "base/message.h"
#include "stage-doc/edit/context.h"

namespace stage {

inline std::string join_ids(std::span<const std::string> ids, std::string_view between = ", ") {
    std::string text;
    for (const std::string& id : ids) {
        if (!text.empty()) text += between;
        text += id;
    }
    return text;
}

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
    return fail(edit_error::InUse{std::string(target), join_ids(users)});
}

}  // namespace stage
