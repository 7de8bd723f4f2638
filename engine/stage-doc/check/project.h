// Checks everything in a project except its layers.
#pragma once

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Checks the format, size, optics, next ID and background.
void check_project_settings(Issues& issues, const Project& project);
void check_scenes(Issues& issues, const Project& project);
// The number in an automatic ID must be less than next_id.
void check_auto_id_number(Issues& issues, std::string_view id, uint64_t next_id);
// Checks that each ID exists only once.
void check_ids(Issues& issues, const Project& project);
// Checks the artboard shown over all scenes, and warns about artboards and media that nothing shows.
void check_use(Issues& issues, const Project& project);

}  // namespace stage
