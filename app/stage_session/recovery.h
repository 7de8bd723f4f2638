// A film that had unsaved changes when the program ended.
#pragma once

#include "command/life.h"
#include "stage_session/session.h"

namespace app {

// Quitting leaves no time to ask, so the open film is saved as a copy under a free name, never over its own
// file. A note beside the folder of films tells the next start. Nothing happens without unsaved changes.
stage::Result<void, std::string> save_recovery_copy(const StageSession& session);
// Whether that could be done now: writes the copy and lets it go.
stage::Result<void, std::string> try_recovery_copy(const StageSession& session);

// The copy from the last time: {"path": its name for stage_open, "of": the name of the film, null when that
// was never saved}. Null when there is none, and for all but the first to ask; it stays among the saved
// films.
stage::JsonValue take_recovered_film(const std::filesystem::path& projects);

// There is always an open film.
extern const FolderLife stage_session_life;

}  // namespace app
