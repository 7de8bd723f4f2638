// What agents are told of an edit.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Adds the first findings to the text that an agent gets for an edit; `alone` leaves out what the edit
// changed. The text stays as it is when the film has been changed again meanwhile.
std::string stage_edit_reply_text(const StageSession& session, std::string text, bool alone);

}  // namespace app
