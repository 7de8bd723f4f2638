/*
 * Moves pictures from the page in the render window to whoever waits for them in the film.
 * HtmlRender::open takes the only slot and opens the window, whose page then fetches its job and
 * asks for a capture of each picture. The captures pass through a short queue in HtmlRenderJob:
 * send blocks while it is full, and wait_html_capture blocks while it is empty. Closing the job
 * releases both sides, and destroying the HtmlRender closes the job and the window before it frees
 * the slot.
 */
#include "html_movies/render.h"

#include "html_movies/commands.h"
#include "html_movies/frames.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

struct CaptureArgs {
    uint32_t seq = 0;
    bool pair = false;  // has a clear background, so the next picture can be derived from it
    // If set, no picture is captured, and this text goes to the waiting side instead.
    std::optional<std::string> error;
};
constexpr auto json_record(CaptureArgs*) {
    return json_members("CaptureArgs", json_member<&CaptureArgs::seq>("seq", Required),
                        json_member<&CaptureArgs::pair>("pair", Sparse),
                        json_member<&CaptureArgs::error>("error", Sparse));
}

// A picture with a clear background yields two messages, so one pair fills the queue.
constexpr size_t max_pictures_ahead = 2;
constexpr auto max_wait_for_picture = 40s;
// Cancelling sets the token without notifying the condition variable, so the waiting side has to
// wake up regularly to notice it.
constexpr auto cancel_interval = 120ms;
constexpr std::string_view late_text = "HTML 프레임이 제시간에 도착하지 않았습니다";
constexpr std::string_view ended_text = "HTML 렌더가 종료되었습니다";

// Only one component can be drawn at a time.
struct HtmlRenderSlot {
    std::mutex lock;
    std::shared_ptr<HtmlRenderJob> job;
};
std::shared_ptr<HtmlRenderSlot> render_slot(App& app) {
    app.state.manage(std::make_shared<HtmlRenderSlot>());  // does nothing if there is one already
    return app.state.find<HtmlRenderSlot>();
}

}  // namespace

bool HtmlRenderJob::send(uint32_t seq, HtmlResult<CapturedPixels> capture) {
    Message message = {seq, fail(std::string())};
    // The pointer to the job is weak because a queued picture would otherwise keep alive the job
    // that owns the queue. If the job is gone, the memory is simply freed.
    if (capture) {
        // The memory is used again after the picture has been processed.
        const auto give_back = [job = weak_from_this()](CapturedPixels* pixels) {
            if (const auto still = job.lock()) {
                std::lock_guard guard(still->lock_);
                still->spares_.push_back(std::move(*pixels));
            }
            delete pixels;
        };
        message.capture = CapturePtr(new CapturedPixels(*std::move(capture)), give_back);
    } else {
        message.capture = fail(std::move(capture).error());
    }
    std::unique_lock guard(lock_);
    // Woken when wait_html_capture takes a message or when the job is closed.
    changed_.wait(guard, [&] { return closed_ || messages_.size() < max_pictures_ahead; });
    if (closed_) return guard.unlock(), false;  // destroying the picture takes the lock again
    messages_.push_back(std::move(message));
    changed_.notify_all();
    return true;
}

HtmlResult<CapturePtr> HtmlRenderJob::wait_html_capture(uint32_t seq) {
    const auto until = std::chrono::steady_clock::now() + max_wait_for_picture;
    std::unique_lock guard(lock_);
    while (messages_.empty()) {
        // Cancelling, closing and the time limit are looked at while the queue is empty; a message
        // that is already there is taken first.
        if (cancel->cancelled()) return fail(std::string(html_cancelled));
        if (closed_ || std::chrono::steady_clock::now() >= until) return fail(std::string(late_text));
        changed_.wait_for(guard, cancel_interval);
    }
    Message message = std::move(messages_.front());
    messages_.pop_front();
    changed_.notify_all();
    // The message is destroyed before the guard. If its number is wrong, its picture is given
    // back, which takes the same lock, so the lock must be released here.
    guard.unlock();
    // Pictures must arrive in the requested order: if 5 is awaited and 6 comes, the wait fails. An
    // error is passed on whatever its number is.
    if (message.capture && message.seq != seq) return fail(std::string(late_text));
    return std::move(message.capture);
}

void HtmlRenderJob::close() {
    std::unique_lock guard(lock_);
    closed_ = true;
    // The pictures are moved out and destroyed after unlocking, since giving back their memory
    // takes the lock.
    const auto unused = std::exchange(messages_, {});
    changed_.notify_all();
    guard.unlock();
}

CapturedPixels HtmlRenderJob::spare() {
    std::lock_guard guard(lock_);
    if (spares_.empty()) return {};
    CapturedPixels pixels = std::move(spares_.back());
    spares_.pop_back();
    return pixels;
}

HtmlResult<HtmlRender> HtmlRender::open(App& app, std::shared_ptr<HtmlRenderJob> job) {
    const auto slot = render_slot(app);
    {
        std::lock_guard guard(slot->lock);
        // This must fail before an HtmlRender exists, because its destructor would clear the slot
        // of the job that is running.
        if (slot->job) return fail(std::string("다른 HTML 컴포넌트를 렌더링하고 있습니다"));
        slot->job = job;
    }
    HtmlRender render(app, job);  // frees the slot at its end
    if (job->component.video) forget_html_video(app);
    const auto windows = app.state.find<RenderWindows>();
    if (!windows) return fail(std::string("화면을 캡처하지 못했어요"));
    // When the window ends, closing the job lets a waiting film fail at once instead of after 40
    // seconds. The weak pointer keeps the window from prolonging the life of the job.
    const auto on_end = [job = std::weak_ptr(job)] {
        if (const auto drawn = job.lock()) drawn->close();
    };
    TRY(windows->build_render_window(job->label, "/window/html-render", job->component.width,
                                     job->component.height, on_end));
    return render;
}

HtmlRender::~HtmlRender() {
    if (!job_) return;  // moved from
    // Closing comes first, so that a command blocked in send returns. The slot is freed last, so
    // that another render can't begin before this window has been told to close.
    job_->close();
    if (const auto windows = app_->state.find<RenderWindows>()) windows->close_render_window(job_->label);
    const auto slot = render_slot(*app_);
    std::lock_guard guard(slot->lock);
    slot->job = nullptr;
}

namespace {

// Returns the job of the window that calls this.
Answer<std::shared_ptr<HtmlRenderJob>> find_job(Caller& caller) {
    const auto slot = render_slot(caller.app);
    std::lock_guard guard(slot->lock);
    const auto& job = slot->job;
    // The label is compared so that a late call from another window can't feed pictures into the
    // current job. The returned pointer keeps the job alive for the command even if the slot is
    // cleared meanwhile.
    if (!job || job->label != caller.window || job->cancel->cancelled()) return fail(Refusal(ended_text));
    return job;
}

HtmlResult<CapturedPixels> capture_page(Caller& caller, HtmlRenderJob& job, uint32_t seq) {
    // The mark fits into 16 bits and isn't zero: picture 0 has mark 1, picture 65532 has 65533,
    // and picture 65533 starts again with 1.
    const auto mark = uint16_t(seq % 65533 + 1);
    auto pixels = TRY(caller.find<RenderWindows>()->webview_capture_pixels(
        job.label, job.component.width, job.component.height, mark, job.spare()));
    if (!pixels) return fail(std::string("프레임 동기화 실패"));
    return *std::move(pixels);
}

HtmlResult<CapturedPixels> white_of(HtmlRenderJob& job, const CapturedPixels& clear) {
    CapturedPixels white = job.spare();
    // A spare can be empty or of another size. Its old contents don't matter, as they are
    // overwritten.
    if (white.size() != clear.size()) white = TRY(CapturedPixels::create(clear.size()));
    lay_over_white({clear.data(), clear.size()}, white.data());
    return white;
}

Answer<void> stage_html_capture(Caller& caller, const CaptureArgs& args) {
    const auto job = TRY(find_job(caller));
    const auto hand_over = [&](uint32_t seq, HtmlResult<CapturedPixels> picture) -> Answer<void> {
        // The text is copied before send takes the picture, so that the page is told about the
        // error as well as the film.
        const std::string error = picture ? "" : picture.error();
        if (!job->send(seq, std::move(picture))) return fail(Refusal("렌더 종료"));
        return error.empty() ? Answer<void>() : fail(Refusal(error));
    };
    if (args.error) return hand_over(args.seq, fail(*args.error));
    auto picture = capture_page(caller, *job, args.seq);
    if (!picture || !args.pair) return hand_over(args.seq, std::move(picture));
    // Derived before the clear picture is handed over, as that moves it away. With number 6 for
    // the clear picture, the white one becomes 7.
    auto white = white_of(*job, *picture);
    TRY(hand_over(args.seq, std::move(picture)));
    return hand_over(args.seq + 1, std::move(white));
}

Answer<JsonText> stage_html_job(Caller& caller) {
    const auto job = TRY(find_job(caller));
    JsonWriter out;
    out.begin_array();
    write_json(out, job->component);
    write_json(out, job->samples);
    out.end_array();
    return JsonText{out.take()};
}

Answer<void> stage_html_cancel(Caller& caller, const std::string& id) {
    const auto slot = render_slot(caller.app);
    std::unique_lock guard(slot->lock);
    const auto job = slot->job;
    guard.unlock();
    // An id that isn't being drawn is ignored without an error. Otherwise the film notices the
    // token within about 120 ms, and find_job refuses further calls of the page.
    if (job && job->label == "html-" + id) job->cancel->cancel();
    return {};
}

// Capturing runs on a worker because send can block until the film has taken a picture.
constexpr CommandRow rows[] = {
    row<stage_html_capture>("stage_html_capture", Thread::Worker, pages | render_window),
    row<stage_html_job>("stage_html_job", Thread::Main, pages | render_window),
    row<stage_html_cancel, "id">("stage_html_cancel", Thread::Main),
};

}  // namespace

const std::span<const CommandRow> html_render_commands = rows;

}  // namespace app
