// Tests everything from the first login to the last logout, as pages ask for it.
#include "backend/login.h"

#include <gmock/gmock.h>

#include <fstream>

#include "backend/commands.h"
#include "backend/services.h"
#include "backend/stand_in.h"
#include "command/ask.h"
#include "files/test_folder.h"
#include "platform/secrets.h"
#include "system/markers.h"

namespace app {
namespace {

using stage::JsonValue;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The answer to a command that needs a login when there is none for the current address.
const std::string no_login =
    R"~(refused "먼저 Mivex에 로그인해 주세요 (왼쪽 아래 프로필 메뉴 → Mivex 로그인)")~";

// Runs commands as a page would, against a local service, with settings and markers in the test's
// folder and secrets in memory.
class Login : public InFolder {
  protected:
    Login() {
        set_app_data_dir(folder);
        // Replaces the program's default address, so the tests need not set one first.
        service_addresses().backend = service.address();
        app.state.manage(secrets);
    }

    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, backend_commands, std::move(name), std::move(args));
    }
    // The spaces around the name must go, while those in the password and its quotation mark must
    // arrive unchanged.
    std::string log_in() { return ask("video_api_login", R"({"username": " 민지 ", "password": " p\"1 "})"); }
    // Also answers the list of servers, a request that needs the login.
    void accept(const std::string& session) {
        service.answer("POST /v1/auth/login", {.body = session});
        service.answer("GET /v1/video-mcp/servers", {.body = R"({"servers":[]})"});
    }
    // Takes the name as JSON: null, or a text with its quotation marks.
    std::string status(const std::string& name) {
        return R"({"username":)" + name + R"(,"api_url":")" + backend_base_url() + "\"}";
    }

    StandInService service;
    // Shared with the app, so that tests can look into the store directly.
    std::shared_ptr<SecretStore> secrets = create_secret_memory();
    App app;
};

TEST_F(Login, LastsUntilTheLogout) {
    EXPECT_EQ(ask("video_api_status"), status("null"));
    accept(R"({"session": {"token": "token-1", "expires_at": 9}, "user": {"username": "minji"}})");
    // The service's spelling wins over the typed one.
    EXPECT_EQ(log_in(), R"("minji")");
    const auto asked = service.asked();
    EXPECT_EQ(asked[0].body, R"({"password":" p\"1 ","username":"민지"})");
    // The login itself is sent without a token.
    EXPECT_EQ(asked[0].header("authorization"), "");
    EXPECT_EQ(ask("video_api_status"), status(R"("minji")"));
    EXPECT_EQ(ask("video_mcp_list"), R"({"servers":[]})");
    EXPECT_EQ(service.asked()[0].header("authorization"), "Bearer token-1");

    // No file contains the login.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (!entry.is_regular_file()) continue;
        std::ifstream file(entry.path());
        const std::string text(std::istreambuf_iterator<char>(file), {});
        EXPECT_THAT(text, Not(AnyOf(HasSubstr("token-1"), HasSubstr("p\"1")))) << entry.path();
    }
    // The second logout finds nothing to remove and succeeds all the same.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(ask("video_api_logout"), "null");
    EXPECT_EQ(ask("video_api_status"), status("null"));
    EXPECT_EQ(ask("video_mcp_list"), no_login);
}

TEST_F(Login, BelongsToItsAddress) {
    accept(R"({"session": {"token": "token-1"}})");
    // Without a user in the answer, the typed name is kept, trimmed.
    EXPECT_EQ(log_in(), R"("민지")");
    StandInService other;
    ASSERT_EQ(ask("video_set_api_url", R"({"url": ")" + other.address() + "\"}"),
              '"' + other.address() + '"');
    // The session is still stored, but belongs to the first address, so its token isn't used for
    // the other.
    EXPECT_EQ(ask("video_mcp_list"), no_login);
    EXPECT_EQ(ask("video_api_status"), status("null"));
    // A redirect doesn't get the password either.
    other.answer("POST /v1/auth/login",
                 {.status = 307, .headers = "Location: " + service.address() + "/\r\n"});
    // Forgets the login above, so that an empty list below proves that the redirect wasn't
    // followed.
    service.asked();
    // A 307 asks for the same POST again, body included. It is reported as an error instead of
    // being followed.
    EXPECT_THAT(log_in(), HasSubstr("Mivex API 오류 307"));
    EXPECT_THAT(service.requests(), IsEmpty());
    // Neither https nor this machine, so the login is refused before anything is sent.
    ask("video_set_api_url", R"({"url": "http://a.example"})");
    EXPECT_THAT(log_in(), HasSubstr("https 주소가 아니면"));
    // Trimming leaves "/", and without its slash nothing, which means the default. That is the
    // first service again, whose session counts without a new login.
    EXPECT_EQ(ask("video_set_api_url", R"({"url": " / "})"), '"' + service.address() + '"');
    EXPECT_EQ(ask("video_api_status"), status(R"("민지")"));
}

// The cases are wrong input, a message from the service that is shown as it is, an empty token, an
// answer that isn't JSON, and one that is incomplete despite its status 200.
TEST_F(Login, IsRefused) {
    const std::pair<StandInAnswer, std::string> cases[] = {
        {{401, R"({"error":{"message":"x"}})"}, "아이디 또는 비밀번호가 맞지 않아요"},
        {{429, R"({"error":{"message":"잠시 뒤에"}})"}, "잠시 뒤에"},
        {{200, R"({"session":{"token":""}})"}, "로그인 응답에 토큰이 없어요"},
        {{200, "<html>"}, "로그인 응답에 토큰이 없어요"},
        {{.status = 200, .body = "{", .missing = 9}, "Mivex API에 연결하지 못했어요: "},
    };
    for (const auto& [answer, text] : cases) {
        service.answer("POST /v1/auth/login", answer);
        EXPECT_THAT(log_in(), HasSubstr(text));
    }
    // None of the refused logins may leave a marker or a secret behind.
    EXPECT_FALSE(has_saved_backend_login());
    EXPECT_EQ(secrets->read(backend_session_account).value(), std::nullopt);
    // The prefix is compared with small letters only.
    EXPECT_THAT(ask("video_set_api_url", R"({"url": "HTTPS://a.example"})"),
                HasSubstr("http:// 또는 https:// 로 시작하는 주소를 입력해 주세요"));
}

TEST_F(Login, NamesOfServersStayNames) {
    accept(R"({"session": {"token": "t"}})");
    log_in();
    service.asked();
    // The id has 20 hexadecimal digits after its prefix. The slug is one letter longer than the 40
    // allowed.
    const std::string id = "vmcp_0123456789abcdefABCD", long_slug(41, 'a');
    const std::string slug_text = R"(refused "주소 이름은 영어 소문자 · 숫자 · - 로 2~40자예요")";
    // Too short, a hyphen in front, a capital letter, a wrong sign, a path, letters beyond ASCII,
    // and too long.
    for (const std::string& slug :
         {std::string("a"), std::string("-ab"), std::string("Ab"), std::string("a_b"), std::string("a/../b"),
          std::string("옷장"), long_slug}) {
        EXPECT_EQ(ask("video_mcp_save", R"({"body": {}, "slug": ")" + slug + "\"}"), slug_text);
        EXPECT_EQ(ask("video_mcp_delete", R"({"slug": ")" + slug + "\"}"), slug_text);
    }
    // One digit too many, an incomplete prefix, a prefix in capitals, and a "g" in place of the
    // first digit.
    for (const std::string& wrong :
         {id + "0", id.substr(1), "VMCP_" + id.substr(5), "vmcp_g" + id.substr(6)}) {
        EXPECT_EQ(ask("video_mcp_store_detail", R"({"id": ")" + wrong + "\"}"),
                  R"(refused "MCP id 가 이상해요")");
    }
    // Wrong names are refused before a request is sent.
    EXPECT_THAT(service.requests(), IsEmpty());

    // The shortest slug allowed, here with a hyphen at its end. The body may be any JSON, even an
    // array.
    ask("video_mcp_save", R"({"slug": "a-", "body": [1]})");
    ask("video_mcp_delete", R"({"slug": "a-1"})");
    ask("video_mcp_store", R"({"which": "installed"})");
    // Not the exact word, so this asks for the store's list.
    ask("video_mcp_store", R"({"which": "Installed"})");
    ask("video_mcp_install", R"({"install": true, "id": ")" + id + "\"}");
    // The test sets no answers for these paths, so this is the text users read if the service
    // lacks a function. The requests are recorded nevertheless.
    EXPECT_EQ(ask("video_mcp_install", R"({"install": false, "id": ")" + id + "\"}"),
              R"(refused "서버에 아직 없는 기능이에요")");
    EXPECT_THAT(service.requests(),
                ElementsAre("PUT /v1/video-mcp/servers/a-", "DELETE /v1/video-mcp/servers/a-1",
                            "GET /v1/mcp-store/installed", "GET /v1/mcp-store/video",
                            "POST /v1/mcp-store/video/" + id + "/install",
                            "DELETE /v1/mcp-store/video/" + id + "/install"));
}

}  // namespace
}  // namespace app
