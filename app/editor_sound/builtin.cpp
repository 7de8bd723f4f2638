#include "editor_sound/builtin.h"

#include <limits>

#include "base/files.h"
#include "base/message.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"
#include "editor_sound/turn.h"
#include "editor_synth/effects.h"
#include "editor_synth/loudness.h"
#include "editor_synth/music.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

std::string_view take_piece(std::string_view& text) {
    const size_t end = std::min(text.find(':'), text.size());
    const std::string_view piece = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return piece;
}

// If the text isn't a number, the usual length is used. "NaN" is kept, and then refused because no music has
// that length.
double read_length(std::string_view text) {
    const std::string word = lower_case(text.substr(text.starts_with('+') || text.starts_with('-')));
    double length = parse_number(text.substr(text.starts_with('+'))).value_or(30);
    if (word == "nan") return std::numeric_limits<double>::quiet_NaN();
    if (word == "inf" || word == "infinity") length = text[0] == '-' ? 0 : longest_music;
    return std::clamp(length, 3.0, longest_music);
}

// Limits how many pieces are made at once, since ten minutes of music need 400 MB meanwhile.
Frames render_in_turn(Mood mood, double seconds) {
    static RunLimiter limiter(3);
    const RunLimiter::Place place = limiter.take();
    return render_music(mood, seconds);
}

struct Builtin {
    SoundEntry entry;
    std::function<Frames()> render;
};

SoundEntry describe(const std::string& key, std::string_view kind, const auto& spec) {
    return {.key = key,
            .kind = std::string(kind),
            .source = "builtin",
            .title = std::string(spec.title),
            .about = std::string(spec.about),
            .tags = {spec.tags.begin(), spec.tags.end()}};
}

std::optional<Builtin> find_builtin(const std::string& key) {
    std::string_view rest = key;
    const std::string_view kind = take_piece(rest), id = take_piece(rest);
    if (const OneShotSpec* spec = kind == "sfx" ? find_one_shot(id) : nullptr) {
        SoundEntry entry = describe(key, kind, *spec);
        entry.seconds = spec->seconds;
        entry.hit = spec->hit;
        return Builtin{std::move(entry), [id = spec->id] { return render_one_shot(id); }};
    }
    if (const auto mood = kind == "bgm" ? find_mood(id) : std::nullopt) {
        SoundEntry entry = describe(key, kind, moods[size_t(*mood)]);
        const double seconds = entry.seconds = read_length(take_piece(rest));
        entry.title += fill(" {}초", fixed_number(seconds, 0));
        return Builtin{std::move(entry),
                       [=] { return std::isnan(seconds) ? Frames() : render_in_turn(*mood, seconds); }};
    }
    return std::nullopt;
}

SoundAnswer<void> render_file(const Builtin& sound) {
    std::error_code error;
    const SoundTurn turn(sound.entry.key);
    if (fs::is_regular_file(sound.entry.path, error)) return {};
    const Frames frames = sound.render();
    if (frames.empty()) return fail(std::string("소리를 만들지 못했어요"));
    const auto done = write_file(sound.entry.path, encode_wav(frames));
    return done ? done : fail(fill("소리를 저장하지 못했어요: {}", done.error()));
}

}  // namespace

SoundAnswer<SoundEntry> make_builtin_sound(const std::string& key) {
    if (auto sound = find_builtin(key)) {
        // The end of the key is the version of the recipe: a changed one needs another file.
        sound->entry.path = TRY(sound_file_path(key + ":v1", sound->entry.title, "wav"));
        TRY(render_file(*sound));
        return std::move(sound->entry);
    }
    Database database = TRY(open_sound_db());
    auto entry = TRY(get_sound_entry(database, key));
    if (!entry) return fail(std::string("소리를 찾지 못했어요"));
    return *std::move(entry);
}

}  // namespace app
