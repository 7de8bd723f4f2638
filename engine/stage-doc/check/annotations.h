// The editor's marks: their limits, and the objects that they stand on.
#pragma once

#include <functional>

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Which IDs there are.
struct MarkTargets {
    std::function<bool(std::string_view)> is_layer, is_scene, is_media;
};

// At most one issue, for the first fault.
void check_annotations(Issues& issues, const Annotations& annotations, const MarkTargets& targets);

}  // namespace stage
