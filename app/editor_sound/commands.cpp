#include "editor_sound/commands.h"

#include "editor_sound/builtin.h"
#include "editor_sound/connection.h"
#include "editor_sound/import.h"
#include "editor_synth/effects.h"
#include "editor_synth/moods.h"

namespace app {

using namespace stage;

namespace {

struct EffectRow {
    std::string key, kind, source, title, about;
    std::vector<std::string> tags;
    double seconds = 0, hit = 0;
    bool operator==(const EffectRow&) const = default;
};
constexpr auto json_record(EffectRow*) {
    return json_members(
        "BuiltinEffect", json_member<&EffectRow::key>("key", Required),
        json_member<&EffectRow::kind>("kind", Required), json_member<&EffectRow::source>("source", Required),
        json_member<&EffectRow::title>("title", Required), json_member<&EffectRow::about>("about", Required),
        json_member<&EffectRow::tags>("tags", Required),
        json_member<&EffectRow::seconds>("seconds", Required), json_member<&EffectRow::hit>("hit", Required));
}

struct MoodRow {
    std::string id, title, about;
    std::vector<std::string> tags;
    uint32_t bpm = 0;
    bool operator==(const MoodRow&) const = default;
};
constexpr auto json_record(MoodRow*) {
    return json_members(
        "MusicMood", json_member<&MoodRow::id>("id", Required),
        json_member<&MoodRow::title>("title", Required), json_member<&MoodRow::about>("about", Required),
        json_member<&MoodRow::tags>("tags", Required), json_member<&MoodRow::bpm>("bpm", Required));
}

struct CloudState {
    bool login = false, on = false;
    bool operator==(const CloudState&) const = default;
};
constexpr auto json_record(CloudState*) {
    return json_members("SoundCloud", json_member<&CloudState::login>("login", Required),
                        json_member<&CloudState::on>("on", Required));
}

struct SoundList {
    std::vector<EffectRow> sfx;
    std::vector<MoodRow> moods;
    std::vector<SoundEntry> saved;
    bool eleven = false;  // there is a key for the voice service
    CloudState cloud;
};
constexpr auto json_record(SoundList*) {
    return json_members("SoundList", json_member<&SoundList::sfx>("sfx", Required),
                        json_member<&SoundList::moods>("moods", Required),
                        json_member<&SoundList::saved>("saved", Required),
                        json_member<&SoundList::eleven>("eleven", Required),
                        json_member<&SoundList::cloud>("cloud", Required));
}

std::vector<std::string> texts(std::span<const std::string_view> tags) {
    return {tags.begin(), tags.end()};
}

Answer<SoundList> sound_list(Caller&) {
    SoundList list;
    for (const OneShotSpec& spec : one_shots) {
        list.sfx.push_back({"sfx:" + std::string(spec.id), "sfx", "builtin", std::string(spec.title),
                            std::string(spec.about), texts(spec.tags), spec.seconds, spec.hit});
    }
    for (const MoodSpec& spec : moods) {
        list.moods.push_back({std::string(spec.id), std::string(spec.title), std::string(spec.about),
                              texts(spec.tags), uint32_t(spec.bpm)});
    }
    Database database = TRY(open_sound_db());
    list.saved = TRY(list_sound_entries(database));
    list.eleven = has_voice_service_key();
    list.cloud = {has_saved_backend_login(), sound_cloud_enabled()};
    return list;
}

Answer<SoundEntry> sound_get(Caller&, const std::string& key, bool count) {
    if (count) {
        Database database = TRY(open_sound_db());
        TRY(database.query("UPDATE editor_sounds SET uses = uses + 1 WHERE key = ?1", {key}));
    }
    return TRY(make_builtin_sound(key));
}

Answer<PageBytes> sound_bytes(Caller&, const std::string& key) {
    std::string sound = TRY(playable_sound(TRY(make_builtin_sound(key)).path));
    return PageBytes{.head = std::move(sound)};
}

// If a file can't be read, those imported before it stay in the library.
Answer<std::vector<SoundEntry>> sound_import(Caller&, const std::vector<std::string>& paths,
                                             const std::string& kind) {
    if (!is_sound_kind(kind)) return fail(Refusal("kind 는 sfx · bgm · voice 중 하나예요"));
    std::vector<SoundEntry> entries;
    for (const std::string& path : paths) entries.push_back(TRY(import_sound(path, kind)));
    return entries;
}

Answer<void> sound_rename(Caller&, const std::string& key, const std::string& title) {
    TRY(rename_sound(key, title));
    return {};
}

Answer<void> sound_remove(Caller&, const std::string& key) {
    TRY(remove_sound(key));
    return {};
}

constexpr CommandRow rows[] = {
    row<sound_list>("sound_list"),
    row<sound_get, "key", "count">("sound_get"),
    row<sound_bytes, "key">("sound_bytes"),
    row<sound_import, "paths", "kind">("sound_import"),
    row<sound_rename, "key", "title">("sound_rename"),
    row<sound_remove, "key">("sound_remove"),
};

}  // namespace

const std::span<const CommandRow> sound_library_commands = rows;

}  // namespace app
