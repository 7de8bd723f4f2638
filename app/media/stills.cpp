/*
 * Decides whether the web view can show a picture file as it is, and otherwise decodes it and
 * encodes it anew as JPEG or PNG. `is_shown_right` needs only the head and a few chunks, and takes
 * a stream so that files and pictures in memory share its rules. `read_still` decodes files for
 * the cache and for their size, while `shown_picture` decodes from memory. Both ways end in
 * `encode_for_web_view`.
 */
#include "media/stills.h"

#include <algorithm>
#include <fstream>
#include <spanstream>

#include "base/files.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "files/asset_use.h"
#include "media/kinds.h"
#include "stage-media/resize.h"
#include "stage-media/still/animation.h"
#include "stage-media/still/decode.h"
#include "stage-media/still/encode.h"
#include "stage-media/still/size.h"
#include "stage-media/still/still.h"
#include "system/tools.h"

namespace app {

using namespace stage;
using namespace std::string_view_literals;
namespace fs = std::filesystem;

bool is_drawing(const fs::path& file) {
    return media_mime_type(file) == "image/svg+xml";
}

namespace {

// Also reads metadata such as the colour profile, which can take megabytes in pictures for printing.
std::string read_head(std::istream& file) {
    std::string head(4 << 20, '\0');
    file.read(head.data(), std::streamsize(head.size()));
    // The bytes past what was read are still zeros, so `substr(8, 4)` can't throw, even for an
    // empty file.
    head.resize(std::max<size_t>(size_t(file.gcount()), 16));  // enough for all signature checks
    return head;
}
std::string read_head(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return read_head(in);
}

// Four colours mean CMYK.
int count_jpeg_colors(std::string_view jpeg) {
    // Goes from segment to segment, starting after the two bytes of the signature. It ends at a
    // frame, at damage or at the end of the head.
    for (size_t at = 2; at + 9 < jpeg.size() && jpeg[at] == '\xff';) {
        const auto byte = [&](size_t i) { return uint8_t(jpeg[at + i]); };
        const uint8_t marker = byte(1);
        // The three left out lie in the same range but don't describe a frame.
        const bool is_frame =
            marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
        // Before the number of colours come the marker, the length, the bit depth, the height and
        // the width: 2 + 2 + 1 + 2 + 2 bytes.
        if (is_frame) return byte(9);
        // The length counts its own two bytes but not the marker: ff e0 00 10 takes 18 bytes. A
        // repeated ff is only filling.
        at += marker == 0xff ? 1 : 2 + (byte(2) << 8 | byte(3));
    }
    // Without a frame in the head it is taken for an ordinary picture.
    return 3;
}

// Returns the contents of a chunk of a PNG or WebP file, without reading the picture.
std::string read_chunk(std::istream& file, std::string_view name) {
    constexpr int max_chunks = 10000;
    constexpr uint32_t max_size = 1 << 20;
    std::string head(8, '\0');
    // `read_head` has run into the end of any file under 4 MiB, and the stream would refuse to
    // seek.
    file.clear();
    file.seekg(0);
    file.read(head.data(), 8);
    const bool is_png = head[0] == '\x89';
    std::streamoff at = is_png ? 8 : 12;
    for (int i = 0; i < max_chunks && file.seekg(at) && file.read(head.data(), 8); ++i) {
        uint32_t size = 0;
        // PNG has the size first and big-endian, WebP has it after the name and little-endian, so
        // there the bytes are taken from the last to the first: 0a 00 00 00 is 10.
        for (int byte = 0; byte < 4; ++byte)
            size = size << 8 | uint8_t(is_png ? head[size_t(byte)] : head[size_t(7 - byte)]);
        if (std::string_view(head).substr(is_png ? 4 : 0, 4) == name) {
            // A wrong size can't ask for more than 1 MiB of memory. Longer contents are cut off.
            std::string text(std::min(size, max_size), '\0');
            file.read(text.data(), std::streamsize(text.size()));
            return text;
        }
        at += 8 + std::streamoff(size) + (is_png ? 4 : size % 2);  // a checksum, or a byte to an even size
    }
    return {};
}

bool is_turned(std::string_view exif) {
    // The prefix comes from JPEG files. Without `sv` the text would end at its first zero, and
    // only "Exif" would be compared.
    if (exif.starts_with("Exif\0\0"sv)) exif.remove_prefix(6);
    return exif_orientation(exif) != 1;
}

// Whether the web view shows it upright and in its colours.
bool is_shown_right(std::istream& file) {
    const std::string head = read_head(file);
    // The web view would ignore the colour profile of a CMYK picture.
    if (head.starts_with("\xff\xd8\xff")) return count_jpeg_colors(head) != 4 && !has_too_many_pixels(head);
    // Of these it ignores how they are turned, and in WebP also the colour profile. In AVIF it ignores both.
    if (head.starts_with("\x89PNG")) return !is_turned(read_chunk(file, "eXIf"));
    if (head.starts_with("RIFF") && head.substr(8, 4) == "WEBP")
        return !is_turned(read_chunk(file, "EXIF")) && read_chunk(file, "ICCP").empty();
    return head.starts_with("GIF8") || head.starts_with("BM");
}

Result<std::string, std::string> encode_for_web_view(const DecodedImage& image) {
    const FrameSize size = {image.width, image.height};
    bool is_clear = false;
    // Every fourth byte is the opacity. One pixel below 255 is enough for PNG, since JPEG has no
    // transparency.
    for (size_t i = 3; i < image.pixels.size() && !is_clear; i += 4) is_clear = image.pixels[i] != 255;
    if (is_clear) return encode_png(size, image.pixels);
    std::string jpeg;
    TRY(append_jpeg(jpeg, size, image.pixels, 95));
    return jpeg;
}

}  // namespace

bool is_animation(const fs::path& file) {
    if (is_webp_animation(file)) return true;
    const std::string head = read_head(file);
    // A cheap test first, as counting the pictures costs more. It isn't enough by itself: a GIF
    // may hold a single picture, and "acTL" may occur by chance.
    const bool may_move =
        head.starts_with("GIF8") || head.contains("acTL") || head.substr(4, 8) == "ftypavis";
    return may_move && measure_media_file(file).pictures > 1;
}

MediaResult<DecodedImage> read_still(const fs::path& file) {
    auto image = decode_image_file({find_ffmpeg().value_or("")}, file);
    // Only a picture that is too large gets a second try, as a JPEG decoded at a smaller size.
    // Other errors are returned as they are.
    if (image || !is_too_large_picture(file)) return image;
    return finish_still(TRY(decode_shrunk_jpeg(TRY(read_limited(file, 1 << 30, "파일이 너무 크다")))));
}

std::optional<FrameSize> read_still_size(const fs::path& file) {
    if (is_drawing(file)) {
        const auto text = read_file(file, 64 << 20);
        return text ? svg_intrinsic_size(to_utf8(*text)) : std::nullopt;
    }
    // Decodes the whole picture, so this is slow for large photos, and one that `read_still` has
    // shrunk is reported with its smaller size.
    const auto image = read_still(file);
    return image ? std::optional(FrameSize{image->width, image->height}) : std::nullopt;
}

bool is_shown_by_itself(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return is_drawing(file) || is_shown_right(in);
}

std::optional<std::string> shown_picture(std::string_view file) {
    // Reads the caller's memory without copying it.
    std::ispanstream in(std::span(file.data(), file.size()));
    const bool is_png = file.starts_with("\x89PNG"), is_jpeg = file.starts_with("\xff\xd8\xff");
    const bool is_webp = file.starts_with("RIFF") && file.substr(8, 4) == "WEBP";
    if (!(is_png || is_jpeg || is_webp) || is_shown_right(in)) return std::nullopt;
    auto still = is_png ? decode_png(file) : is_jpeg ? decode_jpeg(file) : decode_webp(file);
    const auto image = still ? finish_still(*std::move(still)) : fail(still.error());
    // A picture that can't be decoded gives the same answer as one that needs no change.
    if (!image) return std::nullopt;
    auto shown = encode_for_web_view(*image);
    return shown ? std::optional(*std::move(shown)) : std::nullopt;
}

CachedBytes shown_still_cached(const MediaJob& job, const fs::path& folder, int halvings) {
    // Each size has its own name in the cache: "shown", "half1", "half2".
    const std::string kind = halvings ? fill("half{}", halvings) : "shown";
    return read_or_make(job.cache, folder, kind, [&]() -> Result<MadeBytes, std::string> {
        // Held until the picture is encoded, so that only a limited number are in memory at once.
        const RunLimiter::Place place = ffmpeg_extract_limiter().take();
        auto image = read_still(job.cache.source);
        if (!image) return fail(fmt_media_error(image.error()));
        if (halvings) {
            // 1000 halved twice is 250. A side of 3 would become 0 and is kept at 1.
            const FrameSize size = {std::max(image->width >> halvings, 1u),
                                    std::max(image->height >> halvings, 1u)};
            // Widened first, since the product of two 32-bit sides and 4 could overflow.
            decltype(image->pixels) pixels(size_t(size.width) * size.height * 4);
            resize_picture(image->pixels.data(), {image->width, image->height}, pixels.data(), size, true);
            // Only now, because `resize_picture` still needs the old size and pixels.
            image->width = size.width, image->height = size.height, image->pixels = std::move(pixels);
        }
        return MadeBytes(TRY(encode_for_web_view(*image)));
    });
}

}  // namespace app
