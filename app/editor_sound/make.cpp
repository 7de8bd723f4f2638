/*
 * Turns a described sound into a library entry, trying the cheapest place first. make_sound checks
 * the ask, derives a key from it and holds a SoundTurn for that key while it looks in the library,
 * then in the shared pool, and at last has the sound made by the system voice or the voice
 * service. The steps return a SoundAnswer, and TRY passes an error up; trouble with the pool is
 * only reported on stderr. New and downloaded sounds alike are written to a NewSoundFile, measured
 * and handed to add_sound. A new sound from the service is uploaded afterwards by a worker.
 */
#include "editor_sound/make.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/saturate.h"
#include "base/text/ascii.h"
#include "base/text/base64.h"
#include "base/text/unicode.h"
#include "editor_sound/connection.h"
#include "editor_sound/hit_point.h"
#include "editor_sound/system_voice.h"
#include "editor_sound/turn.h"
#include "system/workers.h"

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

// Begins the voice IDs of the service in an ask, and also the cache key of everything the system
// voice doesn't read, so sfx and bgm keys start with it too.
constexpr std::string_view service_prefix = "eleven:";

bool has_system_voice(const CheckedAsk& ask) {
    return ask.kind == "voice" && ask.voice.starts_with(system_voice_prefix);
}

const Array& data_of(const JsonValue& answer) {
    return list_at(answer, {"data"});
}

// Turns "A bell  at\nnight" into "A bell at night", and cuts it to the length of a row.
std::string title_from(std::string_view text) {
    std::string title;
    for (size_t at = 0; at < text.size();) {
        const char32_t c = next_char(text, at);
        if (!is_white_space(c)) {
            append_char(title, c);
        } else if (!title.ends_with(' ')) {
            title += ' ';
        }
    }
    return std::string(truncate_chars(title, 28));
}

void tell(std::string_view pattern, const std::string& reason) {
    std::fputs(fill(pattern, reason).c_str(), stderr);
}

// ---- The shared pool

constexpr std::string_view pool_formats[] = {"wav", "mp3", "m4a"};

// Checks the content, because ffmpeg would also open playlists that lead to other files.
bool is_of_format(std::string_view bytes, std::string_view format) {
    if (format == "wav") return bytes.starts_with("RIFF") && bytes.substr(8).starts_with("WAVE");
    if (format == "m4a") return bytes.size() > 8 && bytes.substr(4).starts_with("ftyp");
    // An MP3 begins with an ID3 tag or directly with a frame, whose first eleven bits are set:
    // 0xff, then a byte such as 0xfb, where 0xfb & 0xe0 is 0xe0.
    return bytes.starts_with("ID3") ||
           (bytes.size() > 1 && uint8_t(bytes[0]) == 0xff && (bytes[1] & 0xe0) == 0xe0);
}

// Refuses keys that would overwrite the user's sounds.
bool is_usable(const JsonValue& sound) {
    const std::string_view id = text_at(sound, {"id"}), key = text_at(sound, {"cache_key"});
    constexpr std::string_view local[] = {"own:", "macos:", "sfx:", "bgm:"};
    // The ID becomes part of a request path, so "a/b" is refused, and the format becomes that of
    // the new file.
    return !id.empty() && !key.empty() &&
           std::ranges::all_of(id, [](char c) { return is_ascii_word(c) || c == '-' || c == '_'; }) &&
           std::ranges::none_of(local, [&](std::string_view prefix) { return key.starts_with(prefix); }) &&
           std::ranges::find(pool_formats, text_at(sound, {"format"})) != std::end(pool_formats);
}

// Returns the first usable sound from the pool's search results.
const JsonValue* choose_pool_sound(const JsonValue& found, const CheckedAsk& ask) {
    // A missing score or length counts as 0. The result points into found and is valid only as
    // long as found is, so search_pool copies it before returning.
    const Array& list = data_of(found);
    const auto at = std::ranges::find_if(list, [&](const JsonValue& sound) {
        return json_at(sound, {"score"}).number().value_or(0) >= 0.93 &&
               fits_length(ask.kind, json_at(sound, {"seconds"}).number().value_or(0), ask.seconds);
    });
    return at == list.end() ? nullptr : &*at;
}

SoundAnswer<std::optional<JsonValue>> search_pool(App& app, const std::string& key, const CheckedAsk& ask) {
    const JsonValue same =
        TRY(call_backend_json(app, "POST", "/v1/sounds/lookup", Object{{"cache_keys", Array{key}}}));
    const Array& list = data_of(same);
    if (!list.empty() && list.front().get<Object>()) return list.front();
    // Only the exact key will do for a voice, since a similar text would be other words read
    // aloud.
    if (ask.kind == "voice") return std::nullopt;
    const Object search{{"kind", ask.kind}, {"limit", 5}, {"text", truncate_chars(ask.text, 500)}};
    const JsonValue like = TRY(call_backend_json(app, "POST", "/v1/sounds/search", search));
    const JsonValue* chosen = choose_pool_sound(like, ask);
    return chosen ? std::optional(*chosen) : std::nullopt;
}

// An empty result means that the pool has nothing fitting, an error that it couldn't be asked or
// the file couldn't be stored. make_sound makes a new sound in both cases.
SoundAnswer<std::optional<SoundEntry>> take_from_pool(App& app, const std::string& key,
                                                      const CheckedAsk& ask) {
    const auto sound = TRY(search_pool(app, key, ask));
    if (!sound || !is_usable(*sound)) return std::nullopt;
    const HttpReply reply =
        TRY(send_backend_request(app, "GET", fill("/v1/sounds/{}/audio", text_at(*sound, {"id"}))));
    const std::string format(text_at(*sound, {"format"}));
    if (!is_of_format(reply.body, format)) return std::nullopt;
    NewSoundFile file = TRY(begin_sound_file(format));
    TRY(write_sound(file, reply.body));
    const SoundHit measured = TRY(detect_hit_point(file.path()));
    // The entry keeps the pool's own key, which may differ from the asked one when the text search
    // found the sound. The length is the measured one, not the one the pool claims.
    SoundEntry entry{.key = std::string(text_at(*sound, {"cache_key"})),
                     .kind = ask.kind,
                     .source = std::string(text_at(*sound, {"source"})),
                     .title = std::string(text_at(*sound, {"title"})),
                     .about = std::string(text_at(*sound, {"about"})),
                     .seconds = measured.seconds};
    if (ask.kind == "sfx") entry.hit = json_at(*sound, {"hit"}).number().value_or(measured.hit);
    const Array& tags = list_at(*sound, {"tags"});
    if (std::ranges::all_of(tags, [](const JsonValue& tag) { return tag.get<std::string>(); })) {
        for (const JsonValue& tag : tags) entry.tags.push_back(*tag.get<std::string>());
    }
    return TRY(add_sound(std::move(entry), std::move(file)));
}

// Makes the sound available on the user's other computers. Nobody waits for it.
void upload_made_sound(App& app, const SoundEntry& entry) {
    const Object about{{"about", truncate_chars(entry.about, 2000)},
                       {"cache_key", entry.key},
                       {"hit", std::isfinite(entry.hit) ? JsonValue(entry.hit) : JsonValue()},
                       {"kind", entry.kind},
                       {"seconds", std::isfinite(entry.seconds) ? JsonValue(entry.seconds) : JsonValue()},
                       {"source", entry.source},
                       {"tags", Array(entry.tags.begin(), entry.tags.end())},
                       {"title", truncate_chars(entry.title, 200)}};
    auto bytes = read_file(entry.path);
    // The description travels in a header beside the sound, as Base64 because titles may contain
    // letters beyond ASCII.
    const auto sent =
        bytes ? send_backend_request(app, "PUT", "/v1/sounds/" + short_hash_hex({entry.key}),
                                     *std::move(bytes), {{"X-Sound-Meta", base64_text(json_text(about))}})
              : fail(bytes.error());
    if (!sent) tell("만든 소리를 내 계정에 올리지 못했어요: {}\n", sent.error());
}

// ---- A new one

SoundAnswer<NewSoundFile> generate(App& app, const CheckedAsk& ask) {
    if (has_system_voice(ask)) {
        NewSoundFile file = TRY(begin_sound_file("wav"));
        TRY(synthesize_system_voice(ask, file.path()));
        return file;
    }
    // Building the request first reports a bad voice before a missing key, and both before
    // anything is sent.
    const VoiceServiceRequest request = TRY(build_voice_service_request(ask));
    const std::string bytes = TRY(ask_voice_service(TRY(voice_service_key(app)), request.path, request.body));
    NewSoundFile file = TRY(begin_sound_file("mp3"));
    TRY(write_sound(file, bytes));
    return file;
}

SoundAnswer<SoundEntry> make_new(App& app, const std::string& key, const CheckedAsk& ask) {
    NewSoundFile file = TRY(generate(app, ask));
    // A file that can't be measured fails here, before add_sound, so the library gets no entry for
    // it.
    const SoundHit measured = TRY(detect_hit_point(file.path()));
    const std::string_view title = trim_white_space(ask.title);
    return add_sound({.key = key,
                      .kind = ask.kind,
                      .source = has_system_voice(ask) ? "macos" : "elevenlabs",
                      .title = title.empty() ? title_from(ask.text) : std::string(title),
                      .about = ask.text,
                      .seconds = measured.seconds,
                      .hit = ask.kind == "sfx" ? measured.hit : 0},
                     std::move(file));
}

}  // namespace

// The checks run in this order, so a text that is too long is reported before an unknown kind. The
// limit counts characters after trimming. Seconds and speed pass unchanged and are clamped when
// the request is built.
SoundAnswer<CheckedAsk> check_ask(const SoundAsk& ask) {
    const std::string_view text = trim_white_space(ask.text);
    if (text.empty()) return fail(std::string("무엇을 만들지 적어 주세요"));
    if (count_chars(text) > 4000) return fail(std::string("글이 너무 길어요. 4000자 안으로 나눠 주세요"));
    if (!is_sound_kind(ask.kind)) return fail(std::string("kind 는 sfx · bgm · voice 중 하나예요"));
    return CheckedAsk{ask.kind, std::string(text), ask.title, ask.voice, ask.seconds, ask.speed, ask.fresh};
}

// Title and fresh are left out: another title finds the same sound, and a fresh one gets the key
// of the one before.
std::string cache_key(const CheckedAsk& ask) {
    return std::string(has_system_voice(ask) ? system_voice_prefix : service_prefix) +
           short_hash_hex({ask.kind, ask.text, ask.voice, optional_number_text(ask.seconds),
                           optional_number_text(ask.speed)});
}

SoundAnswer<VoiceServiceRequest> build_voice_service_request(const CheckedAsk& ask) {
    const std::string format = "?output_format=mp3_44100_128";
    if (ask.kind == "sfx") {
        Object body{{"model_id", "eleven_text_to_sound_v2"}, {"text", ask.text}};
        // 45 becomes 30.0. Without a length the field is left out, unlike for bgm, which falls
        // back to 30 seconds.
        if (ask.seconds) body["duration_seconds"] = std::clamp(*ask.seconds, 0.5, 30.0);
        return VoiceServiceRequest{"/v1/sound-generation" + format, std::move(body)};
    }
    if (ask.kind == "bgm") {
        const double length = std::round(std::clamp(ask.seconds.value_or(30), 3.0, 600.0) * 1000);
        return VoiceServiceRequest{"/v1/music" + format,
                                   Object{{"force_instrumental", true},
                                          {"model_id", "music_v2_5"},
                                          {"music_length_ms", saturate<uint64_t>(length)},
                                          {"prompt", ask.text}}};
    }
    const std::string_view voice = ask.voice;
    // substr throws if it starts past the end, so a voice shorter than the prefix gives an empty
    // ID. "macos:ko" gives "o" here and is refused by the prefix check below.
    const std::string_view id = voice.substr(std::min(service_prefix.size(), voice.size()));
    if (!voice.starts_with(service_prefix) || id.empty() || !std::ranges::all_of(id, is_ascii_word)) {
        return fail(std::string("성우를 골라 주세요"));
    }
    const Object settings{{"speed", std::clamp(ask.speed.value_or(1), 0.7, 1.2)}};
    return VoiceServiceRequest{
        fill("/v1/text-to-speech/{}{}", id, format),
        Object{{"model_id", "eleven_multilingual_v2"}, {"text", ask.text}, {"voice_settings", settings}}};
}

SoundAnswer<MadeSound> make_sound(App& app, const SoundAsk& wanted) {
    const CheckedAsk ask = TRY(check_ask(wanted));
    const std::string key = cache_key(ask);
    // Held until return, so that a second ask with the same key waits and then finds the finished
    // sound in the library instead of paying twice.
    const SoundTurn turn(key);
    if (!ask.fresh) {
        Database database = TRY(open_sound_db());
        if (auto known = TRY(find_reusable_sound(database, key, ask)))
            return MadeSound{*std::move(known), true};
    }
    const bool is_shared = !has_system_voice(ask);
    if (is_shared && !ask.fresh && sound_cloud_enabled()) {
        auto found = take_from_pool(app, key, ask);
        if (found && *found) return MadeSound{**std::move(found), true};
        if (!found) tell("소리 풀을 찾아보지 못했어요: {}\n", found.error().text);
    }
    SoundEntry made = TRY(make_new(app, key, ask));
    // The worker gets its own copy of made, which is moved away on the next line, but only a
    // reference to app, which has to outlive it. Fresh sounds are uploaded too.
    if (is_shared && sound_cloud_enabled()) run_on_worker([&app, made] { upload_made_sound(app, made); });
    return MadeSound{std::move(made)};
}

}  // namespace app
