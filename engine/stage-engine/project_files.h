// The files that a document refers to. They must only be accessed through these functions.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "stage-engine/error.h"
#include "stage-media/source.h"

namespace stage {

// Reasons why a document may not use a file.
enum class FileRefusal : uint8_t { BadText, Climbs, Missing, LinkedOutside, NotAFile };
std::string_view file_refusal_text(FileRefusal refusal);

// The current state of a file in the project's folder, with its real path after following all links.
Result<FileIdentity, FileRefusal> resolve_project_file(const std::filesystem::path& folder,
                                                       std::string_view path);

// The same for a file that is about to be opened, since links may have changed after the document was
// checked. `label` is its name in the error message.
Result<FileIdentity, EngineError> find_project_file(const std::filesystem::path& folder,
                                                    std::string_view label, std::string_view path);

}  // namespace stage
