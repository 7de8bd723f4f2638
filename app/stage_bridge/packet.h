// A frame on its way to a page: a head of 64 bytes, then its pixels or a JPEG.
#pragma once

#include "command/events.h"
#include "stage-engine/render/renderer.h"

namespace app {

struct FrameHead {
    int64_t frame = 0;
    double gpu_done = 0, sent = 0;  // milliseconds since 1970
    float render_ms = 0, readback_ms = 0, encode_ms = 0;
    uint32_t seq = 0, dropped = 0;
    bool final_quality = false, jpeg = false, playing = false;
};

// The pixels are shared, not copied.
PageBytes raw_packet(const FrameHead& head, const stage::RenderedFrame& frame);
// Notes in the head how long the compression took. The error is the encoder's text.
stage::Result<PageBytes, std::string> jpeg_packet(FrameHead head, const stage::RenderedFrame& frame,
                                                  uint8_t quality);

// Width and height, 32 bits each, in front of the pixels.
PageBytes pixels_with_size(const stage::RenderedFrame& frame);

double wall_clock_ms();

}  // namespace app
