/*
 * Writes one bar of a part into the SynthState, with render_note placing every note. Patterns are
 * read as text, one character per sixteenth, while melodies take their rhythm from text and their
 * pitches from a seeded random walk. Nothing is remembered between bars, so what repeats follows
 * from the BarPlan alone.
 */
#include "editor_synth/phrases.h"

namespace app {

void play_step_pattern(SynthState& state, Instrument instrument, int pitch, std::string_view steps,
                       float velocity, float pan) {
    // Varies these instruments slightly, since a hand never hits twice in the same way.
    const bool varies = instrument == Instrument::HatClosed || instrument == Instrument::Shaker;
    for (size_t i = 0; i < steps.size(); ++i) {
        const float loud = steps[i] == 'x' ? 1 : steps[i] == 'o' ? 0.6f : steps[i] == 'g' ? 0.3f : 0;
        if (loud == 0) continue;
        // For varied instruments the pitch only selects one of four variants, in the order 0, 3,
        // 3, 2, 2, 1, 1, 0, and the given pitch is ignored.
        render_note(state, instrument, varies ? int(7 * i / 2 % 4) : pitch, 0.25 * double(i), 0.25,
                    velocity * loud, pan);
    }
}

namespace {

// Returns the nearest note of the chord, relative to this one.
int way_to_chord(int note, int root, std::span<const int> intervals) {
    // Larger than any real distance, which lies between -6 and 5.
    int nearest = 12;
    for (int interval : intervals) {
        // For note 61 and a chord note of 60 this is wrap(5, 12) - 6 = -1, one semitone down,
        // whatever the octave.
        const int way = wrap(root + interval + 6 - note, 12) - 6;
        if (std::abs(way) < std::abs(nearest)) nearest = way;
    }
    return nearest;
}

}  // namespace

void play_melody_line(SynthState& state, int key, bool minor, const BarPlan& plan, const MelodyLine& line) {
    constexpr int scales[2][5] = {{0, 2, 4, 7, 9}, {0, 3, 5, 7, 10}};
    constexpr int steps[] = {-2, -1, -1, 1, 1, 2};
    // Four bars give phrases 0, 1, 0 and 3. Bars 0 and 2 thus share a seed and a rhythm, and the
    // odd ones play the answer.
    const int phrase = plan.bar % 4 == 3 ? 3 : int(plan.bar % 2);
    const std::string_view rhythm = phrase % 2 == 0 ? line.rhythm : line.answer;
    std::vector<int> onsets;
    for (size_t i = 0; i < rhythm.size(); ++i) {
        if (rhythm[i] != '.') onsets.push_back(int(i));
    }
    if (onsets.empty()) return;

    const int root = note_above(line.base, key);
    NoiseGenerator random = {
        noise_seed(uint32_t(977 * key + 13 * phrase + 101 * int(plan.section % 3) + 978))};
    int degree = int(random.uniform() * 4) % 4;
    for (size_t j = 0; j < onsets.size(); ++j) {
        // The last note is held until the end of the bar, at sixteenth 16.
        const int onset = onsets[j], next = j + 1 < onsets.size() ? onsets[j + 1] : 16;
        degree = std::clamp(degree + steps[int(random.uniform() * 6) % 6], -1, 6);
        const int place = wrap(degree, 5);
        // Degree -1 becomes place 4 an octave lower, which in minor is 10 - 12 = -2 from the root.
        int note = root + 12 * ((degree - place) / 5) + scales[minor][place];
        const int way = way_to_chord(note, key + plan.chord.root, plan.chord.intervals());
        // Beats 0 and 2 always move to the chord, other notes only if they are a semitone away and
        // would clash. `degree` stays unchanged, so the walk remains on the scale.
        if (onset % 8 == 0 || std::abs(way) == 1) note += way;
        render_note(state, line.instrument, note, onset * 0.25, (next - onset) * 0.25,
                    line.velocity * (onset % 4 == 0 ? 1 : 0.8f), float(j % 3) * 0.18f - 0.18f);
    }
}

void play_hat_roll(size_t hits, SynthState& state, size_t divisor) {
    // Starts at beat 3. Hits that reach end_beat are dropped by render_note.
    for (size_t k = 0; k < std::clamp<size_t>(hits, 6, 8); ++k) {
        render_note(state, Instrument::HatClosed, int(k % 4), 3 + double(k) / double(divisor), 0.1,
                    0.07f + 0.016f * float(k), 0.3f - 0.08f * float(k));
    }
}

}  // namespace app
