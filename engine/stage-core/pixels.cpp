/*
 * Does arithmetic on pixel areas, names and measures pixel formats, and converts between sRGB and
 * linear light. Outsets and unions are computed in 64 bits and pass through make_rect, which gives
 * nothing if the result does not fit the narrower fields of PixelRect.
 */
#include "stage-core/pixels.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/message.h"
#include "base/text/debug_text.h"

namespace stage {
namespace {

template <class T>
bool fits(int64_t value) {
    // Both limits have to be representable in int64_t, which holds for the 32-bit types used here.
    return value >= std::numeric_limits<T>::min() && value <= std::numeric_limits<T>::max();
}

std::optional<PixelRect> make_rect(int64_t x, int64_t y, int64_t width, int64_t height) {
    if (!fits<int32_t>(x) || !fits<int32_t>(y) || !fits<uint32_t>(width) || !fits<uint32_t>(height))
        return {};
    return PixelRect{int32_t(x), int32_t(y), uint32_t(width), uint32_t(height)};
}

}  // namespace

std::optional<PixelRect> irect_outset(const PixelRect& rect, int64_t left, int64_t top, int64_t right,
                                      int64_t bottom) {
    // Margins are 64-bit, so the sums are too. A width of 4 with margins of -3 on both sides gives
    // -2, which becomes 0; x still moves by 3.
    return make_rect(rect.x - left, rect.y - top, std::max<int64_t>(0, rect.width + left + right),
                     std::max<int64_t>(0, rect.height + top + bottom));
}

std::optional<PixelRect> irect_union(const PixelRect& a, const PixelRect& b) {
    // Without these two lines, an empty area at 0, 0 would stretch the union to the origin.
    if (b.empty()) return a;
    if (a.empty()) return b;
    int64_t x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return make_rect(x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y);
}

PixelRect irect_intersection(const PixelRect& a, const PixelRect& b) {
    int32_t x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    int64_t width = std::min(a.right(), b.right()) - x, height = std::min(a.bottom(), b.bottom()) - y;
    // Must precede the casts, where a negative size would wrap to a huge one. Areas from 0 to 4
    // and from 6 to 9 give x = 6 and width = -2, so nothing overlaps.
    if (width <= 0 || height <= 0) return {};
    return {x, y, uint32_t(width), uint32_t(height)};
}

std::string debug_pixel_rect(const PixelRect& rect) {
    return debug_record("PixelRect",
                        {{"x", std::to_string(rect.x)},
                         {"y", std::to_string(rect.y)},
                         {"width", std::to_string(rect.width)},
                         {"height", std::to_string(rect.height)}},
                        false);
}

std::string debug_frame_size(FrameSize size) {
    return debug_record(
        "FrameSize", {{"width", std::to_string(size.width)}, {"height", std::to_string(size.height)}}, false);
}

std::string_view pixel_representation_name(PixelRepresentation representation) {
    static constexpr std::string_view names[] = {"SrgbPremul8", "SrgbStraight8", "LinearPremul16F",
                                                 "SrgbPremul16F"};
    // The enum's number is the index, so the names must keep the order of PixelRepresentation.
    return names[size_t(representation)];
}

uint32_t bytes_per_pixel(PixelRepresentation representation) {
    // Relies on the 8-bit formats standing before LinearPremul16F in the enum. Four channels take
    // 4 bytes there and 8 in the 16-bit formats.
    return representation < PixelRepresentation::LinearPremul16F ? 4 : 8;
}

std::string fmt_frame_size_error(const FrameSizeError& error) {
    return fill("프레임의 바이트 수가 크기와 맞지 않는다: {}×{}에는 {}바이트가 필요한데 {}바이트다",
                error.width, error.height, error.expected, error.found);
}

Result<void, FrameSizeError> check_frame_bytes(FrameSize size, uint64_t found) {
    // Two 32-bit sides can need more bytes than 64 bits can count; no picture is that large.
    uint64_t pixels = uint64_t(size.width) * size.height;
    // Capping before the multiplication keeps it from wrapping. A size of 2 by 3 needs 24 bytes.
    uint64_t expected = std::min(pixels, std::numeric_limits<uint64_t>::max() / 4) * 4;
    if (found == expected) return {};
    return fail(FrameSizeError{size.width, size.height, expected, found});
}

double srgb_to_linear(double value) {
    // Negative values stay on the straight piece, so pow never gets a negative base. 0.5 gives
    // about 0.214.
    return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
}

double linear_to_srgb(double value) {
    return value <= 0.0031308 ? 12.92 * value : 1.055 * std::pow(value, 1 / 2.4) - 0.055;
}

}  // namespace stage
