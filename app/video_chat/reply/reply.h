// How a model writes an answer of the chat, and what the page gets of it.
#pragma once

#include <chrono>

#include "video_chat/reply/markers.h"
#include "video_chat/reply/talk.h"
#include "video_chat/reply/terms.h"
#include "video_steps/step.h"

namespace app {

struct ChatReply {
    std::string answer;
    std::vector<stage::JsonValue> sources = {};  // pages expect it, though it is empty
    uint64_t found = 0, videos = 0;              // texts that the model saw, and videos that they come from
    std::string model = {};
    bool knowledge = false;  // a server's notes answered
    std::vector<std::string> suggestions = {};
    std::vector<GlossaryTerm> terms = {};
    std::optional<AskPrompt> ask = {};
    std::vector<Outfit> outfits = {};
    bool local = true;
};
constexpr auto json_record(ChatReply*) {
    using R = ChatReply;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "ChatReply", json_member<&R::answer>("answer", Required),
        json_member<&R::sources>("sources", Required), json_member<&R::found>("found", Required),
        json_member<&R::videos>("videos", Required), json_member<&R::model>("model", Required),
        json_member<&R::knowledge>("knowledge", Required),
        json_member<&R::suggestions>("suggestions", Required), json_member<&R::terms>("terms", Required),
        json_member<&R::ask>("ask", Required), json_member<&R::outfits>("outfits", Required),
        json_member<&R::local>("local", Required));
}

inline constexpr std::string_view no_chat_answer = "답을 만들지 못했어요. 잠시 뒤 다시 해 주세요";

// For all steps of the chat.
VideoAnswer<AiClient> new_chat_client(App& app);

// Shows a page its answer while it grows.
struct ChatDeltaContext {
    const ChatQuestion& question;
    std::optional<std::chrono::steady_clock::time_point> last_delta = {};
    bool marker_seen = false;
};
// "video-chat-delta": all that can be seen so far of `text`, the answer as it was written.
void emit_chat_delta(ChatDeltaContext& context, std::string_view text);

// The answer as the model wrote it, with its markers. `step` asks for a text "answer".
VideoAnswer<std::string> request_chat_answer(const ChatQuestion& question, const AiClient& client,
                                             const AiStep& step, std::string prompt);

// With what belongs to every reply: words explained, outfits, and what the model asks back.
ChatReply complete_reply(const ChatQuestion& question, const AiClient& client, std::string answer,
                         std::string_view written, std::optional<AskPrompt> ask);

}  // namespace app
