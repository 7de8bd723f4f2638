/*
 * Decodes WebP pictures from memory into RGBA. A demuxer supplies the canvas size, the colour
 * profile and the Exif orientation, which are stored with the result. The pixel buffer is sized
 * from the canvas before either decoder runs, since both fill it without resizing it. Of an
 * animation only the first picture is used.
 */
#include <webp/decode.h>
#include <webp/demux.h>

#include <algorithm>
#include <memory>

#include "stage-media/still/still.h"

namespace stage {
namespace {

// Returns the first chunk of that name, or an empty string if there is none. The bytes are copied
// before the iterator is released.
std::string read_chunk(WebPDemuxer* demuxer, const char* name) {
    WebPChunkIterator chunk;
    std::string text;
    if (WebPDemuxGetChunk(demuxer, name, 1, &chunk)) {
        text.assign(reinterpret_cast<const char*>(chunk.chunk.bytes), chunk.chunk.size);
    }
    WebPDemuxReleaseChunkIterator(&chunk);
    return text;
}

// Decodes the first picture of an animation, on its whole canvas.
bool decode_first(const WebPData& data, Pixels& pixels) {
    WebPAnimDecoderOptions options;
    WebPAnimDecoderOptionsInit(&options);
    std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder(
        WebPAnimDecoderNew(&data, &options), WebPAnimDecoderDelete);
    uint8_t* canvas = nullptr;
    int time = 0;
    if (!decoder || !WebPAnimDecoderGetNext(decoder.get(), &canvas, &time)) return false;
    // The canvas belongs to the decoder and is gone after the return. `pixels` must already have
    // the size of the canvas, because its size decides how much is copied.
    std::copy_n(canvas, pixels.size(), pixels.begin());
    return true;
}

}  // namespace

MediaResult<Still> decode_webp(std::string_view file) {
    WebPData data = {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
    std::unique_ptr<WebPDemuxer, decltype(&WebPDemuxDelete)> demuxer(WebPDemux(&data), WebPDemuxDelete);
    if (!demuxer) return read_failure("WebP container is damaged or cut off");
    Still still;
    still.size = TRY(check_image_size(WebPDemuxGetI(demuxer.get(), WEBP_FF_CANVAS_WIDTH),
                                      WebPDemuxGetI(demuxer.get(), WEBP_FF_CANVAS_HEIGHT)));
    still.icc = read_chunk(demuxer.get(), "ICCP");
    std::string exif = read_chunk(demuxer.get(), "EXIF");
    std::string_view body = exif;
    // Some files put "Exif" and two zero bytes before the data. The minimum covers a chunk that
    // ends within this prefix.
    if (body.starts_with("Exif")) body.remove_prefix(std::min<size_t>(6, body.size()));
    still.orientation = exif_orientation(body);

    size_t stride = size_t(still.size.width) * 4;
    still.pixels.resize(stride * still.size.height);
    bool animated = WebPDemuxGetI(demuxer.get(), WEBP_FF_FORMAT_FLAGS) & ANIMATION_FLAG;
    // The simple decoding function doesn't accept animations, so these need the animation decoder.
    bool decoded = animated ? decode_first(data, still.pixels)
                            : WebPDecodeRGBAInto(data.bytes, data.size, still.pixels.data(),
                                                 still.pixels.size(), int(stride)) != nullptr;
    if (!decoded) return read_failure("WebP picture is damaged or cut off");
    return still;
}

}  // namespace stage
