/*
 * Decodes the first picture of a GIF held in memory, using giflib. GifReader feeds the bytes to
 * the library, find_picture reads past the records before the picture and notes the transparent
 * colour, and decode_gif draws the rows onto a canvas of zeros. The library reads strictly
 * forwards, so these steps must follow the order of the file.
 */
#include <gif_lib.h>

#include <algorithm>
#include <cstring>

#include "stage-media/still/still.h"

namespace stage {
namespace {

struct GifReader {
    std::string_view rest;
    GifFileType* gif = nullptr;
    int error = 0;

    explicit GifReader(std::string_view file) : rest(file) { gif = DGifOpen(this, read, &error); }
    GifReader(const GifReader&) = delete;
    ~GifReader() {
        if (gif) DGifCloseFile(gif, &error);
    }
    static int read(GifFileType* gif, GifByteType* out, int size) {
        auto* reader = static_cast<GifReader*>(gif->UserData);
        size_t got = std::min(size_t(size), reader->rest.size());
        std::memcpy(out, reader->rest.data(), got);
        reader->rest.remove_prefix(got);
        return int(got);
    }
    std::unexpected<MediaError> failure() const {
        const char* text = GifErrorString(gif ? gif->Error : error);
        // There is no error text if the file ends properly before a picture comes, since no call
        // has failed then.
        return read_failure(text ? text : "no picture in the GIF file");
    }
};

// Reads on to the first picture and returns the transparent colour, or -1 if there is none.
bool find_picture(GifFileType* gif, int& transparent) {
    for (;;) {
        GifRecordType type;
        if (DGifGetRecordType(gif, &type) == GIF_ERROR || type == TERMINATE_RECORD_TYPE) return false;
        if (type == IMAGE_DESC_RECORD_TYPE) return DGifGetImageDesc(gif) == GIF_OK;
        int code;
        GifByteType* block;
        if (type != EXTENSION_RECORD_TYPE) continue;
        if (DGifGetExtension(gif, &code, &block) == GIF_ERROR) return false;
        // All blocks of an extension must be read, up to the null, before the next record can be.
        while (block) {
            GraphicsControlBlock control;
            if (code == GRAPHICS_EXT_FUNC_CODE &&
                DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK) {
                // A later control block replaces an earlier one, so the last before the picture
                // counts.
                transparent = control.TransparentColor;
            }
            if (DGifGetExtensionNext(gif, &block) == GIF_ERROR) return false;
        }
    }
}

struct RowPass {
    int first, step;
};
constexpr RowPass plain[] = {{0, 1}};
// The rows of an interlaced picture come in four passes. With a height of 10 they are 0, 8, then
// 4, then 2, 6, then 1, 3, 5, 7, 9.
constexpr RowPass interlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};

}  // namespace

// Decodes the first picture, at its position on the transparent canvas.
MediaResult<Still> decode_gif(std::string_view file) {
    GifReader reader(file);
    GifFileType* gif = reader.gif;
    if (!gif) return reader.failure();
    Still still;
    still.size = TRY(check_image_size(uint32_t(gif->SWidth), uint32_t(gif->SHeight)));
    int transparent = -1;
    if (!find_picture(gif, transparent)) return reader.failure();
    const GifImageDesc& image = gif->Image;
    const ColorMapObject* colors = image.ColorMap ? image.ColorMap : gif->SColorMap;
    if (!colors) return read_failure("GIF picture has no colours");
    TRY(check_image_size(uint32_t(image.Width), uint32_t(image.Height)));

    still.pixels.resize(size_t(still.size.width) * still.size.height * 4);
    std::vector<GifPixelType> row(size_t(image.Width));
    for (RowPass pass : image.Interlace ? std::span<const RowPass>(interlaced) : plain) {
        for (int y = pass.first; y < image.Height; y += pass.step) {
            if (DGifGetLine(gif, row.data(), image.Width) == GIF_ERROR) return reader.failure();
            // A row below the canvas has been read all the same, since later rows can only be
            // reached through it.
            if (image.Top + y >= gif->SHeight) continue;
            // On a canvas 100 wide, a picture of 20 at column 90 shows 10 columns. One that starts
            // beyond the edge gives 0 or less, and the loop draws nothing.
            int width = std::min(image.Width, gif->SWidth - image.Left);
            uint8_t* out =
                still.pixels.data() + (size_t(image.Top + y) * still.size.width + size_t(image.Left)) * 4;
            for (int x = 0; x < width; ++x, out += 4) {
                // Skipped pixels stay transparent. That includes an index past the colour table,
                // as looking it up would read outside the table.
                if (row[size_t(x)] == transparent || row[size_t(x)] >= colors->ColorCount) continue;
                const GifColorType& color = colors->Colors[row[size_t(x)]];
                out[0] = color.Red, out[1] = color.Green, out[2] = color.Blue, out[3] = 255;
            }
        }
    }
    return still;
}

}  // namespace stage
