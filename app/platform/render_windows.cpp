/*
 * Runs a child process for each label and has it draw a page into memory that both share. A
 * capture registers a promise under an id, sends its request and blocks until the window's
 * listening thread gets the answer with that id. The same thread passes on the page's calls, and
 * workers send the replies. Each window has two locks: one keeps written messages whole, the other
 * guards the captures, the end callback and the flag that the process is gone. A window must be
 * built before it can be captured, and closing it fails the captures that still wait.
 */
#include "platform/render_windows.h"

#include <sys/mman.h>
#include <unistd.h>

#include <condition_variable>
#include <future>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "base/process/process.h"
#include "platform/render_protocol.h"
#include "system/workers.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

// ---- Pixels

Result<CapturedPixels, std::string> CapturedPixels::create(size_t size) {
    CapturedPixels pixels;
    pixels.file_ = memfd_create("capture", MFD_CLOEXEC);
    if (pixels.file_ < 0 || ftruncate(pixels.file_, off_t(size)) != 0)
        return fail(std::string("메모리가 모자라요"));
    void* mapped = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, pixels.file_, 0);
    if (mapped == MAP_FAILED) return fail(std::string("메모리가 모자라요"));
    pixels.data_ = static_cast<uint8_t*>(mapped);
    pixels.size_ = size;
    return pixels;
}

// Swapping hands the old mapping and file to `other`, whose destructor releases them later. When
// the move constructor calls this, `other` is left with null and -1, which the destructor skips.
CapturedPixels& CapturedPixels::operator=(CapturedPixels&& other) noexcept {
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    std::swap(file_, other.file_);
    return *this;
}

CapturedPixels::~CapturedPixels() {
    if (data_) munmap(data_, size_);
    if (file_ >= 0) close(file_);
}

// ---- The windows' processes

namespace {

constexpr auto max_capture_time = 20s;  // per request, in case the child hangs
constexpr auto max_farewell = 3s;
constexpr std::string_view no_capture = "화면을 캡처하지 못했어요";

}  // namespace

// A window and its process.
struct RenderWindows::Window : std::enable_shared_from_this<Window> {
    using Captured = Result<bool, std::string>;  // false: the mark didn't appear

    Window(ChildProcess process, OnCommand command, std::function<void()> ended)
        : child(std::move(process)), on_command(std::move(command)), ended(std::move(ended)) {}

    ChildProcess child;
    const OnCommand on_command;
    std::mutex write_lock;        // protects messages, which must not mix
    std::mutex lock;              // protects the members below
    std::function<void()> ended;  // empty once it was closed
    std::map<uint64_t, std::promise<Captured>> captures;
    uint64_t last_id = 0;
    bool gone = false;

    // Writes the line and its bytes under one lock, as the child takes what follows a reply's line
    // for its body. If the line fails, the bytes aren't written.
    bool send(const JsonValue& message, std::string_view bytes = {}) {
        std::lock_guard guard(write_lock);
        return child.write(json_text(message) + "\n").value_or(false) && child.write(bytes).value_or(false);
    }

    // Runs on a thread of its own until the process ends.
    void listen() {
        std::string line;
        // A read error counts as the end, and lines that aren't JSON are skipped.
        while (child.read_line(line).value_or(ChildLine::End) != ChildLine::End) {
            if (const auto message = parse_json(line)) hear(*message);
        }
        // First the waiting captures fail and new ones are refused, then the callback runs. The
        // message "ended" leads only to the callback, as the child loads the page again and can
        // still capture.
        give_up();
        tell_of_end();
    }

    // A promise can be set only once, so the map is cleared: leave() and the listening thread both
    // come here, in either order.
    void give_up() {
        std::lock_guard guard(lock);
        gone = true;
        for (auto& [id, capture] : captures) capture.set_value(fail(std::string(no_capture)));
        captures.clear();
    }

    void tell_of_end() {
        std::unique_lock guard(lock);
        // Copied so that it runs without the lock. Otherwise a callback that closes this window
        // would block in leave(), which takes the same lock.
        const auto tell = ended;
        guard.unlock();
        if (tell) tell();
    }

    void hear(const JsonValue& message) {
        const std::string_view kind = text_at(message, {"is"});
        if (kind == "call") return run(message);
        if (kind == "captured") return finish(message);
        if (kind == "ended") tell_of_end();
    }

    // Taking the promise out of the map ensures that it is set only once. An id that timed out is
    // no longer there, so its late answer is ignored.
    void finish(const JsonValue& message) {
        std::lock_guard guard(lock);
        auto capture = captures.extract(whole_at(message, {"id"}));
        const std::string error(text_at(message, {"error"}));
        if (capture)
            capture.mapped().set_value(error.empty() ? Captured(message.find("done") != nullptr)
                                                     : fail(error));
    }

    void run(const JsonValue& message) {
        PageRequest request = {.name = std::string(text_at(message, {"name"})),
                               .window = std::string(text_at(message, {"window"})),
                               .unseen = true};
        request.upload.bytes = text_at(message, {"args"});
        // The answer keeps the window alive until it is sent, even if the window was closed
        // meanwhile. Replies may overtake each other on the workers, so the id ties them to their
        // calls.
        request.answer = [self = shared_from_this(),
                          id = whole_at(message, {"id"})](Answer<PagePayload> answer) {
            // Never on the main thread, as the child may be busy.
            run_on_worker([self, id, answer = std::move(answer)] { self->reply(id, answer); });
        };
        on_command(std::move(request));
    }

    // Errors and plain text are sent as JSON, bytes with their own type. The text [7,"#f00",1200],
    // for example, goes out with status 200 and size 15, followed by its 15 bytes.
    void reply(uint64_t id, const Answer<PagePayload>& answer) {
        const auto* bytes = answer ? std::get_if<PageBytes>(&*answer) : nullptr;
        const std::string body = !answer ? answer.error().json
                                 : bytes ? bytes->joined()
                                         : std::get<std::string>(*answer);
        send(JsonValue::Object{{"do", "reply"},
                               {"id", id},
                               {"status", answer ? 200 : 400},
                               {"type", bytes ? bytes->type : "application/json"},
                               {"size", body.size()}},
             body);
    }

    // Lets the process clean up before it ends.
    void leave() {
        std::unique_lock guard(lock);
        // Cleared first, so that the end of the process, which is wanted here, isn't reported.
        ended = nullptr;
        guard.unlock();
        give_up();
        // The farewell may take up to 3 s, so a separate thread waits for it and the caller goes
        // on at once.
        std::thread([self = shared_from_this()] {
            self->send(JsonValue::Object{{"do", "quit"}});
            self->child.wait_group(max_farewell);
            self->child.kill();
        }).detach();
    }
};

RenderWindows::RenderWindows(OnCommand command) : command_(std::move(command)) {}
RenderWindows::~RenderWindows() = default;

std::shared_ptr<RenderWindows::Window> RenderWindows::find(const std::string& label) const {
    std::lock_guard guard(lock_);
    const auto at = windows_.find(label);
    return at == windows_.end() ? nullptr : at->second;
}

// Returns once the request to open is written, not when the page has loaded. The first capture
// waits for that.
Result<void, std::string> RenderWindows::build_render_window(const std::string& label,
                                                             const std::string& page, uint32_t width,
                                                             uint32_t height, std::function<void()> ended,
                                                             Painting painting) {
    close_render_window(label);
    ChildCommand command = {.program = "/proc/self/exe", .input = true, .output = true};
    command.environment.push_back({render_process_variable, std::to_string(getpid())});
    auto child = start_child(command);
    if (!child) return fail(child.error().message());
    const auto window = std::make_shared<Window>(*std::move(child), command_, std::move(ended));
    std::thread([window] { window->listen(); }).detach();
    {
        std::lock_guard guard(lock_);
        windows_[label] = window;
    }
    const bool sent = window->send(JsonValue::Object{{"do", "open"},
                                                     {"window", label},
                                                     {"page", page},
                                                     {"width", width},
                                                     {"height", height},
                                                     {"flat", painting == Painting::Flat}});
    return sent ? Result<void, std::string>() : fail(std::string(no_capture));
}

void RenderWindows::size_render_window(const std::string& label, uint32_t width, uint32_t height) {
    if (const auto window = find(label))
        window->send(JsonValue::Object{{"do", "size"}, {"width", width}, {"height", height}});
}

void RenderWindows::close_render_window(const std::string& label) {
    std::unique_lock guard(lock_);
    const auto closed = windows_.extract(label);
    guard.unlock();
    if (closed) closed.mapped()->leave();
}

Result<std::optional<CapturedPixels>, std::string> RenderWindows::webview_capture_pixels(
    const std::string& label, uint32_t width, uint32_t height, uint16_t mark, CapturedPixels previous) {
    // Four bytes per pixel: 1200 x 700 takes 3,360,000. The cast comes first so that the product
    // isn't computed in 32 bits.
    const size_t size = size_t(width) * height * 4;
    if (previous.size() != size) previous = TRY(CapturedPixels::create(size));
    const auto window = find(label);
    if (!window) return fail(std::string(no_capture));
    // The check and the new promise share one lock with give_up(). Otherwise the process could end
    // between them, and the promise would wait for the full 20 s.
    std::unique_lock guard(window->lock);
    if (window->gone) return fail(std::string(no_capture));
    const uint64_t id = ++window->last_id;
    auto answer = window->captures[id].get_future();
    guard.unlock();
    window->send(JsonValue::Object{{"do", "capture"},
                                   {"id", id},
                                   {"width", width},
                                   {"height", height},
                                   {"mark", mark},
                                   {"file", previous.file()}});
    if (answer.wait_for(max_capture_time) != std::future_status::ready) {
        std::lock_guard its(window->lock);
        window->captures.erase(id);
        return fail(std::string("화면 캡처가 응답하지 않아요"));
    }
    const bool done = TRY(answer.get());
    // Without the mark, the buffer is released here, so the caller gets none back to reuse.
    return done ? std::optional(std::move(previous)) : std::nullopt;
}

}  // namespace app
