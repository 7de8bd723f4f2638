// Tests how the output of agents becomes a conversation.
#include "agent_chat/lines/lines.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "base/message.h"
#include "files/test_folder.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;

// The events, each as "kind {payload}".
struct Heard {
    std::vector<std::string> events;
    // The lambda holds the address of this object and writes to its events. A copied state would
    // still write to the first object, which is why copying is deleted below.
    AgentStreamState state = {.emit = [this](std::string_view kind, JsonValue::Object payload) {
        events.push_back(std::string(kind) + " " + json_text(payload));
    }};
    Heard() = default;
    Heard(const Heard&) = delete;

    // All lines go to the same state, so a later call continues the conversation of an earlier
    // one.
    void read(std::string_view provider, std::initializer_list<std::string_view> lines) {
        for (std::string_view line : lines) read_agent_line(state, provider, line);
    }
};

// Covers one whole answer: thinking, a tool call, its result, text and the final line. Three lines
// that can't be read, among them a lone \xff byte and an empty line, must be passed over without
// an event.
TEST(AgentLines, ClaudeSpeaksInPartsAndCallsToolsTwice) {
    Heard heard;
    heard.read(
        "claude",
        {R"({"type":"system","subtype":"init","session_id":"s1"})", "no JSON", "\xff", "",
         R"({"type":"stream_event","event":{"type":"message_start"}})",
         R"({"type":"stream_event","event":{"type":"content_block_start","content_block":{"type":"thinking"}}})",
         R"({"type":"stream_event","event":{"type":"content_block_delta","delta":{"type":"thinking_delta","thinking":"hm"}}})",
         R"({"type":"stream_event","event":{"type":"message_delta","usage":{"output_tokens_details":{"thinking_tokens":7}}}})",
         R"({"type":"stream_event","event":{"type":"content_block_start","content_block":{"type":"tool_use","id":"t","name":"mcp__mivex-editor__stage_get"}}})",
         R"({"type":"assistant","message":{"content":[{"type":"text","text":"again"},{"type":"tool_use","id":"t","name":"mcp__mivex-editor__stage_get","input":{"id":"a"}}]}})",
         R"({"type":"user","message":{"content":[{"type":"tool_result","tool_use_id":"t","content":[{"type":"text","text":"x"},{"type":"text","text":"y"},{"type":"image","source":{"data":"QQ==","media_type":"image/png"}},{"type":"image","data":"Qg=="}]}]}})",
         R"({"type":"stream_event","event":{"type":"content_block_delta","delta":{"type":"text_delta","text":"Done"}}})",
         R"({"type":"result","subtype":"success","usage":{"input_tokens":3,"output_tokens":4}})"});
    // ElementsAre demands exactly these events in this order, so it also proves what is absent:
    // the text "again" from the whole message isn't sent. The tool appears twice under one id,
    // first with null arguments and then with the complete ones. The 7 thinking tokens are sent
    // because the message had exactly one thinking block. The second picture names no type and so
    // becomes JPEG.
    EXPECT_THAT(
        heard.events,
        ElementsAre(
            "thinking_start {}", R"(thinking {"delta":"hm"})", R"(thinking_tokens {"tokens":7})",
            R"(tool {"args":null,"id":"t","name":"stage_get"})",
            R"(tool {"args":{"id":"a"},"id":"t","name":"stage_get"})",
            R"(tool_done {"id":"t","images":["data:image/png;base64,QQ==","data:image/jpeg;base64,Qg=="],"ok":true,"text":"x\ny"})",
            R"(text {"delta":"Done"})"));
    EXPECT_EQ(heard.state.session_id, "s1");
    // The result line has no cache count, hence the null.
    EXPECT_EQ(json_text(heard.state.usage), R"({"cached":null,"input":3,"output":4})");
    EXPECT_TRUE(heard.state.finished && heard.state.got_output && !heard.state.error);
}

// Item 1 is reported at its start and its end, while item 2 comes only as finished and names no
// tool.
TEST(AgentLines, CodexTellsOfFinishedItems) {
    Heard heard;
    heard.read(
        "codex",
        {R"({"type":"thread.started","thread_id":"th"})",
         R"({"type":"item.completed","item":{"type":"reasoning","text":" why "}})",
         R"({"type":"item.started","item":{"id":"1","type":"mcp_tool_call","tool":"look","arguments":{}}})",
         R"({"type":"item.completed","item":{"id":"1","type":"mcp_tool_call","tool":"look","arguments":{},"result":{"isError":true,"content":[]}}})",
         R"({"type":"item.completed","item":{"id":"2","type":"mcp_tool_call","error":{"message":"no"}}})",
         R"({"type":"item.completed","item":{"type":"agent_message","text":"  "}})",
         R"({"type":"turn.completed","usage":{"cached_input_tokens":9}})"});
    // The reasoning is trimmed from " why " to "why". Item 1 failed without any text, so the
    // general message stands in; item 2 brings its own message "no", and its missing tool name
    // becomes "tool". The blank agent message still sends its two line breaks.
    EXPECT_THAT(heard.events,
                ElementsAre(R"(thought {"before_text":false,"text":"why","tokens":0})",
                            R"(tool {"args":{},"id":"1","name":"look"})",
                            R"(tool {"args":{},"id":"1","name":"look"})",
                            R"(tool_done {"id":"1","images":[],"ok":false,"text":"도구 실행에 실패했어요"})",
                            R"(tool {"args":null,"id":"2","name":"tool"})",
                            R"(tool_done {"id":"2","images":[],"ok":false,"text":"no"})",
                            R"(text {"delta":"\n\n"})"));
    EXPECT_EQ(heard.state.session_id, "th");
    EXPECT_EQ(json_text(heard.state.usage), R"({"cached":9,"input":null,"output":null})");
}

// An agent's answer may name any file, but only its own pictures may be read.
using AgyLines = InFolder;
// Offers five pictures to the reader, of which only a.png may be loaded; each of the others is
// turned down by a different check.
TEST_F(AgyLines, ShowThePicturesOfTheAgentsOwnFolderAlone) {
    namespace fs = std::filesystem;
    const fs::path brain = folder / "home/.gemini/antigravity-cli/brain";
    // Contains the same folder names but lies outside the home that is set below, so a check of
    // the path's text alone would let it through.
    const fs::path other = folder / "other/.gemini/antigravity-cli/brain";
    fs::create_directories(brain);
    fs::create_directories(other);
    // a.gif exists in the right folder, so it can only be refused for its ending. The content "A"
    // is "QQ==" in Base64, which the expected picture shows.
    for (const fs::path& file : {brain / "a.png", brain / "a.gif", other / "b.png"}) {
        ASSERT_TRUE(write_file(file, "A"));
    }
    // The link's own path looks right, and only resolving it reveals that it leads out of home.
    fs::create_symlink(other / "b.png", brain / "link.png");

    Heard heard;
    // Must be set before the lines are read, as take_pictures gets the folder from the state.
    heard.state.home = folder / "home";
    std::string output = "seen";
    for (const fs::path& file :
         {brain / "a.png", brain / "a.gif", other / "b.png", brain / "link.png", brain / "gone.png"}) {
        // Each name stands on a line of its own, the form that take_pictures looks for. gone.png
        // was never written, so resolving its path fails.
        output += fill("\n[Resource offloaded to file://{}]", file.native());
    }
    // json_text quotes the output and escapes its line breaks, so the whole step remains one line
    // of JSON. It fills the braces after "output".
    const std::string done = fill(
        R"({"event":"step_update","step_update":{"step_type":"tool","state":"DONE","step_index":3,"conversation_id":"c","tool_info":{"name":"call_mcp_tool","parameters":{"ToolName":"look","Arguments":{"x":1}},"output":{}}}})",
        json_text(output));
    heard.read(
        "gemini",
        {R"({"event":"init","conversation_id":"c"})", done,
         R"({"event":"step_update","step_update":{"step_type":"tool","tool_info":{"name":"view","parameters":{"Path":"/x/.gemini/antigravity-cli/brain/1"}}}})",
         R"({"event":"step_update","step_update":{"step_type":"agent_response","step_index":4,"text_delta":"a"}})",
         R"({"event":"step_update","step_update":{"step_type":"agent_response","step_index":4,"text_delta":"b"}})",
         R"({"event":"step_update","step_update":{"step_type":"agent_response","step_index":5,"text_delta":"c"}})",
         R"({"event":"result","result":{"status":"FAILED","error":"","response":"text"}})"});
    // All five picture lines are gone from the text, including those whose pictures were refused.
    // The "view" tool leaves no event, since its Path lies in the agent's notes. Steps 4, 4 and 5
    // give two text_start events, with "a" and "b" under the first.
    EXPECT_THAT(
        heard.events,
        ElementsAre(
            R"(tool {"args":{"x":1},"id":"c:3","name":"look"})",
            R"(tool_done {"id":"c:3","images":["data:image/png;base64,QQ=="],"ok":true,"text":"seen"})",
            "text_start {}", R"(text {"delta":"a"})", R"(text {"delta":"b"})", "text_start {}",
            R"(text {"delta":"c"})"));
    // The error is present but empty, so the general message is used and not the response "text".
    EXPECT_EQ(heard.state.error, "Antigravity CLI 실행에 실패했어요");
}

// Each case is a single final line. Claude's result text comes before its list of errors, and the
// general message is the last resort. The Gemini case has no status, which counts as a failure,
// and no error, so its response is told instead.
TEST(AgentLines, FailuresAreToldInTheAgentsWords) {
    const struct {
        std::string_view provider, line, error;
    } cases[] = {
        {"claude", R"({"type":"result","subtype":"error_max_turns","errors":["too long"]})", "too long"},
        {"claude", R"({"type":"result","is_error":true,"result":"usage limit"})", "usage limit"},
        {"claude", R"({"type":"result","is_error":true})", "Claude CLI 실행에 실패했어요"},
        {"codex", R"({"type":"turn.failed","error":{"message":"no"}})", "no"},
        {"codex", R"({"type":"turn.failed"})", "Codex CLI 실행에 실패했어요"},
        {"gemini", R"({"event":"result","result":{"response":"sorry"}})", "sorry"},
    };
    for (const auto& [provider, line, error] : cases) {
        // A new state for each case, so that an error from the case before can't make this one
        // pass.
        Heard heard;
        heard.read(provider, {line});
        EXPECT_EQ(heard.state.error, error);
        // A failure also ends the attempt's output, so finished has to be set along with the
        // error.
        EXPECT_TRUE(heard.state.finished);
    }
}

}  // namespace
}  // namespace app
