// Finds the property that a command refers to.
#pragma once

#include "stage-doc/edit/targets.h"

namespace stage {

struct PropAddress {
    std::string target;  // ID of a layer or a part
    LayerPlace layer;
    std::optional<PartLocation> part;  // nothing if the property belongs to the layer itself
    std::string prop;
    const PropDef* def = nullptr;
    std::optional<CharRange> chars;  // for a property of certain characters
    bool in_space = false;           // for a property that places the layer in space

    // As written in messages and reports: fill.color[0..2].
    std::string label() const;
};

Result<PropAddress, EditError> resolve_prop_path(const CommandContext& context, const PropPath& path);
// Finds a property that can have keys.
Result<PropAddress, EditError> resolve_key_path(const CommandContext& context, const PropPath& path);

// The fixed values of the layer or part.
const PropMap& fixed_props(const Project& project, const PropAddress& address);
const ChannelMap& channels_of(const Project& project, const PropAddress& address);
// Calls `change` with a copy of the property's owner, which has `props` and `channels`.
template <class Change>
void change_owner(Project& project, const PropAddress& address, Change&& change) {
    change_layer(project, address.layer, [&](DocLayer& layer) {
        if (address.part)
            change(part_in(layer, *address.part));
        else if (address.in_space)
            change(*layer.transform_3d);
        else
            change(layer);
    });
}

}  // namespace stage
