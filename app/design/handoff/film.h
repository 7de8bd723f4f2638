// Helps to add designs to the open film.
#pragma once

#include "design/store/error.h"
#include "stage_session/session.h"

namespace app {

DesignError session_missing_error();
// Returns the current film if its revision is still the one that the page worked from.
DesignResult<SnapshotPtr> film_at(const StageSession& session, uint64_t base_revision);

DesignResult<stage::Request> stage_command_request(std::string_view label, const stage::JsonValue& command);

// Makes a valid file name from the name of a font or a node.
std::string file_stem_from_name(std::string_view name);
// Returns the first free path among "assets/base.png", "assets/base 2.png", "assets/base 3.png" …
DesignResult<std::string> unique_file_path(std::string_view folder, std::string_view base,
                                           std::string_view ending,
                                           const std::function<bool(const std::string& path)>& is_taken);

// Returns the hash of a file used by the film, or nothing if it can't be read.
std::optional<std::string> project_file_hash(const StageSession& session, std::string_view path,
                                             AssetKind kind);

// Prepares a new file that will be moved to `path`.
DesignResult<StagedFile> stage_new_file(const StageSession& session, const std::string& path,
                                        std::string_view bytes);

// Returns the font's family name in the film's engine. Fails if the engine can't read the font.
DesignResult<std::string> film_font_family(const std::string& font, uint32_t face = 0);
// Recognises the format by the first bytes.
std::string_view font_extension(std::string_view font);

}  // namespace app
