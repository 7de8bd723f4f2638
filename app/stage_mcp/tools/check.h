// All that is wrong with the open film: its document, its files, and what the engine can't draw.
#pragma once

#include "stage_session/tool.h"

namespace app {

struct FilmCheck {
    stage::JsonValue::Array issues;  // errors first, each with an example of how to mend it
    uint64_t errors = 0, warnings = 0;
};
FilmCheck check_film(const DocumentSnapshot& snapshot);

// Adds the first findings to the text that an agent gets for an edit; `alone` leaves out what the edit
// changed. The text stays as it is when the film has been changed again meanwhile.
std::string stage_edit_reply_text(const StageSession& session, std::string text, bool alone);

}  // namespace app
