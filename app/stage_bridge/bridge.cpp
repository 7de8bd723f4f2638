// The loop of the drawing thread, and the queue that leads to it.
#include "stage_bridge/bridge.h"

#include <pthread.h>

#include <cstdio>

#include "base/message.h"
#include "stage-media/resize.h"
#include "stage-media/still/encode.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

struct StageBridge::Shared {
    std::mutex lock;
    std::condition_variable wake;
    std::deque<StageRequest> requests;
    bool closed = false;
    std::shared_ptr<FrameSlot> latest_frame = std::make_shared<FrameSlot>();

    bool push(StageRequest request) {
        std::lock_guard guard(lock);
        if (closed) return false;
        requests.push_back(std::move(request));
        wake.notify_one();
        return true;
    }

    // Waits until the given time and returns up to `most` requests, or nothing if the thread must end.
    std::optional<std::deque<StageRequest>> take(std::optional<Clock::time_point> until, size_t most) {
        std::unique_lock guard(lock);
        const auto woken = [&] { return closed || !requests.empty(); };
        until ? void(wake.wait_until(guard, *until, woken)) : wake.wait(guard, woken);
        if (closed) return std::nullopt;
        if (requests.size() <= most) return std::exchange(requests, {});
        std::deque<StageRequest> taken;
        for (; most > 0; --most) taken.push_back(std::move(requests.front())), requests.pop_front();
        return taken;
    }
};

namespace {

// Returns when the thread has work even without a request, or nothing if it can wait.
std::optional<Clock::time_point> next_turn(const DrawingThreadState& state, bool showed_frame) {
    const auto now = Clock::now();
    const bool export_waits = !state.running_export && !state.output_queue.empty();
    if (state.export_draws || export_waits) return now;
    if (!state.playing) {
        return state.pending_render == PendingRender::None ? std::nullopt : std::optional(now + 500ms);
    }
    const FpsParts fps = state.source().fps;
    if (!state.config.free_run) return next_frame_time(fps, state.play_started, now);
    if (state.inflight >= state.config.inflight_limit()) return now + 500ms;
    return showed_frame ? now : next_frame_time(fps, now, now);  // no busy loop if there is nothing to show
}

}  // namespace

void StageBridge::start() {
    shared_ = std::make_shared<Shared>();
    const auto draw = [&app = app_, shared = shared_] {
        pthread_setname_np(pthread_self(), "stage2-viewer");
        const auto post = [channel = std::weak_ptr(shared)](StageRequest request) {
            if (const auto open = channel.lock()) open->push(std::move(request));
        };
        DrawingThreadState state{app, shared->latest_frame, post};
        bool showed_frame = false;
        // Limits the number of requests at a time, so that they can't hold up an export.
        while (auto requests =
                   shared->take(next_turn(state, showed_frame), state.export_draws ? 64 : SIZE_MAX)) {
            for (StageRequest& request : *requests) request(state);
            showed_frame = stage_viewer_tick(state);
            advance_exports(state);
        }
        if (state.running_export) state.running_export->job->cancel->cancel();
    };
    try {
        thread_ = std::thread(draw);
    } catch (const std::system_error& error) {
        std::fprintf(stderr, "[stage2] 그리기 스레드를 띄우지 못했다: %s\n", error.what());
        shared_->closed = true;  // later requests fail with a message
    }
    app_.events.listen("stage://changed", [shared = std::weak_ptr(shared_)](const std::string&) {
        if (auto channel = shared.lock()) channel->push(stage_viewer_refresh);
    });
}

bool StageBridge::send(StageRequest request) {
    {
        std::lock_guard guard(lock_);
        if (!shared_) start();
    }
    return shared_->push(std::move(request));
}

std::optional<PageBytes> StageBridge::take_frame() {
    std::lock_guard guard(lock_);
    if (!shared_) return std::nullopt;
    std::lock_guard slot_guard(shared_->latest_frame->lock);
    return std::exchange(shared_->latest_frame->frame, {});
}

void StageBridge::stop() {
    std::thread thread;
    {
        std::lock_guard guard(lock_);
        thread.swap(thread_);
    }
    if (!thread.joinable()) return;
    std::deque<StageRequest> dropped;
    {
        std::lock_guard channel_guard(shared_->lock);
        shared_->closed = true;
        dropped.swap(shared_->requests);
        shared_->wake.notify_one();
    }
    thread.join();
}

// ---- Frames for other parts of the program

ToolResult<RenderedFrame> stage_request_pixels(App& app, FrameSelector at, bool final_quality, double scale) {
    if (!(scale > 0 && scale <= 1)) {
        return fail(tool_error("bad_request", fill("배율 {}은 쓸 수 없다", scale),
                               "배율은 0보다 크고 1 이하로 주세요."));
    }
    const auto bridge = app.state.find<StageBridge>();
    if (!bridge) return fail(ToolError(StageThreadError{"무대 뷰어가 앱에 등록되지 않았다"}));
    const auto draw = [=](DrawingThreadState& state) {
        return render_selected_frame(state, at, final_quality, scale);
    };
    const auto [frame, drawn_scale] =
        TRY(ask_stage<SelectedFrame>(*bridge, draw, "무대 그리기 스레드가 제때 답하지 않았다", 60s));
    if (scale == drawn_scale) return frame;
    // Scales here, because the drawing thread is busy with the film.
    const auto reduced = [scale](uint32_t side) { return uint32_t(std::max(std::round(scale * side), 1.0)); };
    const FrameSize size{reduced(frame.width), reduced(frame.height)};
    const std::shared_ptr<uint8_t[]> pixels(new uint8_t[size_t(size.width) * size.height * 4]);
    resize_picture(frame.pixels.get(), {frame.width, frame.height}, pixels.get(), size, true);
    return RenderedFrame{{pixels, pixels.get()}, size.width, size.height, frame.frame, frame.transparent};
}

ToolResult<std::string> stage_request_frame(App& app, FrameSelector at, bool final_quality, double scale) {
    const RenderedFrame frame = TRY(stage_request_pixels(app, at, final_quality, scale));
    auto png = encode_png({frame.width, frame.height}, {frame.pixels.get(), frame.bytes()});
    if (png) return *std::move(png);
    return fail(ToolError(engine_error_record(EngineError::Encoding{png.error()})));
}

bool queue_stage_output(App& app, std::shared_ptr<StageOutputJob> job) {
    const auto bridge = app.state.find<StageBridge>();
    return bridge && bridge->send([job = std::move(job)](DrawingThreadState& state) mutable {
        state.output_queue.push_back(std::move(job));
    });
}

namespace {

// Prepares the device, the document and the first frame before the page needs them.
Result<void, std::string> start_drawing(App& app) {
    const auto bridge = std::make_shared<StageBridge>(app);
    app.state.manage(bridge);
    bridge->send(stage_viewer_refresh);
    return {};
}

}  // namespace

const FolderLife stage_bridge_life = {.start = start_drawing};

}  // namespace app
