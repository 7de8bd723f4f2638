/*
 * Recognises a picture by its first twelve bytes and hands it to a decoder. decode_image_file
 * deals with HEIC, AVIF, PSD and DPX itself and leaves the rest to decode_by_codec. That tries the
 * marks of all table rows before any extension, so a PNG named photo.jpg still gets decode_png.
 * The decoders in the table return a Still, which finish_still turns into the final image, while
 * decode_exr and the ffmpeg route return a finished one.
 */
#include "stage-media/still/decode.h"

#include <algorithm>
#include <fstream>

#include "base/files.h"
#include "base/text/unicode.h"
#include "stage-core/limits.h"
#include "stage-media/source.h"
#include "stage-media/still/container.h"
#include "stage-media/still/still.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using namespace std::string_view_literals;

// Decoders get the whole file, or its path if their library needs that.
using DecodeBytes = MediaResult<Still> (*)(std::string_view);

struct Format {
    std::string_view mark;  // at the start of the file; may be empty
    std::string_view extensions;
    DecodeBytes decode;  // null if the decoder needs the path
};
// The sv suffix matters: it keeps the zero bytes in the TIFF marks, where a plain literal would
// end at the first one. TGA has no mark, so only its extension can select it.
constexpr Format formats[] = {
    {"\xff\xd8\xff"sv, ".jpg.jpeg.jpe.jfif", decode_jpeg},
    {"\x89PNG\r\n\x1a\n"sv, ".png.apng", decode_png},
    {"GIF8"sv, ".gif", decode_gif},
    {"RIFF"sv, ".webp", decode_webp},
    {"BM"sv, ".bmp.dib", decode_bmp},
    {"II*\0"sv, ".tif.tiff", nullptr},
    {"MM\0*"sv, ".tif.tiff", nullptr},
    {"II+\0"sv, ".tif.tiff", nullptr},
    {"MM\0+"sv, ".tif.tiff", nullptr},
    {"\x76\x2f\x31\x01"sv, ".exr", nullptr},
    {""sv, ".tga.icb.vda.vst", decode_tga},
};

const Format* find_format(std::string_view head, const fs::path& file) {
    for (const Format& format : formats) {
        // Every string starts with an empty mark, so without this test the TGA row would take all
        // files that no other mark fits.
        if (!format.mark.empty() && head.starts_with(format.mark)) return &format;
    }
    std::string extension = lower_case(file.extension().native());
    for (const Format& format : formats) {
        // Without the length test, an empty extension would be found at 0, right before a dot, and
        // pass for the first row.
        size_t at = extension.size() < 2 ? std::string_view::npos : format.extensions.find(extension);
        if (at == std::string_view::npos) continue;
        size_t end = at + extension.size();
        if (end == format.extensions.size() || format.extensions[end] == '.') return &format;
    }
    return nullptr;
}

MediaResult<DecodedImage> decode_by_codec(std::string_view head, const fs::path& file) {
    const Format* format = find_format(head, file);
    if (!format) return read_failure("알 수 없는 이미지 형식");
    if (!format->decode) {
        // The two kinds without a byte decoder are told apart by the text of the extension list,
        // so the EXR row and this line must change together.
        return format->extensions == ".exr" ? decode_exr(file) : finish_still(TRY(decode_tiff(file)));
    }
    constexpr uintmax_t max_file_bytes = 1 << 30;  // the largest uncompressed picture needs half of it
    std::string bytes = TRY(read_limited(file, max_file_bytes, "파일이 너무 크다"));
    return finish_still(TRY(format->decode(bytes)));
}

bool is_one_of(std::string_view name, std::initializer_list<std::string_view> names) {
    return std::ranges::find(names, name) != names.end();
}

}  // namespace

MediaResult<std::string> read_limited(const fs::path& file, uintmax_t largest, std::string_view refusal) {
    std::error_code error;
    uintmax_t size = fs::file_size(file, error);
    if (error) return io_error(error.value());
    if (size > largest) return read_failure(refusal);
    Result<std::string, std::string> bytes = read_file(file);
    if (!bytes) return io_error(bytes.error());
    return std::move(*bytes);
}

MediaResult<DecodedImage> decode_still_with_ffmpeg(const Ffmpeg& ffmpeg, const fs::path& file,
                                                   std::string_view format) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    // Order matters to ffmpeg: options before -i apply to the input, so the first -f names the
    // format to read and the second the output. 0:V:0 is the first video stream that isn't an
    // attached cover picture.
    command.add({"-v", "error", "-max_pixels", std::to_string(max_picture_pixels), "-f", format, "-i",
                 file.native(), "-map", "0:V:0", "-frames:v", "1", "-pix_fmt", "rgba", "-c:v", "png", "-f",
                 "image2pipe", "pipe:1"});
    constexpr size_t max_output_bytes = 536870912;
    ChildRun run = TRY(run_child(command, max_output_bytes));
    if (!run.exit.succeeded()) return read_failure(to_utf8(run.exit.error_text));
    Still still = TRY(decode_png(run.output));
    return finish_rgba8_image(still.size.width, still.size.height, std::move(still.pixels), {}, false);
}

MediaResult<DecodedImage> decode_image_file(const Ffmpeg& given, const fs::path& file) {
    // Looks for ffmpeg only when a branch below needs it, so other formats decode on a machine
    // without it.
    const auto find_ffmpeg = [&]() -> MediaResult<Ffmpeg> {
        if (!given.program.empty()) return given;
        return Ffmpeg{TRY(locate_ffmpeg()), given.cancel};
    };
    TRY(identify_file(file));
    std::ifstream in(file, std::ios::binary);
    if (!in) return io_error(errno);
    char bytes[12] = {};
    in.read(bytes, sizeof bytes);
    if (in.gcount() < std::streamsize(sizeof bytes)) return read_failure("failed to fill whole buffer");

    // An ISO media file has a box size in bytes 0 to 3, ftyp in 4 to 7 and the main brand in 8 to
    // 11. A brand not listed here goes on to decode_by_codec.
    std::string_view head(bytes, sizeof bytes), brand = head.substr(8);
    if (head.substr(4, 4) == "ftyp") {
        if (is_one_of(brand, {"mif1", "heic", "heix", "hevc", "hevx"})) return decode_heic_file(file);
        if (brand == "avif") return decode_avif_file(TRY(find_ffmpeg()), file);
    }
    if (head.starts_with("8BPS")) return decode_still_with_ffmpeg(TRY(find_ffmpeg()), file, "psd_pipe");
    if (is_one_of(head.substr(0, 4), {"SDPX", "XPDS"})) {
        return decode_still_with_ffmpeg(TRY(find_ffmpeg()), file, "dpx_pipe");
    }
    return decode_by_codec(head, file);
}

}  // namespace stage
