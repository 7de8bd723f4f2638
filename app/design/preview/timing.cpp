/*
 * Predicts from the frames so far whether drawing ahead still fits before the next one. note_frame
 * estimates the interval, note_lookahead the cost, and has_time compares both.
 */
#include "design/preview/timing.h"

#include <algorithm>
#include <utility>

namespace app::preview {

using namespace std::chrono_literals;

namespace {

constexpr auto hold = 750ms;
constexpr uint64_t margin = 2000;  // µs

uint64_t micros(Clock::duration d) {
    return uint64_t(std::max<int64_t>(std::chrono::duration_cast<std::chrono::microseconds>(d).count(), 0));
}

}  // namespace

void FrameTiming::note_frame(Clock::time_point now, bool device_is_busy) {
    if (device_is_busy) {
        ++busy;
        hold_until = now + hold;
    }
    if (!load_is_new) load = load * 7 / 8;
    load_is_new = false;
    const auto before = std::exchange(previous, now);
    if (!before) return;
    const uint64_t elapsed = micros(now - *before);
    if (elapsed < 5000) {
        interval = 0;
    } else if (elapsed > 35'000) {  // after a pause, expect the next frames at any rate
        interval = 8333;
    } else {
        // The estimate falls at once but rises slowly: from 8333, frames 16000 µs apart give 9833,
        // then 11333.
        const uint64_t most = interval < 8334 ? 9833 : interval + 1500;
        interval = std::min({elapsed, most, uint64_t(16'667)});
    }
}

bool FrameTiming::has_time(Clock::time_point now) {
    const bool held = hold_until && now < *hold_until;
    // With an interval of 8333 and a load of at most 2000, this holds up to 4332 µs after the
    // frame.
    const bool fits = previous && std::max(load, margin) + micros(now - *previous) + margin < interval;
    if (!held && fits) return true;
    ++refused_for_time;
    return false;
}

void FrameTiming::note_lookahead(Clock::duration cost, bool drawn, Clock::time_point now) {
    // A higher cost counts at once, while a lower one reduces the load by at most an eighth.
    load = std::max(std::min<uint64_t>(micros(cost), 6500), load * 7 / 8);
    load_is_new = drawn;
    if (micros(cost) > 4500) hold_until = now + hold;
}

}  // namespace app::preview
