// Finds out which videos and stills a film shows, and when.
#pragma once

#include "stage-engine/document/checked.h"

namespace stage {

struct ShownMedia {
    const DocMedia* media;
    const CheckedLayer* layer;
    double time;         // in the artboard that contains the layer
    double source_time;  // for a video
    double start;        // when it becomes visible, in seconds of the project
};

// Lists the media shown within this range, each with the first time at which it shows, in the order of their
// appearance. May include layers that are invisible for reasons other than time.
std::vector<ShownMedia> find_shown_media(const CheckedDocument& document, const TimeRange& range);

}  // namespace stage
