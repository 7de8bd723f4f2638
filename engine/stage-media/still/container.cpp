// Decodes HEIC and AVIF pictures. Both are rotated, mirrored and cropped as their container says.
#include <lcms2.h>
#include <libheif/heif.h>

#include <cerrno>
#include <cstring>
#include <fstream>
#include <memory>

#include "stage-media/still/boxes.h"
#include "stage-media/still/container.h"
#include "stage-media/still/still.h"
#include "stage-media/temp_dir.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

// Decodes both formats to RGBA and lets finish_item apply the container's transforms and colours.
// For AVIF, read_picture_file extracts the AV1 data, and FFmpeg decodes the picture and its alpha
// separately before they are merged. For HEIC, libheif decodes the whole file with its own
// transforms switched off, and the container is parsed only for the item's properties. Both check
// the sizes before and after the transforms and refuse HDR before they decode anything.
constexpr uintmax_t max_file_bytes = 268435456;

// Turns the plain texts that the container parser returns as errors into read failures, so that
// TRY can pass them on.
template <class T>
MediaResult<T> or_read_failure(Result<T, std::string> result) {
    if (!result) return read_failure(result.error());
    return std::move(*result);
}

// The box must lie inside the picture, as find_crop ensures.
void crop(Still& still, const CropBox& box) {
    Pixels cropped(size_t(box.width) * box.height * 4);
    for (size_t y = 0; y < box.height; ++y) {
        // Source rows are found with the old width, so still.size may change only after the loop.
        std::memcpy(&cropped[y * box.width * 4], &still.pixels[((y + box.y) * still.size.width + box.x) * 4],
                    size_t(box.width) * 4);
    }
    still.pixels = std::move(cropped);
    still.size = {box.width, box.height};
}

MediaResult<void> apply_transforms(Still& still, const std::vector<PictureTransform>& transforms) {
    constexpr int turned[] = {1, 8, 3, 6};  // EXIF orientations for counterclockwise quarter turns
    for (const PictureTransform& transform : transforms) {
        if (const auto* aperture = std::get_if<CleanAperture>(&transform)) {
            // Uses the current size, which earlier transforms may have changed.
            crop(still, TRY(or_read_failure(find_crop(*aperture, still.size))));
            continue;
        }
        const auto* turns = std::get_if<QuarterTurns>(&transform);
        // One counterclockwise turn gives 8 and three give 6. The mirrors are 2 for left and right
        // and 4 for top and bottom. The turn is carried out at once, because a later crop refers
        // to the turned picture.
        still.orientation = turns ? turned[turns->count] : std::get<Mirror>(transform).left_right ? 2 : 4;
        turn_upright(still);
    }
    return {};
}

std::string make_display_p3_profile() {
    cmsCIExyY white = {0.3127, 0.3290, 1};
    cmsCIExyYTRIPLE primaries = {{0.680, 0.320, 1}, {0.265, 0.690, 1}, {0.150, 0.060, 1}};
    // Gamma, a, b, c and d of curve type 4: (a * x + b) ^ gamma from d upwards, and c * x below.
    // An input of 0.5 gives about 0.214.
    double srgb_curve[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    cmsToneCurve* curve = cmsBuildParametricToneCurve(nullptr, 4, srgb_curve);
    cmsToneCurve* curves[] = {curve, curve, curve};
    cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsUInt32Number size = 0;
    // Without a buffer, this call only reports the size. The second call writes the profile.
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    // All three channels share this curve, so it is freed once.
    cmsFreeToneCurve(curve);
    return bytes;
}

// Shared by both formats: applies the container's transforms and colours.
MediaResult<DecodedImage> finish_item(Still still, const PictureItem& item) {
    TRY(apply_transforms(still, item.transforms));
    still.icc = item.icc;
    // An ICC profile in the file takes precedence over the coded colours.
    if (still.icc.empty() && item.colors && item.colors->is_display_p3())
        still.icc = make_display_p3_profile();
    return finish_still(std::move(still));
}

MediaResult<void> check_sizes(FrameSize coded, const PictureItem& item) {
    TRY(check_image_size(coded.width, coded.height));
    // Also finds an invalid crop before time is spent on decoding.
    FrameSize shown = TRY(or_read_failure(transformed_size(coded, item.transforms)));
    TRY(check_image_size(shown.width, shown.height));
    return {};
}

MediaResult<void> write_stream(const fs::path& path, std::string_view data) {
    std::ofstream out(path, std::ios::binary);
    // The length is given because the text contains a zero byte, which would otherwise end it.
    out << std::string_view("\x12\0", 2) << data;  // an empty unit that marks the start of a picture
    // Closing writes what is still buffered, so the check below also sees errors from that.
    out.close();
    if (!out) return io_error(errno);
    return {};
}

MediaResult<DecodedImage> decode_av1_item(const fs::path& folder, const Ffmpeg& ffmpeg,
                                          std::string_view data) {
    // The picture and its alpha use the same name, so the first must be decoded before the second
    // is written.
    fs::path stream = folder / "frame.obu";
    TRY(write_stream(stream, data));
    return decode_still_with_ffmpeg(ffmpeg, stream, "obu");
}

}  // namespace

MediaResult<DecodedImage> decode_avif_file(const Ffmpeg& ffmpeg, const fs::path& path) {
    std::string file = TRY(read_limited(path, max_file_bytes, "AVIF 파일이 너무 크다"));
    PictureFile picture = TRY(or_read_failure(read_picture_file(file, true)));
    // The size comes from the AV1 data itself, not from what the container claims.
    TRY(check_sizes(TRY(or_read_failure(read_av1_size(picture.data))), picture.picture));
    if (picture.picture.colors && picture.picture.colors->is_hdr()) {
        return read_failure("HDR AVIF는 SDR 변환이 필요하다");
    }
    TempMediaDir folder = TRY(make_system_temp_dir("avif"));
    DecodedImage image = TRY(decode_av1_item(folder.path(), ffmpeg, picture.data));
    if (picture.alpha) {
        DecodedImage alpha = TRY(decode_av1_item(folder.path(), ffmpeg, picture.alpha_data));
        if (alpha.width != image.width || alpha.height != image.height) {
            return read_failure("AVIF 알파 크기 불일치");
        }
        // Takes the red channel of the decoded alpha picture as alpha. Merging before finish_item
        // makes the transforms move colour and alpha together.
        for (size_t i = 0; i < image.pixels.size(); i += 4) image.pixels[i + 3] = alpha.pixels[i];
    }
    Still still;
    still.size = {image.width, image.height};
    still.pixels = std::move(image.pixels);
    still.associated = picture.premultiplied;
    return finish_item(std::move(still), picture.picture);
}

MediaResult<DecodedImage> decode_heic_file(const fs::path& path) {
    std::string file = TRY(read_limited(path, max_file_bytes, "HEIC 파일이 너무 크다"));
    PictureItem item = TRY(or_read_failure(read_picture_file(file, false))).picture;
    TRY(check_sizes(item.size, item));
    if (item.colors && item.colors->is_hdr()) return read_failure("HDR HEIC는 SDR 변환이 필요하다");

    // The context uses the bytes of `file` without a copy. `file` is declared earlier and
    // therefore destroyed later.
    std::unique_ptr<heif_context, decltype(&heif_context_free)> context(heif_context_alloc(),
                                                                        heif_context_free);
    heif_image_handle* handle = nullptr;
    heif_image* image = nullptr;
    heif_error error =
        heif_context_read_from_memory_without_copy(context.get(), file.data(), file.size(), nullptr);
    // Each step runs only if the previous one succeeded. Otherwise the pointers stay null, and
    // unique_ptr doesn't call its deleter for null.
    if (error.code == heif_error_Ok) error = heif_context_get_primary_image_handle(context.get(), &handle);
    std::unique_ptr<heif_image_handle, decltype(&heif_image_handle_release)> owned(handle,
                                                                                   heif_image_handle_release);
    std::unique_ptr<heif_decoding_options, decltype(&heif_decoding_options_free)> options(
        heif_decoding_options_alloc(), heif_decoding_options_free);
    options->ignore_transformations = true;  // the library would round the clean aperture
    options->convert_hdr_to_8bit = true;
    options->strict_decoding = true;
    if (error.code == heif_error_Ok) {
        error = heif_decode_image(handle, &image, heif_colorspace_RGB, heif_chroma_interleaved_RGBA,
                                  options.get());
    }
    std::unique_ptr<heif_image, decltype(&heif_image_release)> pixels(image, heif_image_release);
    // Checked once the handle and the image have owners, so this return releases them too.
    if (error.code != heif_error_Ok) return read_failure(error.message);

    Still still;
    still.size = TRY(check_image_size(uint32_t(heif_image_get_width(image, heif_channel_interleaved)),
                                      uint32_t(heif_image_get_height(image, heif_channel_interleaved))));
    int stride = 0;
    const uint8_t* rows = heif_image_get_plane_readonly(image, heif_channel_interleaved, &stride);
    size_t row_bytes = size_t(still.size.width) * 4;
    still.pixels.resize(row_bytes * still.size.height);
    for (size_t y = 0; y < still.size.height; ++y) {
        // Rows are copied one by one because the library's stride may be larger than the 4 bytes
        // per pixel that are kept.
        std::memcpy(&still.pixels[y * row_bytes], rows + y * size_t(stride), row_bytes);
    }
    still.associated = heif_image_handle_is_premultiplied_alpha(handle);
    return finish_item(std::move(still), item);
}

}  // namespace stage
