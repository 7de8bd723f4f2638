// The container of HEIC and AVIF pictures: which item is the picture, where its data lies and how it is
// shown.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/result.h"
#include "stage-core/pixels.h"

namespace stage {

// A number of pixels as the file has it.
struct Fraction {
    int64_t num = 0, den = 1;
};

// What is done to the decoded picture, in this order.
struct CleanAperture {
    Fraction width, height, horizontal_offset, vertical_offset;  // the offsets are those of the centres
};
struct QuarterTurns {
    int count = 0;  // against the clock
};
struct Mirror {
    bool left_right = false;  // else top and bottom change places
};
using PictureTransform = std::variant<CleanAperture, QuarterTurns, Mirror>;

// How the colours are coded, by the numbers of ITU-T H.273.
struct CodedColors {
    uint16_t primaries = 2, transfer = 2, matrix = 2;
    bool full_range = false;
    bool is_hdr() const { return transfer == 16 || transfer == 18; }
    bool is_display_p3() const { return primaries == 12; }
};

struct PictureItem {
    uint32_t id = 0;
    FrameSize size;  // as coded; empty when the file doesn't say
    std::vector<PictureTransform> transforms;
    std::optional<CodedColors> colors;
    std::string_view icc;
    std::string_view auxiliary_type;
};

struct PictureFile {
    std::string major_brand;
    PictureItem picture;
    std::optional<PictureItem> alpha;
    bool premultiplied = false;
    std::string data, alpha_data;  // only read for AVIF
};

// The views point into the file. The error is a text.
Result<PictureFile, std::string> read_picture_file(std::string_view file, bool with_data);

struct CropBox {
    uint32_t x = 0, y = 0, width = 0, height = 0;
};
// The part of a picture that its clean aperture leaves: whole pixels, or an error.
Result<CropBox, std::string> find_crop(const CleanAperture& aperture, FrameSize size);
// What the transforms make of a picture's size.
Result<FrameSize, std::string> transformed_size(FrameSize size,
                                                const std::vector<PictureTransform>& transforms);

// The picture size that an AV1 stream begins with.
Result<FrameSize, std::string> read_av1_size(std::string_view stream);

}  // namespace stage
