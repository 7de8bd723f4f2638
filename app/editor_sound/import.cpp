#include "editor_sound/import.h"

#include "base/files.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_sound/hit_point.h"
#include "files/asset_probe.h"
#include "files/file_kinds.h"
#include "media/cache.h"
#include "media/probe.h"

namespace app {

using namespace stage;

namespace {

constexpr uint64_t max_file = uint64_t(4) << 30;  // six hours as WAV

// Only their sound is kept, so they may be of any size.
bool is_film(const std::filesystem::path& path) {
    const FileKind* format = find_file_kind(path.extension().native());
    return format && format->kind == AssetKind::Video;
}

// Copying comes later, because it may take minutes.
SoundAnswer<void> check_sound(const std::filesystem::path& path) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) TRY(digest_file(path));  // says what it is
    if (!is_film(path) && std::filesystem::file_size(path, error) > max_file && !error)
        return fail(std::string("파일이 너무 커요. 4GB까지 넣을 수 있어요"));
    const auto probe = probe_media_file(path);
    if (!probe || !probe->has_audio) return fail(std::string("소리가 없는 파일이에요"));
    if (probe->duration > max_sound_seconds) return fail(std::string("24시간이 넘는 소리는 넣을 수 없어요"));
    return {};
}

bool is_named_playable(const std::filesystem::path& path) {
    const std::string extension = path.extension();
    const FileKind* format = find_file_kind(extension.empty() ? ".wav" : extension);
    return format && format->kind == AssetKind::Audio && format->is_layered;
}

// Of a film, only the sound is kept.
SoundAnswer<NewSoundFile> convert_sound(const std::filesystem::path& path) {
    NewSoundFile made = TRY(begin_sound_file(is_film(path) ? "m4a" : "flac"));
    ChildCommand command = TRY(media_command(path, {"-v", "error", "-nostdin", "-y"}));
    command.add({"-map", "0:a:0", "-t", std::to_string(max_sound_seconds)});
    if (is_film(path)) {
        command.add({"-c:a", "aac", "-b:a", "256k", "-f", "ipod"});
    } else {
        command.add({"-c:a", "flac", "-f", "flac"});
    }
    command.add({made.path().native()});
    const auto run = run_child(std::move(command));
    if (!run || !run->exit.succeeded()) return fail(std::string("소리를 읽을 수 없는 파일이에요"));
    return made;
}

}  // namespace

SoundAnswer<std::string> playable_sound(const std::filesystem::path& path) {
    if (is_named_playable(path)) return read_file(path);
    const CacheJob job = new_cache_job(converted_sound_key(path), path);
    return read_or_make(job, TRY(editor_cache_dir()), "sound", [&]() -> Result<MadeBytes, std::string> {
        const auto converted = convert_sound(path);
        if (!converted) return fail(converted.error().text);
        return MadeBytes(TRY(read_file(converted->path())));
    });
}

SoundAnswer<SoundEntry> import_sound(const std::filesystem::path& path, const std::string& kind) {
    const auto about_file = [&](const std::string& reason) {
        return fail(fill("{}: {}", to_utf8(path.native()), reason));
    };
    const std::string extension = lower_case(to_utf8(path.extension().native())), title = path.stem();
    if (const auto checked = check_sound(path); !checked) return about_file(checked.error().text);
    std::error_code error;
    const std::filesystem::path file =
        std::filesystem::weakly_canonical(path, error);  // links aren't checked
    const bool is_copied = is_named_playable(path) && verify_asset_content(file, AssetKind::Audio);
    auto begun = is_copied ? begin_sound_file(extension.size() > 1 ? extension.substr(1) : "wav")
                           : convert_sound(path);
    if (!begun) return about_file(begun.error().text);
    NewSoundFile copy = *std::move(begun);
    SoundAnswer<void> written;
    const auto digest = digest_file(path, [&](std::string_view piece) {
        if (is_copied && written) written = write_sound(copy, piece);
    });
    if (!digest) return about_file(digest.error().text);
    TRY(std::move(written));
    const auto measured = detect_hit_point(copy.path());
    if (!measured) return about_file(measured.error());
    return add_sound({.key = "own:" + digest_hex(*digest).substr(0, 24),
                      .kind = kind,
                      .source = "own",
                      .title = title.empty() || !is_utf8(title) ? "내 소리" : title,
                      .seconds = measured->seconds,
                      .hit = kind == "sfx" ? measured->hit : 0},
                     std::move(copy));
}

}  // namespace app
