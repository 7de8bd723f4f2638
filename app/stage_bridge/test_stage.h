// A program with an open film and a drawing thread. Messages to its page are collected in a list.
#pragma once

#include <gmock/gmock.h>

#include <cstring>

#include "base/message.h"
#include "stage-doc/command/read.h"
#include "stage_bridge/bridge.h"

namespace app {

class TestStage {
  public:
    TestStage() : folder(make_folder()) {
        app.events.set_pages([this](PageMessage message) {
            std::lock_guard guard(lock_);
            messages_.push_back(std::move(message));
            came_.notify_all();
        });
        session = StageSession::create(folder).value();
        app.state.manage(session);
        bridge = std::make_shared<StageBridge>(app);
        app.state.manage(bridge);
    }
    ~TestStage() {
        bridge->stop();
        std::filesystem::remove_all(folder);
    }

    // Calls a command as a page does. Errors are returned as JSON.
    std::string call(std::string_view name, std::string args = "{}") {
        for (const CommandRow& row : commands) {
            if (row.name != name) continue;
            Caller caller{app, "main"};
            const auto answer = row.run(row, caller, Upload{.bytes = std::move(args), .args = {}});
            if (!answer) return "refused: " + answer.error().json;
            const auto* bytes = std::get_if<PageBytes>(&*answer);
            return bytes ? bytes->joined() : std::get<std::string>(*answer);
        }
        return "no such command";
    }

    // Applies commands in JSON to the newest revision.
    void edit(const std::string& commands) {
        const auto request = stage::parse_command_request(R"({"commands":[)" + commands + "]}");
        ASSERT_TRUE(request) << commands;
        const auto done = stage_session_request(app, *session, session->snapshot()->revision,
                                                session_request::Edit{*request});
        ASSERT_TRUE(done) << done.error().text();
    }
    // Adds a scene with the artboard "main".
    void add_scene(double seconds) {
        edit(stage::fill(R"({"op":"add_scene","id":"one","name":"","at":0,"duration":{},"placement":"push",)"
                         R"("new_artboard_id":"main"})",
                         seconds));
    }
    // Adds a solid at the upper left corner.
    void add_solid(std::string_view id, std::string_view color, int width = 1920, int height = 1080) {
        edit(stage::fill(R"({"op":"add_layer","id":"{}","artboard":"main","name":"","kind":{"type":"solid"},)"
                         R"("range":{"start":0,"end":4}})",
                         id));
        set(id, "fill.color", stage::quoted(color));
        set(id, "size.width", std::to_string(width));
        set(id, "size.height", std::to_string(height));
    }
    void set(std::string_view id, std::string_view prop, std::string_view value) {
        edit(stage::fill(R"({"op":"set_prop","path":{"target":"{}","prop":"{}"},"value":{}})", id, prop,
                         value));
    }

    // Returns the next message that fits and skips others. Gives up after `limit`.
    std::optional<PageMessage> next(const std::function<bool(const PageMessage&)>& fits,
                                    std::chrono::milliseconds limit = std::chrono::seconds(20)) {
        std::unique_lock guard(lock_);
        std::optional<PageMessage> found;
        came_.wait_for(guard, limit, [&] {
            while (!messages_.empty() && !found) {
                if (fits(messages_.front())) found = std::move(messages_.front());
                messages_.pop_front();
            }
            return found.has_value();
        });
        return found;
    }
    // Returns the next event of the viewer that contains this text.
    std::string next_event(std::string_view text) {
        const auto message = next([&](const PageMessage& message) {
            const auto* json = std::get_if<std::string>(&message.payload);
            return message.channel == 1 && json && json->contains(text);
        });
        return message ? std::get<std::string>(message->payload) : "nothing came";
    }
    // Returns the next frame from the frames channel.
    std::optional<PageBytes> next_frame(std::chrono::milliseconds limit = std::chrono::seconds(20)) {
        auto message = next([](const PageMessage& message) { return message.channel == 2; }, limit);
        if (!message) return std::nullopt;
        return std::get<PageBytes>(std::move(message->payload));
    }

    App app;
    std::filesystem::path folder;
    std::shared_ptr<StageSession> session;
    std::shared_ptr<StageBridge> bridge;
    std::span<const CommandRow> commands = stage_viewer_commands;

  private:
    static std::filesystem::path make_folder() {
        std::string name = std::filesystem::temp_directory_path() / "stage-test-XXXXXX";
        return mkdtemp(name.data());
    }

    std::mutex lock_;
    std::condition_variable came_;
    std::deque<PageMessage> messages_;
};

// Reads a number from a packet's header.
template <class T>
T head_value(const PageBytes& packet, size_t at) {
    T value;
    std::memcpy(&value, packet.head.data() + at, sizeof value);
    return value;
}

}  // namespace app
