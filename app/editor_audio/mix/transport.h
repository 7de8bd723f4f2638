// How the playhead should move, and how far the callback has moved it.
#pragma once

#include <cmath>
#include <cstdint>

namespace app {

struct Transport {
    uint64_t epoch = 0;   // newer transports have larger ones
    double position = 0;  // the film's frame at which it starts
    double rate = 1;      // negative if backwards
    int64_t start = 0, end = 0;
    double played = 0;   // frames that already count as played when it starts
    int64_t anchor = 0;  // when it should start, in ns of the steady clock; 0 if that doesn't matter
    bool playing = false, looped = false;

    bool moves() const { return playing && rate != 0 && start < end; }
};

struct PlaybackClock {
    uint64_t epoch = 0;
    double played = 0;     // frames, at `heard_at`
    double rate = 0;       // 0 while the playhead stands still
    int64_t heard_at = 0;  // ns of the steady clock
    double lead = 0;       // frames that were skipped because the transport came late
    bool ended = false;
};

inline double wrapped(double position, const Transport& transport) {
    const double length = double(transport.end - transport.start);
    const double behind = std::fmod(position - double(transport.start), length);
    return double(transport.start) + (behind < 0 ? behind + length : behind);
}

}  // namespace app
