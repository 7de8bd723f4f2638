/*
 * Draws single pictures by queueing requests and letting one hidden window work on the first in
 * line. A caller waits in render(), which also opens, replaces or gives up the window, while the
 * window calls next_task() for work and hands over its pictures through deliver_frame(). Optics
 * and scaling then run on worker threads, and render() collects their results in order. The queue
 * and the window's state are shared by all these threads and guarded by one mutex, which is
 * released while windows are opened or closed.
 */
#include "editor_render/stills.h"

#include <algorithm>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <future>

#include "base/message.h"
#include "base/sha256.h"
#include "editor_optics/finish.h"
#include "editor_render/registry.h"
#include "stage-media/resize.h"
#include "system/workers.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto max_silence = 40s;      // between two pictures
constexpr auto max_loading = 10s;      // of a page; after that its process must have ended
constexpr auto max_idle = 240s;        // after that the window closes
constexpr auto look_interval = 500ms;  // how often to check for a silent window
// Also the answer to requests that are canceled or refused after closing.
const Fault silent_window("화면을 그리는 창이 응답하지 않아요", silent_window_code);

using FinishedStill = Result<StillPicture, std::string>;

// The constant fields may be read without the lock; the others belong to the service's lock. The
// key stands for the scene's text, so comparing scenes doesn't need the whole JSON.
struct StillRequest {
    explicit StillRequest(StillQuestion given)
        : question(std::move(given)),
          key(sha256(*question.scene)),
          samples(optics_activity(question.optics).samples) {}

    const StillQuestion question;
    const Sha256Digest key;
    const uint32_t samples;

    // This and `sample` name the next picture to draw. They advance only on delivery, so a picture
    // lost in a reload is asked for again.
    size_t drawn = 0;  // frames
    uint32_t sample = 0;
    // Present only while the samples of one frame are being added up.
    std::optional<SubframeAccumulator> sums = {};
    std::vector<std::future<FinishedStill>> pictures = {};
    std::optional<Result<void, Fault>> end = {};
    std::optional<Clock::time_point> heard = {};  // set once the request is the first in line
};
using StillRequestPtr = std::shared_ptr<StillRequest>;

// Owns all that finishing needs, so a worker doesn't depend on the request, which may have been
// given up by then.
struct CapturedStill {
    CapturedPixels pixels;
    std::optional<SubframeAccumulator> sums;
    OpticsSpec optics;
    FrameSize size;
    uint32_t frame, max_side;
};

FinishedStill finish_still(CapturedStill& still) {
    uint8_t* pixels = still.pixels.data();
    if (still.sums) {
        // The buffer still holds the last sample, which the sum of all samples overwrites.
        TRY(still.sums->finish(pixels, still.optics, still.frame));
    } else if (!apply_optics_single_frame(still.size, pixels, still.optics, still.frame,
                                          OpticsDevice::find())) {
        // If the graphics card was lost, the picture is unchanged and the processor finishes it.
        TRY(apply_optics_single_frame(still.size, pixels, still.optics, still.frame));
    }
    return downscale_frame_image(still.frame, still.size, {pixels, still.pixels.size()}, still.max_side);
}

std::future<FinishedStill> finish_soon(CapturedStill still) {
    // A packaged task can only be moved. Sharing it, and the picture inside it, gives a lambda
    // that can be copied.
    const auto work = std::make_shared<std::packaged_task<FinishedStill()>>(
        [still = std::make_shared<CapturedStill>(std::move(still))]() -> FinishedStill {
            // Otherwise the future would keep the exception and throw it at the caller in
            // render().
            try {
                return finish_still(*still);
            } catch (const std::exception&) {  // probably out of memory
                return fail(std::string(no_picture_text));
            }
        });
    run_on_worker([work] { (*work)(); });
    // Unlike a future from std::async, this one doesn't block when destroyed, so a request can be
    // dropped while its pictures are unfinished.
    return work->get_future();
}

class StillService : public RenderWorker, public std::enable_shared_from_this<StillService> {
  public:
    explicit StillService(App& app) : app_(app) {}

    StillPictures render(StillQuestion question, const CancelToken* cancel);
    void close();

    WorkerTask next_task(const std::string& label) override;
    FrameSize capture_size(const std::string&) override;
    void deliver_frame(const std::string& label, uint32_t done, CapturedPixels pixels) override;
    void fail(const std::string& label, const std::string& message) override;
    void reset(const std::string& label) override;
    CapturedPixels take_frame_buffer() override { return {}; }

  private:
    // Describes the current window, which counts as current even before it has opened. A window
    // with another label is told to exit when it asks for work.
    struct Window {
        std::string label;
        FrameSize size;
        Painting painting;
        // The scene its page was last told to load; empty if the page has to load one again.
        std::optional<Sha256Digest> mounted = {};
        uint64_t call = 0;                           // the number of its last call
        std::optional<Clock::time_point> lost = {};  // when its page began to reload
        // What it is drawing.
        StillRequestPtr request = {};
        size_t frame = 0;
        uint32_t sample = 0;
    };

    void open_still_window();
    // The lock must be held. The request is taken by value because callers pass
    // `requests_.front()`, and a reference to that element would dangle once it is erased.
    void forget(StillRequestPtr request, Result<void, Fault> end);
    bool is_ours(const std::string& label) const { return window_ && window_->label == label; }
    // Needs the lock and an existing window.
    bool is_gone() const { return window_->lost && Clock::now() - *window_->lost > max_loading; }
    // Needs the lock and an existing window. Gives nothing if this window has no work now.
    std::optional<WorkerTask> task_of_first();

    App& app_;
    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<StillRequestPtr> requests_;
    std::optional<Window> window_;
    bool closed_ = false;
};

// ---- Called by those who want pictures

StillPictures StillService::render(StillQuestion question, const CancelToken* cancel) {
    const auto request = std::make_shared<StillRequest>(std::move(question));
    std::unique_lock guard(lock_);
    // The namespace is spelled out because the member function `fail` hides the free one.
    if (closed_) return stage::fail(silent_window);
    requests_.push_back(request);
    changed_.notify_all();
    while (!request->end) {
        // Nothing wakes this thread on cancellation, so it is noticed at the next look, usually
        // within half a second.
        if (cancel && cancel->cancelled()) {
            forget(request, stage::fail(silent_window));
            break;
        }
        // Only the thread of the first request watches over the window; the others just wait for
        // their turn.
        if (requests_.front() == request) {
            // The clock starts here, so waiting behind other requests doesn't count as silence.
            // Opening another window doesn't restart it, which ends a request whose windows keep
            // failing.
            if (!request->heard) request->heard = Clock::now();
            if (Clock::now() - *request->heard > max_silence) {
                forget(request, stage::fail(silent_window));
                // The window is taken out before the lock is released, so the next request opens
                // its own instead of waiting for this one.
                const std::string label = window_ ? std::exchange(window_, std::nullopt)->label : "";
                guard.unlock();
                render_workers(app_)->close_render_window(app_, label);
                guard.lock();
                break;
            }
            if (!window_ || window_->painting != request->question.painting || is_gone()) {
                guard.unlock();
                open_still_window();
                guard.lock();
                // Everything may have changed while the lock was free, so all conditions are
                // tested again.
                continue;
            }
        }
        changed_.wait_for(guard, look_interval);
    }
    const Result<void, Fault> end = *request->end;
    auto pictures = std::move(request->pictures);
    // Others can go on while this thread waits for the workers. The futures are in the order of
    // the frames, and the first failure is returned for the whole request.
    guard.unlock();
    TRY(end);
    std::vector<StillPicture> finished;
    for (auto& picture : pictures) finished.push_back(TRY(picture.get()));
    return finished;
}

void StillService::close() {
    std::lock_guard guard(lock_);
    closed_ = true;
    // The window isn't closed here; its next or waiting call gets Exit.
    window_.reset();
    while (!requests_.empty()) forget(requests_.front(), stage::fail(silent_window));
    changed_.notify_all();
}

// Replaces the previous window.
void StillService::open_still_window() {
    const std::string label = fill("still-{}", next_render_number());
    std::unique_lock guard(lock_);
    // The lock was free since the caller looked, so the request may be gone.
    if (requests_.empty()) return;
    const StillQuestion& first = requests_.front()->question;
    // The label is entered before the window opens. Otherwise the window's first call could be
    // taken for that of a stranger and answered with Exit.
    const auto before = std::exchange(window_, Window{label, first.size, first.painting});
    // A copy, since `window_` may be replaced once the lock is released.
    const Window window = *window_;
    changed_.notify_all();
    guard.unlock();
    if (before) render_workers(app_)->close_render_window(app_, before->label);
    const auto opened = render_workers(app_)->open_render_window(app_, label, window.size, window.painting,
                                                                 shared_from_this());
    if (opened) return;
    guard.lock();
    // If another window has taken over meanwhile, the requests are left to it. Otherwise all that
    // wait get this error.
    if (is_ours(label)) {
        window_.reset();
        while (!requests_.empty()) forget(requests_.front(), opened);
    }
    guard.unlock();
    render_workers(app_)->close_render_window(app_, label);
}

void StillService::forget(StillRequestPtr request, Result<void, Fault> end) {
    std::erase(requests_, request);
    request->end = std::move(end);
    changed_.notify_all();
}

// ---- Called for the window

std::optional<WorkerTask> StillService::task_of_first() {
    // Completed requests end here, when the window asks for more. One without frames ends the same
    // way, with an empty list.
    while (!requests_.empty() && requests_.front()->drawn == requests_.front()->question.frames.size())
        forget(requests_.front(), {});
    if (requests_.empty()) return std::nullopt;
    const StillRequestPtr& first = requests_.front();
    const StillQuestion& question = first->question;
    if (window_->painting != question.painting) return std::nullopt;  // another window will take it
    if (window_->size != question.size) {
        window_->size = question.size;
        // After a change of size the page has to load the scene again.
        window_->mounted.reset();
        app_.state.find<RenderWindows>()->size_render_window(window_->label, question.size.width,
                                                             question.size.height);
    }
    // Loading takes a call of its own: the first call gets Mount, and the next one finds the key
    // equal and gets a frame.
    if (window_->mounted != first->key) {
        window_->mounted = first->key;
        return WorkerTask{.kind = WorkerTask::Kind::Mount, .scene = question.scene};
    }
    // Noted so that deliver_frame() can tell whether a picture is still wanted.
    window_->request = first, window_->frame = first->drawn, window_->sample = first->sample;
    WorkerTask task{.kind = WorkerTask::Kind::Frame, .frame = question.frames[first->drawn]};
    // With several samples, each is drawn at its own moment relative to the frame.
    if (first->samples > 1) task.at = task.frame + sample_time(question.optics, first->sample);
    return task;
}

WorkerTask StillService::next_task(const std::string& label) {
    std::unique_lock guard(lock_);
    if (!is_ours(label)) return {.kind = WorkerTask::Kind::Exit};
    // Only the newest call of a window may take work. If a page reloads while its old call waits,
    // the old one finds a higher number on waking and returns Again.
    const uint64_t call = ++window_->call;
    // A picture for the previous task no longer counts if it arrives after this call.
    window_->request = nullptr;
    // A page that asks for work has finished reloading.
    window_->lost.reset();
    const auto idle_until = Clock::now() + max_idle;
    while (true) {
        if (!is_ours(label)) return {.kind = WorkerTask::Kind::Exit};
        if (window_->call != call) return {.kind = WorkerTask::Kind::Again};
        if (auto task = task_of_first()) return *std::move(task);
        if (changed_.wait_until(guard, idle_until) == std::cv_status::timeout && requests_.empty()) break;
    }
    // Done before unlocking, so a request that arrives now opens a new window instead of relying
    // on the closing one.
    if (is_ours(label)) window_.reset();
    guard.unlock();
    render_workers(app_)->close_render_window(app_, label);
    return {.kind = WorkerTask::Kind::Exit};
}

FrameSize StillService::capture_size(const std::string& label) {
    std::lock_guard guard(lock_);
    return is_ours(label) ? window_->size : FrameSize{16, 16};
}

// Ignores pictures whose request was given up meanwhile.
void StillService::deliver_frame(const std::string& label, uint32_t done, CapturedPixels pixels) {
    std::lock_guard guard(lock_);
    if (!is_ours(label) || !window_->request || requests_.empty()) return;
    // Taking the request out means that one task accepts one picture at most. The window held a
    // share of it, so a newer request can't have the same address and pass the comparison below.
    const StillRequestPtr request = std::exchange(window_->request, nullptr);
    if (request != requests_.front() || window_->frame != request->drawn ||
        window_->sample != request->sample || request->question.frames[request->drawn] != done)
        return;
    const StillQuestion& question = request->question;
    // Each sample counts as a sign of life, not just each finished frame.
    request->heard = Clock::now();
    if (request->samples > 1) {
        if (!request->sums) request->sums.emplace(question.size, OpticsDevice::find());
        if (const auto added = request->sums->push(pixels.data()); !added)
            return forget(request, stage::fail(added.error()));
        // With 4 samples, the first three deliveries return here, and the fourth goes on to finish
        // the frame.
        if (++request->sample < request->samples) return;
    }
    // Taking the sums out lets the next frame start with a new accumulator.
    request->pictures.push_back(finish_soon({std::move(pixels), std::exchange(request->sums, std::nullopt),
                                             question.optics, question.size, done, question.max_side}));
    ++request->drawn, request->sample = 0;
}

void StillService::fail(const std::string& label, const std::string& message) {
    std::lock_guard guard(lock_);
    if (!is_ours(label)) return;
    // The page's state is unknown after a failure, so even the same scene is loaded again. Only
    // the first request fails; those behind it go on.
    window_->mounted.reset();
    if (!requests_.empty()) forget(requests_.front(), stage::fail(message));
}

void StillService::reset(const std::string& label) {
    std::lock_guard guard(lock_);
    // The reloaded page has lost its scene. If it doesn't ask for work within `max_loading`,
    // render() replaces the window.
    if (is_ours(label)) window_->mounted.reset(), window_->lost = Clock::now();
}

}  // namespace

StillQuestion still_question(const JsonValue& scene, FrameSize size) {
    // The text is made once and then shared with each task that loads it.
    return {.scene = std::make_shared<const std::string>(json_text(scene)),
            .painting = painting_for(scene),
            .size = size};
}

static std::shared_ptr<StillService> still_service(App& app) {
    app.state.manage(std::make_shared<StillService>(app));  // keeps the first one
    return app.state.find<StillService>();
}

StillPictures render_stills(App& app, StillQuestion question, const CancelToken* cancel) {
    return still_service(app)->render(std::move(question), cancel);
}

void close_stills(App& app) {
    // Creates the service if there is none yet, so later requests are refused in that case too.
    still_service(app)->close();
}

// Never enlarges. 1920x1080 with a limit of 640 shrinks by 3 to 640x360. Limits below 16 count as
// 16, and a very narrow picture keeps at least one pixel across. `pixels` must hold 4 bytes for
// each pixel of `size`.
StillPicture downscale_frame_image(uint32_t frame, FrameSize size, std::span<const uint8_t> pixels,
                                   uint32_t max_side) {
    constexpr uint32_t least_side = 16;
    const double shrink =
        std::min(1.0, double(std::max(max_side, least_side)) / std::max(size.width, size.height));
    const auto side = [&](uint32_t side) { return std::max(1U, uint32_t(std::lround(shrink * side))); };
    StillPicture picture = {frame, {side(size.width), side(size.height)}};
    picture.pixels.resize(size_t(picture.size.width) * picture.size.height * 4);
    if (picture.size == size)
        std::ranges::copy(pixels.first(picture.pixels.size()), picture.pixels.begin());
    else
        resize_picture(pixels.data(), size, picture.pixels.data(), picture.size, false);
    // Swapping the first and third bytes turns BGRA into RGBA, and the alpha from the capture is
    // replaced by full opacity.
    for (size_t at = 0; at < picture.pixels.size(); at += 4) {
        std::swap(picture.pixels[at], picture.pixels[at + 2]);
        picture.pixels[at + 3] = 255;
    }
    return picture;
}

}  // namespace app
