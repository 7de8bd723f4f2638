/*
 * Turns the thread that calls run into a main loop fed by a queue: on_main appends work, run takes
 * it out piece by piece, and exit stores the code that ends the loop. One mutex covers the queue,
 * the exit code and the list of opened addresses. The window methods only edit records in a map by
 * label, outside that mutex, so calls to them must not overlap.
 */
#include "platform/none/none.h"

#include "base/message.h"
#include "platform/secrets.h"

namespace app {

using namespace stage;

// The constructing thread becomes the main thread for is_main, so create the platform on the
// thread that will call run.
std::shared_ptr<Platform> create_plain_platform() {
    return std::make_shared<PlainPlatform>();
}

int PlainPlatform::run(App& app, PageHost host) {
    app.state.manage(create_secret_memory());
    host_ = std::move(host);
    // Called before the lock is taken, so start may itself call on_main or exit; what it queues
    // waits for the loop.
    host_.start();
    for (std::unique_lock guard(lock_);;) {
        // The condition is checked before sleeping, so a notification sent earlier isn't lost.
        wake_.wait(guard, [&] { return exit_code_ || !work_.empty(); });
        // Exit goes ahead of waiting work: with three pieces queued and exit(0) called, run
        // returns 0 and none of the three runs.
        if (exit_code_) return *exit_code_;
        std::function<void()> work = std::move(work_.front());
        work_.pop_front();
        // Work runs unlocked, because it may call on_main or exit, which take the same lock.
        guard.unlock();
        work();
        work = nullptr;  // destroying it may need the lock
        guard.lock();
    }
}

void PlainPlatform::exit(int code) {
    std::lock_guard guard(lock_);
    exit_code_ = code;
    wake_.notify_all();
}

void PlainPlatform::on_main(std::function<void()> work) {
    std::lock_guard guard(lock_);
    work_.push_back(std::move(work));
    wake_.notify_all();
}

std::vector<std::string> PlainPlatform::opened() const {
    std::lock_guard guard(lock_);
    return opened_;
}

Result<void, std::string> PlainPlatform::reveal(const std::filesystem::path& file) {
    return open_external(file.string());
}

Result<void, std::string> PlainPlatform::open_external(const std::string& address) {
    std::lock_guard guard(lock_);
    return opened_.push_back(address), Result<void, std::string>();
}

// Windows are only recorded, so that requests about them can be answered.

void PlainPlatform::open_window(const WindowSettings& settings) {
    // Opening a label again replaces its whole record, so fields not listed here return to their
    // defaults. Without a frame, outer and inner size are equal.
    windows_[settings.label] = {.title = settings.title,
                                .page = settings.page,
                                .width = settings.width,
                                .height = settings.height,
                                .outer_width = settings.width,
                                .outer_height = settings.height,
                                .color = settings.color,
                                .visible = settings.visible,
                                .maximized = settings.maximized};
}

void PlainPlatform::close_window(const std::string& label) {
    // The record is gone before the host hears of it, and an unknown label is not reported.
    if (windows_.erase(label)) host_.closed(label);
}

std::vector<std::string> PlainPlatform::window_labels() const {
    std::vector<std::string> labels;
    for (const auto& [label, state] : windows_) labels.push_back(label);
    return labels;
}

std::optional<WindowState> PlainPlatform::window_state(const std::string& label) const {
    const auto at = windows_.find(label);
    return at == windows_.end() ? std::nullopt : std::optional(at->second);
}

void PlainPlatform::act_on_window(const std::string& label, WindowAction action) {
    const auto at = windows_.find(label);
    if (at == windows_.end()) return;
    WindowState& state = at->second;
    switch (action) {
        case WindowAction::Show:
            state.visible = true;
            break;
        case WindowAction::Hide:
            state.visible = false;
            break;
        case WindowAction::Focus:
            state.focused = true;
            break;
        case WindowAction::ToggleMaximized:
            state.maximized = !state.maximized;
            break;
        case WindowAction::LeaveFullscreen:
            state.fullscreen = false;
            break;
    }
}

void PlainPlatform::resize_window(const std::string& label, int width, int height) {
    const auto at = windows_.find(label);
    // The commas join both assignments into one statement, so the condition covers width and
    // height alike.
    if (at != windows_.end())
        at->second.width = at->second.outer_width = width,
        at->second.height = at->second.outer_height = height;
}

void PlainPlatform::set_dark(std::optional<bool> dark) {
    for (auto& [label, state] : windows_) state.dark = dark.value_or(false);
}

Result<std::string, std::string> PlainPlatform::capture_window(const std::string& label) {
    // Nothing is ever drawn, so this fails even for a label that has a record.
    return fail(fill("window {} isn't shown", label));
}

}  // namespace app
