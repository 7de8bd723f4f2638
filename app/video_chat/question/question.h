// Takes a question to the library and returns its answer.
#pragma once

#include "video_chat/reply/reply.h"

namespace app {

struct AskedQuestion {
    std::string text;  // trimmed
    std::vector<ChatHistoryEntry> history;
    std::string mcp = {};                    // the server that is asked; may be empty
    std::optional<std::string> stream = {};  // see ChatQuestion
    std::string profile = {};                // what is known about the user
};

// From this computer, or from the back end, whose reply is passed to the page unchanged.
using ChatAnswer = std::variant<ChatReply, stage::JsonValue>;
VideoAnswer<ChatAnswer> answer_chat(App& app, const AskedQuestion& asked);

// Returns nothing if only the back end can answer.
VideoAnswer<std::optional<ChatReply>> video_chat_task(App& app, const AskedQuestion& asked);

struct RewrittenQuestion {
    std::string text;    // with mistakes corrected
    std::string search;  // the words to search for
};
// Uses the earlier conversation to complete the question. Without a model, the question isn't changed.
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
