// Components with motion blur are shown as drafts while a film is edited. An export gets their final films,
// which are drawn once and then kept in the film's folder "html-cache".
#pragma once

#include "stage_output/output.h"

namespace app {

// Puts the final films into the job's own copy of the document. On a thread that may wait.
stage::Result<void, std::string> prepare_html_for_export(App& app, StageOutputJob& job);

}  // namespace app
