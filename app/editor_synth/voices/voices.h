// The sound of each instrument. A voice writes its note from the start until it can't be heard any more.
#pragma once

#include "editor_synth/notes.h"

namespace app {

struct Note {
    Instrument instrument;
    int32_t pitch;
    float frequency;  // for this pitch, in Hz
    float seconds;    // how long the note is held; many voices have a length of their own
    NoiseGenerator noise;
};
using Voice = Samples (*)(Note note);

// Returns silence, to which a voice adds its sound.
inline Samples make_samples(float seconds) {
    return Samples(size_t(seconds * rate));
}
inline float time_of(size_t sample) {
    return float(sample) / rate;
}

Samples play_pad(Note note);
Samples play_saw_lead(Note note);
Samples play_pluck(Note note);
Samples play_string(Note note);
Samples play_fm_keys(Note note);
Samples play_fm_bell(Note note);
Samples play_mallet(Note note);
Samples play_piano(Note note);
Samples play_saw_bass(Note note);
Samples play_sine_bass(Note note);
Samples play_pick_bass(Note note);

Samples play_kick(Note note);
Samples play_snare(Note note);
Samples play_clap(Note note);
Samples play_hat(Note note);
Samples play_shaker(Note note);
Samples play_low_drum(Note note);
Samples play_rim_click(Note note);
Samples play_crash(Note note);
Samples play_noise_riser(Note note);
Samples play_vinyl_crackle(Note note);

}  // namespace app
