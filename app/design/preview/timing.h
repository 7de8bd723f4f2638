// How often frames come, and whether there is time between them to draw ahead.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace app::preview {

using Clock = std::chrono::steady_clock;

struct FrameTiming {
    std::optional<Clock::time_point> previous, hold_until;
    uint64_t interval = 0;  // µs between frames, as expected; 0: too short for anything else
    uint64_t load = 0;      // µs that drawing ahead takes
    bool load_is_new = false;
    uint64_t busy = 0, refused_for_time = 0, refused_for_device = 0;  // frames, for measurements

    void note_frame(Clock::time_point now, bool device_is_busy);
    // Counts a refusal.
    bool has_time(Clock::time_point now);
    void note_lookahead(Clock::duration cost, bool drawn, Clock::time_point now);
};

}  // namespace app::preview
