// The rules for what a project holds beside its layers.
#pragma once

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Format, size, optics, next ID and background.
void check_project_settings(Issues& issues, const Project& project);
void check_scenes(Issues& issues, const Project& project);
// An automatic ID's number must lie below next_id.
void check_auto_id_number(Issues& issues, std::string_view id, uint64_t next_id);
// That each ID is there once.
void check_ids(Issues& issues, const Project& project);
// The artboard of the layers over every scene, then artboards and media that nothing shows.
void check_use(Issues& issues, const Project& project);

}  // namespace stage
