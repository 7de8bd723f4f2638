// The playhead: which frame is due at a given time.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>

#include "stage-core/frame_time.h"

namespace app {

using Clock = std::chrono::steady_clock;

struct PlayRange {
    int64_t first = 0, end = 1;  // `end` isn't included
    int64_t size() const { return end - first; }
    int64_t wrap(int64_t frame) const { return first + ((frame - first) % size() + size()) % size(); }
};

inline int64_t wrap_frame(int64_t frame, int64_t count) {
    return PlayRange{0, std::max<int64_t>(count, 1)}.wrap(frame);
}

// Ignores invalid bounds and returns the whole film.
inline PlayRange play_range(int64_t count, const std::optional<std::array<int64_t, 2>>& bounds) {
    const int64_t end = std::max<int64_t>(count, 1);
    if (!bounds || (*bounds)[0] < 0 || (*bounds)[0] >= (*bounds)[1] || (*bounds)[1] > end) return {0, end};
    return {(*bounds)[0], (*bounds)[1]};
}

inline double seconds_since(Clock::time_point start, Clock::time_point now) {
    return std::max(std::chrono::duration<double>(now - start).count(), 0.0);
}

// Returns when the next frame begins. Counts from the start of playback, so that errors don't add up.
inline Clock::time_point next_frame_time(stage::FpsParts fps, Clock::time_point start,
                                         Clock::time_point now) {
    const int64_t next = stage::frame_at(fps, seconds_since(start, now)) + 1;
    const std::chrono::duration<double> after(stage::time_of_frame(fps, next));
    return start + std::chrono::ceil<Clock::duration>(after);
}

}  // namespace app
