// What the parts of a layer refer to: media and artboards whose pictures they show, and other layers.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

struct PartReference {
    const Part* part;
    std::string_view id;  // what it refers to
};
// For enabled parts, in their order.
std::vector<PartReference> find_shown_pictures(const DocLayer& layer);
std::vector<PartReference> find_texture_layers(const DocLayer& layer);
// Particle looks that should refer to a layer, but don't.
std::vector<const Part*> find_missing_textures(const DocLayer& layer);

}  // namespace stage
