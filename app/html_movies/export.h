// While a film is edited, components with motion blur are shown as drafts. Exports need their final films,
// which are drawn once and then kept in the folder "html-cache".
#pragma once

#include "stage_output/output.h"

namespace app {

// Replaces the drafts in the job's own copy of the document by final films. Can take long, so it needs a
// thread that may wait.
stage::Result<void, std::string> prepare_html_for_export(App& app, StageOutputJob& job);

}  // namespace app
