// What a layer does to its own picture and to the canvas below it. Not everything can be combined.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

struct CanvasWork {
    bool adjusts = false;         // its effects apply to what is below
    bool reads_backdrop = false;  // an effect needs the picture behind the layer
    bool stands_in_space = false;
    bool is_cut = false;  // by other layers
    bool is_continuous = false;
    bool blends = false;           // in any way except normally
    bool changes_picture = false;  // by masks or effects
    bool operator==(const CanvasWork&) const = default;
};
CanvasWork find_canvas_work(const DocLayer& layer);

}  // namespace stage
