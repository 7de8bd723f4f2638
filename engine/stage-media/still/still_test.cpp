/*
 * Checks that pictures of many formats decode to the expected colours, and that damaged or greedy
 * files are refused with the expected text. The format tests start from one picture with four
 * different quarters, encode it with ffmpeg, the engine's own encoders or a codec library, and
 * pass the file through `decode_image_file`. They compare the centres of the quarters, away from
 * the edges that lossy formats blur. Other tests build files byte by byte, or call single steps
 * such as `finish_rgba8_image` and `find_crop` directly with small values.
 */
#include "stage-media/still/still.h"

#include <gmock/gmock.h>
#include <lcms2.h>
#include <libheif/heif.h>

#include <array>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

#include "stage-media/still/boxes.h"
#include "stage-media/still/decode.h"
#include "stage-media/still/encode.h"
#include "stage-media/still/exr.h"
#include "stage-media/test_media.h"

// The encoder that makes our HEIC files leaks some memory.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libx265";
}

namespace stage {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

using Color = std::array<int, 4>;
constexpr Color red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255}, clear{0, 0, 0, 0};
// The sides differ, so that a quarter turn shows in the width of the result. `quarter` relies on
// the size of the decoded image instead, and so works for turned pictures too.
constexpr uint32_t width = 48, height = 32;

// Red and green at the top, blue and transparent at the bottom.
Pixels quarters() {
    Pixels pixels;
    for (uint32_t y = 0; y < height; ++y) {
        for (uint32_t x = 0; x < width; ++x) {
            const Color& color =
                y < height / 2 ? (x < width / 2 ? red : green) : (x < width / 2 ? blue : clear);
            pixels.insert(pixels.end(), color.begin(), color.end());
        }
    }
    return pixels;
}

// Returns the colour in the centre of a quarter. 0 and 1 are at the top, 2 and 3 at the bottom.
Color quarter(const DecodedImage& image, int which) {
    // The centres lie at one and three quarters of each side. In a picture of 48×32, quarter 3 is
    // read at x = 48 * 3 / 4 = 36 and y = 32 * 3 / 4 = 24.
    size_t x = image.width * size_t(which % 2 * 2 + 1) / 4, y = image.height * size_t(which / 2 * 2 + 1) / 4;
    const uint8_t* p = &image.pixels[(y * image.width + x) * 4];
    return {p[0], p[1], p[2], p[3]};
}

void expect_color(const Color& found, const Color& expected, int tolerance) {
    for (size_t c = 0; c < 4; ++c) {
        EXPECT_NEAR(found[c], expected[c], tolerance)
            << testing::PrintToString(found) << " " << testing::PrintToString(expected);
        if (expected[3] == 0) break;  // the colour of transparent pixels doesn't matter
    }
}

// One file to make: its name, the ffmpeg arguments that encode it, the largest difference allowed
// per channel, and whether the format stores transparency. A tolerance of 0 demands the exact
// colour.
struct Case {
    std::string name, arguments;
    int tolerance = 0;
    bool keeps_alpha = true;
};

TEST(Stills, EveryFormatShowsItsPicture) {
    TempMediaDir folder = test::temp_dir();
    Pixels pixels = quarters();
    fs::path raw = folder.path() / "raw";
    test::write(raw, {reinterpret_cast<char*>(pixels.data()), pixels.size()});
    std::string input = fill("-f rawvideo -pix_fmt rgba -s {}x{} -i {} ", width, height, raw.native());
    Case cases[] = {
        {"a.png", ""},
        {"deep.png", "-pix_fmt rgba64be", 1},
        {"few.png", "-vf split[a][b],[a]palettegen[p],[b][p]paletteuse -pix_fmt pal8", 1},
        {"a.jpg", "-pix_fmt yuvj444p -q:v 1", 6, false},
        {"a.webp", "-lossless 1"},
        {"a.gif", "-filter_complex split[a][b],[a]palettegen[p],[b][p]paletteuse", 1},
        {"a.tif", "-pix_fmt rgba -compression_algo lzw"},
        {"deep.tif", "-pix_fmt rgba64le", 1},
        {"few.tif", "-pix_fmt rgb24 -vf format=rgb24 -compression_algo packbits", 0, false},
        {"a.bmp", "-pix_fmt bgra"},
        {"565.bmp", "-pix_fmt rgb565le", 0, false},
        {"24.bmp", "-pix_fmt bgr24", 0, false},
        {"a.tga", "-pix_fmt bgra"},
        {"plain.tga", "-pix_fmt bgr24 -rle 0", 0, false},
        {"a.exr", "-pix_fmt gbrapf32le", 3},
        {"a.dpx", "-pix_fmt rgba"},
        {"a%03d.dpx", "-pix_fmt rgba -update 1"},
        {"unnamed", "-c:v png -f image2pipe"},
    };
    test::each_at_once(cases, [&](const Case& c) {
        SCOPED_TRACE(c.name);
        // ffmpeg would take the percent sign in an output name as a pattern for numbered files.
        // The file is therefore made under a plain name and renamed, which tests that the decoder
        // takes such a name literally.
        std::string name = c.name.find('%') == std::string::npos ? c.name : "b.dpx";
        fs::path path = test::make(folder, name, input + c.arguments + " -frames:v 1");
        if (name != c.name) fs::rename(path, folder.path() / c.name);
        auto image = decode_image_file(test::ffmpeg(), folder.path() / c.name);
        ASSERT_TRUE(image) << test::error_text(image);
        ASSERT_EQ(image->width, width);
        ASSERT_EQ(image->height, height);
        for (int i = 0; i < 3; ++i)
            expect_color(quarter(*image, i), std::array{red, green, blue}[size_t(i)], c.tolerance);
        // The transparent quarter is black underneath, so a format that drops the alpha must show
        // opaque black there.
        expect_color(quarter(*image, 3), c.keeps_alpha ? clear : Color{0, 0, 0, 255}, c.tolerance);

        // Half a file must be refused.
        std::string file = test::read(folder.path() / c.name);
        // The prefix keeps the extension, so the half file is taken for the same format as the
        // whole one.
        fs::path cut = folder.path() / ("cut_" + name);
        test::write(cut, std::string_view(file).substr(0, file.size() / 2));
        EXPECT_THAT(test::error_text(decode_image_file(test::ffmpeg(), cut)),
                    HasSubstr("이미지 읽기 실패: "));
    });
}

std::string jpeg_of(const Pixels& pixels, FrameSize size = {width, height}) {
    std::string file;
    EXPECT_TRUE(append_jpeg(file, size, pixels, 100));
    return file;
}

// Returns the lowest `bytes` bytes of `value`, the highest first: big(0x112, 2) gives 01 12, the
// order that JPEG markers and the EXIF data below use.
std::string big(uint64_t value, int bytes) {
    std::string out;
    for (int i = bytes - 1; i >= 0; --i) out += char(value >> 8 * i);
    return out;
}

// Inserts a marker at the start of a JPEG.
std::string with_marker(const std::string& jpeg, char marker, const std::string& data) {
    // The first two bytes are the start marker, which must stay in front. The length counts its
    // own two bytes but not the marker, hence the + 2.
    return jpeg.substr(0, 2) + '\xff' + marker + big(data.size() + 2, 2) + data + jpeg.substr(2);
}

// Writes `file` under `name` in a folder of its own and decodes it from there, since
// `decode_image_file` takes a path. Callers choose the name, because its extension may matter.
MediaResult<DecodedImage> decode(std::string name, const std::string& file) {
    TempMediaDir folder = test::temp_dir();
    test::write(folder.path() / name, file);
    return decode_image_file(test::ffmpeg(), folder.path() / name);
}

// The EXIF orientation tells at which sides the first row and the first column are shown.
TEST(Stills, StandUpright) {
    struct {
        int red_at, green_at;
    } places[] = {{0, 1}, {1, 0}, {3, 2}, {2, 3}, {0, 2}, {1, 3}, {3, 1}, {2, 0}};
    std::string jpeg = jpeg_of(quarters());
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        // A big-endian TIFF header whose directory starts at byte 8 and has one entry: tag 0x112,
        // type 3 (16 bits), one value. The value fills the first two bytes of a field of four. The
        // six zeros are the rest of that field and the offset of the next directory, which means
        // that there is none.
        std::string exif = "Exif\0\0MM\0*"s + big(8, 4) + big(1, 2) + big(0x112, 2) + big(3, 2) + big(1, 4) +
                           big(uint64_t(orientation), 2) + big(0, 6);
        auto image = decode("a.jpg", with_marker(jpeg, '\xe1', exif));
        ASSERT_TRUE(image) << test::error_text(image);
        // Orientations 5 to 8 swap the sides.
        EXPECT_EQ(image->width, orientation > 4 ? height : width);
        expect_color(quarter(*image, places[orientation - 1].red_at), red, 6);
        expect_color(quarter(*image, places[orientation - 1].green_at), green, 6);
    }
}

std::string profile_bytes(cmsHPROFILE profile) {
    cmsUInt32Number size = 0;
    // The first call has no buffer and only reports the size that the second one needs.
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    // This function takes over the profile, so callers can pass a new one directly and must not
    // close it.
    cmsCloseProfile(profile);
    return bytes;
}

// sRGB with red and green swapped.
std::string swapped_profile() {
    cmsCIExyY white = {0.3127, 0.3290, 1};
    // The order is red, green, blue, but the first two hold each other's coordinates. A pixel
    // stored as pure red is therefore shown as green, while blue stays as it is.
    cmsCIExyYTRIPLE primaries = {{0.30, 0.60, 1}, {0.64, 0.33, 1}, {0.15, 0.06, 1}};
    cmsToneCurve* curve = cmsBuildGamma(nullptr, 2.2);
    cmsToneCurve* curves[] = {curve, curve, curve};
    std::string bytes = profile_bytes(cmsCreateRGBProfile(&white, &primaries, curves));
    // The profile has its own copies of the curve. All three channels share this one, so it is
    // freed once.
    cmsFreeToneCurve(curve);
    return bytes;
}

std::string linear_gray_profile() {
    cmsToneCurve* line = cmsBuildGamma(nullptr, 1);
    std::string bytes = profile_bytes(cmsCreateGrayProfile(cmsD50_xyY(), line));
    cmsFreeToneCurve(line);
    return bytes;
}

// An ink profile that uses only black, inverted: full black is white, and no black is black.
std::string odd_ink_profile() {
    cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetProfileVersion(profile, 2.1);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    cmsPipeline* pipeline = cmsPipelineAlloc(nullptr, 4, 3);
    // Two grid points for each of the four inks are enough, since the table is only sampled at no
    // ink and full ink, and values between them are interpolated.
    cmsStage* table = cmsStageAllocCLut16bit(nullptr, 2, 4, 3, nullptr);
    auto sample = [](const cmsUInt16Number in[], cmsUInt16Number out[], void*) {
        // Lightness follows the black ink alone, and the other three inks are ignored. 0x8000
        // stands for zero in both colour axes of a version 2 profile, so the result is neutral.
        out[0] = in[3];
        out[1] = out[2] = 0x8000;
        return TRUE;
    };
    cmsStageSampleCLut16bit(table, sample, nullptr, 0);
    // The pipeline now owns the table, which is freed with it below. The tag keeps a copy, so the
    // pipeline can be freed before the profile is saved.
    cmsPipelineInsertStage(pipeline, cmsAT_BEGIN, table);
    cmsWriteTag(profile, cmsSigAToB0Tag, pipeline);
    cmsPipelineFree(pipeline);
    return profile_bytes(profile);
}

std::string profile_marker(const std::string& profile) {
    // A profile may be spread over several markers. The two ones say that this is the first part
    // of one.
    return "ICC_PROFILE\0\1\1"s + profile;
}

TEST(Stills, ShowTheColorsOfTheirProfile) {
    std::string jpeg = jpeg_of(quarters());
    auto swapped = decode("a.jpg", with_marker(jpeg, '\xe2', profile_marker(swapped_profile())));
    ASSERT_TRUE(swapped) << test::error_text(swapped);
    expect_color(quarter(*swapped, 0), green, 12);
    expect_color(quarter(*swapped, 2), blue, 12);
    // A damaged profile must lead to an error. If it were ignored, the picture would be shown in
    // wrong colours.
    EXPECT_THAT(
        test::error_text(decode("a.jpg", with_marker(jpeg, '\xe2', profile_marker(std::string(100, 'x'))))),
        HasSubstr("이미지 읽기 실패: "));

    // Passes pixels of each kind directly to the finishing step.
    Pixels gray = {128, 128, 128, 77, 0, 0, 0, 255}, inks = {0, 0, 0, 255, 0, 0, 0, 0},
           other = {0, 255, 0, 0};
    auto finish = [](Pixels pixels, const std::string& icc, SampleSpace space) {
        uint32_t count = uint32_t(pixels.size() / 4);
        return finish_rgba8_image(count, 1, std::move(pixels), icc, false, space);
    };
    // In the linear profile, 128 is about half of the light, which sRGB stores as 188. The alpha
    // of 77 must pass unchanged, as it isn't a colour.
    EXPECT_THAT(finish(gray, linear_gray_profile(), SampleSpace::Gray)->pixels,
                ElementsAre(188, 188, 188, 77, 0, 0, 0, 255));
    EXPECT_THAT(finish(gray, "", SampleSpace::Gray)->pixels, ElementsAre(128, 128, 128, 77, 0, 0, 0, 255));
    // The result is white for full black ink and black for none, the reverse of the case without a
    // profile below. That shows that the profile was used and not the plain formula.
    EXPECT_THAT(finish(inks, odd_ink_profile(), SampleSpace::Cmyk)->pixels,
                ElementsAre(255, 255, 255, 255, 0, 0, 0, 255));
    EXPECT_THAT(finish(inks, "", SampleSpace::Cmyk)->pixels, ElementsAre(0, 0, 0, 255, 255, 255, 255, 255));
    // Full ink in the second channel, magenta, takes away the green only. The fourth byte is black
    // ink here, so the result is opaque although it is 0.
    EXPECT_THAT(finish(other, "", SampleSpace::Cmyk)->pixels, ElementsAre(255, 0, 255, 255));
    // A profile made for inks can't describe grey pixels, so this must fail rather than fall back
    // to sRGB.
    EXPECT_FALSE(finish(gray, odd_ink_profile(), SampleSpace::Gray));
}

TEST(Stills, PixelArithmetic) {
    Pixels pixels = {100, 50, 0, 128, 9, 9, 9, 0, 200, 1, 2, 100};
    unpremultiply_rgba8(pixels);
    // Each colour is multiplied by 255 / alpha and rounded: 100 * 255 / 128 is 199.2 and gives
    // 199, and 50 gives 99.6 and so 100. With an alpha of 100, 200 would become 510 and is limited
    // to 255. An alpha of 0 leaves nothing to divide by, so the pixel becomes zero.
    EXPECT_THAT(pixels, ElementsAre(199, 100, 0, 128, 0, 0, 0, 0, 255, 3, 5, 100));

    float light[] = {2, 0.5, -1, 1, 1, 1, 1, 0, 0.25, 0.25, 0.25, 0.5};
    // Light is limited to 0 to 1 before the conversion, so 2 gives 255 and -1 gives 0. The alpha
    // is premultiplied: the last pixel has 0.25 / 0.5 = 0.5, which becomes 188 just like the 0.5
    // in the first pixel.
    EXPECT_THAT(convert_exr_image(light, 3, 1)->pixels,
                ElementsAre(255, 188, 0, 255, 0, 0, 0, 0, 188, 188, 188, 128));
    // This is the green of the third pixel. One infinite value is enough to refuse the picture.
    light[9] = INFINITY;
    EXPECT_THAT(test::error_text(convert_exr_image(light, 3, 1)), HasSubstr("EXR에 유한하지 않은 값이 있다"));

    struct {
        uint32_t width, height;
        bool passes;
    } sizes[] = {{16384, 4096, true}, {16384, 4097, false}, {16385, 1, false}, {0, 10, false}, {1, 1, true}};
    for (auto [w, h, passes] : sizes) EXPECT_EQ(check_image_size(w, h).has_value(), passes) << w << " " << h;
}

TEST(Stills, RefuseWhatTheyCantShow) {
    // A file header of 14 bytes, then an info header of 40 (0x28) that claims a width of 0x4e20 =
    // 20000, a height of 1 and 24 bits per pixel. The pixels are missing, but the error must name
    // the size, which shows that the size is checked first.
    std::string wide_bmp = "BM"s + std::string(12, '\0') + "\x28\0\0\0"s + "\x20\x4e\0\0"s +
                           "\1\0\0\0\1\0\x18\0"s + std::string(24, '\0');
    struct {
        std::string name, file, text;
    } cases[] = {
        {"a.png", "short", "이미지 읽기 실패: failed to fill whole buffer"},
        {"a.xyz", "no picture at all", "알 수 없는 이미지 형식"},
        {"a.bmp", wide_bmp, "이미지가 너무 크다 또는 빈 그림이다: 20000×1 (한 변 16384, 최대 67108864픽셀)"},
        {"a.tga", std::string(18, '\0'), "unsupported TGA format"},
        {"a.avif", "\0\0\0\x10"s + "ftypavif\0\0\0\0"s, "missing meta"},
    };
    for (const auto& [name, file, text] : cases)
        EXPECT_THAT(test::error_text(decode(name, file)), HasSubstr(text));
    EXPECT_THAT(test::error_text(decode_image_file(test::ffmpeg(), "/no/such.png")),
                HasSubstr("파일을 찾을 수 없다"));
}

// Small files may demand a lot of memory or time.
TEST(Stills, ClaimsAreChecked) {
    const struct {
        uint16_t tag;
        uint32_t value;
    } fields[] = {{256, 16}, {257, 16},      {258, 8},       {259, 1}, {262, 1},
                  {277, 1},  {322, 1 << 20}, {323, 1 << 20}, {324, 8}, {325, 16}};
    std::string tiff = "II*\0\x08\0\0\0\x0a\0"s;
    for (auto [tag, value] : fields) {
        // An entry of 12 bytes: the tag in the low half of the first word, type 4 (32 bits) in the
        // high half, the count and the value. The words are copied as they lie in memory, which
        // fits the "II" mark on a little-endian machine.
        const uint32_t words[] = {uint32_t(tag) | 4 << 16, 1, value};
        tiff.append(reinterpret_cast<const char*>(words), sizeof words);
    }
    EXPECT_THAT(test::error_text(decode("a.tif", tiff + std::string(64, '\0'))),
                HasSubstr("TIFF picture is damaged"));

    const auto box = [](std::string_view type, const std::string& body) {
        // The size includes the 8 bytes of the header. Only its two low bytes are written, so a
        // box must stay below 64 KiB.
        const size_t size = body.size() + 8;
        return std::string{0, 0, char(size >> 8), char(size)}.append(type) + body;
    };
    // One item claims 0xffff extents. The sizes of their offsets and lengths are given as zero
    // bytes, so the extents take no room in the file, and comparing them with the bytes that are
    // left wouldn't reveal the claim.
    const std::string extents = "\0\0\0\0\0\0\0\1\0\1\0\0\xff\xff"s;
    // One item lists 255 properties, each of them number 1, which is the rotation in the "ipco"
    // box. A few hundred bytes would thus ask for 255 turns of the picture.
    const std::string links = "\0\0\0\0\0\0\0\1\0\0\xff"s + std::string(255, 1);
    const struct {
        std::string box, text;
    } metas[] = {
        {box("iloc", extents), "damaged iloc"},
        {box("iprp", box("ipco", box("irot", "\1")) + box("ipma", links)), "too many transforms"},
    };
    for (const auto& meta : metas) {
        const std::string file = box("ftyp", "heic") + box("meta", std::string(4, '\0') + meta.box);
        const auto read = read_picture_file(file, false);
        EXPECT_EQ(read ? "" : read.error(), meta.text);
    }

    // The attribute claims a size of 0x7f000004, about 2 GB, but only the four bytes of "test"
    // follow. The claim must be refused before that much memory is reserved.
    const std::string exr = "\x76\x2f\x31\x01\2\0\0\0writer\0string\0\4\0\0\x7f"s + "test";
    EXPECT_THAT(test::error_text(decode("a.exr", exr)), HasSubstr("EXR header is damaged"));

    jpeg_compress_struct jpeg = {};
    jpeg_error_mgr errors = {};
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = jpeg.image_height = 16;
    jpeg.input_components = 1;
    jpeg.in_color_space = JCS_GRAYSCALE;
    jpeg_set_defaults(&jpeg);
    // Only a progressive JPEG may refine its picture in many scans, so a plain one wouldn't do for
    // this test.
    jpeg_simple_progression(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    uint8_t row[16] = {9, 99, 199};
    // The same row is written 16 times. `rows` is a variable because the library wants a pointer
    // to an array of row pointers, here of length one.
    for (JSAMPROW rows = row; jpeg.next_scanline < 16;) jpeg_write_scanlines(&jpeg, &rows, 1);
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::string file(reinterpret_cast<char*>(bytes), size);
    // The library allocated the buffer with malloc, and destroying the compressor doesn't free it.
    std::free(bytes);
    // The file must be readable as it is, so that the refusal below can only come from the added
    // scans.
    EXPECT_TRUE(decode("a.jpg", file));
    // The last scan reaches from its marker to the end marker, which takes the final two bytes.
    // The copies go in front of that marker, so the file stays well formed while each copy costs
    // the decoder another pass.
    const size_t last = file.rfind("\xff\xda"), end = file.size() - 2;
    const std::string scan = file.substr(last, end - last);
    for (int i = 0; i < 100; ++i) file.insert(end, scan);
    EXPECT_THAT(test::error_text(decode("a.jpg", file)), HasSubstr("Too many scans"));
}

// Makes a file with the container's own library.
std::string encode_heif(heif_compression_format format, int orientation, bool alpha, int primaries,
                        int transfer) {
    heif_image* image = nullptr;
    heif_image_create(int(width), int(height), heif_colorspace_RGB, heif_chroma_interleaved_RGBA, &image);
    heif_image_add_plane(image, heif_channel_interleaved, int(width), int(height), 32);
    int stride = 0;
    uint8_t* rows = heif_image_get_plane(image, heif_channel_interleaved, &stride);
    Pixels pixels = quarters();
    // Without alpha, every pixel becomes opaque, and the transparent quarter turns into black.
    for (size_t i = 3; !alpha && i < pixels.size(); i += 4) pixels[i] = 255;
    // The library may pad its rows, so they are copied one by one with its own stride.
    for (size_t y = 0; y < height; ++y)
        std::copy_n(&pixels[y * width * 4], width * 4, rows + y * size_t(stride));
    heif_color_profile_nclx* colors = heif_nclx_color_profile_alloc();
    heif_nclx_color_profile_set_color_primaries(colors, uint16_t(primaries));
    heif_nclx_color_profile_set_transfer_characteristics(colors, uint16_t(transfer));
    heif_image_set_nclx_color_profile(image, colors);

    heif_context* context = heif_context_alloc();
    heif_encoder* encoder = nullptr;
    heif_context_get_encoder_for_format(context, format, &encoder);
    heif_encoder_set_lossy_quality(encoder, 95);
    heif_encoding_options* options = heif_encoding_options_alloc();
    options->image_orientation = heif_orientation(orientation);
    options->save_alpha_channel = alpha;
    options->output_nclx_profile = colors;
    // With the workaround on, the library may leave out the colour description, and the tests of
    // primaries and transfer below would have nothing to read.
    options->macOS_compatibility_workaround_no_nclx_profile = false;
    heif_image_handle* handle = nullptr;
    heif_error error = heif_context_encode_image(context, image, encoder, options, &handle);
    EXPECT_EQ(error.code, heif_error_Ok) << error.message;
    std::string file;
    // The library calls this with the finished data and passes on the last argument of
    // `heif_context_write`, which is how the bytes reach `file`.
    heif_writer writer = {1, [](heif_context*, const void* data, size_t size, void* out) {
                              static_cast<std::string*>(out)->append(static_cast<const char*>(data), size);
                              return heif_error{heif_error_Ok, heif_suberror_Unspecified, ""};
                          }};
    heif_context_write(context, &writer, &file);
    heif_image_handle_release(handle);
    heif_encoding_options_free(options);
    heif_encoder_release(encoder);
    heif_nclx_color_profile_free(colors);
    heif_image_release(image);
    heif_context_free(context);
    return file;
}

TEST(Stills, HeicAndAvif) {
    for (auto [format, name] :
         {std::pair(heif_compression_HEVC, "a.heic"), {heif_compression_AV1, "a.avif"}}) {
        SCOPED_TRACE(name);
        std::string file = encode_heif(format, 1, true, 1, 13);
        auto image = decode(name, file);
        ASSERT_TRUE(image) << test::error_text(image);
        for (int i = 0; i < 3; ++i)
            expect_color(quarter(*image, i), std::array{red, green, blue}[size_t(i)], 12);
        // Lossy coding may alter the hidden colour of a transparent pixel, so only the alpha is
        // compared.
        EXPECT_NEAR(quarter(*image, 3)[3], 0, 3);
        EXPECT_THAT(test::error_text(decode(name, file.substr(0, file.size() * 3 / 4))),
                    HasSubstr("이미지 읽기 실패: "));

        // Red and green must land where `StandUpright` expects them for the same numbers: at 1 and
        // 3 for orientation 6, and at 2 and 3 for orientation 4.
        auto turned = decode(name, encode_heif(format, 6, false, 1, 13));
        ASSERT_TRUE(turned) << test::error_text(turned);
        EXPECT_EQ(turned->width, height);
        expect_color(quarter(*turned, 1), red, 12);
        expect_color(quarter(*turned, 3), green, 12);
        auto mirrored = decode(name, encode_heif(format, 4, false, 1, 13));
        ASSERT_TRUE(mirrored) << test::error_text(mirrored);
        expect_color(quarter(*mirrored, 2), red, 12);
        expect_color(quarter(*mirrored, 3), green, 12);

        // The red of Display P3 is outside sRGB, but its blue isn't.
        auto vivid = decode(name, encode_heif(format, 1, false, 12, 13));
        ASSERT_TRUE(vivid) << test::error_text(vivid);
        expect_color(quarter(*vivid, 0), red, 12);
        // These primaries and this transfer curve describe an HDR picture, which must be refused
        // with a request for conversion rather than shown with wrong brightness.
        EXPECT_THAT(test::error_text(decode(name, encode_heif(format, 1, false, 9, 16))),
                    HasSubstr("SDR 변환이 필요하다"));
    }
}

// An aperture holds four fractions: width, height, and the offset of its centre from the centre of
// the picture in x and y. In the first case, x is (48 - 40) / 2 + 0 = 4 and y is (32 - 10) / 2 + 1
// = 12. The height of 20/2 is allowed because it comes to whole pixels, unlike 81/2. An offset of
// 5 moves the right edge to 9 + 40 = 49, beyond 48, and a width of 41 would start at 3.5.
TEST(Stills, CleanApertures) {
    struct {
        CleanAperture aperture;
        std::string result;
    } cases[] = {
        {{{40, 1}, {20, 2}, {0, 1}, {1, 1}}, "4 12 40 10"},
        {{{40, 1}, {10, 1}, {-4, 1}, {0, 1}}, "0 11 40 10"},
        {{{40, 0}, {10, 1}, {0, 1}, {0, 1}}, "clap: zero extent or denominator"},
        {{{81, 2}, {10, 1}, {0, 1}, {0, 1}}, "clap: fractional pixel extent"},
        {{{49, 1}, {10, 1}, {0, 1}, {0, 1}}, "clap: aperture exceeds image"},
        {{{40, 1}, {10, 1}, {5, 1}, {0, 1}}, "clap: aperture outside image"},
        {{{41, 1}, {10, 1}, {0, 1}, {0, 1}}, "clap: fractional pixel origin"},
    };
    for (const auto& [aperture, result] : cases) {
        auto crop = find_crop(aperture, {width, height});
        EXPECT_EQ(crop ? fill("{} {} {} {}", crop->x, crop->y, crop->width, crop->height) : crop.error(),
                  result);
    }
}

TEST(Stills, WrittenPicturesAreReadAgain) {
    Pixels pixels = quarters();
    auto image = decode("a.png", *encode_png({width, height}, pixels));
    EXPECT_EQ(image->pixels, pixels);
    // The pixels hold one row less than this size claims, so the encoder must refuse instead of
    // reading past their end.
    EXPECT_FALSE(encode_png({width, height + 1}, pixels));
    const auto webp = decode("a.webp", *encode_webp({width, height}, pixels, 100));
    EXPECT_EQ(webp->pixels.size(), pixels.size());
    EXPECT_FALSE(encode_webp({width, height + 1}, pixels, 100));
    std::string header(64, 'h');
    EXPECT_TRUE(append_jpeg(header, {width, height}, pixels, 0));
    // `append_jpeg` must keep what the string already holds, so the JPEG starts at byte 64.
    // Quality 0 is the lowest and must still be accepted.
    EXPECT_EQ(header.substr(0, 67), std::string(64, 'h') + "\xff\xd8\xff");
}

}  // namespace
}  // namespace stage
