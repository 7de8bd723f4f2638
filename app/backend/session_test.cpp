#include "backend/session.h"

#include <gmock/gmock.h>

#include "backend/services.h"
#include "backend/stand_in.h"
#include "base/files.h"
#include "platform/secrets.h"
#include "system/markers.h"

namespace app {
namespace {

using stage::JsonValue;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Backend : public testing::Test {
  protected:
    Backend() {
        std::string name = std::filesystem::temp_directory_path() / "backend-test-XXXXXX";
        folder = mkdtemp(name.data());
        set_app_data_dir(folder);
        service_addresses().backend = service.address();
        app.state.manage(secrets);
    }
    ~Backend() override { std::filesystem::remove_all(folder); }

    void log_in(std::string session) {
        if (session.starts_with('{'))
            session.insert(1, "\"address\":" + stage::json_text(backend_base_url()) + ",");
        secrets->store("mivex_api_session", session).value();
        put_marker("mivex_api.saved").value();
    }
    std::string ask() {
        const auto answer = call_backend_json(app, "GET", "/v1/me");
        return answer ? stage::json_text(*answer) : answer.error();
    }

    std::filesystem::path folder;
    StandInService service;
    std::shared_ptr<SecretStore> secrets = create_secret_memory();
    App app;
};

TEST_F(Backend, AsksInTheNameOfTheLogin) {
    const std::string none = "먼저 Mivex에 로그인해 주세요 (왼쪽 아래 프로필 메뉴 → Mivex 로그인)";
    secrets->store("mivex_api_session", R"({"token":"t"})").value();
    EXPECT_EQ(ask(), none);
    log_in("no JSON");
    EXPECT_EQ(ask(), none);
    EXPECT_EQ(send_backend_request(app, "PUT", "/v1/x").error(), "먼저 Mivex에 로그인해 주세요");
    EXPECT_THAT(service.requests(), IsEmpty());

    log_in(R"({"token":"t","username":"u","expires_at":null})");
    service.answer("GET /v1/me", {.body = R"({"name":"u"})"});
    EXPECT_EQ(ask(), R"({"name":"u"})");
    EXPECT_EQ(service.asked()[0].header("authorization"), "Bearer t");

    service.answer("PUT /v1/x", {.status = 201, .body = "ok"});
    EXPECT_EQ(
        send_backend_request(app, "PUT", "/v1/x", std::string("a\0b", 3), {{"X-Sound-Meta", "m"}})->body,
        "ok");
    const auto asked = service.asked();
    EXPECT_EQ(asked[0].body, std::string("a\0b", 3));
    EXPECT_EQ(asked[0].header("x-sound-meta"), "m");
}

TEST_F(Backend, SaysWhatIsWrong) {
    log_in(R"({"token":"t"})");
    const struct {
        StandInAnswer answer;
        std::string text;
    } cases[] = {
        {{200, ""}, "{}"},
        {{200, "<html>"}, "{}"},
        {{401, R"({"error":{"message":"x"}})"}, "Mivex 로그인이 풀렸어요. 다시 로그인해 주세요"},
        {{404, R"({"error":{"message":"그런 소리가 없어요"}})"}, "그런 소리가 없어요"},
        {{404, R"({"error":"x"})"}, "서버에 아직 없는 기능이에요"},
        {{500, "{}"}, "Mivex API 오류 500 Internal Server Error"},
        {{599, "{}"}, "Mivex API 오류 599 <unknown status code>"},
        {{422, R"({"error":{"message":""}})"}, ""},
    };
    std::vector<std::string> ended;  // tells pages to offer the login
    app.events.listen("login-ended", [&](const std::string& json) { ended.push_back(json); });
    for (const auto& c : cases) {
        service.answer("GET /v1/me", c.answer);
        EXPECT_EQ(ask(), c.text);
    }
    EXPECT_THAT(ended, ElementsAre("\"Mivex 로그인이 풀렸어요. 다시 로그인해 주세요\""));
    service.answer("GET /v1/me", {.body = "{", .missing = 9});
    EXPECT_THAT(ask(), HasSubstr("Mivex API에 연결하지 못했어요: "));
    log_in(R"({"token":"a\nHost: b"})");
    EXPECT_THAT(ask(), AllOf(HasSubstr("Mivex API에 연결하지 못했어요: "), Not(HasSubstr("Host"))));
}

TEST_F(Backend, SettingsMayNameAnotherAddress) {
    const std::pair<std::string, std::string> cases[] = {
        {R"({"api_url":"https://a.example///"})", "https://a.example"},
        {R"({"api_url":"ftp://a"})", service.address()},
        {R"({"api_url":"///"})", service.address()},
        {R"({"api_url":1})", service.address()},
        {"{", service.address()},
        {R"({"api_url":"http"})", "http"},
    };
    for (const auto& [settings, url] : cases) {
        ASSERT_TRUE(stage::write_file(folder / "video_settings.json", settings));
        EXPECT_EQ(backend_base_url(), url) << settings;
    }
    log_in(R"({"token":"t"})");
    EXPECT_THAT(ask(), HasSubstr("Mivex API에 연결하지 못했어요: invalid URL"));
    // The login would be sent unencrypted.
    ASSERT_TRUE(stage::write_file(folder / "video_settings.json", R"({"api_url":"http://a.example"})"));
    log_in(R"({"token":"t"})");
    EXPECT_THAT(ask(), HasSubstr("https"));
}

TEST_F(Backend, RedirectsNeverTakeSecretsAlong) {
    StandInService other;
    other.answer("GET /file", {.body = "sound"});
    service.answer("GET /v1/file", {.status = 302, .headers = "Location: " + other.address() + "/file\r\n"});
    log_in(R"({"token":"t"})");
    EXPECT_EQ(send_backend_request(app, "GET", "/v1/file")->body, "sound");
    EXPECT_EQ(other.asked()[0].header("authorization"), "");

    const auto reply = send_http({.url = service.address() + "/v1/file", .secrets = {{"xi-api-key", "k"}}});
    EXPECT_EQ(reply->status, 302);
    EXPECT_THAT(other.requests(), IsEmpty());
}

}  // namespace
}  // namespace app
