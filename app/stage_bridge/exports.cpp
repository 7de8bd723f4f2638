// Draws exports one after the other, between the viewer's frames.
#include "stage_bridge/thread.h"
#include "system/workers.h"

namespace app {

using namespace stage;

namespace {

// Runs `step` on a thread that may wait, and then `then` on the drawing thread. Meanwhile only the step may
// use the run.
void run_apart(DrawingThreadState& state, OutputResult (*step)(OutputRun&),
               void (*then)(DrawingThreadState&, OutputRun&)) {
    state.export_draws = false;
    run_on_worker([run = state.running_export, post = state.post, step, then]() mutable {
        OutputResult done;
        try {
            done = step(*run);
        } catch (const std::exception& fault) {  // probably out of memory, which only affects this export
            done = fail(std::string(fault.what()));
        }
        if (!done) run->job->fail(done.error());
        post([run = std::move(run), failed = !done, then](DrawingThreadState& state) {
            failed ? state.running_export.reset() : then(state, *run);
        });
    });
}

void end_export(DrawingThreadState& state, OutputRun&) {
    state.running_export.reset();
}

void begin_drawing(DrawingThreadState& state, OutputRun&) {
    state.export_draws = true;
}

void start_next_export(DrawingThreadState& state) {
    const std::shared_ptr<StageOutputJob> job = std::move(state.output_queue.front());
    state.output_queue.pop_front();
    if (job->cancelled()) return;
    const auto renderer = frame_renderer(state);
    if (!renderer) return job->fail(renderer.error().message);
    {
        std::lock_guard guard(job->status->lock);
        if (job->status->state != OutputState::Queued) return;
        job->status->state = OutputState::Running;
    }
    state.running_export = std::make_shared<OutputRun>(job, state.gpu, create_frame_renderer(state.gpu));
    run_apart(state, start_output, begin_drawing);
}

}  // namespace

void advance_exports(DrawingThreadState& state) {
    while (!state.running_export && !state.output_queue.empty()) start_next_export(state);
    if (!state.export_draws) return;
    OutputRun& run = *state.running_export;
    const auto more = advance_output(run);
    // The viewer may already use a new device.
    if (*state.device_lost || run.gpu != state.gpu) {  // not an error of the export
        std::lock_guard guard(run.job->status->lock);
        run.job->status->state = OutputState::Cancelling;
    }
    if (more && !run.job->cancelled()) {
        if (!*more) run_apart(state, finish_output, end_export);
        return;
    }
    if (!more) run.job->fail(more.error());
    state.export_draws = false;
    state.running_export.reset();
}

}  // namespace app
