// Runs libFuzzer on everything that we parse ourselves from media files and from ffmpeg's output. Built by
// hand: see tools/fuzz.
#include "stage-media/output/gif_check.h"
#include "stage-media/still/boxes.h"
#include "stage-media/still/still.h"
#include "stage-media/video/description.h"
#include "stage-media/video/nal.h"
#include "stage-media/video/packets.h"

using namespace stage;

namespace {

// Results are discarded, because only crashes and hangs count here. The size and orientation
// readers also get the whole file, so they meet bytes that the container reader would have
// refused.
void read_container(std::string_view file) {
    for (bool with_data : {false, true}) {
        auto picture = read_picture_file(file, with_data);
        if (!picture) continue;
        (void)transformed_size({48, 32}, picture->picture.transforms);
        (void)read_av1_size(picture->data);
    }
    (void)read_av1_size(file);
    (void)exif_orientation(file);
    (void)check_gif(file, 3, FpsParts());
}

// The lambda passes on the scan's answer, through which the scan can end the feeding early. In
// that case finish isn't called.
void read_stream(std::span<const uint8_t> bytes) {
    NalSplitter splitter;
    AlphaLayerScan scan;
    auto add = [&](NalUnit unit) { return scan.add(unit); };
    if (splitter.feed(bytes, add)) splitter.finish(add);
}

void read_words(std::string_view text) {
    (void)read_input_description(text);
    (void)last_error_lines(text);
    (void)transfer_of_trace(text);
    PacketList packets;
    while (!text.empty()) {
        // Without a further newline, end is size - 1, so end + 1 never exceeds the size. Each
        // round removes at least one byte, which ends the loop.
        size_t end = std::min(text.find('\n'), text.size() - 1);
        packets.add_line(text.substr(0, end));
        text.remove_prefix(end + 1);
    }
    (void)build_frame_index(std::move(packets));
}

}  // namespace

// Gives the same bytes to all readers, whatever format they resemble.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size == 0) return 0;  // callers never pass empty data
    std::string_view file(reinterpret_cast<const char*>(data), size);
    read_container(file);
    read_stream({data, size});
    read_words(file);
    for (auto decode : {decode_bmp, decode_tga, decode_gif}) (void)decode(file);
    return 0;
}
