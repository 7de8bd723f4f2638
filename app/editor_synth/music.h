// Background music of any length.
#pragma once

#include "editor_synth/moods.h"

namespace app {

// Always the same for the same arguments. As loud as speech in films, without peaks.
Frames render_music(Mood mood, double seconds);

// What is played, before any of it sounds.
struct Score {
    struct Block {
        uint64_t begin = 0, end = 0;       // frames
        float cutoff = 0;                  // of all but the drums
        std::vector<uint64_t> kicks = {};  // from `begin` on
        size_t notes_end = 0;              // behind its own notes, some of which may sound later
    };
    std::vector<PlacedNote> notes;
    std::vector<Block> blocks;  // the bars, and what rings on behind them
};
Score write_score(Mood mood, double seconds);

}  // namespace app
