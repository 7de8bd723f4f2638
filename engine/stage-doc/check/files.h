// Checks the paths of fonts, media and sounds in a document.
#pragma once

#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// A path must still work after the project's folder is copied to another system. The error is the text to
// show.
Result<void, std::string> check_relative_file_path(std::string_view path);

void check_file_references(Issues& issues, const Project& project);

}  // namespace stage
