// From the buses to what is heard: the kick pushes the rest aside, and a room is added.
#pragma once

#include "editor_synth/notes.h"
#include "editor_synth/reverb.h"

namespace app {

struct MasterChain {
    RoomReverb reverb;
    Filter<Pair> tone{1200, 0.6f}, bell{2800, 0.8f}, rumble{28, 0.7f};
    Filter<> side[2] = {{140, 0.6f}, {140, 0.6f}};
    float duck = 0, smooth_duck = 0;
    float cutoff = 1200;  // of `tone`, gliding
};

// Appends the buses' frames to `out`. `kicks` are frames among them; the tone glides towards `cutoff`.
void process_master_block(MasterChain& chain, const Buses& buses, std::vector<uint64_t> kicks, float cutoff,
                          float duck_depth, Frames& out);

}  // namespace app
