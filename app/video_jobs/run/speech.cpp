/*
 * Turns the sound of a job's video into transcript lines and keeps the stored result in step with
 * them. Recognition runs under one shared lock, so a job waits while another holds it. A nearly
 * empty transcript is judged first, and recognised again if it holds no speech or looks invented.
 * New lines then go into the record, which is written to the job's folder and to the database. The
 * notes in the record are adjusted along the way, so that they fit the transcript they describe.
 */
#include "video_jobs/run/speech.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "editor_speech/model.h"
#include "editor_speech/transcribe.h"
#include "video_store/jobs.h"
#include "video_store/known_texts.h"
#include "video_tools/split.h"
#include "video_tools/transcribe.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// Both the program and the model file must exist. Because `exists` gets an error code, a path that
// can't be examined counts as a missing model instead of throwing.
VideoAnswer<SpeechRecogniser> find_recogniser_with_model() {
    const auto program = find_speech_recogniser();
    if (!program) return fail(std::string(no_recogniser));
    const fs::path model = TRY(whisper_model_path());
    std::error_code error;
    if (!fs::exists(model, error)) return fail(std::string(no_speech_model));
    return SpeechRecogniser{*program, model};
}

// Tries the lock before waiting for it, so the waiting label appears only if another recognition
// is running. The lock is held until the function returns, so it covers the whole transcription.
VideoAnswer<std::vector<TranscriptLine>> transcribe_in_turn(const VideoJobContext& job,
                                                            const SpeechRecogniser& recogniser) {
    const auto tell = [&](const char* label) { report_analysis_step(job, "transcribe", label); };
    std::unique_lock turn(speech_recognition_lock, std::try_to_lock);
    if (!turn) {
        tell("다른 영상의 음성 인식이 끝나길 기다리는 중");
        turn.lock();
    }
    tell("음성을 글자로 바꾸는 중 (영상 길이에 따라 몇 분 걸려요)");
    return transcribe_audio(recogniser.program, recogniser.model, job.folder);
}

namespace {

// The notices of earlier versions for videos without a transcript.
constexpr std::string_view old_notices[] = {"음성 인식 모델이 없어서", "whisper-cli가 없어서",
                                            "성우 음성이 없는(BGM"};

std::vector<TranscriptLine> spoken_lines(const JsonValue& record) {
    std::vector<TranscriptLine> lines;
    std::span<const JsonValue> entries = list_at(record, {"transcript"});
    while (auto line = next_spoken_transcript_line(entries)) lines.push_back(*std::move(line));
    return lines;
}

// Splits the first container that exists, in this order, and leaves existing sound alone. The
// result is ignored because `repair_transcript` looks for the sound itself afterwards.
void put_sound_there(const fs::path& folder) {
    if (has_job_sound(folder)) return;
    std::error_code error;
    for (const char* name : {"video.mp4", "video.mkv", "video.webm"}) {
        if (!fs::exists(folder / name, error)) continue;
        (void)split_audio_video(folder / name, folder);
        return;
    }
}

// The record must be an object. Returns null if `notes` is missing or isn't a list. The pointer
// leads into the record, so changes through it change the record.
JsonValue::Array* notes_of(JsonValue& record) {
    JsonValue* notes = record.get<JsonValue::Object>()->get("notes");
    return notes ? notes->get<JsonValue::Array>() : nullptr;
}

// Returns true if at least one note was removed, as the number of erased notes becomes a bool.
// Notes that aren't text stay.
bool erase_notes(JsonValue::Array& notes, std::span<const std::string_view> beginnings) {
    return std::erase_if(notes, [&](const JsonValue& note) {
        const auto* text = note.get<std::string>();
        return text && std::ranges::any_of(beginnings, [&](auto words) { return text->starts_with(words); });
    });
}

}  // namespace

// The two copies are written independently, and failures are ignored: if the file can't be
// written, the database is still updated.
void store_record(const VideoJobContext& job, const JsonValue& record) {
    (void)write_json_pretty_file(job.folder / "result.json", record);
    if (auto database = open_main_db()) (void)store_video_result(*database, record);
}

bool repair_transcript(const VideoJobContext& job, const VideoReport& report, JsonValue& record,
                       std::vector<TranscriptLine>& lines) {
    // Three lines or more count as a real transcript and aren't examined.
    if (lines.size() > 2) return false;
    report("transcribe", "음성을 글자(자막)로 추출·확인하는 중...", {});
    // Real speech isn't changed, including blank lines, since corrections refer to lines by number.
    const std::vector<TranscriptLine> spoken = spoken_lines(record);
    if (!spoken.empty() && !is_hallucinated_transcript(spoken)) return false;

    put_sound_there(job.folder);
    const auto recogniser = find_recogniser_with_model();
    // Invented text isn't passed on even if it can't be recognised again. The caller's lines
    // become empty, but the stored record stays as it was.
    if (!has_job_sound(job.folder) || !recogniser) {
        lines.clear();
        return false;
    }
    std::unique_lock turn(speech_recognition_lock);
    const auto heard = transcribe_audio(recogniser->program, recogniser->model, job.folder);
    // Lets the next job start before this one compares and stores its lines.
    turn.unlock();
    // A failure, or a job that ended meanwhile, leaves both the lines and the record untouched.
    if (!heard || job.is_over()) return false;
    const bool is_new = *heard != lines;
    lines = *heard;
    (*record.get<JsonValue::Object>())["transcript"] = transcript_json(lines);
    if (auto* notes = notes_of(record)) {
        // The last of the old beginnings also matches the current notice, so repeated repairs
        // don't pile up copies of it.
        erase_notes(*notes, old_notices);
        if (lines.empty()) notes->push_back(no_voice_over_notice);
    }
    // Stored even if the lines are the same, since the notes may have changed.
    store_record(job, record);
    return is_new;
}

// Writes nothing if no note matched.
void forget_notices(const VideoJobContext& job, JsonValue& record,
                    std::span<const std::string_view> beginnings) {
    auto* notes = notes_of(record);
    if (notes && erase_notes(*notes, beginnings)) store_record(job, record);
}

JsonValue::Array transcript_json(const std::vector<TranscriptLine>& lines) {
    // JSON has no infinity or NaN, so such times become null.
    const auto finite = [](double time) { return std::isfinite(time) ? JsonValue(time) : JsonValue(); };
    JsonValue::Array entries;
    for (const TranscriptLine& line : lines) {
        entries.push_back(
            JsonValue::Object{{"start", finite(line.start)}, {"end", finite(line.end)}, {"text", line.text}});
    }
    return entries;
}

}  // namespace app
