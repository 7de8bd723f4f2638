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

// A program can also end without being asked: with its display, or with the power. So what is unsaved is
// written down a few seconds after each change, out of sight, and goes when the film is saved.
stage::Result<void, std::string> keep_unsaved_film(const DocumentSnapshot& film);
// Makes a copy of what is still there at the next start.
stage::Result<void, std::string> recover_unsaved_film(const std::filesystem::path& projects);

// The copy from the last time: {"path": its name for stage_open, "of": the name of the film, null when that
// was never saved}. Null when there is none, and for all but the first to ask; it stays among the saved
// films.
stage::JsonValue take_recovered_film(const std::filesystem::path& projects);

// There is always an open film.
extern const FolderLife stage_session_life;

}  // namespace app
