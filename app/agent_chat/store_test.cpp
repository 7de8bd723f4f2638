#include "agent_chat/store.h"

#include <gmock/gmock.h>

#include "agent_chat/attachments.h"
#include "agent_chat/events.h"
#include "base/message.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
namespace fs = std::filesystem;

class Chats : public InFolder {
  protected:
    Chats() { set_app_data_dir(folder); }

    static void save(const std::string& id, const std::string& body) {
        ASSERT_TRUE(save_agent_chat(id, "title", *parse_json(body)));
    }
    static std::string load(const std::string& id, std::vector<std::string> running = {}) {
        const auto chat = load_agent_chat(id, running);
        return chat ? *chat : chat.error();
    }
    void tell(const std::string& chat, std::string_view run, int number) {
        auto store = open_event_store(chat);
        ASSERT_TRUE(store) << store.error();
        record_chat_event(app, &*store, {{"run_id", run}, {"kind", "text"}, {"delta", number}});
    }

    App app;
};

TEST_F(Chats, AnAnswerThatIsNotFinishedComesWithItsEvents) {
    const std::string running =
        R"({"messages":[{"role":"user"},{"id":"r","role":"assistant","status":"running"}]})";
    std::vector<std::string> heard;
    app.events.listen("agent-chat://event", [&](const std::string& event) { heard.push_back(event); });

    tell("a", "r", 0);  // before the chat is saved, events aren't stored
    EXPECT_THAT(heard, testing::ElementsAre(HasSubstr(R"("storage_error":true)")));
    EXPECT_EQ(load("a"), "null");
    save("a", running);
    tell("a", "r", 1);
    tell("a", "other", 2);
    tell("a", "r", 3);
    EXPECT_EQ(load("a", {"r"}),
              R"({"active":true,"events":[{"delta":1,"kind":"text","run_id":"r","seq":1},)"
              R"({"delta":3,"kind":"text","run_id":"r","seq":3}],"messages":[{"role":"user"},)"
              R"({"id":"r","role":"assistant","status":"running"}]})");
    EXPECT_THAT(load("a"), HasSubstr(R"("active":false)"));

    const std::string done = R"({"messages":[{"id":"r","role":"assistant","status":"done"}]})";
    save("a", done);
    EXPECT_EQ(load("a"), done);
    save("a", running);
    EXPECT_THAT(load("a"), HasSubstr(R"("events":[])"));
    save("a", R"({"messages":[{"role":"assistant","status":"running"}]})");
    EXPECT_EQ(load("a"), "저장된 대화의 실행 번호가 없습니다.");
}

TEST_F(Chats, EachSurfaceHasItsOwnList) {
    save("1", R"({"surface":"stage"})");
    save("2", R"({"surface":null,"session":{"surface":"stage"}})");
    save("3", R"({"messages":[{"error":"unknown variant `design`, expected"}]})");
    save("4", "null");
    const auto ids = [](std::optional<ChatSurface> surface) {
        std::string ids;
        const auto rows = list_agent_chats(surface);
        for (const ChatRow& row : *rows) ids += row.id;
        std::ranges::sort(ids);
        return ids;
    };
    EXPECT_EQ(ids(ChatSurface::Stage), "12");
    EXPECT_EQ(ids(ChatSurface::Design), "3");
    EXPECT_EQ(ids(ChatSurface::App), "4");
    EXPECT_EQ(ids({}), "1234");
}

TEST_F(Chats, PicturesGoWithTheLastChatThatShowsThem) {
    const std::string shared = *keep_attachment("data:image/png;base64,QQ==");
    const std::string own = *keep_attachment("data:image/gif;base64,QQ==");
    const auto body = [](const std::string& path) {
        return fill(R"({"messages":[{"images":[{"path":{}},{"path":"/x/.."},{}]}]})", json_text(path));
    };
    save("a", body(shared));
    save("b",
         fill(R"({"messages":[{"images":[{"path":{}},{"path":{}}]}]})", json_text(shared), json_text(own)));
    ASSERT_TRUE(delete_agent_chat("b"));
    EXPECT_TRUE(fs::exists(shared) && !fs::exists(own));
    ASSERT_TRUE(delete_agent_chat("a"));
    EXPECT_FALSE(fs::exists(shared));
    EXPECT_TRUE(fs::exists(folder / "agent/workspace/attachments"));
    EXPECT_EQ(fs::status(folder / "agent").permissions(), fs::perms::owner_all);
}

TEST_F(Chats, OnlyPicturesOfTheFolderAreSent) {
    const fs::path workspace = *agent_workspace_dir();
    const auto is_taken = [&](const std::string& path) {
        return are_attachments(std::vector{path}, workspace);
    };
    const std::string place = workspace / "attachments";
    EXPECT_TRUE(is_taken(place + "//1.png") && is_taken(place + "/./1.png"));
    for (const std::string& path : {place + "/x/1.png", place + "/../attachments/1.png", std::string("1.png"),
                                    place + "/..", place + "/"}) {
        EXPECT_FALSE(is_taken(path)) << path;
    }
    const struct {
        std::string_view url, error;
    } cases[] = {
        {"data:image/png,x", "이미지 형식이 이상해요"},
        {"data:image/svg+xml;base64,QQ==", "PNG · JPG · WebP · GIF 이미지만 붙일 수 있어요"},
        {"data:image/png;base64,QQ", "이미지를 읽지 못했어요: Invalid padding"},
        {"data:image/png;base64,Q Q=", "이미지를 읽지 못했어요: Invalid symbol 32, offset 1."},
        {"data:image/png;base64,QR==", "이미지를 읽지 못했어요: Invalid last symbol"},
        {"data:image/png;base64,====", "이미지를 읽지 못했어요: Invalid symbol 61, offset 0."},
    };
    for (const auto& [url, error] : cases) EXPECT_EQ(keep_attachment(url).error(), error);
    EXPECT_EQ(fs::file_size(*keep_attachment("data:image/webp;base64,")), 0);
}

}  // namespace
}  // namespace app
