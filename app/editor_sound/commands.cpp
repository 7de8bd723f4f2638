#include "editor_sound/commands.h"

#include "base/files.h"
#include "editor_sound/builtin.h"
#include "editor_sound/connection.h"
#include "editor_sound/import.h"
#include "editor_synth/effects.h"
#include "editor_synth/moods.h"

namespace app {

using namespace stage;

namespace {

struct KeyArgs {
    std::string key;
};
constexpr JsonMember key_members[] = {json_member<&KeyArgs::key>("key", Required)};
constexpr JsonRecord key_record = {"SoundKeyArgs", key_members};
constexpr const JsonRecord& json_record(KeyArgs*) { return key_record; }

struct GetArgs {
    std::string key;
    bool count = false;  // as used once more
};
constexpr JsonMember get_members[] = {json_member<&GetArgs::key>("key", Required),
                                      json_member<&GetArgs::count>("count", Required)};
constexpr JsonRecord get_record = {"SoundGetArgs", get_members};
constexpr const JsonRecord& json_record(GetArgs*) { return get_record; }

struct RenameArgs {
    std::string key, title;
};
constexpr JsonMember rename_members[] = {json_member<&RenameArgs::key>("key", Required),
                                         json_member<&RenameArgs::title>("title", Required)};
constexpr JsonRecord rename_record = {"SoundRenameArgs", rename_members};
constexpr const JsonRecord& json_record(RenameArgs*) { return rename_record; }

struct ImportArgs {
    std::vector<std::string> paths;
    std::string kind;
};
constexpr JsonMember import_members[] = {json_member<&ImportArgs::paths>("paths", Required),
                                         json_member<&ImportArgs::kind>("kind", Required)};
constexpr JsonRecord import_record = {"SoundImportArgs", import_members};
constexpr const JsonRecord& json_record(ImportArgs*) { return import_record; }

struct EffectRow {
    std::string key, kind, source, title, about;
    std::vector<std::string> tags;
    double seconds = 0, hit = 0;
    bool operator==(const EffectRow&) const = default;
};
constexpr JsonMember effect_members[] = {
    json_member<&EffectRow::key>("key", Required),         json_member<&EffectRow::kind>("kind", Required),
    json_member<&EffectRow::source>("source", Required),   json_member<&EffectRow::title>("title", Required),
    json_member<&EffectRow::about>("about", Required),     json_member<&EffectRow::tags>("tags", Required),
    json_member<&EffectRow::seconds>("seconds", Required), json_member<&EffectRow::hit>("hit", Required),
};
constexpr JsonRecord effect_record = {"BuiltinEffect", effect_members};
constexpr const JsonRecord& json_record(EffectRow*) { return effect_record; }

struct MoodRow {
    std::string id, title, about;
    std::vector<std::string> tags;
    uint32_t bpm = 0;
    bool operator==(const MoodRow&) const = default;
};
constexpr JsonMember mood_members[] = {
    json_member<&MoodRow::id>("id", Required),       json_member<&MoodRow::title>("title", Required),
    json_member<&MoodRow::about>("about", Required), json_member<&MoodRow::tags>("tags", Required),
    json_member<&MoodRow::bpm>("bpm", Required),
};
constexpr JsonRecord mood_record = {"MusicMood", mood_members};
constexpr const JsonRecord& json_record(MoodRow*) { return mood_record; }

struct CloudState {
    bool login = false, on = false;
    bool operator==(const CloudState&) const = default;
};
constexpr JsonMember cloud_members[] = {json_member<&CloudState::login>("login", Required),
                                        json_member<&CloudState::on>("on", Required)};
constexpr JsonRecord cloud_record = {"SoundCloud", cloud_members};
constexpr const JsonRecord& json_record(CloudState*) { return cloud_record; }

struct SoundList {
    std::vector<EffectRow> sfx;
    std::vector<MoodRow> moods;
    std::vector<SoundEntry> saved;
    bool eleven = false;  // the voice service has a key
    CloudState cloud;
};
constexpr JsonMember list_members[] = {
    json_member<&SoundList::sfx>("sfx", Required),     json_member<&SoundList::moods>("moods", Required),
    json_member<&SoundList::saved>("saved", Required), json_member<&SoundList::eleven>("eleven", Required),
    json_member<&SoundList::cloud>("cloud", Required),
};
constexpr JsonRecord list_record = {"SoundList", list_members};
constexpr const JsonRecord& json_record(SoundList*) { return list_record; }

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

Answer<SoundEntry> sound_get(Caller&, const GetArgs& args) {
    if (args.count) {
        Database database = TRY(open_sound_db());
        TRY(database.query("UPDATE editor_sounds SET uses = uses + 1 WHERE key = ?1", {args.key}));
    }
    return TRY(make_builtin_sound(args.key));
}

Answer<PageBytes> sound_bytes(Caller&, const KeyArgs& args) {
    return PageBytes{.head = TRY(read_file(TRY(make_builtin_sound(args.key)).path))};
}

// What came before a file that can't be read stays in the library.
Answer<std::vector<SoundEntry>> sound_import(Caller&, const ImportArgs& args) {
    if (!is_sound_kind(args.kind)) return fail(Refusal("kind 는 sfx · bgm · voice 중 하나예요"));
    std::vector<SoundEntry> entries;
    for (const std::string& path : args.paths) entries.push_back(TRY(import_sound(path, args.kind)));
    return entries;
}

Answer<void> sound_rename(Caller&, const RenameArgs& args) {
    TRY(rename_sound(args.key, args.title));
    return {};
}

Answer<void> sound_remove(Caller&, const KeyArgs& args) {
    TRY(remove_sound(args.key));
    return {};
}

constexpr CommandRow rows[] = {
    row<sound_list>("sound_list"),     row<sound_get>("sound_get"),       row<sound_bytes>("sound_bytes"),
    row<sound_import>("sound_import"), row<sound_rename>("sound_rename"), row<sound_remove>("sound_remove"),
};

}  // namespace

const std::span<const CommandRow> sound_library_commands = rows;

}  // namespace app
