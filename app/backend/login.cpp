/*
 * Exchanges a name and password for a session, and keeps that in the secret store with a marker
 * beside it. The session includes the address that issued it, which lets it count for that service
 * alone. Logging out removes both parts, while the status is read from the saved session without
 * asking the service.
 */
#include "backend/login.h"

#include "backend/services.h"
#include "base/json/member.h"
#include "base/text/unicode.h"
#include "platform/secrets.h"
#include "system/markers.h"
#include "system/video_settings.h"

namespace app {

using namespace stage;

namespace {

BackendAnswer<JsonValue> ask_for_session(const std::string& address, const std::string& username,
                                         std::string_view password) {
    const JsonValue::Object login{{"username", username}, {"password", password}};
    const HttpReply reply = TRY(send_to_backend({.method = "POST",
                                                 .url = address + "/v1/auth/login",
                                                 .headers = {{"Content-Type", "application/json"}},
                                                 .body = json_text(login),
                                                 .is_body_secret = true}));
    // Handled before the general check, because here a 401 means wrong input and not a missing
    // login.
    if (reply.status == 401) return fail(std::string("아이디 또는 비밀번호가 맞지 않아요"));
    return check_backend_response(reply);
}

}  // namespace

BackendAnswer<std::string> log_in_to_backend(App& app, std::string_view username, std::string_view password) {
    // The address is read once, so the session is stored with the one that was asked. Only the
    // name is trimmed; spaces in a password may belong to it.
    const std::string address = backend_base_url(), typed(trim_white_space(username));
    const JsonValue answer = TRY(ask_for_session(address, typed, password));
    const std::string_view token = text_at(answer, {"session", "token"});
    // Also catches answers of another form, such as a web page with status 200.
    if (token.empty()) return fail(std::string("로그인 응답에 토큰이 없어요"));
    const std::string name(text_at(answer, {"user", "username"}, typed));
    const JsonValue::Object session{{"token", token},
                                    {"username", name},
                                    {"expires_at", json_at(answer, {"session", "expires_at"})},
                                    {"address", address}};
    // The app's state must already hold a SecretStore. The marker follows the secret, so a failed
    // store leaves no new marker.
    TRY(app.state.find<SecretStore>()->store(backend_session_account, json_text(session)));
    TRY(put_marker(backend_session_marker));
    return name;
}

BackendAnswer<void> log_out_of_backend(App& app) {
    TRY(app.state.find<SecretStore>()->remove(backend_session_account));
    return remove_marker(backend_session_marker);
}

BackendAnswer<BackendStatus> backend_status(App& app) {
    const auto session = TRY(load_backend_session(app));
    BackendStatus status{.username = {}, .api_url = backend_base_url()};
    // Stays null without a session or without a name in it; both are shown as logged out.
    const auto* username = session ? json_at<std::string>(*session, {"username"}) : nullptr;
    if (username) status.username = *username;
    return status;
}

BackendAnswer<std::string> set_backend_url(std::string_view url) {
    url = trim_white_space(url);
    // Removes the slashes at the end, since paths are added with their own. For "/" nothing is
    // found, and npos + 1 is 0, which leaves an empty text and so the default.
    url = url.substr(0, url.find_last_not_of('/') + 1);
    const std::string address = url.empty() ? service_addresses().backend : std::string(url);
    if (!address.starts_with("http://") && !address.starts_with("https://"))
        return fail(std::string("http:// 또는 https:// 로 시작하는 주소를 입력해 주세요"));
    // The saved session stays, and counts again if the user returns to its address.
    TRY(put_video_setting("api_url", address));
    return address;
}

}  // namespace app
