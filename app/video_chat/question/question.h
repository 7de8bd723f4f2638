// From what a person asks the library to its answer.
#pragma once

#include "video_chat/reply/reply.h"

namespace app {

struct AskedQuestion {
    std::string text;  // without white space around it
    std::vector<ChatHistoryEntry> history;
    std::string mcp = {};                    // the server that is asked; empty: none
    std::optional<std::string> stream = {};  // see ChatQuestion
    std::string profile = {};                // what is known of the asker
};

// By this computer, or by the back end, whose reply the page gets as it came.
using ChatAnswer = std::variant<ChatReply, stage::JsonValue>;
VideoAnswer<ChatAnswer> answer_chat(App& app, const AskedQuestion& asked);

// None when only the back end can answer.
VideoAnswer<std::optional<ChatReply>> video_chat_task(App& app, const AskedQuestion& asked);

struct RewrittenQuestion {
    std::string text;    // without its slips
    std::string search;  // what to look up
};
// In the light of what was said before. Without a model it stays as it was.
RewrittenQuestion rewrite_question(App& app, const AskedQuestion& asked);

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::ChatAnswer> stage::json_form<app::ChatAnswer> = {{
    .read = nullptr,
    .write =
        [](const AnyJsonForm&, JsonWriter& out, const void* value) {
            std::visit([&](const auto& reply) { write_json(out, reply); },
                       *static_cast<const app::ChatAnswer*>(value));
        },
    .shape = JsonShape::Same,
    .inner = &json_form<app::ChatReply>,
}};
