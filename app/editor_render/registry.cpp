/*
 * Connects the pages in hidden render windows with the workers that own them, using the window's
 * label as the key. A page calls editor_worker_next in a loop: each call hands in the picture it
 * has just drawn, if any, and returns the next task as JSON. Captured pixels go straight to the
 * worker, not through the page. The file also decides from a scene's text whether windows must
 * paint in layers.
 */
#include "editor_render/registry.h"

#include <algorithm>
#include <atomic>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

std::shared_ptr<RenderWorkerRegistry> render_workers(App& app) {
    app.state.manage(std::make_shared<RenderWorkerRegistry>());  // keeps an existing one
    return app.state.find<RenderWorkerRegistry>();
}

uint32_t next_render_number() {
    // Atomic because exports and windows may ask from different threads. The first number is 1.
    static std::atomic<uint32_t> last = 0;
    return ++last;
}

Result<void, std::string> RenderWorkerRegistry::open_render_window(App& app, const std::string& label,
                                                                   FrameSize size, Painting painting,
                                                                   std::shared_ptr<RenderWorker> worker) {
    const auto windows = app.state.find<RenderWindows>();
    if (!windows) return fail(fill("렌더 창을 만들지 못했어요: {}", "표시할 창 없음"));
    // Holds the worker weakly, so that a window's handler doesn't keep a finished export's worker
    // alive. It must be made before `worker` is moved below.
    const auto on_end = [worker = std::weak_ptr(worker), label] {
        if (const auto owner = worker.lock()) owner->reset(label);
    };
    {
        std::lock_guard guard(lock_);
        // Registered before the window is built, because its page may ask for work at once and
        // would be told to exit if its label were unknown.
        workers_[label] = std::move(worker);
    }
    const auto built =
        windows->build_render_window(label, "/window/render", size.width, size.height, on_end, painting);
    return built ? Result<void, std::string>() : fail(fill("렌더 창을 만들지 못했어요: {}", built.error()));
}

void RenderWorkerRegistry::close_render_window(App& app, const std::string& label) {
    std::unique_lock guard(lock_);
    // The label is removed before the window closes, so a page that still asks for work gets an
    // exit task.
    const auto worker = workers_.extract(label);  // destroyed after unlocking: it has locks of its own
    guard.unlock();
    if (const auto windows = app.state.find<RenderWindows>()) windows->close_render_window(label);
}

std::shared_ptr<RenderWorker> RenderWorkerRegistry::find(const std::string& label) {
    std::lock_guard guard(lock_);
    const auto at = workers_.find(label);
    return at == workers_.end() ? nullptr : at->second;
}

// ---- How a scene is painted

namespace {

// Finding such a name anywhere in a module is enough: unnecessary layers only cost time, while missing ones
// spoil the picture.
constexpr std::string_view everywhere[] = {"preserve-3d", "preserve3d",      "perspective",    "rotateX",
                                           "rotateY",     "rotate3d",        "rotationX",      "rotationY",
                                           "translateZ",  "backdrop-filter", "backdropFilter", "matrix3d"};
constexpr std::string_view in_markup[] = {"flip", "tilt", "swing",
                                          "glass"};  // looks and motions of templates
// Too short to look for everywhere, since they occur inside many ordinary words. They count only
// in the code of camera modules.
constexpr std::string_view in_cameras[] = {"rx", "ry"};

bool has_any(std::string_view text, std::span<const std::string_view> signs) {
    return std::ranges::any_of(signs, [&](std::string_view sign) { return text.contains(sign); });
}

bool needs_layers(const JsonValue& module) {
    const std::string_view code = text_at(module, {"code_js"}), markup = text_at(module, {"html"});
    // These are plain searches that respect case: "flip" also matches "flipped", but "rotateX"
    // doesn't match "rotatex". A false match only costs time.
    if (has_any(markup, in_markup)) return true;
    if (text_at(module, {"kind"}) == "camera" && has_any(code, in_cameras)) return true;
    const std::string_view texts[] = {code, markup, text_at(module, {"css"}), text_at(module, {"js"})};
    return std::ranges::any_of(texts, [](std::string_view text) { return has_any(text, everywhere); });
}

}  // namespace

Painting painting_for(const JsonValue& scene) {
    // One module that needs layers decides for the whole scene. A scene without modules is painted
    // flat.
    return std::ranges::any_of(list_at(scene, {"modules"}), needs_layers) ? Painting::Layered
                                                                          : Painting::Flat;
}

// ---- Commands for the pages

namespace {

struct NextTaskArgs {
    // All may be missing or null: a page's first request has no finished frame to report.
    std::optional<uint32_t> done, mark;
    std::optional<bool> fresh;
};
constexpr auto json_record(NextTaskArgs*) {
    return json_members("NextTaskArgs",
                        json_member<&NextTaskArgs::done>("done", Always, or_null<json_form<uint32_t>>),
                        json_member<&NextTaskArgs::mark>("mark", Always, or_null<json_form<uint32_t>>),
                        json_member<&NextTaskArgs::fresh>("fresh", Always, or_null<json_form<bool>>))
        .pass_over();
}

void hand_over_picture(Caller& caller, RenderWorker& worker, uint32_t done, uint16_t mark) {
    const std::string& label = caller.window;
    const FrameSize size = worker.capture_size(label);
    CapturedPixels buffer = worker.take_frame_buffer();
    if (!buffer.size()) {
        // Needs four bytes per pixel, so 1920 x 1080 takes 8,294,400 bytes. The cast comes first
        // so that the product is computed in size_t.
        auto made = CapturedPixels::create(size_t(size.width) * size.height * 4);
        // Running out of memory is reported as a failure, while a failed capture below only resets
        // the window, whose work can then be done again.
        if (!made) return worker.fail(label, made.error());
        buffer = *std::move(made);
    }
    auto pixels = caller.find<RenderWindows>()->webview_capture_pixels(label, size.width, size.height, mark,
                                                                       std::move(buffer));
    // The window shows something else or is gone, so its owner opens another.
    if (!pixels || !*pixels) return worker.reset(label);
    worker.deliver_frame(label, done, std::move(**pixels));
}

std::string task_json(const WorkerTask& task) {
    switch (task.kind) {
        case WorkerTask::Kind::Mount:
            // The scene is already JSON text, so it is inserted without quotes or escaping.
            return fill(R"({"type":"mount","scene":{}})", *task.scene);
        case WorkerTask::Kind::Again:
            return R"({"type":"again"})";
        case WorkerTask::Kind::Exit:
            return R"({"type":"exit"})";
        case WorkerTask::Kind::Frame:
            break;
    }
    JsonValue::Object json{{"type", "frame"}, {"frame", task.frame}};
    // Left out when unset: frame 12 alone becomes {"type":"frame","frame":12}.
    if (task.at) json["at"] = *task.at;
    return json_text(std::move(json));
}

Answer<JsonText> editor_worker_next(Caller& caller, const NextTaskArgs& args) {
    const auto worker = render_workers(caller.app)->find(caller.window);
    if (!worker) return JsonText{task_json({.kind = WorkerTask::Kind::Exit})};
    // The order matters. A freshly loaded page has lost its earlier work, so the worker forgets
    // that first; then the finished picture is handed over, and only then is new work chosen.
    // Taking the next task earlier could let the page draw over a picture that isn't captured yet.
    if (args.fresh.value_or(false)) worker->reset(caller.window);
    if (args.done) hand_over_picture(caller, *worker, *args.done, uint16_t(args.mark.value_or(0)));
    return JsonText{task_json(worker->next_task(caller.window))};
}

Answer<void> editor_worker_fail(Caller& caller, const std::string& message) {
    constexpr size_t max_message = 400;  // characters
    // A report from a window that no longer has an owner is ignored. The text comes from the page,
    // so its length is limited.
    if (const auto worker = render_workers(caller.app)->find(caller.window))
        worker->fail(caller.window, std::string(truncate_chars(message, max_message)));
    return {};
}

constexpr CommandRow rows[] = {
    row<editor_worker_next>("editor_worker_next", Thread::Worker, render_window),
    row<editor_worker_fail, "message">("editor_worker_fail", Thread::Worker, render_window),
};

}  // namespace

const std::span<const CommandRow> render_worker_commands = rows;

}  // namespace app
