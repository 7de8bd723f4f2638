// Tests how agents are started, and that read-only conversations give them nothing more.
#include "agent_chat/command_line.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>

#include "agent_chat/tool_lists.h"
#include "base/message.h"
#include "editor_mcp/catalogue.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
using testing::Not;
using Words = std::vector<std::string>;

AgentCommand command_for(std::string_view provider, SendRequest request, std::string_view model = "m",
                         std::optional<std::string> resume = {}) {
    const CliAccount account = {.id = "a",
                                .provider = std::string(provider),
                                .label = {},
                                .profile_dir = "/p",
                                .model = {},
                                .email = {},
                                .plan = {},
                                .status_note = {}};
    const bool has_tools = request.surface != ChatSurface::Html;
    auto command = chat_command({.request = request,
                                 .account = account,
                                 .program = "/bin/agy",
                                 .model = std::string(model),
                                 .effort = "high",
                                 .workspace = "/w",
                                 .mcp_url = has_tools ? "http://x/mcp" : "",
                                 .resume = resume});
    EXPECT_TRUE(command) << command.error();
    return *std::move(command);
}
std::string joined(const AgentCommand& command) {
    std::string text;
    for (const std::string& word : command.child.arguments) text += word + "|";
    return text;
}

SendRequest request_on(ChatSurface surface, bool read_only = false) {
    return {
        .run_id = "r", .prompt = "-ask", .read_only = read_only, .system = " be kind ", .surface = surface};
}

TEST(ChatCommand, EachAgentGetsOurToolsAndNoOthers) {
    SendRequest request = request_on(ChatSurface::App);
    EXPECT_EQ(joined(command_for("codex", request, "default", "th")),
              "exec|-s|read-only|-C|/"
              "w|resume|th|--json|--skip-git-repo-check|-c|model_reasoning_effort=\"high\"|-c|"
              "model_reasoning_summary=\"auto\"|--disable|shell_tool|-c|mcp_servers.mivex-editor.url=\"http:/"
              "/x/mcp\"|-c|"
              "mcp_servers.mivex-editor.default_tools_approval_mode=\"approve\"|-|");
    EXPECT_EQ(
        joined(command_for("claude", request, "", "s")),
        "-p|--output-format|stream-json|--include-partial-messages|--verbose|--model|claude-opus-5-5|--"
        "effort|high|"
        "--permission-mode|dontAsk|--strict-mcp-config|--setting-sources||--mcp-config|"
        R"({"mcpServers":{"mivex-editor":{"type":"http","url":"http://x/mcp"}}}|--settings|{"showThinkingSummaries":true}|)"
        "--system-prompt| be kind |--tools||--allowedTools|mcp__mivex-editor|--resume|s|");
    EXPECT_THAT(joined(command_for("gemini", request, "", "c")),
                HasSubstr("|--effort|high|--conversation|c|-p|\n-ask|"));

    request.images = {"/w/attachments/1.png"};
    EXPECT_THAT(
        joined(command_for("claude", request)),
        HasSubstr("|--tools|Read|--allowedTools|mcp__mivex-editor|--allowedTools|Read(//w/attachments/**)|"));
    EXPECT_THAT(*command_for("claude", request).child.input_text,
                HasSubstr("- /w/attachments/1.png\n\n-ask"));
    EXPECT_THAT(joined(command_for("codex", request)), HasSubstr("|-m|m|-i|/w/attachments/1.png|-|"));
}

TEST(ChatCommand, WhoOnlyReadsIsToldWhichTools) {
    for (const ChatSurface surface : {ChatSurface::Stage, ChatSurface::Design}) {
        const SendRequest request = request_on(surface, true);
        const std::string claude = joined(command_for("claude", request));
        const std::string codex = joined(command_for("codex", request));
        const std::string agy = joined(command_for("gemini", request));
        EXPECT_THAT(claude, Not(HasSubstr("|mcp__mivex-editor|")));
        for (std::string_view tool : reading_tools(surface)) {
            EXPECT_THAT(claude, HasSubstr(fill("|--allowedTools|mcp__mivex-editor__{}|", tool)));
            EXPECT_THAT(codex, HasSubstr(fill("\"{}\"", tool)));
            EXPECT_THAT(agy, Not(HasSubstr(fill("mivex-editor/{})", tool))));
        }
        for (std::string_view tool : changing_tools(surface)) {
            EXPECT_THAT(claude + codex, Not(HasSubstr(fill("{}|", tool))));
            EXPECT_THAT(agy, HasSubstr(fill("mcp(mivex-editor/{})", tool)));
        }
    }
    const SendRequest html = request_on(ChatSurface::Html);
    EXPECT_THAT(joined(command_for("claude", html)), HasSubstr(R"({"mcpServers":{}})"));
    EXPECT_THAT(joined(command_for("codex", html)), HasSubstr("mcp_servers.mivex-editor.enabled=false"));
    EXPECT_THAT(joined(command_for("gemini", html)), HasSubstr(R"-("mcp(mivex-editor/*)"]})-"));
}

// Otherwise two chats would read each other's address, and thereby get each other's rights.
TEST(ChatCommand, AgyHasAFolderForEachChat) {
    SendRequest one = request_on(ChatSurface::Stage), other = one;
    one.chat_id = "1", other.chat_id = "2";
    const AgentCommand command = command_for("gemini", one);
    EXPECT_EQ(command.child.folder, command_for("gemini", one).child.folder);
    EXPECT_NE(command.child.folder, command_for("gemini", other).child.folder);
    EXPECT_THAT(command.files.at(0).content, HasSubstr("http://x/mcp"));
}

// A tool that is missing from the lists would be open to agents that may only read.
TEST(ChatCommand, EveryToolOfTheEditorIsInOneOfTheLists) {
    Words listed, known;
    for (auto tools : {reading_tools(ChatSurface::App), changing_tools(ChatSurface::App)}) {
        listed.insert(listed.end(), tools.begin(), tools.end());
    }
    for (const JsonValue& tool : editor_mcp_tool_catalog()) {
        known.push_back(*tool.find("name")->get<std::string>());
    }
    EXPECT_THAT(listed, testing::UnorderedElementsAreArray(known));
}

TEST(ChatCommand, OnlyPlainIdsAreResumed) {
    EXPECT_TRUE(is_session_id("a-B_9"));
    for (const char* id : {"", "-a", "a b", "a/b", "é"}) EXPECT_FALSE(is_session_id(id)) << id;
}

}  // namespace
}  // namespace app
