// Reads the container of HEIC and AVIF pictures: which item is the picture, where its data is and how it must
// be shown.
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

// A number of pixels, as stored in the file.
struct Fraction {
    int64_t num = 0, den = 1;
};

// Changes that are applied to the decoded picture, in this order.
struct CleanAperture {
    Fraction width, height, horizontal_offset, vertical_offset;  // offsets from the picture's centre
};
struct QuarterTurns {
    int count = 0;  // counterclockwise
};
struct Mirror {
    bool left_right = false;  // if false, top and bottom are swapped
};
using PictureTransform = std::variant<CleanAperture, QuarterTurns, Mirror>;

// How the colours are encoded, using the numbers of ITU-T H.273.
struct CodedColors {
    uint16_t primaries = 2, transfer = 2, matrix = 2;
    bool full_range = false;
    bool is_hdr() const { return transfer == 16 || transfer == 18; }
    bool is_display_p3() const { return primaries == 12; }
};

struct PictureItem {
    uint32_t id = 0;
    FrameSize size;  // as encoded; empty if the file doesn't contain it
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
    std::string data, alpha_data;  // only filled for AVIF
};

// The views refer to `file`. The error is a text.
Result<PictureFile, std::string> read_picture_file(std::string_view file, bool with_data);

struct CropBox {
    uint32_t x = 0, y = 0, width = 0, height = 0;
};
// Returns the part of a picture that its clean aperture selects. It must consist of whole pixels.
Result<CropBox, std::string> find_crop(const CleanAperture& aperture, FrameSize size);
// Returns the size of a picture after the transforms.
Result<FrameSize, std::string> transformed_size(FrameSize size,
                                                const std::vector<PictureTransform>& transforms);

// Reads the picture size from the start of an AV1 stream.
Result<FrameSize, std::string> read_av1_size(std::string_view stream);

}  // namespace stage
