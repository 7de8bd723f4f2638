/*
 * Limits the size of decoded pictures, and turns premultiplied colours back into straight ones, in
 * place and on several threads.
 */
#include "stage-media/picture.h"

#include <algorithm>

#include "base/message.h"
#include "base/parallel.h"
#include "stage-core/limits.h"

namespace stage {

MediaResult<FrameSize> check_image_size(uint32_t width, uint32_t height) {
    // Multiplies in 64 bits, so that the product of two 32-bit sides can't wrap around.
    if (width >= 1 && height >= 1 && width <= max_frame_side && height <= max_frame_side &&
        uint64_t(width) * height <= max_picture_pixels) {
        return FrameSize{width, height};
    }
    return invalid_media(fill("이미지가 너무 크다 또는 빈 그림이다: {}×{} (한 변 {}, 최대 {}픽셀)", width,
                              height, max_frame_side, max_picture_pixels));
}

void unpremultiply_rgba8(std::span<uint8_t> pixels) {
    parallel_ranges(pixels.size() / 4, 65536, [&](size_t begin, size_t end) {
        for (uint8_t* p = pixels.data() + begin * 4; p != pixels.data() + end * 4; p += 4) {
            uint32_t alpha = p[3];
            if (alpha == 255) continue;
            for (int c = 0; c < 3; ++c) {
                // Rounds to the nearest value: 64 at alpha 128 gives (64 * 255 + 64) / 128 = 128.
                // A colour above its alpha is capped at 255, and clear pixels become black instead
                // of dividing by zero.
                p[c] = alpha ? uint8_t(std::min((p[c] * 255u + alpha / 2) / alpha, 255u)) : 0;
            }
        }
    });
}

}  // namespace stage
