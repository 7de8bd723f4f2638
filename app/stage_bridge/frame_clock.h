// The playhead: which frame the clock asks for.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>

#include "stage-core/frame_time.h"

namespace app {

using Clock = std::chrono::steady_clock;

struct PlayRange {
    int64_t first = 0, end = 1;  // without the end
    int64_t size() const { return end - first; }
    int64_t wrap(int64_t frame) const { return first + ((frame - first) % size() + size()) % size(); }
};

inline int64_t wrap_frame(int64_t frame, int64_t count) {
    return PlayRange{0, std::max<int64_t>(count, 1)}.wrap(frame);
}

// Bounds that don't fit are passed over whole.
inline PlayRange play_range(int64_t count, const std::optional<std::array<int64_t, 2>>& bounds) {
    const int64_t end = std::max<int64_t>(count, 1);
    if (!bounds || (*bounds)[0] < 0 || (*bounds)[0] >= (*bounds)[1] || (*bounds)[1] > end) return {0, end};
    return {(*bounds)[0], (*bounds)[1]};
}

inline double seconds_since(Clock::time_point start, Clock::time_point now) {
    return std::max(std::chrono::duration<double>(now - start).count(), 0.0);
}

// When the next frame begins. Counted from the start of playing, so that errors don't add up.
inline Clock::time_point next_frame_time(stage::FpsParts fps, Clock::time_point start,
                                         Clock::time_point now) {
    const int64_t next = stage::frame_at(fps, seconds_since(start, now)) + 1;
    const std::chrono::duration<double> after(stage::time_of_frame(fps, next));
    return start + std::chrono::ceil<Clock::duration>(after);
}

}  // namespace app
