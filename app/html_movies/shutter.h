// Turns captured pictures into frames with exact alpha. Each picture is captured over black and over white,
// and the difference shows how transparent it is.
#pragma once

#include <functional>
#include <span>

#include "html_movies/component.h"
#include "platform/render_windows.h"

namespace app {

using CapturePtr = std::shared_ptr<const CapturedPixels>;
// Returns the picture with this number. Even ones are over black, odd ones over white.
using CaptureWaiter = std::function<HtmlResult<CapturePtr>(uint32_t seq)>;

// In the order red, green, blue, alpha, without premultiplication.
struct MattedFrame {
    std::shared_ptr<uint8_t[]> pixels;
    size_t size = 0;
};

// Averages the pictures during which the shutter is open, in linear light.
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
    std::vector<Sums> sums_;  // empty if there is a single sample
};

HtmlResult<MattedFrame> render_shutter_frame(ShutterAccumulator& accumulator, const CaptureWaiter& wait,
                                             uint32_t frame);
// Derives the picture over white from one with a clear background, whose colours are those over black.
void lay_over_white(std::span<const uint8_t> clear, uint8_t* white);
MattedFrame matte_from_black_white_pair(std::span<const uint8_t> black, std::span<const uint8_t> white);

}  // namespace app
