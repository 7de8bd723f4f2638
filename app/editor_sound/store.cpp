#include "editor_sound/store.h"

#include <fcntl.h>

#include <algorithm>
#include <mutex>

#include "base/json/value.h"
#include "base/message.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "media/cache.h"
#include "media/library.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view columns =
    "key, kind, source, title, about, tags, path, seconds, hit, uses, created_at";

// These tables don't belong to a version of the database. Whoever needs them creates them.
constexpr const char* tables = R"(
CREATE TABLE IF NOT EXISTS editor_sounds (
  key TEXT PRIMARY KEY, kind TEXT NOT NULL, source TEXT NOT NULL, title TEXT NOT NULL, about TEXT NOT NULL,
  tags TEXT NOT NULL, path TEXT NOT NULL, seconds REAL NOT NULL, hit REAL NOT NULL,
  uses INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS sound_recipes (
  trigger_id TEXT NOT NULL, sound_key TEXT NOT NULL, gain REAL NOT NULL, offset_ms REAL NOT NULL DEFAULT 0,
  kept INTEGER NOT NULL DEFAULT 0, removed INTEGER NOT NULL DEFAULT 0, pinned INTEGER NOT NULL DEFAULT 0,
  updated_at INTEGER NOT NULL, PRIMARY KEY (trigger_id, sound_key));
)";

std::vector<std::string> read_tags(const std::string& text) {
    std::vector<std::string> tags;
    const auto value = parse_json(text);
    const auto* list = value ? value->get<JsonValue::Array>() : nullptr;
    if (!list) return {};
    for (const JsonValue& tag : *list) {
        if (!tag.get<std::string>()) return {};
        tags.push_back(*tag.get<std::string>());
    }
    return tags;
}

std::string tags_text(const std::vector<std::string>& tags) {
    return json_text(JsonValue(JsonValue::Array(tags.begin(), tags.end())));
}

template <class T>
bool read(const SqlValue& value, T& member) {
    const T* found = std::get_if<T>(&value);
    if (found) member = *found;
    return found;
}

// Returns nothing if a value in the row has the wrong type, or if the file is missing.
std::optional<SoundEntry> read_row(const SqlRow& row) {
    SoundEntry entry;
    std::string tags;
    std::error_code error;
    const bool is_whole = read(row[0], entry.key) && read(row[1], entry.kind) && read(row[2], entry.source) &&
                          read(row[3], entry.title) && read(row[4], entry.about) && read(row[5], tags) &&
                          read(row[6], entry.path) && read(row[7], entry.seconds) &&
                          read(row[8], entry.hit) && read(row[9], entry.uses) &&
                          read(row[10], entry.created_at);
    if (!is_whole || !fs::is_regular_file(entry.path, error)) return std::nullopt;
    entry.tags = read_tags(tags);
    return entry;
}

SoundAnswer<fs::path> sounds_folder() {
    return TRY(app_data_dir()) / "sounds";
}

SoundAnswer<void> make_folder(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(error.message());
    return {};
}

auto save_error(const std::string& reason) {
    return fail(fill("소리를 저장하지 못했어요: {}", reason));
}
auto save_error(std::error_code error) {
    return save_error(error.message());
}

// If this can't be found out, the file must be treated as used.
bool is_used(const fs::path& file) {
    return is_editor_media_file(file).value_or(true);
}

// Held while checking whether a file is used or a name is free, and until that has been acted on.
std::mutex files_lock;

}  // namespace

bool is_sound_kind(std::string_view kind) {
    return std::ranges::find(sound_kinds, kind) != std::end(sound_kinds);
}

SoundAnswer<Database> open_sound_db() {
    Database database = TRY(open_main_db());
    TRY(database.run(tables));
    return database;
}

SoundAnswer<std::vector<SoundEntry>> find_sound_entries(Database& database, std::string_view condition,
                                                        const std::vector<SqlValue>& values) {
    std::vector<SoundEntry> entries;
    for (const SqlRow& row :
         TRY(database.query(fill("SELECT {} FROM editor_sounds {}", columns, condition), values))) {
        if (auto entry = read_row(row)) entries.push_back(*std::move(entry));
    }
    return entries;
}

SoundAnswer<std::optional<SoundEntry>> get_sound_entry(Database& database, const std::string& key) {
    auto entries = TRY(find_sound_entries(database, "WHERE key = ?1", {key}));
    return entries.empty() ? std::nullopt : std::optional(std::move(entries[0]));
}

SoundAnswer<std::vector<SoundEntry>> list_sound_entries(Database& database) {
    return find_sound_entries(database, "ORDER BY created_at DESC", {});
}

SoundAnswer<void> upsert_sound_entry(Database& database, const SoundEntry& entry) {
    TRY(database.query(
        fill("INSERT OR REPLACE INTO editor_sounds ({}) VALUES (?1,?2,?3,?4,?5,?6,?7,?8,?9,?10,?11)",
             columns),
        {entry.key, entry.kind, entry.source, entry.title, entry.about, tags_text(entry.tags), entry.path,
         entry.seconds, entry.hit, entry.uses, entry.created_at}));
    return {};
}

SoundAnswer<void> rename_sound(const std::string& key, std::string_view title) {
    title = trim_white_space(title);
    if (title.empty()) return fail(std::string("이름을 적어 주세요"));
    Database database = TRY(open_sound_db());
    TRY(database.query("UPDATE editor_sounds SET title = ?2 WHERE key = ?1", {key, std::string(title)}));
    return {};
}

SoundAnswer<void> remove_sound(const std::string& key) {
    const fs::path sounds = TRY(sounds_folder());
    Database database = TRY(open_sound_db());
    const auto entry = TRY(get_sound_entry(database, key));
    if (!entry) return {};
    Transaction transaction = TRY(Transaction::begin(database));
    TRY(database.query("DELETE FROM editor_sounds WHERE key = ?1", {key}));
    TRY(database.query("DELETE FROM sound_recipes WHERE sound_key = ?1", {key}));
    TRY(transaction.commit());

    // The folder may contain older files of the same sound, which projects may use.
    std::lock_guard guard(files_lock);
    const fs::path folder = fs::path(entry->path).lexically_normal().parent_path();
    if (folder.parent_path() != sounds.lexically_normal()) return {};
    std::error_code error;
    const auto cache = editor_cache_dir();
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        std::error_code ignored;
        if (cache) prune_cache_siblings(*cache, converted_sound_key(file->path()));
        if (!is_used(file->path())) fs::remove(file->path(), ignored);
    }
    fs::remove(folder, error);  // only succeeds if it is empty
    return {};
}

// ---- Keys and files

std::string short_hash_hex(std::initializer_list<std::string_view> parts) {
    std::string text;
    for (const std::string_view& part : parts) {
        if (&part != parts.begin()) text += '\x1f';
        text += part;
    }
    return digest_hex(sha256(text)).substr(0, 24);
}

std::string converted_sound_key(const fs::path& path) {
    return "sound_" + short_hash_hex({path.native()});
}

std::string optional_number_text(std::optional<double> number) {
    return number ? fixed_number(*number, 2) : std::string();
}

SoundAnswer<fs::path> sound_file_path(std::string_view name_key, std::string_view title,
                                      std::string_view extension) {
    constexpr size_t max_title = 48;  // characters; with four bytes each, the name still fits on any drive
    std::string name;
    for (size_t at = 0, count = 0; at < title.size() && count < max_title; ++count) {
        const char32_t c = next_char(title, at);
        const bool is_refused =
            is_control(c) || (c < 0x80 && std::string_view("/\\:*?\"<>|").contains(char(c)));
        append_char(name, is_refused ? U' ' : c);
    }
    name = trim_white_space(name);
    name.erase(0, std::min(name.find_first_not_of('.'), name.size()));
    if (name.empty()) name = "소리";
    const fs::path folder = TRY(sounds_folder()) / short_hash_hex({name_key});
    TRY(make_folder(folder));
    return folder / fill("{}.{}", name, extension);
}

SoundAnswer<NewSoundFile> begin_sound_file(std::string extension) {
    const fs::path folder = TRY(sounds_folder());
    TRY(make_folder(folder));
    auto temporary = make_temp_media_name(folder / "sound");
    if (!temporary) return save_error(fmt_media_error(temporary.error()));
    auto file = TemporaryFile::create(temporary->path(), {}, "." + extension);
    if (!file) return save_error(file.error());
    return NewSoundFile{*std::move(temporary), *std::move(file), std::move(extension)};
}

SoundAnswer<void> write_sound(NewSoundFile& file, std::string_view bytes) {
    const auto done = file.file.write(bytes);
    return done ? SoundAnswer<void>() : save_error(done.error());
}

SoundAnswer<Sha256Digest> digest_file(const fs::path& path,
                                      const std::function<void(std::string_view)>& use) {
    const OpenFile file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    const auto info = file ? file_info(file) : fail(last_file_error());
    if (!info) return fail(info.error().message());
    if (!S_ISREG(info->st_mode))
        return fail(std::generic_category().message(S_ISDIR(info->st_mode) ? EISDIR : EINVAL));
    Sha256 digest;
    const auto done = read_pieces(file, [&](std::string_view piece) {
        digest.add(piece);
        if (use) use(piece);
    });
    if (!done) return fail(done.error().message());
    return digest.finish();
}

namespace {

// Moves the file to `target`, or next to it if a project uses an existing file there. Returns its final path.
SoundAnswer<fs::path> put_in_place(TemporaryFile file, const fs::path& target) {
    fs::path place = target;
    std::error_code error;
    for (int number = 2; fs::exists(place, error) && is_used(place); ++number) {
        if (digest_file(place) == digest_file(file.path())) return place;
        place = target.parent_path() /
                fill("{} {}{}", target.stem().native(), number, target.extension().native());
    }
    if (const auto done = file.sync(); !done) return save_error(done.error());
    if (const auto done = file.move_to(place, true); !done) return save_error(done.error());
    sync_folder(place.parent_path());
    return place;
}

}  // namespace

SoundAnswer<SoundEntry> add_sound(SoundEntry entry, NewSoundFile file) {
    std::lock_guard guard(files_lock);
    const fs::path target = TRY(sound_file_path(entry.key, entry.title, file.extension));
    entry.path = TRY(put_in_place(std::move(file.file), target));
    entry.created_at = int64_t(unix_time_ms());
    Database database = TRY(open_sound_db());
    TRY(upsert_sound_entry(database, entry));
    return entry;
}

}  // namespace app
