// Asks a model for the chat's answers and prepares them for the page.
#pragma once

#include <chrono>

#include "video_chat/reply/markers.h"
#include "video_chat/reply/talk.h"
#include "video_chat/reply/terms.h"
#include "video_steps/step.h"

namespace app {

struct ChatReply {
    std::string answer;
    std::vector<stage::JsonValue> sources = {};  // pages expect this, although it is empty
    uint64_t found = 0, videos = 0;  // the number of texts that the model saw, and of their videos
    std::string model = {};
    bool knowledge = false;  // answered from a server's notes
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

// Used by all steps of the chat.
VideoAnswer<AiClient> new_chat_client(App& app);

// Shows the page an answer while it is written.
struct ChatDeltaContext {
    const ChatQuestion& question;
    std::optional<std::chrono::steady_clock::time_point> last_delta = {};
    bool marker_seen = false;
};
// Sends "video-chat-delta" with the part of `text` that can be shown already.
void emit_chat_delta(ChatDeltaContext& context, std::string_view text);

// Returns the answer with its markers. `step` must ask for a text "answer".
VideoAnswer<std::string> request_chat_answer(const ChatQuestion& question, const AiClient& client,
                                             const AiStep& step, std::string prompt);

// Adds what every reply has: explained words, outfits, and questions back.
ChatReply complete_reply(const ChatQuestion& question, const AiClient& client, std::string answer,
                         std::string_view written, std::optional<AskPrompt> ask);

}  // namespace app
