// The open film, as designs are handed to it.
#pragma once

#include "design/store/error.h"
#include "stage_session/session.h"

namespace app {

DesignError session_missing_error();
// The film as it is now, if it is still the revision that the page worked from.
DesignResult<SnapshotPtr> film_at(const StageSession& session, uint64_t base_revision);

DesignResult<stage::Request> stage_command_request(std::string_view label, const stage::JsonValue& command);

// A name that a file may have, made of what a font or a node is called.
std::string file_stem_from_name(std::string_view name);
// The first of "assets/base.png", "assets/base 2.png", "assets/base 3.png" … that isn't taken.
DesignResult<std::string> unique_file_path(std::string_view folder, std::string_view base,
                                           std::string_view ending,
                                           const std::function<bool(const std::string& path)>& is_taken);

// Of a file that the film names; none when it can't be read.
std::optional<std::string> project_file_hash(const StageSession& session, std::string_view path,
                                             AssetKind kind);

// A new file on its way to `path`.
DesignResult<StagedFile> stage_new_file(const StageSession& session, const std::string& path,
                                        std::string_view bytes);

// What a font is called in the film's engine, which must be able to read it.
DesignResult<std::string> film_font_family(const std::string& font, uint32_t face = 0);
// By the bytes that a font file begins with.
std::string_view font_extension(std::string_view font);

}  // namespace app
