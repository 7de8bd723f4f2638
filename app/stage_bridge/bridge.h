// The drawing thread as seen by the rest of the program: it takes requests and returns frames. Only this
// thread uses the GPU and the prepared document. It starts with the first request.
#pragma once

#include <chrono>
#include <functional>
#include <future>

#include "command/life.h"
#include "stage-engine/render/renderer.h"
#include "stage_output/output.h"

namespace app {

struct DrawingThreadState;

// The reason why the drawing thread refused something.
struct StageThreadError {
    std::string message;
    std::string_view code = "viewer", hint = "앱을 다시 시작하세요.";

    operator ToolError() const { return tool_error(code, message, hint); }
    operator Refusal() const { return Refusal(message); }
};
template <class T>
using StageResult = stage::Result<T, StageThreadError>;

// Runs on the drawing thread, in the order in which requests arrive.
using StageRequest = std::move_only_function<void(DrawingThreadState&)>;

// Each program has one in its state. Any thread can send requests.
class StageBridge {
  public:
    explicit StageBridge(App& app) : app_(app) {}
    ~StageBridge() { stop(); }

    // Never waits. Returns false if the thread has ended.
    bool send(StageRequest request);
    // Returns the newest frame if it hasn't been fetched yet, for pages that fetch frames.
    std::optional<PageBytes> take_frame();

    // Ends the thread and drops its remaining work. Not necessary if the program is exiting.
    void stop();

  private:
    struct Shared;
    void start();

    App& app_;
    std::mutex lock_;
    std::shared_ptr<Shared> shared_;
    std::thread thread_;
};

// Runs `work` on the drawing thread and returns its result. If that takes too long, the result is dropped.
template <class T>
StageResult<T> ask_stage(StageBridge& bridge,
                         std::move_only_function<StageResult<T>(DrawingThreadState&)> work,
                         std::string_view silence = "무대 그리기 스레드가 답하지 않는다",
                         std::chrono::seconds limit = std::chrono::seconds(30)) {
    std::promise<StageResult<T>> reply;
    std::future<StageResult<T>> answer = reply.get_future();
    const bool sent = bridge.send([reply = std::move(reply), work = std::move(work)](auto& state) mutable {
        reply.set_value(work(state));
    });
    if (!sent) return stage::fail(StageThreadError{"무대 그리기 스레드가 멈췄다"});
    if (answer.wait_for(limit) == std::future_status::ready) {
        try {
            return answer.get();
        } catch (const std::future_error&) {  // the thread ended first
        }
    }
    return stage::fail(StageThreadError{std::string(silence)});
}

// A frame of the film. With a revision, the request fails if the document has changed.
struct FrameAt {
    int64_t frame = 0;
    std::optional<uint64_t> revision = {};
    bool transparent = false;  // without the film's background
};
using FrameSelector = std::variant<FrameAt, double>;  // the alternative is a time in seconds

// Return a frame as pixels or as a PNG. The scale is at most 1. Both wait up to a minute.
ToolResult<stage::RenderedFrame> stage_request_pixels(App& app, FrameSelector at, bool final_quality,
                                                      double scale);
ToolResult<std::string> stage_request_frame(App& app, FrameSelector at, bool final_quality, double scale);

// Adds an export to the thread's queue. Returns false if the thread has ended; the job has then failed.
bool queue_stage_output(App& app, std::shared_ptr<StageOutputJob> job);

// The viewer's commands: stage_attach, stage_configure, stage_play, …
extern const std::span<const CommandRow> stage_viewer_commands;
// For the page that measures the viewer.
extern const std::span<const CommandRow> stage_lab_commands;

extern const FolderLife stage_bridge_life;

}  // namespace app
