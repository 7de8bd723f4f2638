// An export at work. What takes long without drawing runs on a thread that may wait: files are checked, sound
// is read and the encoder is awaited there, while the drawing thread shows frames and draws those of the
// film.
#pragma once

#include "stage-engine/render/film.h"
#include "stage_output/output.h"

namespace app {

// Held by one thread at a time. Each step fails with the text for its status.
struct OutputRun {
    std::shared_ptr<StageOutputJob> job;
    stage::SharedGpu gpu;
    std::shared_ptr<stage::FrameRenderer> renderer;  // its own: the viewer goes on with another one
    bool in_project = false;                         // the output goes to the film's own folder for exports
    std::optional<stage::TempMediaDir> folder = {};
    std::optional<stage::PreparedDocument> document = {};
    std::optional<stage::FilmExport> film = {};
};
using OutputResult = stage::Result<void, std::string>;

OutputResult start_output(OutputRun& run);
// Draws and writes one frame, on the drawing thread. False when all are written.
stage::Result<bool, std::string> advance_output(OutputRun& run);
// Puts the file into its place.
OutputResult finish_output(OutputRun& run);

}  // namespace app
