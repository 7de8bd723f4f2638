// Frames as an encoder takes them.
#pragma once

#include "stage-media/output/frame_writer.h"

namespace stage {

// Draws rows of a frame, without padding, one after the other. Called by a thread of the output, but only one
// at a time.
using FrameRows = std::function<void(uint32_t begin, uint32_t end, uint8_t* to)>;

struct OutputFrame {
    uint32_t width = 0, height = 0;
    uint8_t bits = 8;     // for each channel; 16 in little endian
    bool alpha = false;   // straight; without it every pixel is opaque
    FrameBytes pixels;    // RGBA
    FrameRows rows = {};  // in their place
    bool again = false;   // the frame before once more: neither is needed
};

class FrameMemory;

struct RawFrames {
    bool yuv = false;  // as YuvRows makes them, and not as they come
    std::shared_ptr<FrameMemory> memory;

    RawFrames();
};
FrameMaker make_raw_frame(const RawFrames& raw, OutputFrame frame);

}  // namespace stage
