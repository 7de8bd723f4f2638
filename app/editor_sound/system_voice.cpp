#include "editor_sound/system_voice.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/unicode.h"
#include "files/tool_error.h"
#include "media/probe.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

constexpr auto time_limit = std::chrono::minutes(1);  // for comparison, 4,000 letters take two seconds

SoundAnswer<void> run(ChildCommand command) {
    command.time_limit = time_limit;
    const auto run = run_child(std::move(command), 1 << 20);
    if (!run) return fail(io_error_text(run.error()));
    if (run->exit.succeeded()) return {};
    return fail(fill("음성을 만들지 못했어요. {}", trim_white_space(to_utf8(run->exit.error_text))));
}

// The program would read text in double brackets as phonemes.
std::string plain_words(std::string_view text) {
    std::string words;
    for (char c : text) {
        if (c == '[' && words.ends_with('[')) words += ' ';
        words += c;
    }
    return words;
}

}  // namespace

// Parses lines such as " 5  ko              --/M      Korean             ko                   ".
std::vector<SystemVoice> parse_system_voices(std::string_view list) {
    std::vector<SystemVoice> voices;
    for (size_t at = 0; at < list.size();) {
        const std::string_view line = list.substr(at, list.find('\n', at) - at);
        at += line.size() + 1;
        std::vector<std::string> words;
        for (size_t begin = 0, end; words.size() < 5; begin = end) {
            begin = line.find_first_not_of(' ', begin);
            if (begin == line.npos) break;
            end = std::min(line.find(' ', begin), line.size());
            words.emplace_back(line.substr(begin, end - begin));
        }
        // Voices beginning with "mb" need programs and data that aren't installed.
        if (words.size() < 5 || words[0] == "Pty" || words[4].starts_with("mb/")) continue;
        const std::string& lang = words[1];
        if (std::ranges::find(voices, lang, &SystemVoice::lang) != voices.end()) continue;
        std::ranges::replace(words[3], '_', ' ');
        voices.push_back({std::string(system_voice_prefix) + lang, words[3], lang});
        if (lang == "ko") voices.push_back({voices.back().id + "+f3", words[3] + " (high)", lang});
    }
    return voices;
}

std::vector<SystemVoice> system_voices() {
    ChildCommand command = new_tool_command("espeak-ng");
    command.add({"--voices"});
    command.output = true;
    command.time_limit = time_limit;
    const auto run = run_child(std::move(command), 1 << 20);
    return run ? parse_system_voices(to_utf8(run->output)) : std::vector<SystemVoice>();
}

SoundAnswer<void> synthesize_system_voice(const CheckedAsk& ask, const std::filesystem::path& file) {
    const auto voices = system_voices();
    // A name that isn't in the list could be an option or a file.
    if (!voices.empty() && std::ranges::find(voices, ask.voice, &SystemVoice::id) == voices.end()) {
        return fail(std::string("성우를 골라 주세요"));
    }
    const double speed = std::clamp(ask.speed.value_or(1), 0.5, 2.0);
    const auto folder = make_system_temp_dir("voice");
    if (!folder) return fail(fmt_media_error(folder.error()));
    const std::string spoken = folder->path() / "spoken.wav";
    ChildCommand speak = new_tool_command("espeak-ng");
    // Without "-z", each text would end with a pause, and those read to a film would fall behind its
    // pictures.
    speak.add({"--stdin", "-z", "-b", "1", "-v",
               std::string_view(ask.voice).substr(system_voice_prefix.size()), "-s",
               fixed_number(std::round(speed * 180), 0), "-w", spoken});
    speak.input_text = plain_words(ask.text);
    TRY(run(std::move(speak)));
    ChildCommand convert = TRY(media_command(spoken, {"-v", "error", "-nostdin", "-y"}));
    convert.add({"-ar", "44100", "-c:a", "pcm_s16le", "-f", "wav", file.native()});
    return run(std::move(convert));
}

}  // namespace app
