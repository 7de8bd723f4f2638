// Recovers unsaved changes from the last run of the program.
#pragma once

#include "command/life.h"
#include "stage_session/session.h"

namespace app {

// When the program quits, there is no time to ask the user. So the open film is saved as a copy with a new
// name, and never replaces its own file. A note beside the folder of films tells the next start about it.
// Does nothing if there are no unsaved changes.
stage::Result<void, std::string> save_recovery_copy(const StageSession& session);
// Checks whether this would succeed, by writing a copy and removing it again.
stage::Result<void, std::string> try_recovery_copy(const StageSession& session);

// The program can also end without warning, for example when the power fails. So unsaved changes are written
// to a hidden file a few seconds after each change. The file is removed when the film is saved.
stage::Result<void, std::string> keep_unsaved_film(const DocumentSnapshot& film);
// Turns a hidden file of the last run into a copy. Called when the program starts.
stage::Result<void, std::string> recover_unsaved_film(const std::filesystem::path& projects);

// Returns the copy from the last run: {"path": its name for stage_open, "of": the film's name, or null if it
// was never saved}. Returns null if there is none. Only the first call returns it, and the copy stays with
// the saved films.
stage::JsonValue take_recovered_film(const std::filesystem::path& projects);

// Opens a new film when the program starts, so that there always is one.
extern const FolderLife stage_session_life;

}  // namespace app
