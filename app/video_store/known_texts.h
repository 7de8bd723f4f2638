// Errors and notes with which pages do more than showing them, for example because they know better advice.
// They are also stored with videos, as texts without a code. So pages get this list and look texts up in it.
#pragma once

#include <algorithm>
#include <string_view>

namespace app {

struct KnownText {
    std::string_view code, text;
    operator std::string() const { return std::string(text); }
};

inline constexpr KnownText no_ffmpeg = {"no_ffmpeg",
                                        "ffmpeg가 없어요. 터미널에서 brew install ffmpeg 로 설치해 주세요"};
inline constexpr KnownText no_yt_dlp = {"no_yt_dlp",
                                        "yt-dlp가 없어요. 터미널에서 brew install yt-dlp 로 설치해 주세요"};
inline constexpr KnownText no_agent = {
    "no_agent", "AI CLI(claude · agy · codex) 중 하나를 설치하고 Accounts 메뉴에서 로그인해 주세요"};
inline constexpr KnownText no_python = {
    "no_python", "python3가 없어요. 터미널에서 brew install python 또는 brew install uv 로 설치해 주세요"};
inline constexpr KnownText no_recogniser = {
    "no_recogniser", "whisper-cli가 없어서 음성 인식을 건너뛰었어요 (brew install whisper-cpp)"};
inline constexpr KnownText no_speech_model = {"no_speech_model",
                                              "음성 인식 모델이 없어서 음성 인식을 건너뛰었어요"};
inline constexpr KnownText no_similar_tool = {"no_similar_tool",
                                              "비슷한 이미지 도구가 없어서 건너뛰었어요 (준비에서 설치)"};

inline constexpr KnownText known_texts[] = {no_ffmpeg,     no_yt_dlp,       no_agent,       no_python,
                                            no_recogniser, no_speech_model, no_similar_tool};

// Other notes tell of steps that succeeded, or of missing parts of the film.
inline constexpr std::string_view failure_marks[] = {"실패: ", "못했어요: ", "음성 인식을 건너뛰었어요"};
constexpr bool tells_of_failure(std::string_view notes) {
    return std::ranges::any_of(failure_marks, [&](std::string_view mark) { return notes.contains(mark); });
}

}  // namespace app
