// What a session holds under its lock. A change works on a copy, which takes its place when all of it is
// done.
#pragma once

#include "base/sha256.h"
#include "stage_session/session.h"

namespace app {

struct StageSession::State {
    stage::EditSession edit;
    uint64_t revision_base = 0;  // so that revisions go on growing when another film is opened
    std::optional<std::filesystem::path> file;
    stage::Sha256Digest saved = {};  // of the document as it was last opened, begun or saved
    std::optional<stage::Sha256Digest> file_digest = {};  // of the file as it was last read or written

    uint64_t revision() const { return revision_base + edit.revision; }
};

// What a change did, besides the new state.
struct SessionOutcome {
    stage::EditOutcome edit;
    std::optional<stage::JsonValue::Array> files = {};  // of imports
};

// saving.cpp
ToolResult<SessionOutcome> save_film(const std::filesystem::path& projects, StageSession::State& state,
                                     const std::optional<std::string>& name);
ToolResult<stage::Sha256Digest> document_digest(const stage::Project& project);

}  // namespace app
