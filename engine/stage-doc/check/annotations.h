// Checks the editor's marks: their limits, and the objects that they belong to.
#pragma once

#include <functional>

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Tells which IDs exist.
struct MarkTargets {
    std::function<bool(std::string_view)> is_layer, is_scene, is_media;
};

// Reports at most one issue, the first one found.
void check_annotations(Issues& issues, const Annotations& annotations, const MarkTargets& targets);

}  // namespace stage
