// Turns the instruments' buses into the final sound: each kick lowers the others for a moment, and a room is
// added.
#pragma once

#include "editor_synth/notes.h"
#include "editor_synth/reverb.h"

namespace app {

struct MasterChain {
    RoomReverb reverb;
    Filter<Pair> tone{1200, 0.6f}, bell{2800, 0.8f}, rumble{28, 0.7f};
    Filter<> side[2] = {{140, 0.6f}, {140, 0.6f}};
    float duck = 0, smooth_duck = 0;
    float cutoff = 1200;  // of `tone`; it changes gradually
};

// Appends the frames of the buses to `out`. `kicks` are positions in them. The tone filter moves gradually
// towards `cutoff`.
void process_master_block(MasterChain& chain, const Buses& buses, std::vector<uint64_t> kicks, float cutoff,
                          float duck_depth, Frames& out);

}  // namespace app
