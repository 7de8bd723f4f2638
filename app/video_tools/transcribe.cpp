/*
 * Runs a speech recogniser on a job's sound and turns the JSON it writes into lines with times in
 * seconds. The folder connects the two programs: "audio.wav" must be there before the call, and
 * the result comes back through "transcript.json". After reading, lines that lie in pauses of the
 * sound are dropped, and then the remaining list is emptied if as a whole it looks invented. An
 * empty list is therefore a valid answer, while a missing or unreadable result is an error.
 */
#include "video_tools/transcribe.h"

#include <algorithm>
#include <cstdio>
#include <thread>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_speech/model.h"
#include "editor_speech/sound.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

ChildCommand recogniser_command(const fs::path& recogniser, const fs::path& model, const fs::path& folder) {
    // The number of cores is 0 if it is unknown, and 4 threads are used then. With 16 cores it is
    // 8. The path after "-of" has no extension, as the recogniser appends ".json" itself.
    const unsigned cores = std::thread::hardware_concurrency();
    ChildCommand command = new_library_command(recogniser);
    command.add({"-m", model.native(), "-f", (folder / "audio.wav").native(), "-l", "auto", "-oj", "-np",
                 "-nth", "0.55", "-t", std::to_string(cores ? std::min(cores, 8u) : 4), "-of",
                 (folder / "transcript").native()});
    return command;
}

// The recogniser writes control characters unescaped, which JSON doesn't allow.
VideoAnswer<JsonValue> read_transcript(const fs::path& file) {
    // The cast below matters: where char is signed, the bytes of Korean text are negative and
    // would be replaced too. Line breaks between JSON values also become spaces, which changes
    // nothing.
    auto text = read_file(file);
    if (text)
        std::ranges::replace_if(
            *text, [](char c) { return uint8_t(c) < ' '; }, ' ');
    auto value = text ? parse_json(*text) : fail(JsonFault());
    if (!value) return fail(std::string("음성 인식 결과를 읽지 못했어요"));
    return *std::move(value);
}

std::vector<TranscriptLine> read_lines(const JsonValue& transcript) {
    std::vector<TranscriptLine> lines;
    for (const JsonValue& entry : list_at(transcript, {"transcription"})) {
        const std::string_view text = trim_white_space(text_at(entry, {"text"}));
        // The offsets are in milliseconds, so 500 becomes 0.5. An entry that lacks either of them
        // is left out.
        const auto from = json_at(entry, {"offsets", "from"}).number(),
                   to = json_at(entry, {"offsets", "to"}).number();
        if (!text.empty() && from && to) lines.push_back({std::string(text), *from / 1000, *to / 1000});
    }
    return lines;
}

// Reads the sound in pieces, since a whole day of it doesn't fit into memory.
std::vector<Pause> hear_pauses(const fs::path& sound) {
    constexpr double piece = 600;  // seconds
    std::vector<float> loudness;
    for (double start = 0;; start += piece) {
        const auto samples = decode_mono_16k(sound, SoundRange{start, piece});
        if (!samples || samples->empty()) break;
        std::ranges::copy(frame_loudness_db(*samples), std::back_inserter(loudness));
        // A short piece is the last one. If the sound ends exactly with a piece, the next one
        // brings no samples and ends the loop above.
        if (samples->size() < size_t(piece * speech_rate)) break;
    }
    return find_pauses(loudness);
}

// Recognisers invent polite sentences when nobody speaks.
void drop_silent_lines(std::vector<TranscriptLine>& lines, const fs::path& sound) {
    if (lines.empty()) return;
    const std::vector<Pause> pauses = hear_pauses(sound);
    // Only lines that lie entirely within one pause go. With a pause from 3 to 5, a line from 3.2
    // to 4.8 is dropped, but one from 2.8 to 4.8 stays.
    std::erase_if(lines, [&](const TranscriptLine& line) {
        return std::ranges::any_of(
            pauses, [&](const Pause& pause) { return pause[0] <= line.start && line.end <= pause[1]; });
    });
}

}  // namespace

VideoAnswer<std::vector<TranscriptLine>> transcribe_audio(const fs::path& recogniser, const fs::path& model,
                                                          const fs::path& folder) {
    const fs::path file = folder / "transcript.json";
    std::error_code ignored;
    // some failures report success, and an old file would then be taken for the result
    fs::remove(file, ignored);
    const ChildRun run = TRY(run_speech_recogniser(recogniser_command(recogniser, model, folder), model));
    const auto transcript = read_transcript(file);
    if (!transcript) {
        // An old version only reports unknown arguments here.
        std::fputs(fill("whisper-cli: {}\n", last_lines(to_utf8(run.exit.error_text), 1)).c_str(), stderr);
        return fail(transcript.error());
    }
    std::vector<TranscriptLine> lines = read_lines(*transcript);
    drop_silent_lines(lines, folder / "audio.wav");
    if (is_hallucinated_transcript(lines)) lines.clear();
    return lines;
}

}  // namespace app
