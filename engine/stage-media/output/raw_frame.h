// Frames in the form that encoders read.
#pragma once

#include "stage-media/output/frame_writer.h"

namespace stage {

// Draws some rows of a frame into `to`, without padding. Called from the output's threads, but never twice at
// once for the same frame.
using FrameRows = std::function<void(uint32_t begin, uint32_t end, uint8_t* to)>;

struct OutputFrame {
    uint32_t width = 0, height = 0;
    uint8_t bits = 8;     // per channel; 16-bit values are little-endian
    bool alpha = false;   // straight; if false, every pixel is opaque
    FrameBytes pixels;    // RGBA
    FrameRows rows = {};  // draws the frame if there are no `pixels`
    bool again = false;   // repeats the previous frame, so neither is needed
};

class FrameMemory;

struct RawFrames {
    bool yuv = false;  // whether to convert frames with YuvRows
    std::shared_ptr<FrameMemory> memory;

    RawFrames();
};
FrameMaker make_raw_frame(const RawFrames& raw, OutputFrame frame);

}  // namespace stage
