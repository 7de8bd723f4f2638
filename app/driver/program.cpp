#include "driver/program.h"

#include <algorithm>
#include <future>

#include "agents/run_registry.h"
#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "editor_mcp/state.h"
#include "media/server.h"
#include "platform/testing.h"
#include "shell/lifecycle.h"
#include "stage_bridge/thread.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

// Limits what is kept if a viewer is forgotten and plays for an hour.
constexpr size_t max_messages = 100000, max_pictures = 100;

std::string text_of(const JsonValue& request, std::string_view name, std::string_view otherwise = "") {
    return std::string(text_at(request, {name}, otherwise));
}

// Encodes the text for a header.
std::string percent_encoded(std::string_view text) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string encoded;
    for (const char c : text) {
        if (c >= ' ' && c <= '~' && c != '%')
            encoded += c;
        else
            encoded += {'%', digits[uint8_t(c) >> 4], digits[uint8_t(c) & 15]};
    }
    return encoded;
}

std::string describe(const PagePayload& payload) {
    if (const auto* json = std::get_if<std::string>(&payload)) return "\"payload\":" + *json;
    return "\"base64\":" + json_text(base64_text(std::get<PageBytes>(payload).joined()));
}

std::string describe(const PageMessage& message) {
    const std::string source =
        message.channel ? fill("\"channel\":{}", *message.channel) : "\"event\":" + json_text(message.event);
    return "{" + source + "," + describe(message.payload) + "}";
}

// Describes an answer that consists of bytes.
Result<std::string, std::string> describe(const PageBytes& bytes, const std::string& file) {
    const std::string all = bytes.joined();
    std::string content = ",\"base64\":";
    if (file.empty()) {
        content += json_text(base64_text(all));
    } else if (const auto written = write_file(file, all); !written) {
        return fail(json_text(written.error()));
    }
    return fill("{\"type\":{},\"size\":{}{}}", json_text(bytes.type), all.size(),
                file.empty() ? content : "");
}

std::vector<std::filesystem::path> paths_in(const JsonValue& request) {
    std::vector<std::filesystem::path> files;
    for (const JsonValue& path : list_at(request, {"paths"})) {
        if (const auto* text = path.get<std::string>()) files.emplace_back(*text);
    }
    return files;
}

}  // namespace

Driver::Driver(App& app) : app_(app) {
    app.events.watch_pages([this](const PageMessage& message) {
        std::lock_guard guard(lock_);
        if (!keeps_messages_) return;
        if (messages_.size() == max_messages) messages_.pop_front();
        messages_.push_back(message);
        const auto has_picture = [](const PageMessage& message) {
            const auto* bytes = std::get_if<PageBytes>(&message.payload);
            return bytes && bytes->pixels;
        };
        if (!has_picture(message) || ++pictures_ <= max_pictures) return heard_.notify_all();
        const auto oldest = std::ranges::find_if(messages_, has_picture);
        std::get<PageBytes>(oldest->payload).pixels = nullptr;
        heard_.notify_all();
    });
}

std::string Driver::answer(std::string_view line) {
    const auto request = parse_json(line);
    const Done done = request ? carry_out(*request) : fail(json_text(request.error().message));
    return done ? "{\"ok\":" + *done + "}" : "{\"error\":" + done.error() + "}";
}

Driver::Done Driver::carry_out(const JsonValue& request) {
    const std::pair<std::string_view, Done (Driver::*)(const JsonValue&)> requests[] = {
        {"call", &Driver::call},           {"events", &Driver::events},   {"dialog", &Driver::dialog},
        {"script", &Driver::script},       {"key", &Driver::key},         {"pointer", &Driver::pointer},
        {"picture", &Driver::picture},     {"quit", &Driver::quit},       {"info", &Driver::info},
        {"agent_run", &Driver::agent_run}, {"measure", &Driver::measure}, {"shown", &Driver::shown},
        {"copy", &Driver::copy},           {"unplug", &Driver::unplug},
    };
    const std::string name = text_of(request, "do");
    for (const auto& [known, run] : requests) {
        if (name == known) return (this->*run)(request);
    }
    return fail(json_text("unknown request: " + name));
}

// Calls a command as a window's page would.
Driver::Done Driver::call(const JsonValue& request) {
    PageRequest sent = {.name = text_of(request, "name"), .window = text_of(request, "window", "main")};
    const JsonValue* args = request.find("args");
    const std::string file = text_of(request, "bytes");
    if (!file.empty()) {
        auto bytes = read_file(file);
        if (!bytes) return fail(json_text(bytes.error()));
        sent.is_json = false;
        sent.upload = {
            .bytes = *std::move(bytes),
            .args = text_of(request, "x-design-args", args ? percent_encoded(json_text(*args)) : "{}")};
    } else if (args) {
        sent.upload.bytes = json_text(*args);
    }
    const auto answer = std::make_shared<std::promise<Answer<PagePayload>>>();
    sent.answer = [answer](Answer<PagePayload> given) { answer->set_value(std::move(given)); };
    const bool of_shell = shell_operations().find(sent.name) != nullptr;
    app_.state.find<Platform>()->on_main([this, of_shell, sent = std::move(sent)]() mutable {
        of_shell ? answer_operation(app_, std::move(sent)) : app_commands().handle(app_, std::move(sent));
    });
    const Answer<PagePayload> given = answer->get_future().get();
    if (!given) return fail(given.error().json);
    const auto* json = std::get_if<std::string>(&*given);
    return json ? Done(*json) : describe(std::get<PageBytes>(*given), text_of(request, "out"));
}

Driver::Done Driver::events(const JsonValue& request) {
    const std::string until = text_of(request, "until");
    const auto came = [&] {
        return until.empty() ? !messages_.empty()
                             : std::ranges::find(messages_, until, &PageMessage::event) != messages_.end();
    };
    std::unique_lock guard(lock_);
    heard_.wait_for(guard, std::chrono::duration<double>(json_at(request, {"wait"}).number().value_or(0)),
                    came);
    std::string list;
    for (const PageMessage& message : messages_) list += (list.empty() ? "" : ",") + describe(message);
    messages_.clear();
    pictures_ = 0;
    return "[" + list + "]";
}

Driver::Done Driver::dialog(const JsonValue& request) {
    app_.state.find<Platform>()->answer_next_question(paths_in(request));
    return "null";
}

Driver::Done Driver::copy(const JsonValue& request) {
    const auto done = copy_files(app_, paths_in(request));
    return done ? Done("null") : fail(json_text(done.error()));
}

Driver::Done Driver::script(const JsonValue& request) {
    auto value = run_script(app_, text_of(request, "window", "main"), text_of(request, "text"));
    if (!value) return fail(json_text(value.error()));
    return *std::move(value);
}

Driver::Done Driver::key(const JsonValue& request) {
    const auto done = press_keys(app_, text_of(request, "window", "main"), text_of(request, "keys"));
    return done ? Done("null") : fail(json_text(done.error()));
}

// [x, y] moves the pointer; [x, y, "down"] and [x, y, "up"] also press and release the button.
Driver::Done Driver::pointer(const JsonValue& request) {
    std::vector<PointerStep> steps;
    for (const JsonValue& each : list_at(request, {"steps"})) {
        const auto* step = each.get<JsonValue::Array>();
        if (!step || step->size() < 2) return fail(json_text("a step is [x, y] or [x, y, \"down\"]"));
        const auto* action = step->size() > 2 ? (*step)[2].get<std::string>() : nullptr;
        steps.push_back({.x = (*step)[0].number().value_or(0),
                         .y = (*step)[1].number().value_or(0),
                         .action = action ? *action : ""});
    }
    const auto done = move_pointer(app_, text_of(request, "window", "main"), steps);
    return done ? Done("null") : fail(json_text(done.error()));
}

Driver::Done Driver::unplug(const JsonValue& request) {
    const auto done = lose_monitor(app_, text_of(request, "window", "main"));
    return done ? Done("null") : fail(json_text(done.error()));
}

Driver::Done Driver::picture(const JsonValue& request) {
    const auto png = app_.state.find<Platform>()->capture_window(text_of(request, "window", "main"));
    if (!png) return fail(json_text(png.error()));
    const auto written = write_file(text_of(request, "out"), *png);
    return written ? Done("null") : fail(json_text(written.error()));
}

// Simulates an agent that a person started on the open film: {"id": …, "info": {…}}. Its calls go to
// /mcp/stage/ID.
Driver::Done Driver::agent_run(const JsonValue& request) {
    const auto runs = app_.state.find<AgentRunRegistry>();
    const std::string id = text_of(request, "id");
    runs->set_info(id, runs->insert(id, ChatSurface::Stage), json_at(request, {"info"}));
    return "null";
}

// Stops keeping messages, whose frames would fill the memory. With "ready" the viewer draws nothing new, but
// shows the current frame again and again.
Driver::Done Driver::measure(const JsonValue& request) {
    {
        std::lock_guard guard(lock_);
        keeps_messages_ = false;
        messages_.clear();
    }
    const bool ready = request.find("ready") != nullptr;
    app_.state.find<StageBridge>()->send([ready](DrawingThreadState& state) {
        state.ready_frame.reset();
        auto frame =
            ready ? render_document_frame(state, state.current_frame, false) : fail(StageThreadError());
        if (frame) state.ready_frame = *std::move(frame);
    });
    return "null";
}

// Returns when the main window showed new pictures of the film, in milliseconds since 1970.
Driver::Done Driver::shown(const JsonValue&) {
    const auto times = shown_pictures();
    return json_text(JsonValue(JsonValue::Array(times.begin(), times.end())));
}

Driver::Done Driver::quit(const JsonValue&) {
    request_exit(app_);
    const auto lifecycle = app_.state.find<Lifecycle>();
    while (!lifecycle->app_quitting) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return "null";
}

Driver::Done Driver::info(const JsonValue&) {
    const auto platform = app_.state.find<Platform>();
    std::promise<JsonValue::Array> labels;
    platform->on_main([&] {
        const auto windows = platform->window_labels();
        labels.set_value({windows.begin(), windows.end()});
    });
    const auto agents = editor_mcp_state(app_);
    std::unique_lock guard(agents->lock);
    const uint16_t port = agents->port;
    guard.unlock();
    const auto address = [](uint16_t port) {
        return port ? JsonValue(fill("http://127.0.0.1:{}", port)) : JsonValue();
    };
    return json_text(JsonValue::Object{{"data", app_data_dir().value_or("").string()},
                                       {"mcp", address(port)},
                                       {"media", address(media_server_port())},
                                       {"windows", labels.get_future().get()}});
}

}  // namespace app
