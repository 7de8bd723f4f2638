#include "editor_speech/transcribe.h"

#include <thread>

#include "base/files.h"
#include "editor_speech/model.h"
#include "stage-media/temp_dir.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

void append_number(std::string& out, uint32_t number, int bytes) {
    for (int i = 0; i < bytes; ++i) out += char(number >> (8 * i));
}

std::string wav_file(const std::vector<int16_t>& samples) {
    const uint32_t size = uint32_t(samples.size() * 2);
    std::string file = "RIFF";
    file.reserve(size + 44);
    append_number(file, size + 36, 4);
    file += "WAVEfmt ";
    // Length of this part, PCM, channels, rate, bytes a second, bytes and bits of a sample.
    const std::pair<uint32_t, int> format[] = {{16, 4},    {1, 2}, {1, 2}, {speech_rate, 4}, {speech_rate * 2, 4},
                                               {2, 2}, {16, 2}};
    for (const auto& [number, bytes] : format) append_number(file, number, bytes);
    file += "data";
    append_number(file, size, 4);
    for (int16_t sample : samples) append_number(file, uint16_t(int16_t(float(sample) / 32768 * 32767)), 2);
    return file;
}

ChildCommand recogniser(const std::string& program, const std::string& model, const std::filesystem::path& folder,
                        double seconds) {
    ChildCommand command = new_tool_command(program);
    const unsigned cores = std::thread::hardware_concurrency();
    // The prompt makes it write down hesitations, which it otherwise leaves out.
    command.add({"-m", model, "-f", (folder / "a.wav").native(), "-of", (folder / "a").native(), "-l", "auto", "-ojf",
                 "-np", "-nth", "0.55", "-dtw", "large.v3.turbo", "-nfa", "--carry-initial-prompt", "--prompt",
                 "음... 어... 그... 저기... um, uh,", "-t", std::to_string(cores ? std::min(cores, 8u) : 4)});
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
        return fail(std::string("음성 인식 프로그램이 없어요. 터미널에서 brew install whisper-cpp 를 실행해 주세요"));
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
        std::lock_guard guard(speech_recognition_lock);
        TRY(run_tool_capture(recogniser(*program, model, folder->path(), transcript.seconds), "음성 인식"));
    }
    const auto heard = read_file(folder->path() / "a.json");
    const auto tokens = heard ? read_speech_tokens(*heard) : std::nullopt;
    if (!tokens) return fail(std::string("음성 인식 결과를 읽지 못했어요"));
    transcript.words = build_words(*tokens, transcript.pauses, transcript.seconds);
    return transcript;
}

Result<SpeechTranscript, std::string> measure_pauses(const std::filesystem::path& file) {
    return describe(TRY(decode_mono_16k(file)));
}

}  // namespace app
