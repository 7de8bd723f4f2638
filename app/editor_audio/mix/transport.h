// Where the playhead is told to go, and what the callback has made of it.
#pragma once

#include <cmath>
#include <cstdint>

namespace app {

struct Transport {
    uint64_t epoch = 0;   // a larger one is newer
    double position = 0;  // the film's frame that it begins with
    double rate = 1;      // negative: backwards
    int64_t start = 0, end = 0;
    double played = 0;   // frames that count as played when it begins
    int64_t anchor = 0;  // when the playhead is at `position`, in ns of the steady clock; 0: whenever
    bool playing = false, looped = false;

    bool moves() const { return playing && rate != 0 && start < end; }
};

struct PlaybackClock {
    uint64_t epoch = 0;
    double played = 0;     // frames, at `heard_at`
    double rate = 0;       // 0: nothing moves
    int64_t heard_at = 0;  // ns of the steady clock
    double lead = 0;       // frames by which the transport came late and was moved on
    bool ended = false;
};

inline double wrapped(double position, const Transport& transport) {
    const double length = double(transport.end - transport.start);
    const double behind = std::fmod(position - double(transport.start), length);
    return double(transport.start) + (behind < 0 ? behind + length : behind);
}

}  // namespace app
