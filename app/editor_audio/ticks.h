// Decides when a page is told where the playhead is: 30 times a second while it moves, and at once when it
// starts or stops.
#pragma once

#include "editor_audio/specs.h"

namespace app {

class TickPace {
  public:
    enum class Turn : uint8_t {
        Later,
        IfChanged,
        Now,
    };
    // `is_valid` says whether the clock belongs to the current transport. The tick's peaks aren't needed.
    Turn turn(const AudioTick& tick, bool is_valid, int64_t now) const {
        if (!last_) return Turn::Now;
        const bool is_jump = is_valid && (tick.epoch != last_->epoch || tick.ended != last_->ended ||
                                          (tick.rate != 0) != (last_->rate != 0));
        if (is_jump) return Turn::Now;
        const bool is_steady = (is_valid && tick.rate != 0) || last_->peak != std::array<double, 2>();
        if (!is_steady) return Turn::IfChanged;
        constexpr int64_t pace = 33'000'000;
        return now - sent_ >= pace ? Turn::Now : Turn::Later;
    }
    // Returns whether to send the tick, and if so, remembers it as sent.
    bool take(const AudioTick& tick, Turn turn, int64_t now) {
        if (last_) last_->now = tick.now;  // a new time alone is no reason to send
        if (turn == Turn::Later || (turn == Turn::IfChanged && tick == *last_)) return false;
        last_ = tick;
        sent_ = now;
        return true;
    }
    // Must be called for each new page, which hasn't received any ticks yet.
    void forget() { last_.reset(); }

  private:
    std::optional<AudioTick> last_;
    int64_t sent_ = 0;  // ns
};

}  // namespace app
