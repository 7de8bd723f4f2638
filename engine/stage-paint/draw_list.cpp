/*
 * Tests whether RGBA8 pixels are premultiplied, four at a time, and puts paint errors into words.
 */
#include "stage-paint/draw_list.h"

#include <cstring>

#include "base/match.h"
#include "base/message.h"

namespace stage {

bool are_pixels_premultiplied(std::span<const uint8_t> pixels) {
    typedef int32_t Pixels __attribute__((vector_size(16)));
    Pixels wrong = {};
    for (size_t i = 0; i < pixels.size(); i += sizeof(Pixels)) {
        Pixels p = {};
        // The last block may be shorter than 16 bytes. The rest of it stays 0 and passes, because
        // 0 isn't greater than 0.
        std::memcpy(&p, pixels.data() + i, std::min(sizeof(Pixels), pixels.size() - i));
        // The shift keeps the sign, so without the mask an alpha of 128 would become -128 and
        // every colour would look too large.
        const Pixels alpha = p >> 24 & 255;
        wrong |= ((p & 255) > alpha) | ((p >> 8 & 255) > alpha) | ((p >> 16 & 255) > alpha);
    }
    return !(wrong[0] | wrong[1] | wrong[2] | wrong[3]);
}

std::string fmt_paint_error(const PaintError& error) {
    return match(
        error.what,
        [](const PaintError::Unsupported& e) { return fill("그리는 도구가 지원하지 않는다: {}", e.reason); },
        [](const PaintError::BadSize& e) {
            return fill("그릴 크기가 맞지 않는다: {}×{}", e.width, e.height);
        },
        [](const PaintError::BadInput& e) { return fill("그릴 값이 틀렸다: {}", e.reason); },
        [](const PaintError::BadFont& e) { return fill("글꼴을 읽을 수 없다: {}", e.reason); },
        [](const PaintError::Backend& e) { return fill("그리기에 실패했다: {}", e.reason); });
}

}  // namespace stage
