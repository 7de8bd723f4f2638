// Arranges the music of each mood, from the pads at the bottom to the melody on top. Beats and lengths are
// counted from the start of the bar.
#include "editor_synth/arrangements.h"

#include "editor_synth/phrases.h"

namespace app {

namespace {

using enum Instrument;
using enum SectionKind;

// One bar as the arrangers see it: its plan, the values derived from it, and short ways to play
// notes into `state`. It holds references, so it must not outlive what it was made from. The
// fields are initialised from top to bottom, and `bass` needs `chord`, so their order matters.
// Section kinds are compared by size, so the order of SectionKind decides which layers play.
struct Bar {
    SynthState& state;
    const MoodStyle& style;
    const BarPlan& plan;

    int section = int(plan.section), index = int(plan.bar);
    SectionKind kind = plan.kind;
    bool odd = plan.bar % 2 == 1;
    bool other = plan.other;
    bool full = !plan.other && plan.kind >= Main;  // with drums
    bool last = plan.bar + 1 == plan.section_bars;
    // The first half of an intro is nearly empty.
    bool quiet = plan.kind == Intro && 2 * plan.bar < plan.section_bars;
    int chord = style.key + plan.chord.root;
    int bass = note_above(31, chord), octave = bass + 12;

    void note(Instrument instrument, int pitch, double start, double length, float velocity,
              float pan = 0) const {
        render_note(state, instrument, pitch, start, length, velocity, pan);
    }
    void steps(Instrument instrument, std::string_view steps, float velocity, float pan = 0,
               int pitch = 0) const {
        play_step_pattern(state, instrument, pitch, steps, velocity, pan);
    }
    void melody(const MelodyLine& line) const { play_melody_line(state, style.key, style.minor, plan, line); }

    std::vector<int> voicing(int base) const { return voice_chord(chord, plan.chord.intervals(), base); }
    // Each chord note sounds twice for the whole bar, on two instruments with opposite pans, which
    // makes the pads wide.
    void pads(int base, float velocity) const {
        for (int pitch : voicing(base)) {
            note(PadA, pitch, 0, 4, velocity, -0.7f);
            note(PadB, pitch, 0, 4, velocity, 0.7f);
        }
    }
};

// Indices beyond the notes continue in the next octaves.
int pick(const std::vector<int>& notes, int index) {
    // `notes` must not be empty and `index` not negative. With four notes, index 5 gives the
    // second note an octave up.
    const int count = int(notes.size());
    return notes[size_t(index % count)] + 12 * (index / count);
}

// The mallet run plays in every bar. Off-beat chords and bass come in from Build on, and the kick
// from Main on, unless the bar is an `other` one.
void arrange_bright(const Bar& bar) {
    const std::vector<int> chord = bar.voicing(60);
    if (!bar.quiet) bar.pads(55, 0.07f);

    constexpr double beats[] = {0, 0.75, 1, 1.5, 2, 2.5, 3, 3.5};
    constexpr int runs[2][8] = {{0, 1, 2, 3, 2, 1, 3, 2}, {2, 1, 3, 2, 0, 2, 1, 3}};
    for (int i = 0; i < 8; ++i) {
        // The two runs alternate from bar to bar, and the section number decides which comes
        // first.
        const int pitch = pick(chord, runs[(bar.section + bar.index) % 2][i]);
        bar.note(Mallet, pitch, beats[i], 0.5, i % 2 ? 0.3f : 0.4f, i % 2 ? 0.3f : -0.3f);
    }
    if (bar.kind >= Build) {
        for (double beat : {0.5, 1.5, 2.5, 3.5}) {
            for (size_t i = 0; i < chord.size(); ++i) {
                // Each note comes 0.012 beats after the one before it, like a strum: the fourth is
                // 0.036 beats late.
                bar.note(StringPluck, chord[i], beat + 0.012 * double(i), 0.25, 0.22f, 0.5f);
            }
        }
        bar.note(SawBass, bar.bass, 0, 0.9, 0.4f);
        bar.note(SawBass, bar.bass, 1.5, 0.4, 0.4f);
        bar.note(SawBass, bar.odd ? bar.bass + 7 : bar.bass, 2, 0.9, 0.4f);
        bar.note(SawBass, bar.octave, 3.5, 0.3, 0.4f);
    }
    if (bar.full) {
        // Sixteen characters cover the four beats, so each is a quarter of a beat: the clap's x at
        // places 4 and 12 falls on beats 1 and 3, counted from 0.
        bar.steps(Kick, bar.odd ? "x.....x.x......." : "x.......x.....o.", 0.75f);
        bar.steps(Clap, bar.last ? "....x.....g.x.oo" : "....x.......x...", 0.45f);
    }
    if (!bar.other && bar.kind >= Build) bar.steps(Shaker, "x.ogx.ogx.ogx.og", 0.17f, -0.35f);
    if (bar.other) bar.steps(Clap, "....o.......o...", 0.3f);
    if (bar.kind == Peak) bar.steps(HatOpen, "..o...o...o...o.", 0.12f, 0.35f);
    if (bar.other || bar.kind == Peak)
        bar.melody({FmBell, 67, 0.15f, "x..x..x...x.x...", "x..x..o.x......."});
}

// Pads and a low piano note carry every bar. A piano run joins once the intro isn't quiet, and a
// saw figure and toms from Main on, while the kick and the lead melody are kept for Peak.
void arrange_cinematic(const Bar& bar) {
    bar.pads(50, bar.kind < Main ? 0.12f : 0.14f);
    bar.note(Piano, bar.octave, 0, 3.5, 0.34f, -0.1f);
    if (!bar.quiet) {
        const std::vector<int> chord = bar.voicing(60);
        constexpr double beats[] = {0, 1, 1.5, 2, 3};
        // Each bar starts the run one place later: bar 0 plays 0 1 2 3 1, and bar 1 plays 1 2 3 1
        // 0.
        constexpr int run[] = {0, 1, 2, 3, 1};
        for (int j = 0; j < 5; ++j)
            bar.note(Piano, pick(chord, run[(bar.index + j) % 5]), beats[j], 1.4, 0.22f, 0.2f);
    }
    if (bar.kind >= Build) bar.note(SawBass, bar.bass, 0, 3.8, 0.26f);
    // In an `other` section of eight bars below Main, the saw figure enters at bar 4, so the first
    // half stays thin.
    const bool is_second_half = 2 * bar.plan.bar >= bar.plan.section_bars;
    if (bar.kind >= Main || (bar.other && is_second_half)) {
        const std::vector<int> chord = bar.voicing(55);
        constexpr int run[] = {0, 1, 2, 1, 3, 2, 1, 2};
        for (int j = 0; j < 8; ++j) {
            bar.note(SawLead, pick(chord, run[(bar.section + j) % 8]), j / 2.0, 0.36, j % 4 ? 0.18f : 0.26f,
                     j % 2 ? 0.1f : -0.4f);
        }
    }
    if (bar.kind >= Main) {
        bar.steps(SubBoom, "x...............", 0.6f, 0, 33);
        bar.steps(Tom,
                  bar.last  ? "x.....x.x.o.xoxx"
                  : bar.odd ? "x.....x.x......."
                            : "x.....x...o.....",
                  0.5f, -0.2f, 38);
        bar.steps(Tom, bar.odd ? "....g.......o.g." : "....g.......o...", 0.35f, 0.3f, 45);
    }
    if (bar.kind == Peak) {
        bar.steps(KickSoft, "x.......x.......", 0.7f);
        bar.melody({SawLead, 67, 0.26f, "x.......x...x...", "x.......o......."});
    }
    if (bar.other) bar.melody({FmBell, 67, 0.14f, "x.......x.......", "x...........o..."});
}

// A click on every beat and a pulse on one low note run over the pads. The tension grows by
// density: the pulse doubles from Main on, where booms and toms join it.
void arrange_tension(const Bar& bar) {
    bar.pads(50, 0.12f);
    for (int beat = 0; beat < 4; ++beat) {
        bar.note(RimClick, 0, beat, 0.25, beat ? 0.09f : 0.14f, beat % 2 ? 0.4f : -0.4f);
    }
    // Up to Build the step is 2, giving eight notes per bar, and after that sixteen. `quiet` is
    // part of the condition, so such a bar gets none.
    for (int j = 0; j < 16 && !bar.quiet; j += bar.kind <= Build ? 2 : 1) {
        // Places 6 and 14 leap an octave, but in odd bars place 14 is a semitone above the pulse
        // instead. Both are even, so they are also reached in steps of 2.
        const int pitch = j == 14 && bar.odd ? bar.octave + 1 : j % 8 == 6 ? bar.octave + 12 : bar.octave;
        bar.note(PluckBass, pitch, j / 4.0, 0.25, j % 4 ? 0.28f : 0.5f, j % 2 ? 0.2f : -0.2f);
    }
    if (bar.kind >= Build) bar.note(SawBass, bar.bass, 0, 3.6, 0.34f);
    if (bar.kind >= Main) {
        bar.steps(SubBoom, bar.odd ? "x..............." : "x.....o.........", 0.6f, 0, 34);
        bar.steps(Tom, bar.last ? "......o...o.xoxx" : "......o...o.....", 0.4f, -0.35f, 43);
        bar.steps(Tom, bar.odd ? "..........g.o..." : "............g.o.", 0.35f, 0.35f, 48);
    }
    if (bar.kind == Peak) {
        bar.steps(KickSoft, "x.......x.......", 0.7f);
        bar.steps(Shaker, "g.o.g.o.g.o.g.oo", 0.14f, 0.3f);
    }
    if (bar.other || bar.kind == Peak) bar.melody({Piano, 62, 0.3f, "x.......x.......", "x.....o........."});
}

void arrange_tech(const Bar& bar) {
    bar.pads(54, 0.1f);
    const std::vector<int> chord = bar.voicing(54);
    constexpr int runs[2][16] = {{0, 2, 1, 3, 2, 4, 1, 3, 0, 2, 1, 4, 2, 5, 3, 4},
                                 {0, 3, 2, 4, 1, 3, 5, 2, 0, 3, 4, 2, 5, 3, 1, 2}};
    for (int j = 0; j < 16 && !bar.quiet; ++j) {
        // 5 and 11 share no factor, so each bar gets one or two gaps, in places that move: section
        // 0 skips places 0 and 11 in bar 0, and 2 and 13 in bar 1.
        const bool is_gap = (bar.index + 3 * bar.section + 5 * j) % 11 == 0;
        if (is_gap || (bar.kind == Intro && j % 2)) continue;
        // The run changes every two bars. Its higher entries may go beyond the chord, and pick
        // then takes them from the next octave.
        const int pitch = pick(chord, runs[(bar.section + bar.index / 2) % 2][j]);
        bar.note(ArpPluck, pitch, j / 4.0, 0.25, j % 4 ? 0.24f : 0.34f, j % 2 ? 0.45f : -0.45f);
    }
    if (bar.kind >= Build) {
        for (double beat : {0.0, 0.75, 1.5}) bar.note(SawBass, bar.bass, beat, 0.4, 0.42f);
        bar.note(SawBass, bar.octave, 2.5, 0.4, 0.42f);
        bar.note(SawBass, bar.bass, 3, 0.4, 0.42f);
        bar.note(SawBass, bar.odd ? bar.bass + 7 : bar.octave, 3.5, 0.4, 0.42f);
    }
    if (!bar.other && (bar.kind == Build || bar.kind == Main))
        bar.steps(HatClosed, "..x...x...x...xg", 0.24f, 0.25f);
    if (bar.full) {
        bar.steps(Kick, bar.kind == Peak ? "x...x...x...x..." : "x.....x...x.....", 0.85f);
        bar.steps(Clap, bar.last ? "....x.......x.go" : "....x.......x...", 0.42f);
        if (bar.kind == Peak) bar.steps(HatClosed, "g.xgg.xog.xgg.xo", 0.24f, 0.25f);
    }
    if (bar.other || bar.kind == Peak)
        bar.melody({FmBell, 66, 0.17f, "x.....x...x.....", "x...x.....o....."});
}

// No kick, snare or clap plays here, and a shaker is kept for Peak. sequence_bar leaves out its
// crash and riser for this mood too.
void arrange_calm(const Bar& bar) {
    bar.pads(53, 0.11f);
    // `entry` is a place in a run, not a note, so the sparse steps play entries 0, 2 and 4 of the
    // same run that the dense ones play whole.
    struct Step {
        double beat;
        int entry;
        float pan;
    };
    constexpr Step sparse[] = {{0, 0, -0.4f}, {1, 2, -0.1f}, {2.5, 4, 0.2f}};
    constexpr Step dense[] = {{0, 0, -0.4f}, {0.5, 1, -0.25f}, {1, 2, -0.1f},
                              {2, 3, 0.05f}, {2.5, 4, 0.2f},   {3, 5, 0.35f}};
    constexpr int runs[2][6] = {{0, 2, 3, 4, 3, 2}, {1, 3, 2, 4, 5, 3}};
    // Sections below Build begin with one bar without keys.
    if (bar.kind >= Build || bar.index > 0) {
        const std::vector<int> chord = bar.voicing(53);
        for (const Step& step : bar.kind < Main ? std::span<const Step>(sparse) : dense) {
            bar.note(FmKeys, pick(chord, runs[(bar.section + bar.index) % 2][step.entry]), step.beat, 1.6,
                     0.2f, step.pan);
        }
    }
    if (bar.kind == Build) bar.note(SawBass, bar.bass, 0, 3.7, 0.24f);
    if (bar.kind >= Main) {
        bar.note(SawBass, bar.bass, 0, 2.4, 0.24f);
        bar.note(SawBass, bar.odd ? bar.bass + 7 : bar.octave, 2.5, 1.3, 0.18f);
    }
    if (bar.kind == Peak) bar.steps(Shaker, "..g...g...g...go", 0.1f, 0.3f);
    if (bar.other || bar.kind >= Main) {
        bar.melody({bar.other ? Piano : FmBell, 65, 0.14f, "x.....x.....x...", "x.......o......."});
    }
}

void arrange_hype(const Bar& bar) {
    bar.pads(55, 0.08f);
    const std::vector<int> chord = bar.voicing(55);
    constexpr int runs[2][8] = {{0, 2, 1, 2, 3, 2, 1, 2}, {3, 2, 1, 2, 0, 2, 1, 4}};
    for (int j = 0; j < 8 && !bar.quiet; ++j) {
        const int pitch = pick(chord, runs[(bar.section + bar.index / 2) % 2][j]) + 12;
        bar.note(ArpPluck, pitch, j / 2.0, 0.25, j % 3 ? 0.18f : 0.26f, j % 2 ? 0.5f : -0.5f);
    }
    if (bar.kind >= Build) {
        // The kicks below hit at these same starts: step 7 is beat 1.75, 10 is 2.5 and 13 is 3.25,
        // so change both together. The two tables need equal lengths, or the loop that chooses
        // between them won't compile.
        constexpr std::pair<double, double> odd[] = {{0, 1.2}, {1.75, 0.6}, {2.5, 1.2}};
        constexpr std::pair<double, double> even[] = {{0, 1.6}, {1.75, 0.5}, {3.25, 0.6}};
        for (const auto& [start, length] : bar.odd ? odd : even)
            bar.note(SineBass, bar.bass, start, length, 0.55f);
    }
    if (bar.kind >= Main) {
        for (double start : {0.0, bar.odd ? 1.5 : 2.75}) {
            for (size_t i = 0; i < chord.size(); ++i) {
                bar.note(ChordStab, chord[i], start, 0.5, 0.2f, 0.4f * float(i) - 0.4f);
            }
        }
        bar.steps(Kick, bar.odd ? "x......x..x....." : "x......x.....x..", 0.9f);
        bar.steps(Snare, bar.last ? "........x...oxox" : "........x.......", 0.55f);
        bar.steps(Clap, "........x.......", 0.4f);
    }
    if (!bar.other && (bar.kind == Build || bar.kind == Main)) {
        bar.steps(HatClosed, "x.o.x.o.x.o.x.o.", 0.2f, 0.2f);
        if (bar.odd) play_hat_roll(8, bar.state, 8);
    }
    if (!bar.other && bar.kind == Peak) {
        bar.steps(HatClosed, "x.oox.o.xgo.xoog", 0.2f, 0.2f);
        play_hat_roll(bar.odd ? 8 : 6, bar.state, bar.odd ? 8 : 6);
    }
    if (bar.other) bar.steps(Snare, bar.last ? "x.o.x.o.xoxoxxxx" : "........o.......", 0.35f);
    if (bar.other || bar.kind == Peak)
        bar.melody({FmBell, 65, 0.15f, "x..x..x...o.....", "x..x..o...x.x..."});
}

void arrange_lofi(const Bar& bar) {
    // The crackle gets a number from 0 to 3 in place of a pitch, which changes with each bar, and
    // lasts until the state's end beat.
    bar.note(VinylCrackle, bar.index % 4, 0, bar.state.end_beat, 0.1f);
    const std::vector<int> chord = bar.voicing(53);
    // Strums as a hand would, twice per bar.
    const auto strum = [&](double start, double length, float velocity) {
        for (size_t i = 0; i < chord.size(); ++i) {
            bar.note(FmKeys, chord[i], start + 0.018 * double(i), length, velocity, 0.2f * float(i) - 0.4f);
        }
    };
    strum(0, bar.odd ? 1.6 : 2.2, 0.19f);
    bar.odd ? strum(2.25, 1.5, 0.14f) : strum(2.75, 1, 0.12f);
    if (bar.other) bar.pads(53, 0.08f);
    if (!bar.quiet && bar.odd) {
        bar.note(PickBass, bar.bass, 0, 1.2, 0.5f);
        bar.note(PickBass, bar.bass + 7, 1.75, 0.5, 0.5f);
        bar.note(PickBass, bar.octave, 2.5, 1, 0.5f);
    } else if (!bar.quiet) {
        bar.note(PickBass, bar.bass, 0, 1.4, 0.5f);
        bar.note(PickBass, bar.bass, 2, 0.6, 0.5f);
        bar.note(PickBass, bar.bass + 7, 3.25, 0.6, 0.5f);
    }
    if (!bar.other && bar.kind >= Build) {
        bar.steps(KickSoft, bar.odd ? "x......x..x....." : "x.........x..g..", 0.85f);
        // The fill needs Main as well, so a Build section ends without one.
        bar.steps(SnareSoft, bar.last && bar.kind >= Main ? "....x..g....x.go" : "....x..g....x...", 0.5f,
                  0.05f);
    }
    if (bar.kind >= Main) bar.steps(HatClosed, "x.ogx.o.x.ogx.oo", 0.16f, 0.25f);
    if (bar.other || bar.kind >= Main) {
        bar.melody({bar.section % 2 ? FmBell : Mallet, 63, 0.2f, "..x..x..x.......", "x..x......o....."});
    }
}

// The plucked figure plays from the first bar, even while an intro is quiet. Pads and piano follow
// after that, bass and soft drums from Build on, and claps from Main on.
void arrange_corporate(const Bar& bar) {
    const std::vector<int> chord = bar.voicing(57);
    constexpr int run[] = {0, 1, 2, 1};
    for (int j = 0; j < 8; ++j) {
        // Even places repeat one low note, and odd ones walk through the chord: bar 0 plays
        // entries 0 1 2 1, and bar 1 plays 1 2 1 0.
        const int pitch = j % 2 ? pick(chord, run[(bar.index + j / 2) % 4]) : note_above(45, bar.chord);
        bar.note(StringPluck, pitch, j / 2.0, 0.25, j % 4 ? 0.36f : 0.5f, j % 2 ? 0.45f : -0.45f);
    }
    if (!bar.quiet) {
        bar.pads(57, 0.09f);
        for (int pitch : chord) {
            bar.note(Piano, pitch, 0, bar.odd ? 1.4 : 2.8, 0.17f, 0.1f);
            // The second chord comes early in odd bars, at 1.5, and late in even ones, at 3, where
            // it leads into the next bar.
            bar.note(Piano, pitch, bar.odd ? 1.5 : 3, bar.odd ? 2.3 : 0.9, 0.17f, 0.1f);
        }
    }
    if (bar.kind >= Build) {
        bar.note(SawBass, bar.bass, 0, 1.4, 0.36f);
        bar.note(SawBass, bar.bass, 1.5, 0.45, 0.36f);
        bar.note(SawBass, bar.bass, 2, 1.4, 0.36f);
        bar.note(SawBass, bar.odd ? bar.octave : bar.bass + 7, 3.5, 0.4, 0.36f);
    }
    if (!bar.other && bar.kind >= Build) {
        bar.steps(KickSoft, bar.odd && bar.kind != Build ? "x.....x.x.....o." : "x.......x.......", 0.85f);
        bar.steps(Shaker, "g.o.g.o.g.o.g.o.", 0.15f, 0.35f);
    }
    if (bar.full) bar.steps(Clap, bar.last ? "....x.......x.og" : "....x.......x...", 0.34f);
    if (bar.other || bar.kind == Peak)
        bar.melody({FmBell, 66, 0.16f, "x...x.x.....x...", "x.....o...x....."});
}

// Must list the arrangers in the order of Mood, as the same number also indexes `moods`. The check
// below catches a missing entry but not a wrong order.
constexpr void (*arrangements[])(const Bar&) = {arrange_tech, arrange_tension,  arrange_bright,
                                                arrange_calm, arrange_hype,     arrange_cinematic,
                                                arrange_lofi, arrange_corporate};
static_assert(std::size(arrangements) == std::tuple_size_v<decltype(moods)>);

}  // namespace

void sequence_bar(SynthState& state, Mood mood, const BarPlan& plan) {
    const Bar bar = {state, moods[size_t(mood)].style, plan};
    const bool is_soft = mood == Mood::Calm || mood == Mood::Lofi;
    // A crash marks a section's first bar from Main on, but not in the very first section. Calm
    // never gets one, so the softer level is for Lofi only.
    if (bar.index == 0 && bar.kind >= Main && bar.section > 0 && mood != Mood::Calm) {
        bar.note(Crash, 0, 0, 1, is_soft ? 0.03f : 0.1f, 0.2f);
    }
    if (plan.fill && !is_soft) bar.note(NoiseRiser, 0, 0, state.end_beat, 0.13f);
    arrangements[size_t(mood)](bar);
}

}  // namespace app
