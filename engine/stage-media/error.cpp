/*
 * Builds the errors of the media code and turns them into text for users. The helpers at the end
 * put an errno value or a text into one alternative of the variant and wrap it as unexpected, so a
 * function can return it whatever its MediaResult holds. fmt_media_error takes the variant apart
 * again with one lambda for each alternative, so a new alternative needs its own lambda there.
 */
#include "stage-media/error.h"

#include <system_error>

#include "base/match.h"
#include "base/message.h"

namespace stage {

SystemError system_error(int code) {
    // The generic category reads the code as an errno value, so 2 gives "No such file or
    // directory".
    return {code, std::generic_category().message(code)};
}

MediaError::MediaError(Kind kind) : kind(std::move(kind)) {}
// The text comes from the error's own category. Only the number and this text are kept, so
// equality compares these two and not the category.
MediaError::MediaError(std::error_code error) : kind(Io{{error.value(), error.message()}}) {}
MediaError::MediaError(const MediaError&) = default;
MediaError::MediaError(MediaError&&) noexcept = default;
MediaError& MediaError::operator=(const MediaError&) = default;
MediaError& MediaError::operator=(MediaError&&) noexcept = default;
MediaError::~MediaError() = default;
bool MediaError::operator==(const MediaError&) const = default;

std::string fmt_media_error(const MediaError& error) {
    return match(
        error.kind,
        [](const MediaError::Unavailable& e) {
            return fill(
                "FFmpeg 실행 파일을 찾거나 실행하지 못했다 ({}). 실행 파일 경로를 직접 지정하거나 "
                "STAGE_FFMPEG "
                "또는 PATH를 설정하세요.",
                e.tried);
        },
        [](const MediaError::Io& e) { return fill("미디어 입출력 오류: {}", e.error.text); },
        [](const MediaError::Publish& e) {
            return fill("출력물을 {}에 옮기지 못했다: {}. 완성된 파일을 {}에 보존했다", e.destination,
                        e.source.text, e.recovery);
        },
        [](const MediaError::Process& e) { return fill("FFmpeg 처리 실패: {}", e.text); },
        [](const MediaError::Invalid& e) { return fill("지원하지 않거나 잘못된 입력: {}", e.text); });
}

std::unexpected<MediaError> io_error(int code) {
    return fail(MediaError(MediaError::Io{system_error(code)}));
}
std::unexpected<MediaError> io_error(std::string text) {
    // The code 0 is never shown, since the text for users is made from the text alone.
    return fail(MediaError(MediaError::Io{{0, std::move(text)}}));
}
std::unexpected<MediaError> invalid_media(std::string text) {
    return fail(MediaError(MediaError::Invalid{std::move(text)}));
}
std::unexpected<MediaError> process_failure(std::string text) {
    return fail(MediaError(MediaError::Process{std::move(text)}));
}
std::unexpected<MediaError> damaged_media() {
    return invalid_media("미디어의 크기 또는 표시 시각을 확인할 수 없다. 파일 손상 여부를 확인하세요");
}

}  // namespace stage
