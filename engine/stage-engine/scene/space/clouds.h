// Turns a cloud part of a shape layer into points and lines.
#pragma once

#include "stage-3d/cloud_scene.h"
#include "stage-3d/error.h"
#include "stage-core/part/node.h"
#include "stage-core/pixels.h"

namespace stage {

constexpr std::string_view cloud_part_kind = "cloud_3d";

// Checks whether a cloud can be made from the part, without making it.
Result<void, ThreeDError> check_cloud(const PartNode& part);

Result<CloudScene, ThreeDError> build_cloud(const PartNode& part, FrameSize canvas,
                                            const Transform3DValues& space);

}  // namespace stage
