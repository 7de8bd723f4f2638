// What the parts of a layer name: media and artboards whose pictures they show, and other layers.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

struct PartReference {
    const Part* part;
    std::string_view id;  // of what it names
};
// Of the enabled parts, in their order.
std::vector<PartReference> find_shown_pictures(const DocLayer& layer);
std::vector<PartReference> find_texture_layers(const DocLayer& layer);
// Looks of particles that should name a layer, but don't.
std::vector<const Part*> find_missing_textures(const DocLayer& layer);

}  // namespace stage
