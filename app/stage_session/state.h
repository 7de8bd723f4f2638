// The part of a session that its lock protects. Changes work on a copy, which replaces the state if
// everything succeeds.
#pragma once

#include "base/sha256.h"
#include "stage_session/session.h"

namespace app {

struct StageSession::State {
    stage::EditSession edit;
    uint64_t revision_base = 0;  // keeps revisions growing when another film is opened
    std::optional<std::filesystem::path> file;
    stage::Sha256Digest saved = {};  // digest of the document when it was last opened, created or saved
    std::optional<stage::Sha256Digest> file_digest = {};  // digest of the file when last read or written

    uint64_t revision() const { return revision_base + edit.revision; }
};

// The result of a change, apart from the new state.
struct SessionOutcome {
    stage::EditOutcome edit;
    std::optional<stage::JsonValue::Array> files = {};  // for imports
    stage::JsonValue::Array layers = {};  // if nothing else has changed; see changed_layers in session.cpp
};

// saving.cpp
ToolResult<SessionOutcome> save_film(const std::filesystem::path& projects, StageSession::State& state,
                                     const std::optional<std::string>& name);
ToolResult<stage::Sha256Digest> document_digest(const stage::Project& project);

}  // namespace app
