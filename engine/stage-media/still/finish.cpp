// Applies orientation, alpha and colour profile to decoded stills.
#include <lcms2.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "base/message.h"
#include "base/parallel.h"
#include "stage-media/still/still.h"

namespace stage {
namespace {

constexpr size_t smallest_profile = 132;  // a header and the number of tags

// Keeps the text of the last error from Little CMS. Each conversion has its own context, so
// threads that convert different pictures don't mix their messages. The library holds a pointer to
// this object, so it can't be copied.
struct Context {
    std::string error;
    cmsContext handle = cmsCreateContext(nullptr, this);
    Context() { cmsSetLogErrorHandlerTHR(handle, log); }
    Context(const Context&) = delete;
    ~Context() { cmsDeleteContext(handle); }
    static void log(cmsContext context, cmsUInt32Number, const char* text) {
        static_cast<Context*>(cmsGetContextUserData(context))->error = text;
    }
};

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

// Takes grey from the first byte of each pixel.
constexpr cmsUInt32Number gray_of_rgba = COLORSPACE_SH(PT_GRAY) | CHANNELS_SH(1) | EXTRA_SH(3) | BYTES_SH(1);

// Returns the sample layout that the profile needs, or 0 if the picture has no such samples.
cmsUInt32Number input_format(cmsHPROFILE profile, SampleSpace space) {
    switch (cmsGetColorSpace(profile)) {
        case cmsSigRgbData:
            // Also takes grey pictures, which are laid out as RGBA like the coloured ones.
            return space == SampleSpace::Cmyk ? 0 : TYPE_RGBA_8;
        case cmsSigGrayData:
            return space == SampleSpace::Gray ? gray_of_rgba : 0;
        case cmsSigCmykData:
            return space == SampleSpace::Cmyk ? TYPE_CMYK_8 : 0;
        default:
            return 0;
    }
}

void set_opaque(Pixels& pixels) {
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
}

// Converts inks to colours if there is no profile.
void cmyk_to_rgb(Pixels& pixels) {
    for (size_t i = 0; i < pixels.size(); i += 4) {
        // The fourth byte is black ink. Ink 100 with black 55 gives (155 * 200 + 127) / 255 = 122;
        // adding 127 rounds to the nearest value.
        uint32_t black = 255u - pixels[i + 3];
        for (size_t c = 0; c < 3; ++c) pixels[i + c] = uint8_t(((255u - pixels[i + c]) * black + 127) / 255);
        pixels[i + 3] = 255;
    }
}

// Converts in place. After success space is Rgb, which tells finish_rgba8_image not to convert the
// inks again.
MediaResult<void> convert_to_srgb(Pixels& pixels, size_t width, std::string_view icc, SampleSpace& space) {
    if (icc.size() < smallest_profile) return read_failure("ICC profile is too short");
    // Declared before the profiles and the transform, so it's destroyed after them, as they were
    // made in it.
    Context context;
    auto failure = [&](std::string_view otherwise) {
        return read_failure(context.error.empty() ? otherwise : context.error);
    };
    Profile profile(cmsOpenProfileFromMemTHR(context.handle, icc.data(), cmsUInt32Number(icc.size())),
                    cmsCloseProfile);
    if (!profile) return failure("ICC profile can't be read");
    // A CMYK picture may carry a profile for another colour space. Its inks are then converted
    // without a profile first, and an RGB profile is applied to the result. input_format would
    // otherwise refuse that pair.
    if (space == SampleSpace::Cmyk && cmsGetColorSpace(profile.get()) != cmsSigCmykData) {
        cmyk_to_rgb(pixels);
        space = SampleSpace::Rgb;
    }
    cmsUInt32Number format = input_format(profile.get(), space);
    if (format == 0) return read_failure("ICC profile doesn't fit the picture");
    Profile srgb(cmsCreate_sRGBProfileTHR(context.handle), cmsCloseProfile);
    // Without the cache for the last colour, all threads can share one transform.
    Transform transform(cmsCreateTransformTHR(context.handle, profile.get(), format, srgb.get(), TYPE_RGBA_8,
                                              INTENT_PERCEPTUAL, cmsFLAGS_NOCACHE),
                        cmsDeleteTransform);
    if (!transform) return failure("ICC transform can't be made");
    // The caller has already refused a width of 0 and a buffer that doesn't match the size.
    size_t height = pixels.size() / 4 / width;
    parallel_ranges(height, 16, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; ++y) {
            uint8_t* row = pixels.data() + y * width * 4;
            cmsDoTransform(transform.get(), row, row, cmsUInt32Number(width));  // leaves the alpha as it is
        }
    });
    // The fourth byte still holds black ink, which would otherwise count as alpha.
    if (space == SampleSpace::Cmyk) set_opaque(pixels);
    space = SampleSpace::Rgb;
    return {};
}

}  // namespace

std::unexpected<MediaError> read_failure(std::string_view reason) {
    return invalid_media(fill("이미지 읽기 실패: {}", reason));
}

MediaResult<DecodedImage> finish_rgba8_image(uint32_t width, uint32_t height, Pixels pixels,
                                             std::string_view icc, bool associated_alpha, SampleSpace space) {
    if (width == 0 || height == 0)
        return invalid_media(fill("프레임 크기 {}", debug_frame_size({width, height})));
    if (pixels.size() != uint64_t(width) * height * 4) return read_failure("RGBA 크기 불일치");
    // Must precede the profile, whose curves apply to the colours themselves, not to colours
    // scaled by alpha.
    if (associated_alpha) unpremultiply_rgba8(pixels);
    // A profile that can't be used fails the whole picture instead of being ignored.
    if (!icc.empty()) TRY(convert_to_srgb(pixels, width, icc, space));
    if (space == SampleSpace::Cmyk) cmyk_to_rgb(pixels);
    return DecodedImage{std::move(pixels), width, height, PixelRepresentation::SrgbStraight8};
}

// EXIF has eight orientations. In the number minus one, bit 2 means that the axes are swapped.
void turn_upright(Still& still) {
    // Orientation 1 is upright already. Other values outside 2 to 8 are ignored, which keeps way
    // within the tables.
    if (still.orientation <= 1 || still.orientation > 8) return;
    size_t width = still.size.width, height = still.size.height;
    // Whether the first row or column of the stored picture ends up at the right, and at the bottom.
    constexpr bool from_right[] = {false, true, true, false, false, true, true, false};
    constexpr bool from_bottom[] = {false, false, true, true, false, false, true, true};
    int way = still.orientation - 1;
    bool swapped = way >= 4;
    size_t new_width = swapped ? height : width, new_height = swapped ? width : height;
    Pixels upright(still.pixels.size());
    parallel_ranges(new_height, 32, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; ++y) {
            for (size_t x = 0; x < new_width; ++x) {
                size_t u = from_right[way] ? new_width - 1 - x : x,
                       v = from_bottom[way] ? new_height - 1 - y : y;
                // When swapped, u counts stored rows and v stored columns. For orientation 6, way
                // is 5 and a stored picture of 3 by 2 becomes 2 by 3. Its new pixel (0, 0) has u =
                // 1 and v = 0, so the source is 1 * 3 + 0 = 3, the start of the second stored row:
                // a clockwise turn.
                size_t source = swapped ? u * width + v : v * width + u;
                std::memcpy(&upright[(y * new_width + x) * 4], &still.pixels[source * 4], 4);
            }
        }
    });
    still.pixels = std::move(upright);
    still.size = {uint32_t(new_width), uint32_t(new_height)};
    // Keeps a second call from turning the picture again.
    still.orientation = 1;
}

MediaResult<DecodedImage> finish_still(Still still) {
    // Moves whole pixels, so it works before the colours are converted, whatever the four bytes
    // mean.
    turn_upright(still);
    TRY(check_image_size(still.size.width, still.size.height));
    return finish_rgba8_image(still.size.width, still.size.height, std::move(still.pixels), still.icc,
                              still.associated, still.space);
}

}  // namespace stage
