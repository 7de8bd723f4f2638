/*
 * Answers page commands about speech, pauses and beats in media, and starts the model download.
 * Requests for layered films go through stage_speech, which is tied to one revision of the open
 * project. Those for the timeline go through find_in_sound, which looks for a stored JSON text
 * under the item and a kind, then under other items with the same file, and only then analyses the
 * sound. The table at the end links command names to functions.
 */
#include "editor_speech/commands.h"

#include <cmath>

#include "base/files.h"
#include "base/json/fault.h"
#include "editor_speech/beats.h"
#include "editor_speech/model.h"
#include "editor_speech/transcribe.h"
#include "media/cache.h"
#include "media/library.h"
#include "stage_session/session.h"
#include "stage_studio/media_source.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

constexpr auto json_record(SpeechWord*) {
    return json_members("SpeechWord", json_member<&SpeechWord::end>("end", Required),
                        json_member<&SpeechWord::start>("start", Required),
                        json_member<&SpeechWord::text>("text", Required));
}

// The record has a name of its own because text_of passes it to write_record directly, while
// json_record offers the same one by type.
constexpr JsonMember transcript_members[] = {json_member<&SpeechTranscript::pauses>("pauses", Required),
                                             json_member<&SpeechTranscript::seconds>("seconds", Required),
                                             json_member<&SpeechTranscript::words>("words", Required)};
constexpr JsonRecord transcript_record = {"SpeechTranscript", transcript_members};
constexpr const JsonRecord& json_record(SpeechTranscript*) {
    return transcript_record;
}

constexpr auto json_record(BeatEstimate*) {
    return json_members("BeatEstimate", json_member<&BeatEstimate::bpm>("bpm", Required),
                        json_member<&BeatEstimate::offset>("offset", Required),
                        json_member<&BeatEstimate::sure>("sure", Required));
}

namespace {

// ---- Media of layered films

Answer<SpeechTranscript> stage_speech(Caller& caller, uint64_t revision, const std::string& media,
                                      double start, double duration) {
    // Looks up the session anew at each call, so a project that was closed in the meantime is
    // refused like one that was edited.
    const auto check_revision = [&]() -> Answer<void> {
        const auto session = caller.find<StageSession>();
        if (session && session->snapshot()->revision == revision) return {};
        return fail(Refusal("분석 중 프로젝트가 바뀌었습니다. 다시 시도하세요."));
    };
    TRY(check_revision());
    // Pages ask for 120 s at a time, and may round up.
    const bool fits = std::isfinite(start) && start >= 0 && duration > 0 && duration <= 122.000001 &&
                      start + duration <= 86400.000001;
    // NaN fails the comparisons and is refused too. So is a range that ends after 24 hours: 86,300
    // s plus 120 s is 86,420 s, above 86,400.
    if (!fits) return fail(Refusal("분석 구간을 확인하세요."));
    const MediaSource source = TRY(resolve_media_source(caller, media));
    if (source.kind == MediaKind::Image) return fail(Refusal("영상 또는 오디오를 선택하세요."));
    TRY(check_revision());
    SpeechTranscript transcript = TRY(transcribe_media(source.path, SoundRange{start, duration}));
    // Recognition can take long enough for the user to edit the project. A transcript for an older
    // revision is dropped here.
    TRY(check_revision());
    return transcript;
}

// ---- Media of the timeline

std::string text_of(const SpeechTranscript& transcript) {
    JsonWriter out;
    write_record(transcript_record, out, &transcript);
    return out.take();
}

using FoundText = Result<std::string, std::string>;

// Copies of a project have items of their own for the same files.
std::optional<std::string> find_in_other_projects(const CacheJob& job, const fs::path& folder,
                                                  const std::string& kind) {
    // A failed lookup counts as no other items. The sound is then analysed, which costs time but
    // gives no error.
    const auto ids = find_editor_media(job.source);
    for (const std::string& id : ids ? *ids : std::vector<std::string>()) {
        if (auto text = read_file(cache_file(new_cache_job(id, job.source), folder, kind))) return *text;
    }
    return std::nullopt;
}

// Keeps the result for an item's sound until its file changes.
Answer<JsonText> find_in_sound(const std::string& id, const std::string& kind,
                               FoundText find(const fs::path& file)) {
    const EditorMediaEntry entry = TRY(load_editor_media(id));
    if (entry.missing || !entry.has_audio) return fail(Refusal("소리가 없는 미디어예요"));
    const MediaJobPtr job = lookup_media_cache_job(id);
    if (!job) return fail(Refusal("미디어를 찾지 못했어요"));
    const fs::path folder = TRY(editor_cache_dir());
    // Copies of the project are tried first, since reading their text is much cheaper than another
    // analysis. `find` is a plain function pointer, so the lambdas passed for it can't capture
    // anything.
    const auto make = [&]() -> Result<MadeBytes, std::string> {
        if (auto known = find_in_other_projects(job->cache, folder, kind)) return *std::move(known);
        return TRY(find(entry.path));
    };
    const std::string text = TRY(read_or_make(job->cache, folder, kind, make));
    // The text may come from a file on disk, so its syntax is checked before a page gets it. The
    // parsed value itself isn't needed.
    if (const auto read = parse_json(text); !read) {
        return fail(Refusal(message_at(read.error().message, json_place(text, read.error().end))));
    }
    return JsonText{text};
}

// The two kinds keep a result with pauses alone from being returned to a page that asks for words.
// If the format of a text changes, its kind must change as well, or stored texts in the old format
// would still be found.
Answer<JsonText> editor_speech(Caller&, const std::string& id, bool hear_words) {
    if (!hear_words) {
        return find_in_sound(id, "quiet", [](const fs::path& file) -> FoundText {
            return text_of(TRY(measure_pauses(file)));
        });
    }
    return find_in_sound(id, "speech2", [](const fs::path& file) -> FoundText {
        return text_of(TRY(transcribe_media(file)));
    });
}

Answer<JsonText> editor_beats(Caller&, const std::string& id) {
    return find_in_sound(id, "beats", [](const fs::path& file) -> FoundText {
        JsonWriter out;
        // This decodes the whole sound into memory, about 115 MB per hour. The answer is written
        // even if no beat was found.
        write_json(out, detect_beats(TRY(decode_mono_16k(file))));
        return out.take();
    });
}

// ---- The speech model

Answer<void> video_model_download(Caller& caller) {
    TRY(download_speech_model(caller.app));
    return {};
}

// The names follow the order of each function's parameters after the caller, so both must be
// changed together.
constexpr CommandRow rows[] = {
    row<stage_speech, "revision", "media", "start", "duration">("stage_speech"),
    row<editor_speech, "id", "hearWords">("editor_speech"),
    row<editor_beats, "id">("editor_beats"),
    row<video_model_download>("video_model_download"),
};

}  // namespace

// The header's `extern` gives this constant external linkage. Without that declaration, `const`
// would keep it inside this file.
const std::span<const CommandRow> speech_commands = rows;

}  // namespace app
