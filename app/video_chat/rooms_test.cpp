/*
 * Runs the chat room commands with JSON, as a page would, and compares their JSON results. The
 * steps build on each other: the IDs 1 to 3 come from the order of the first messages, and later
 * steps change and read those messages.
 */
#include "command/ask.h"
#include "video_chat/commands.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using testing::HasSubstr;

class Rooms : public TestVideos {
  protected:
    App app;

    std::string ask(std::string name, std::string args) {
        return ask_command(app, video_chat_commands, std::move(name), std::move(args));
    }
};

TEST_F(Rooms, KeepWhatWasSaid) {
    // `extra` is pasted in before the closing brace, so it must be empty or start with a comma.
    const auto log = [&](const char* room, const char* role, const char* body, const char* extra) {
        return ask("video_chat_log", std::string(R"({"room": ")") + room + R"(", "role": ")" + role +
                                         R"(", "body": ")" + body +
                                         R"(", "tools": ["찾음"], "createdAt": 7)" + extra + "}");
    };
    // The spaces around the room's name are dropped, so this message is in the same room as the
    // next ones.
    EXPECT_EQ(log(" video-brain ", "user", " 질문 ", ""), "1");
    EXPECT_EQ(log("video-brain", "agent", "답", R"(, "mcp": "m", "extra": {"found": 3})"), "2");
    EXPECT_EQ(log("video-brain", "agent", "답 2", R"(, "mcp": null, "extra": [1])"), "3");
    // Roles must match exactly, including their case.
    for (const char* role : {"User", "assistant"})
        EXPECT_EQ(log("video-brain", role, "a", ""), R"(refused "적을 수 없는 대화예요")");
    EXPECT_EQ(log("video-brain", "user", " ", ""), R"(refused "적을 수 없는 대화예요")");

    EXPECT_EQ(ask("video_chat_set_extra", R"({"id": 3, "extra": {"image": "a.png"}})"), "null");
    // The refused value must leave the image from the line before, which the history below shows.
    EXPECT_EQ(ask("video_chat_set_extra", R"({"id": 3, "extra": "x"})"), R"(refused "잘못된 값이에요")");
    // The limit of 2 leaves out message 1, and the older of the others comes first.
    EXPECT_EQ(
        ask("video_chat_history", R"({"room": "video-brain ", "limit": 2})"),
        R"([{"id":2,"role":"agent","body":"답","tools":["찾음"],"mcp":"m","created_at":7,"extra":{"found":3}},)"
        R"({"id":3,"role":"agent","body":"답 2","tools":["찾음"],"mcp":"","created_at":7,"extra":{"image":"a.png"}}])");
    // "?" is not JSON, so both columns are now unreadable, yet the messages must still be
    // returned.
    ASSERT_TRUE(database.run("UPDATE local_chat SET tools = '?', extra = '?'"));
    // The limit -1 is raised to 1, so the list starts with the newest message.
    EXPECT_THAT(
        ask("video_chat_history", R"({"room": "video-brain", "limit": -1})"),
        HasSubstr(
            R"([{"id":3,"role":"agent","body":"답 2","tools":[],"mcp":"","created_at":7,"extra":{}}])"));
}

}  // namespace
}  // namespace app
