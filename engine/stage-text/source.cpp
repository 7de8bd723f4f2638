#include "stage-text/source.h"

#include "base/message.h"

namespace stage {

std::string fmt_text_error(const TextError& error) {
    constexpr std::string_view patterns[] = {
        "글꼴을 읽을 수 없다: {}",  "등록하지 않은 글꼴 가족이다: {}", "글 모양이 잘못됐다: {}",
        "지원하지 않는 글이다: {}", "배치 결과를 해석할 수 없다: {}",
    };
    return fill(patterns[size_t(error.kind)], error.text);
}

}  // namespace stage
