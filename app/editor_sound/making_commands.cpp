// Commands for pages about making sounds: voices, the service's key, the cloud, and which sounds suit which
// movements.
#include "base/json/fault.h"
#include "base/json/member.h"
#include "base/message.h"
#include "editor_sound/commands.h"
#include "editor_sound/connection.h"
#include "editor_sound/make.h"
#include "editor_sound/recipes.h"
#include "editor_sound/system_voice.h"

namespace app {

using namespace stage;

constexpr JsonMember recipe_members[] = {
    json_member<&Recipe::trigger_id>("trigger_id", Required),
    json_member<&Recipe::sound_key>("sound_key", Required),
    json_member<&Recipe::gain>("gain", Required),
    json_member<&Recipe::offset_ms>("offset_ms", Always),
    json_member<&Recipe::kept>("kept", Always),
    json_member<&Recipe::removed>("removed", Always),
    json_member<&Recipe::pinned>("pinned", Always),
};
constexpr JsonRecord recipe_record = {"SoundRecipe", recipe_members, JsonRecord::PassOver};

}  // namespace app
template <>
constexpr stage::JsonForm<app::Recipe> stage::json_form<app::Recipe> =
    record_or_array_form<app::Recipe>(app::recipe_record);
namespace app {

constexpr auto json_record(SoundAsk*) {
    return json_members("SoundAsk", json_member<&SoundAsk::kind>("kind", Required),
                        json_member<&SoundAsk::text>("text", Required),
                        json_member<&SoundAsk::seconds>("seconds", Always, or_null<json_form<double>>),
                        json_member<&SoundAsk::title>("title", Always),
                        json_member<&SoundAsk::voice>("voice", Always),
                        json_member<&SoundAsk::speed>("speed", Always, or_null<json_form<double>>),
                        json_member<&SoundAsk::fresh>("fresh", Always))
        .pass_over();
}

constexpr auto json_record(MadeSound*) {
    return json_members("MadeSound", json_member<&MadeSound::sound>("sound", Required),
                        json_member<&MadeSound::reused>("reused", Required));
}

namespace {

struct VoiceRow {
    std::string id;
    JsonValue name;  // as the service returned it
    std::string lang, source;
    std::optional<JsonValue> about;  // only for the service's voices
};
constexpr auto json_record(VoiceRow*) {
    return json_members(
        "SoundVoice", json_member<&VoiceRow::about>("about", Sparse),
        json_member<&VoiceRow::id>("id", Required), json_member<&VoiceRow::lang>("lang", Required),
        json_member<&VoiceRow::name>("name", Required), json_member<&VoiceRow::source>("source", Required));
}

Answer<MadeSound> sound_make(Caller& caller, const SoundAsk& ask) {
    return TRY(make_sound(caller.app, ask));
}

VoiceRow service_voice(const JsonValue& voice) {
    VoiceRow row{.id = fill("eleven:{}", text_at(voice, {"voice_id"})),
                 .name = json_at(voice, {"name"}),
                 .lang = "",
                 .source = "elevenlabs",
                 .about = JsonValue()};
    const auto* about = json_at<std::string>(voice, {"labels", "description"});
    if (!about) about = json_at<std::string>(voice, {"description"});
    if (about) row.about = *about;
    for (const JsonValue& each : list_at(voice, {"verified_languages"})) {
        const auto* lang = json_at<std::string>(each, {"language"});
        if (lang) row.lang += (row.lang.empty() ? "" : ",") + *lang;
    }
    return row;
}

Answer<std::vector<VoiceRow>> sound_voices(Caller& caller) {
    std::vector<VoiceRow> voices;
    for (SystemVoice& voice : system_voices()) {
        voices.push_back({std::move(voice.id), std::move(voice.name), std::move(voice.lang), "macos", {}});
    }
    const auto key = voice_service_key(caller.app);
    if (!key) return voices;
    const std::string body = TRY(ask_voice_service(*key, "/v2/voices?page_size=100"));
    const auto answer = parse_json(body);
    if (!answer)
        return fail(Refusal(message_at(answer.error().message, json_place(body, answer.error().end))));
    for (const JsonValue& voice : list_at(*answer, {"voices"})) voices.push_back(service_voice(voice));
    return voices;
}

Answer<void> sound_key_save(Caller& caller, const std::string& key) {
    TRY(save_voice_service_key(caller.app, key));
    return {};
}
Answer<void> sound_key_clear(Caller& caller) {
    TRY(forget_voice_service_key(caller.app));
    return {};
}
Answer<void> sound_cloud_set(Caller&, bool on) {
    TRY(switch_sound_cloud(on));
    return {};
}

Answer<void> sound_learn(Caller& caller, const std::vector<Recipe>& items) {
    TRY(learn_recipes(caller.app, items));
    return {};
}
Answer<std::vector<Recipe>> sound_recipes(Caller&) {
    return TRY(list_recipes());
}
Answer<void> sound_forget(Caller&, const std::string& trigger_id, const std::string& sound_key) {
    TRY(forget_recipe(trigger_id, sound_key));
    return {};
}

constexpr CommandRow rows[] = {
    row<sound_make, "ask">("sound_make"),          row<sound_voices>("sound_voices"),
    row<sound_key_save, "key">("sound_key_save"),  row<sound_key_clear>("sound_key_clear"),
    row<sound_cloud_set, "on">("sound_cloud_set"), row<sound_learn, "items">("sound_learn"),
    row<sound_recipes>("sound_recipes"),           row<sound_forget, "triggerId", "soundKey">("sound_forget"),
};

}  // namespace

const std::span<const CommandRow> sound_making_commands = rows;

}  // namespace app
