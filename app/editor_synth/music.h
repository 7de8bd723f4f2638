// Composes background music of any length.
#pragma once

#include "editor_synth/moods.h"

namespace app {

// Always returns the same music for the same arguments. It is as loud as speech in films and has no peaks.
Frames render_music(Mood mood, double seconds);

// Everything that is played, before it is turned into sound.
struct Score {
    struct Block {
        uint64_t begin = 0, end = 0;       // frames
        float cutoff = 0;                  // for everything except drums
        std::vector<uint64_t> kicks = {};  // positions after `begin`
        size_t notes_end = 0;  // index after the last of its own notes, some of which may start later
    };
    std::vector<PlacedNote> notes;
    std::vector<Block> blocks;  // one per bar, and one for what rings on at the end
};
Score write_score(Mood mood, double seconds);

}  // namespace app
