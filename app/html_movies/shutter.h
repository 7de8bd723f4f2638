// Captured pictures to frames with exact alpha. Each comes over black and over white: what differs is what
// shows through.
#pragma once

#include <functional>
#include <span>

#include "html_movies/component.h"
#include "platform/render_windows.h"

namespace app {

using CapturePtr = std::shared_ptr<const CapturedPixels>;
// Gives the picture of that number: even ones lie over black, odd ones over white.
using CaptureWaiter = std::function<HtmlResult<CapturePtr>(uint32_t seq)>;

// Red, green, blue and straight alpha.
struct MattedFrame {
    std::shared_ptr<uint8_t[]> pixels;
    size_t size = 0;
};

// Averages the pictures that are taken while the shutter is open, in linear light.
class ShutterAccumulator {
  public:
    ShutterAccumulator(size_t samples, size_t pixels);

  private:
    friend HtmlResult<MattedFrame> render_shutter_frame(ShutterAccumulator&, const CaptureWaiter&, uint32_t);
    struct Sums {
        uint32_t red = 0, green = 0, blue = 0, alpha = 0;
    };
    void add(std::span<const uint8_t> black, std::span<const uint8_t> white);
    MattedFrame take();

    const size_t samples_, pixels_;
    std::vector<Sums> sums_;  // none for a single sample
};

HtmlResult<MattedFrame> render_shutter_frame(ShutterAccumulator& accumulator, const CaptureWaiter& wait,
                                             uint32_t frame);
// Makes the second picture out of the first: one over nothing has the colours of one over black.
void lay_over_white(std::span<const uint8_t> clear, uint8_t* white);
MattedFrame matte_from_black_white_pair(std::span<const uint8_t> black, std::span<const uint8_t> white);

}  // namespace app
