// Reloads an open document whose file was changed from outside.
#pragma once

#include "stage-doc/file/file.h"
#include "stage-doc/session/session.h"

namespace stage {

using ReloadError = std::variant<LoadError, EditError>;
std::string fmt_reload_error(const ReloadError& error);

// The file's text becomes one more edit, which can be undone. Anything locked in both versions must be
// unchanged.
Result<EditOutcome, ReloadError> session_reload_external_change(EditSession& session, std::string_view text);

}  // namespace stage
