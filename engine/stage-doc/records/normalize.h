// The canonical form of layers.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Character channels are sorted by property, start and end. Optionally, empty part lists must be gone too.
bool is_normal_layer(const DocLayer& layer, bool drop_empty_part_lists);
void normalize_layer(DocLayer& layer, bool drop_empty_part_lists);

// Replaces every layer that isn't in canonical form with one that is.
void normalize_doc_layers(std::vector<DocArtboard>& artboards, bool drop_empty_part_lists);

}  // namespace stage
