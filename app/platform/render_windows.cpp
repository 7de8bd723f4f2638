#include "platform/render_windows.h"

#include <sys/mman.h>
#include <unistd.h>

#include <condition_variable>
#include <future>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "base/process.h"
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

// ---- The child process

namespace {

constexpr auto max_capture_time = 20s;  // of one question, should the child hang
constexpr auto max_farewell = 3s;

}  // namespace

struct RenderWindows::Pages : std::enable_shared_from_this<Pages> {
    using Captured = Result<bool, std::string>;  // false: not yet

    Pages(ChildProcess process, OnCommand command)
        : child(std::move(process)), on_command(std::move(command)) {}

    ChildProcess child;
    const OnCommand on_command;
    std::mutex write_lock;                                 // one message after the other
    std::mutex lock;                                       // for what follows
    std::map<std::string, std::function<void()>> windows;  // by label: who wants to know of their page's end
    std::map<uint64_t, std::promise<Captured>> captures;
    uint64_t last_id = 0;
    bool gone = false;

    bool send(const JsonValue& message, std::string_view bytes = {}) {
        std::lock_guard guard(write_lock);
        return child.write(json_text(message) + "\n").value_or(false) && child.write(bytes).value_or(false);
    }

    // On a thread of its own, as long as the child lives.
    void listen() {
        std::string line;
        while (child.read_line(line).value_or(ChildLine::End) != ChildLine::End) {
            if (const auto message = parse_json(line)) hear(*message);
        }
        std::unique_lock guard(lock);
        gone = true;
        for (auto& [id, capture] : captures) capture.set_value(fail(std::string("화면을 캡처하지 못했어요")));
        captures.clear();
        const auto ended = std::exchange(windows, {});
        guard.unlock();
        for (const auto& [label, tell] : ended) {
            if (tell) tell();
        }
    }

    void hear(const JsonValue& message) {
        const std::string_view kind = text_at(message, {"is"});
        if (kind == "call") return run(message);
        if (kind == "captured") return finish(message);
        if (kind != "ended") return;
        std::unique_lock guard(lock);
        const auto at = windows.find(std::string(text_at(message, {"window"})));
        const auto tell = at == windows.end() ? nullptr : at->second;
        guard.unlock();
        if (tell) tell();
    }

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
        request.answer = [pages = shared_from_this(),
                          id = whole_at(message, {"id"})](Answer<PagePayload> answer) {
            // Never on the main thread: the child may be busy.
            run_on_worker([pages, id, answer = std::move(answer)] { pages->reply(id, answer); });
        };
        on_command(std::move(request));
    }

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

    // Lets the child clean up behind itself.
    void leave() {
        std::thread([self = shared_from_this()] {
            self->send(JsonValue::Object{{"do", "quit"}});
            self->child.wait_group(max_farewell);
            self->child.kill();
        }).detach();
    }
};

RenderWindows::RenderWindows(OnCommand command) : command_(std::move(command)) {}
RenderWindows::~RenderWindows() = default;

std::shared_ptr<RenderWindows::Pages> RenderWindows::pages() const {
    std::lock_guard guard(lock_);
    return pages_;
}

Result<void, std::string> RenderWindows::build_render_window(const std::string& label,
                                                             const std::string& page, uint32_t width,
                                                             uint32_t height, std::function<void()> ended) {
    std::lock_guard guard(lock_);
    const auto is_gone = [&] {
        std::lock_guard its(pages_->lock);
        return pages_->gone;
    };
    if (!pages_ || is_gone()) {
        ChildCommand command = {.program = "/proc/self/exe", .input = true, .output = true};
        command.environment.push_back({render_process_variable, std::to_string(getpid())});
        auto child = start_child(command);
        if (!child) return fail(child.error().message());
        pages_ = std::make_shared<Pages>(*std::move(child), command_);
        std::thread([pages = pages_] { pages->listen(); }).detach();
    }
    {
        std::lock_guard its(pages_->lock);
        pages_->windows[label] = std::move(ended);
    }
    const bool sent = pages_->send(JsonValue::Object{
        {"do", "open"}, {"window", label}, {"page", page}, {"width", width}, {"height", height}});
    return sent ? Result<void, std::string>() : fail(std::string("화면을 캡처하지 못했어요"));
}

void RenderWindows::size_render_window(const std::string& label, uint32_t width, uint32_t height) {
    if (const auto open = pages()) {
        open->send(
            JsonValue::Object{{"do", "size"}, {"window", label}, {"width", width}, {"height", height}});
    }
}

void RenderWindows::close_render_window(const std::string& label) {
    std::lock_guard guard(lock_);
    if (!pages_) return;
    std::unique_lock its(pages_->lock);
    if (!pages_->windows.erase(label) && !pages_->gone) return;
    const bool is_last = pages_->windows.empty();
    its.unlock();
    if (is_last) return std::exchange(pages_, nullptr)->leave();
    pages_->send(JsonValue::Object{{"do", "close"}, {"window", label}});
}

Result<std::optional<CapturedPixels>, std::string> RenderWindows::webview_capture_pixels(
    const std::string& label, uint32_t width, uint32_t height, uint16_t mark, CapturedPixels previous) {
    const size_t size = size_t(width) * height * 4;
    if (previous.size() != size) previous = TRY(CapturedPixels::create(size));
    const auto open = pages();
    if (!open) return fail(std::string("화면을 캡처하지 못했어요"));
    std::unique_lock guard(open->lock);
    if (open->gone) return fail(std::string("화면을 캡처하지 못했어요"));
    const uint64_t id = ++open->last_id;
    auto answer = open->captures[id].get_future();
    guard.unlock();
    open->send(JsonValue::Object{{"do", "capture"},
                                 {"id", id},
                                 {"window", label},
                                 {"width", width},
                                 {"height", height},
                                 {"mark", mark},
                                 {"file", previous.file()}});
    if (answer.wait_for(max_capture_time) != std::future_status::ready) {
        std::lock_guard its(open->lock);
        open->captures.erase(id);
        return fail(std::string("화면 캡처가 응답하지 않아요"));
    }
    const bool done = TRY(answer.get());
    return done ? std::optional(std::move(previous)) : std::nullopt;
}

}  // namespace app
