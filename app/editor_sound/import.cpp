#include "editor_sound/import.h"

#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_sound/hit_point.h"

namespace app {

using namespace stage;

SoundAnswer<SoundEntry> import_sound(const std::filesystem::path& path, const std::string& kind) {
    const auto about_file = [&](const std::string& reason) {
        return fail(fill("{}: {}", to_utf8(path.native()), reason));
    };
    const std::string extension = lower_case(to_utf8(path.extension().native()));
    const std::string title = path.stem();
    NewSoundFile copy = TRY(begin_sound_file(extension.size() > 1 ? extension.substr(1) : "wav"));
    SoundAnswer<void> written;
    const auto digest = digest_file(path, [&](std::string_view piece) {
        if (written) written = write_sound(copy, piece);
    });
    if (!digest) return about_file(digest.error());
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
