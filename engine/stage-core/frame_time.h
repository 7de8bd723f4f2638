// Conversions between frames and times. All of them must be done here: if two places counted differently, a
// frame would be drawn twice or never.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/result.h"

namespace stage {

// Frames per second as a fraction in lowest terms. Neither part can be 0.
class FpsParts {
  public:
    FpsParts() = default;
    // The error is the complete message.
    static Result<FpsParts, std::string> make(uint32_t num, uint32_t den);

    uint32_t num() const { return num_; }
    uint32_t den() const { return den_; }
    double per_second() const { return double(num_) / den_; }
    bool operator==(const FpsParts&) const = default;

  private:
    FpsParts(uint32_t num, uint32_t den) : num_(num), den_(den) {}
    uint32_t num_ = 30, den_ = 1;
};

// When the frame begins, in seconds.
double time_of_frame(FpsParts fps, int64_t frame);

// The first frame of a range that starts at this time, or the first frame after a range that ends there. A
// time less than a millionth of a frame after the start of a frame still counts as that start.
int64_t frame_of_bound(FpsParts fps, double time);

// The frame that shows at that time.
int64_t frame_at(FpsParts fps, double time);

// The start of the nearest frame.
double snap_to_frame(FpsParts fps, double time);

// Where a time is within a repeating stretch, as a time in [start, end).
double wrap_into_loop(double start, double end, double time);

// The times at which a frame is drawn for motion blur: 1 to 16 of them. The first is the frame's own time,
// and the others are spread over the time that the shutter is open. The angle is in degrees.
std::vector<double> shutter_sample_times(uint8_t shutter_samples, FpsParts fps, int64_t frame,
                                         float shutter_angle);

}  // namespace stage
