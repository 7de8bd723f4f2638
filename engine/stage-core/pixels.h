// Sizes, areas and encodings of pictures.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

struct PixelRect {
    int32_t x = 0, y = 0;
    uint32_t width = 0, height = 0;

    bool operator==(const PixelRect&) const = default;
    bool empty() const { return width == 0 || height == 0; }
    int64_t right() const { return int64_t(x) + width; }
    int64_t bottom() const { return int64_t(y) + height; }
};

// Extends each side by a margin. Negative margins shrink the area, at most to nothing. Returns nothing if the
// result is out of range.
std::optional<PixelRect> irect_outset(const PixelRect& rect, int64_t left, int64_t top, int64_t right,
                                      int64_t bottom);
// The smallest area that contains both; empty areas are ignored. Returns nothing if it would be too large.
std::optional<PixelRect> irect_union(const PixelRect& a, const PixelRect& b);
// The overlap of both, or an empty area.
PixelRect irect_intersection(const PixelRect& a, const PixelRect& b);
// Returns PixelRect { x: 0, y: 0, width: 1, height: 1 }.
std::string debug_pixel_rect(const PixelRect& rect);

struct FrameSize {
    uint32_t width = 0, height = 0;
    bool operator==(const FrameSize&) const = default;
};
// Returns FrameSize { width: 1, height: 1 }.
std::string debug_frame_size(FrameSize size);

// How to interpret a picture's values.
enum class PixelRepresentation : uint8_t {
    SrgbPremul8,
    SrgbStraight8,
    LinearPremul16F,  // used by the engine itself
    SrgbPremul16F,
};
std::string_view pixel_representation_name(PixelRepresentation representation);
uint32_t bytes_per_pixel(PixelRepresentation representation);

struct FrameSizeError {
    uint32_t width, height;
    uint64_t expected, found;  // in bytes
    bool operator==(const FrameSizeError&) const = default;
};
std::string fmt_frame_size_error(const FrameSizeError& error);
// Checks whether an 8-bit RGBA picture has as many bytes as its size requires.
Result<void, FrameSizeError> check_frame_bytes(FrameSize size, uint64_t found);

// The transfer curve of sRGB, for values from 0 to 1.
double srgb_to_linear(double value);
double linear_to_srgb(double value);

}  // namespace stage
