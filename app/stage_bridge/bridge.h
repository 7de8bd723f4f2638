// The drawing thread as the rest of the program sees it: requests go in, frames come out. It alone uses the
// GPU and holds the prepared document. The first request starts it.
#pragma once

#include <chrono>
#include <functional>
#include <future>

#include "command/life.h"
#include "stage-engine/render/renderer.h"
#include "stage_output/output.h"

namespace app {

struct DrawingThreadState;

// Why the drawing thread refused something.
struct StageThreadError {
    std::string message;
    std::string_view code = "viewer", hint = "앱을 다시 시작하세요.";

    operator ToolError() const { return tool_error(code, message, hint); }
    operator Refusal() const { return Refusal(message); }
};
template <class T>
using StageResult = stage::Result<T, StageThreadError>;

// Carried out on the drawing thread, in the order of their coming.
using StageRequest = std::move_only_function<void(DrawingThreadState&)>;

// One for each program, in its state. Requests may come from any thread.
class StageBridge {
  public:
    explicit StageBridge(App& app) : app_(app) {}
    ~StageBridge() { stop(); }

    // Never waits. False when the thread is gone.
    bool send(StageRequest request);
    // The newest frame that nobody has fetched, for pages that come for them.
    std::optional<PageBytes> take_frame();

    // Ends the thread, and what it still had to do. A program that is quitting needn't: it may just exit.
    void stop();

  private:
    struct Shared;
    void start();

    App& app_;
    std::mutex lock_;
    std::shared_ptr<Shared> shared_;
    std::thread thread_;
};

// The answer of `work`, which runs on the drawing thread. An answer that comes too late is dropped.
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
        } catch (const std::future_error&) {  // the thread ended before it came to this
        }
    }
    return stage::fail(StageThreadError{std::string(silence)});
}

// Which moment of the film, and whether the document must still be the one of a revision.
struct FrameAt {
    int64_t frame = 0;
    std::optional<uint64_t> revision = {};
};
using FrameSelector = std::variant<FrameAt, double>;  // or seconds

// A frame's pixels, or as a PNG, at a scale of at most 1. Both wait up to a minute.
ToolResult<stage::RenderedFrame> stage_request_pixels(App& app, FrameSelector at, bool final_quality,
                                                      double scale);
ToolResult<std::string> stage_request_frame(App& app, FrameSelector at, bool final_quality, double scale);

// Puts an export into the thread's queue. False when the thread is gone: the job then counts as failed.
bool queue_stage_output(App& app, std::shared_ptr<StageOutputJob> job);

// The viewer's commands: stage_attach, stage_configure, stage_play, …
extern const std::span<const CommandRow> stage_viewer_commands;
// Of the page that measures it.
extern const std::span<const CommandRow> stage_lab_commands;

extern const FolderLife stage_bridge_life;

}  // namespace app
