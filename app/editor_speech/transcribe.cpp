/*
 * Turns the speech of a media file into timed words by running a separate recogniser program. The
 * sound is decoded to 16 kHz samples, which give the pauses and the length, and is also written as
 * a WAV file in a temporary folder. The recogniser leaves a JSON file beside it, whose tokens
 * become words fitted to the pauses. Measuring pauses alone needs neither the program nor its
 * model.
 */
#include "editor_speech/transcribe.h"

#include <thread>

#include "base/files.h"
#include "editor_speech/model.h"
#include "files/wav.h"
#include "stage-media/temp_dir.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

std::string wav_file(const std::vector<int16_t>& samples) {
    const size_t size = samples.size() * 2;
    std::string file = wav_head(speech_rate, 1, uint32_t(size));
    file.reserve(file.size() + size);
    for (int16_t sample : samples) {
        // The two limits differ, so values shrink slightly and can't overflow: 16384 becomes
        // 16383.
        const auto value = int16_t(float(sample) / 32768 * 32767);
        file.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    return file;
}

ChildCommand recogniser(const std::string& program, const std::string& model,
                        const std::filesystem::path& folder, double seconds) {
    // The scripts in speech_test.cpp find the sound as the fourth argument and the output name as
    // the sixth, so the first three pairs must keep their places.
    ChildCommand command = new_tool_command(program);
    // This may be 0 when the number isn't known, hence the 4 below.
    const unsigned cores = std::thread::hardware_concurrency();
    // The prompt makes it write down hesitations, which it would otherwise leave out.
    command.add({"-m",       model,
                 "-f",       (folder / "a.wav").native(),
                 "-of",      (folder / "a").native(),
                 "-l",       "auto",
                 "-ojf",     "-np",
                 "-nth",     "0.55",
                 "-dtw",     "large.v3.turbo",
                 "-nfa",     "--carry-initial-prompt",
                 "--prompt", "음... 어... 그... 저기... um, uh,",
                 "-t",       std::to_string(cores ? std::min(cores, 8u) : 4)});
    // Ten minutes, plus twenty times the length of the sound: 90 s may take 40 minutes.
    command.time_limit = std::chrono::minutes(10) + std::chrono::seconds(int64_t(seconds * 20));
    return command;
}

SpeechTranscript describe(const std::vector<int16_t>& samples) {
    return {find_pauses(frame_loudness_db(samples)), double(samples.size()) / speech_rate, {}};
}

}  // namespace

Result<SpeechTranscript, std::string> transcribe_media(const std::filesystem::path& file,
                                                       std::optional<SoundRange> range) {
    const auto program = find_speech_recogniser();
    if (!program) {
        return fail(
            std::string("음성 인식 프로그램이 없어요. 터미널에서 brew install whisper-cpp 를 실행해 주세요"));
    }
    const std::filesystem::path model = TRY(whisper_model_path());
    std::error_code error;
    if (!std::filesystem::is_regular_file(model, error)) {
        return fail(std::string("음성 인식 모델이 없어요. 영상 학습 화면에서 모델을 받아 주세요"));
    }
    const auto samples = TRY(decode_mono_16k(file, range));
    SpeechTranscript transcript = describe(samples);
    const auto folder = make_system_temp_dir("speech");
    if (!folder) return fail(fmt_media_error(folder.error()));
    TRY(write_file(folder->path() / "a.wav", wav_file(samples)));
    {
        // Held only while the recogniser runs, so other calls can decode their sound meanwhile.
        std::lock_guard guard(speech_recognition_lock);
        TRY(run_speech_recogniser(recogniser(*program, model, folder->path(), transcript.seconds), model));
    }
    const auto heard = read_file(folder->path() / "a.json");
    // A missing file and one that isn't JSON end in the same error.
    const auto tokens = heard ? read_speech_tokens(*heard) : std::nullopt;
    if (!tokens) return fail(std::string("음성 인식 결과를 읽지 못했어요"));
    transcript.words = build_words(*tokens, transcript.pauses, transcript.seconds);
    return transcript;
}

Result<SpeechTranscript, std::string> measure_pauses(const std::filesystem::path& file) {
    return describe(TRY(decode_mono_16k(file)));
}

}  // namespace app
