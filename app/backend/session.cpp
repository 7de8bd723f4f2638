#include "backend/session.h"

#include "backend/services.h"
#include "base/json/member.h"
#include "base/message.h"
#include "platform/secrets.h"
#include "system/markers.h"
#include "system/video_settings.h"

namespace app {

using namespace stage;

namespace {

BackendAnswer<HttpReply> send(App& app, HttpRequest request, const std::string& path,
                              std::string_view no_login) {
    const auto session = TRY(load_backend_session(app));
    if (!session) return fail(std::string(no_login));
    // Uses the address at which the user logged in. The settings may name another one since then, and its
    // owner mustn't get this token.
    request.url = std::string(text_at(*session, {"address"})) + path;
    request.secrets = {{"Authorization", "Bearer " + std::string(text_at(*session, {"token"}))}};
    HttpReply reply = TRY(send_to_backend(std::move(request)));
    if (reply.status != 401) return reply;
    // Any work may be the first to notice. Pages then offer the login.
    const std::string ended = "Mivex 로그인이 풀렸어요. 다시 로그인해 주세요";
    app.events.emit("login-ended", json_text(JsonValue(ended)));
    return fail(ended);
}

}  // namespace

BackendAnswer<HttpReply> send_to_backend(HttpRequest request) {
    request.time_limit = std::chrono::seconds(120);
    auto reply = send_http(request);
    if (!reply || (reply->is_good() && !reply->cut.empty())) {
        return fail(fill("Mivex API에 연결하지 못했어요: {}", reply ? reply->cut : reply.error()));
    }
    return *std::move(reply);
}

bool has_saved_backend_login() {
    return has_marker(backend_session_marker);
}

BackendAnswer<std::optional<JsonValue>> load_backend_session(App& app) {
    TRY(app_data_dir());
    const auto secrets = app.state.find<SecretStore>();
    if (!has_saved_backend_login() || !secrets) return std::nullopt;
    const auto text = TRY(secrets->read(backend_session_account));
    auto session = text ? parse_json(*text) : fail(JsonFault());
    const bool is_here = session && text_at(*session, {"address"}) == backend_base_url();
    return is_here ? std::optional(*std::move(session)) : std::nullopt;
}

std::string backend_base_url() {
    const JsonValue settings = read_video_settings();
    std::string url(text_at(settings, {"api_url"}));
    url.erase(url.find_last_not_of('/') + 1);
    return url.starts_with("http") ? url : service_addresses().backend;
}

BackendAnswer<JsonValue> call_backend_json(App& app, const std::string& method, const std::string& path,
                                           const std::optional<JsonValue>& body) {
    HttpRequest request{.method = method};
    if (body) request.headers = {{"Content-Type", "application/json"}}, request.body = json_text(*body);
    return check_backend_response(
        TRY(send(app, std::move(request), path,
                 "먼저 Mivex에 로그인해 주세요 (왼쪽 아래 프로필 메뉴 → Mivex 로그인)")));
}

BackendAnswer<HttpReply> send_backend_request(App& app, const std::string& method, const std::string& path,
                                              std::string body, HttpHeaders headers) {
    HttpRequest request{.method = method, .headers = std::move(headers)};
    if (method != "GET") request.body = std::move(body);
    HttpReply reply = TRY(send(app, std::move(request), path, "먼저 Mivex에 로그인해 주세요"));
    if (!reply.is_good()) TRY(check_backend_response(reply));
    return reply;
}

BackendAnswer<JsonValue> check_backend_response(const HttpReply& reply) {
    auto body = parse_json(reply.body);
    if (reply.is_good()) return body ? *std::move(body) : JsonValue(JsonValue::Object());
    const auto* message = body ? json_at<std::string>(*body, {"error", "message"}) : nullptr;
    if (message) return fail(*message);
    if (reply.status == 404) return fail(std::string("서버에 아직 없는 기능이에요"));
    return fail(fill("Mivex API 오류 {}", reply.status_text()));
}

}  // namespace app
