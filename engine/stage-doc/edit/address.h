// A property that a command names, once it is found.
#pragma once

#include "stage-doc/edit/targets.h"

namespace stage {

struct PropAddress {
    std::string target;  // the ID of a layer or a part
    LayerPlace layer;
    std::optional<PartLocation> part;  // none when the property is the layer's own
    std::string prop;
    const PropDef* def = nullptr;
    std::optional<CharRange> chars;  // of a property of some characters
    bool in_space = false;           // of the layer's place in space

    // As messages and reports name it: fill.color[0..2].
    std::string label() const;
};

Result<PropAddress, EditError> resolve_prop_path(const CommandContext& context, const PropPath& path);
// Of a property that can have keys.
Result<PropAddress, EditError> resolve_key_path(const CommandContext& context, const PropPath& path);

// The fixed values of the layer or part.
const PropMap& fixed_props(const Project& project, const PropAddress& address);
const ChannelMap& channels_of(const Project& project, const PropAddress& address);
// Lets `change` work on a copy of what has the property: all that can have `props` and `channels`.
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
