// The canonical form of layers.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// Channels of characters stand by property, start and end; part lists that hold nothing may go.
bool is_normal_layer(const DocLayer& layer, bool drop_empty_part_lists);
void normalize_layer(DocLayer& layer, bool drop_empty_part_lists);

// Puts a new layer in the place of each that isn't in its canonical form.
void normalize_doc_layers(std::vector<DocArtboard>& artboards, bool drop_empty_part_lists);

}  // namespace stage
