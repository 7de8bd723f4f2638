// Measures how often frames come, and whether there is time to draw ahead between them.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace app::preview {

using Clock = std::chrono::steady_clock;

struct FrameTiming {
    std::optional<Clock::time_point> previous, hold_until;
    uint64_t interval = 0;  // expected µs between frames; 0: too short to draw ahead
    uint64_t load = 0;      // µs that drawing a tile ahead takes
    bool load_is_new = false;
    uint64_t busy = 0, refused_for_time = 0, refused_for_device = 0;  // how many frames, for measurements

    void note_frame(Clock::time_point now, bool device_is_busy);
    // Counts the refusal if there is no time.
    bool has_time(Clock::time_point now);
    void note_lookahead(Clock::duration cost, bool drawn, Clock::time_point now);
};

}  // namespace app::preview
