// Runs an export. Slow steps without drawing run on a thread that may wait: checking files, reading sound,
// and waiting for the encoder. Meanwhile the drawing thread shows frames of the viewer. It also draws those
// of the export.
#pragma once

#include "stage-engine/render/film.h"
#include "stage_output/output.h"

namespace app {

// Only one thread uses this at a time. If a step fails, its error is shown in the export's status.
struct OutputRun {
    std::shared_ptr<StageOutputJob> job;
    stage::SharedGpu gpu;
    std::shared_ptr<stage::FrameRenderer> renderer;  // not the viewer's, which continues with its own
    bool in_project = false;  // whether the file goes to the film's own folder for exports
    std::optional<stage::TempMediaDir> folder = {};
    std::optional<stage::PreparedDocument> document = {};
    std::optional<stage::FilmExport> film = {};
};
using OutputResult = stage::Result<void, std::string>;

OutputResult start_output(OutputRun& run);
// Draws and writes one frame on the drawing thread. Returns false if there are no more.
stage::Result<bool, std::string> advance_output(OutputRun& run);
// Moves the file to its final place.
OutputResult finish_output(OutputRun& run);

}  // namespace app
