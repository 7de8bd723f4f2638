/*
 * Packs rendered frames into the bytes that the page receives. Viewer packets begin with a fixed
 * binary head, followed either by raw pixels, which are kept in a separate member, or by a JPEG
 * appended to the head's own bytes. A simpler form has only the width and height before the
 * pixels. The head's layout is a contract with its reader, so its order and sizes can't be changed
 * on one side alone.
 */
#include "stage_bridge/packet.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include "stage-media/still/encode.h"

namespace app {

using namespace stage;

// Uses the system clock, whose times can be compared with those of another process; durations are
// measured with the steady clock instead.
double wall_clock_ms() {
    const std::chrono::duration<double, std::milli> now = std::chrono::system_clock::now().time_since_epoch();
    return std::max(now.count(), 0.0);
}

namespace {

constexpr size_t frame_head_size = 64;

// Writes to the first bytes of `to`.
void write_frame_head(const FrameHead& head, uint32_t width, uint32_t height, char* to) {
    // Writes as many bytes as the value's type has. Changing the type of a member of FrameHead
    // therefore moves everything after it, and the sum must stay within `frame_head_size`.
    const auto put = [&](auto value) {  // little-endian, as this processor is
        std::memcpy(to, &value, sizeof value);
        to += sizeof value;
    };
    put(uint32_t(0x31475453));  // "STG1"
    put(uint32_t(frame_head_size));
    put(width), put(height);
    put(head.frame), put(head.gpu_done), put(head.sent);
    put(head.render_ms), put(head.readback_ms), put(head.encode_ms);
    put(head.seq);
    // Bit 0 is final quality, bit 1 JPEG and bit 2 playing, so a final raw frame during playback
    // has 1 + 4 = 5.
    put(uint32_t(head.final_quality | head.jpeg << 1 | head.playing << 2));
    put(head.dropped);
}

}  // namespace

PageBytes raw_packet(const FrameHead& head, const RenderedFrame& frame) {
    PageBytes packet;
    packet.head.resize(frame_head_size);
    write_frame_head(head, frame.width, frame.height, packet.head.data());
    packet.pixels = frame.pixels;
    packet.width = frame.width, packet.height = frame.height;
    return packet;
}

PageBytes pixels_with_size(const RenderedFrame& frame) {
    PageBytes bytes;
    bytes.head.append(reinterpret_cast<const char*>(&frame.width), 4);
    bytes.head.append(reinterpret_cast<const char*>(&frame.height), 4);
    bytes.pixels = frame.pixels;
    bytes.width = frame.width, bytes.height = frame.height;
    return bytes;
}

// Takes its own copy of the head, because it fills in members that are known only after
// compressing.
Result<PageBytes, std::string> jpeg_packet(FrameHead head, const RenderedFrame& frame, uint8_t quality) {
    const auto start = std::chrono::steady_clock::now();
    PageBytes packet;
    // Leaves room for the head, so that the JPEG is appended behind it. The head is written last,
    // as it contains the time that compressing took. Its address is also taken only then, since
    // appending may move the buffer.
    packet.head.resize(frame_head_size);
    TRY(append_jpeg(packet.head, {frame.width, frame.height}, {frame.pixels.get(), frame.bytes()}, quality));
    head.jpeg = true;
    head.encode_ms =
        std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
    head.sent = wall_clock_ms();
    write_frame_head(head, frame.width, frame.height, packet.head.data());
    return packet;
}

}  // namespace app
