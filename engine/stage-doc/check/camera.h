/*
 * Declares the check of the camera's properties and distances.
 */
#pragma once

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

void check_camera(Issues& issues, const Project& project, const Camera& camera);

}  // namespace stage
