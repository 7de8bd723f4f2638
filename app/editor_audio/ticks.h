// When a page hears of the playhead: 30 times a second while it moves, at once when it starts or stops.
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
    // `is_valid`: the clock tells of the present transport. The tick needs no peaks yet.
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
    // Whether to send it; it then counts as sent.
    bool take(const AudioTick& tick, Turn turn, int64_t now) {
        if (last_) last_->now = tick.now;  // time alone is no news
        if (turn == Turn::Later || (turn == Turn::IfChanged && tick == *last_)) return false;
        last_ = tick;
        sent_ = now;
        return true;
    }
    // A page that has just come has heard nothing yet.
    void forget() { last_.reset(); }

  private:
    std::optional<AudioTick> last_;
    int64_t sent_ = 0;  // ns
};

}  // namespace app
