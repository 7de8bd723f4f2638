#include "media/stills.h"

#include <algorithm>
#include <fstream>

#include "base/files.h"
#include "base/text/unicode.h"
#include "media/kinds.h"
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

namespace {

bool is_drawing(const fs::path& file) {
    return media_mime_type(file) == "image/svg+xml";
}

// Also reads metadata such as the colour profile, which can take megabytes in pictures for printing.
std::string read_head(const fs::path& file) {
    std::string head(4 << 20, '\0');
    std::ifstream in(file, std::ios::binary);
    in.read(head.data(), std::streamsize(head.size()));
    head.resize(std::max<size_t>(size_t(in.gcount()), 16));  // enough for all signature checks
    return head;
}

// Four colours mean CMYK.
int count_jpeg_colors(std::string_view jpeg) {
    for (size_t at = 2; at + 9 < jpeg.size() && jpeg[at] == '\xff';) {
        const auto byte = [&](size_t i) { return uint8_t(jpeg[at + i]); };
        const uint8_t marker = byte(1);
        const bool is_frame =
            marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
        if (is_frame) return byte(9);
        at += marker == 0xff ? 1 : 2 + (byte(2) << 8 | byte(3));
    }
    return 3;
}

bool is_too_large(std::string_view head) {
    const auto size = read_picture_size(head);
    return size && !check_image_size(size->width, size->height);
}

}  // namespace

bool is_animation(const fs::path& file) {
    if (is_webp_animation(file)) return true;
    const std::string head = read_head(file);
    const bool may_move =
        head.starts_with("GIF8") || head.contains("acTL") || head.substr(4, 8) == "ftypavis";
    return may_move && measure_media_file(file).pictures > 1;
}

MediaResult<DecodedImage> read_still(const fs::path& file) {
    auto image = decode_image_file({find_ffmpeg().value_or("")}, file);
    if (image || !is_too_large(read_head(file))) return image;
    return finish_still(TRY(decode_shrunk_jpeg(TRY(read_limited(file, 1 << 30, "파일이 너무 크다")))));
}

std::optional<FrameSize> read_still_size(const fs::path& file) {
    if (is_drawing(file)) {
        const auto text = read_file(file, 64 << 20);
        return text ? svg_intrinsic_size(to_utf8(*text)) : std::nullopt;
    }
    const auto image = read_still(file);
    return image ? std::optional(FrameSize{image->width, image->height}) : std::nullopt;
}

bool is_shown_by_itself(const fs::path& file) {
    if (is_drawing(file)) return true;
    const std::string head = read_head(file);
    // The web view would ignore the colour profile of a CMYK picture.
    if (head.starts_with("\xff\xd8\xff")) return count_jpeg_colors(head) != 4 && !is_too_large(head);
    return head.starts_with("\x89PNG") || head.starts_with("GIF8") || head.starts_with("BM") ||
           (head.starts_with("RIFF") && head.substr(8, 4) == "WEBP") || head.substr(4, 7) == "ftypavi";
}

CachedBytes shown_still_cached(const MediaJob& job, const fs::path& folder) {
    return read_or_make(job.cache, folder, "shown", [&]() -> Result<MadeBytes, std::string> {
        const RunLimiter::Place place = ffmpeg_extract_limiter().take();
        const auto image = read_still(job.cache.source);
        if (!image) return fail(fmt_media_error(image.error()));
        const FrameSize size = {image->width, image->height};
        bool is_clear = false;
        for (size_t i = 3; i < image->pixels.size() && !is_clear; i += 4) is_clear = image->pixels[i] != 255;
        if (is_clear) return MadeBytes(TRY(encode_png(size, image->pixels)));
        std::string jpeg;
        TRY(append_jpeg(jpeg, size, image->pixels, 95));
        return MadeBytes(std::move(jpeg));
    });
}

}  // namespace app
