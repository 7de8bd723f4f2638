// The files that a document names: the only way to them leads through here.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "stage-engine/error.h"
#include "stage-media/source.h"

namespace stage {

// Why a document may not use a file.
enum class FileRefusal : uint8_t { BadText, Climbs, Missing, LinkedOutside, NotAFile };
std::string_view file_refusal_text(FileRefusal refusal);

// A file inside the project's folder, links followed, as it is now. Its path is the real one.
Result<FileIdentity, FileRefusal> resolve_project_file(const std::filesystem::path& folder,
                                                       std::string_view path);

// The same for a file that is to be opened now: links may have changed since the document was checked.
// `label` names it in the message.
Result<FileIdentity, EngineError> find_project_file(const std::filesystem::path& folder,
                                                    std::string_view label, std::string_view path);

}  // namespace stage
