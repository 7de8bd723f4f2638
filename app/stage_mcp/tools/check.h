// Adds problems that were found to the agent's answer for an edit.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Adds the first findings to the text. `alone` leaves out what the edit changed. If the film has been changed
// again meanwhile, the text stays as it is.
std::string stage_edit_reply_text(App& app, const StageSession& session, std::string text, bool alone);

}  // namespace app
