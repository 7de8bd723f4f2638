// The sound library. Each sound that the user imported or had made has a row, and its file is in a folder of
// its own. Built-in sounds only have files.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

#include "base/json/record.h"
#include "base/sha256.h"
#include "command/fault.h"
#include "files/open_file.h"
#include "stage-media/temp_dir.h"
#include "system/database.h"

namespace app {

template <class T>
using SoundAnswer = stage::Result<T, Fault>;

inline constexpr std::string_view sound_kinds[] = {"sfx", "bgm", "voice"};
bool is_sound_kind(std::string_view kind);

struct SoundEntry {
    std::string key = {}, kind = {}, source = {}, title = {}, about = {};
    std::vector<std::string> tags = {};
    std::string path = {};
    double seconds = 0;
    double hit = 0;  // when an effect is loudest; films place this at their cue
    int64_t uses = 0;
    int64_t created_at = 0;  // milliseconds since 1970
    bool operator==(const SoundEntry&) const = default;
};

// Opens the main database and creates the library's tables if necessary.
SoundAnswer<Database> open_sound_db();
// Sounds whose file is missing are treated as if they didn't exist, here and in lists.
SoundAnswer<std::optional<SoundEntry>> get_sound_entry(Database& database, const std::string& key);
// Newest first.
SoundAnswer<std::vector<SoundEntry>> list_sound_entries(Database& database);
// `condition` is SQL for the rows, with its values.
SoundAnswer<std::vector<SoundEntry>> find_sound_entries(Database& database, std::string_view condition,
                                                        const std::vector<SqlValue>& values);
// Replaces a row with the same key.
SoundAnswer<void> upsert_sound_entry(Database& database, const SoundEntry& entry);

SoundAnswer<void> rename_sound(const std::string& key, std::string_view title);
// The file is kept if a project uses it.
SoundAnswer<void> remove_sound(const std::string& key);

// ---- Keys and files

// Returns 24 hexadecimal digits that identify the texts, for keys (after "own:") and folder names.
std::string short_hash_hex(std::initializer_list<std::string_view> parts);
// Writes two decimals, for keys. Returns an empty text if there is no number.
std::string optional_number_text(std::optional<double> number);

// Returns the path for a sound with this key and title, and creates its folder.
SoundAnswer<std::filesystem::path> sound_file_path(std::string_view name_key, std::string_view title,
                                                   std::string_view extension);

// The key under which the editor's cache keeps a file in a format that pages can play.
std::string converted_sound_key(const std::filesystem::path& path);

// A sound is added to the library in four steps: its file is written, measured, described, and then moved to
// its place. If anything fails before that, just drop the file.
//
//     NewSoundFile file = TRY(begin_sound_file("mp3"));
//     TRY(write_sound(file, bytes));  // or a child process writes to file.path()
//     const SoundHit measured = TRY(detect_hit_point(file.path()));
//     return add_sound({.key = …, .seconds = measured.seconds, …}, std::move(file));
struct NewSoundFile {
    stage::TempMediaDir folder;
    TemporaryFile file;
    std::string extension;

    const std::filesystem::path& path() const { return file.path(); }
};
SoundAnswer<NewSoundFile> begin_sound_file(std::string extension);
SoundAnswer<void> write_sound(NewSoundFile& file, std::string_view bytes);
// Fills in `path` and `created_at`. Never replaces a file that a project uses, but puts the new one next to
// it under the next free name.
SoundAnswer<SoundEntry> add_sound(SoundEntry entry, NewSoundFile file);

// Reads a file in pieces and returns its digest. The error is the system's text.
SoundAnswer<stage::Sha256Digest> digest_file(const std::filesystem::path& path,
                                             const std::function<void(std::string_view)>& use = {});

// ---- The form for pages

constexpr auto json_record(SoundEntry*) {
    return stage::json_members("SoundEntry", stage::json_member<&SoundEntry::key>("key", stage::Required),
                               stage::json_member<&SoundEntry::kind>("kind", stage::Required),
                               stage::json_member<&SoundEntry::source>("source", stage::Required),
                               stage::json_member<&SoundEntry::title>("title", stage::Required),
                               stage::json_member<&SoundEntry::about>("about", stage::Required),
                               stage::json_member<&SoundEntry::tags>("tags", stage::Required),
                               stage::json_member<&SoundEntry::path>("path", stage::Required),
                               stage::json_member<&SoundEntry::seconds>("seconds", stage::Required),
                               stage::json_member<&SoundEntry::hit>("hit", stage::Required),
                               stage::json_member<&SoundEntry::uses>("uses", stage::Required),
                               stage::json_member<&SoundEntry::created_at>("created_at", stage::Required));
}
}  // namespace app
