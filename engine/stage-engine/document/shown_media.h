// Which videos and stills a film shows, and when.
#pragma once

#include "stage-engine/document/checked.h"

namespace stage {

struct ShownMedia {
    const DocMedia* media;
    const CheckedLayer* layer;
    double time;         // of the artboard that holds the layer
    double source_time;  // of a video
    double start;        // when it is seen, in seconds of the project
};

// Those that show at some moment of the range, with the first of their times in it, in the order in which
// they appear. Layers that can't be seen for another reason than their time may be among them.
std::vector<ShownMedia> find_shown_media(const CheckedDocument& document, const TimeRange& range);

}  // namespace stage
