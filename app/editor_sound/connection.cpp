#include "editor_sound/connection.h"

#include "backend/services.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "platform/secrets.h"
#include "system/markers.h"

namespace app {

using namespace stage;

namespace {

constexpr const char *key_marker = "elevenlabs.saved", *key_account = "elevenlabs_api_key",
                     *cloud_off = "sound_cloud.off";

// Every platform provides one.
SecretStore& secrets_of(App& app) {
    return *app.state.find<SecretStore>();
}

// Reads the reason from {"detail": {"message": …}}, {"detail": "…"} or {"detail": [{"msg": …}]}.
std::string detail_of(const std::string& body) {
    const JsonValue read = parse_json(body).value_or(JsonValue());
    const JsonValue::Array& list = list_at(read, {"detail"});
    const std::string_view of_first = list.empty() ? "" : text_at(list.front(), {"msg"});
    return std::string(text_at(read, {"detail", "message"}, text_at(read, {"detail"}, of_first)));
}

Fault refusal_of(const HttpReply& reply) {
    const std::string detail = detail_of(reply.body);
    if (reply.status == 401)
        return {fill("ElevenLabs 키가 맞지 않거나 권한이 없어요. {}", detail), voice_key_code};
    if (reply.status == 402 || reply.status == 429) {
        return fill("ElevenLabs 크레딧이나 한도를 다 썼어요. {}", detail);
    }
    return fill("ElevenLabs 오류 {}. {}", reply.status_text(), detail);
}

}  // namespace

bool has_voice_service_key() {
    return has_marker(key_marker);
}

SoundAnswer<std::string> voice_service_key(App& app) {
    const Fault none("ElevenLabs 키가 없어요. 소리 화면의 '연결' 에서 넣어 주세요", voice_key_code);
    TRY(app_data_dir());
    if (!has_voice_service_key()) return fail(none);
    auto key = TRY(secrets_of(app).read(key_account));
    if (!key || is_all_white_space(*key)) return fail(none);
    return *std::move(key);
}

SoundAnswer<void> save_voice_service_key(App& app, std::string_view text) {
    const std::string key(trim_white_space(text));
    if (key.empty()) return fail(std::string("키를 적어 주세요"));
    TRY(ask_voice_service(key, "/v2/voices?page_size=1"));
    TRY(secrets_of(app).store(key_account, key));
    return put_marker(key_marker);
}

SoundAnswer<void> forget_voice_service_key(App& app) {
    TRY(secrets_of(app).remove(key_account));
    return remove_marker(key_marker);
}

SoundAnswer<std::string> ask_voice_service(const std::string& key, const std::string& path,
                                           const std::optional<JsonValue>& body) {
    HttpRequest request{.url = service_addresses().voice + path,
                        .secrets = {{"xi-api-key", key}},
                        .time_limit = std::chrono::seconds(30)};
    if (body) {
        request.time_limit = std::chrono::seconds(240);  // making a sound takes that long
        request.method = "POST";
        request.headers = {{"Content-Type", "application/json"}};
        request.body = json_text(*body);
    }
    auto reply = send_http(request);
    if (!reply) return fail(fill("ElevenLabs 에 연결하지 못했어요: {}", reply.error()));
    if (!reply->is_good()) return fail(refusal_of(*reply));
    if (!reply->cut.empty()) return fail(fill("소리를 받지 못했어요: {}", reply->cut));
    return std::move(reply->body);
}

bool sound_cloud_enabled() {
    const auto folder = app_data_dir();
    std::error_code error;
    return has_saved_backend_login() && !std::filesystem::exists(*folder / cloud_off, error);
}

SoundAnswer<void> switch_sound_cloud(bool on) {
    return on ? remove_marker(cloud_off) : put_marker(cloud_off);
}

}  // namespace app
