// A frame for a page: a header of 64 bytes, followed by pixels or a JPEG.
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

// Shares the pixels with the frame.
PageBytes raw_packet(const FrameHead& head, const stage::RenderedFrame& frame);
// Records the time for compression in the header. The error is the encoder's message.
stage::Result<PageBytes, std::string> jpeg_packet(FrameHead head, const stage::RenderedFrame& frame,
                                                  uint8_t quality);

// Returns the width and height, with 32 bits each, followed by the pixels.
PageBytes pixels_with_size(const stage::RenderedFrame& frame);

double wall_clock_ms();

}  // namespace app
