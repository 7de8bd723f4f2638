// Tests the notes that are played, as text, and measures the sound.
#include <gmock/gmock.h>

#include <cstring>

#include "base/message.h"
#include "base/parallel.h"
#include "editor_synth/arrangements.h"
#include "editor_synth/effects.h"
#include "editor_synth/loudness.h"
#include "editor_synth/master.h"
#include "editor_synth/music.h"
#include "editor_synth/phrases.h"
#include "editor_synth/voices/voices.h"

namespace app {
namespace {

using stage::fill;
using stage::PcmFrame;
using testing::ElementsAre;

// ---- Notes

// At 120 beats per minute, a beat has 24,000 frames.
SynthState steady(float swing = 0) {
    // The generator starts at state 1, so a test can tell whether random numbers were drawn.
    return {.seconds_per_beat = 0.5, .swing = swing, .humanize = {1}};
}

TEST(Notes, Placement) {
    // Beat, swing and expected frame. Beat 0.25 moves to 0.375, or frame 9000, while 0.5 is an
    // even sixteenth and stays. 0.2501 is close enough to swing, but 0.26 isn't and remains at
    // 0.26 * 24000 = 6240.
    const std::tuple<double, float, uint64_t> kicks[] = {
        {0, 0, 0},          {1, 0, 24000},        {0.25, 0.5f, 9000},
        {0.5, 0.5f, 12000}, {0.2501, 0.5f, 9002}, {0.26, 0.5f, 6240}};
    for (const auto& [start, swing, frame] : kicks) {
        SynthState state = steady(swing);
        render_note(state, Instrument::Kick, 0, start, 1, 0.5f, 0);
        EXPECT_EQ(state.kicks, std::vector{frame}) << start;
        EXPECT_EQ(state.notes[0].frame, frame);
        EXPECT_FLOAT_EQ(state.notes[0].left, 0.5f);
        EXPECT_EQ(state.humanize.state, 1u);  // drums of that kind aren't varied
    }
    SynthState state = steady();
    render_note(state, Instrument::Piano, 60, 4, 1, 1, 0);
    EXPECT_TRUE(state.notes.empty());  // it would start where the piece ends
    EXPECT_EQ(state.humanize.state, 1u);
    state.bar_begin = 1000;
    // The pan of 3 is limited to 1, so the left side must be silent.
    render_note(state, Instrument::Piano, 60, 3.99, 1, 1, 3);
    ASSERT_EQ(state.notes.size(), 1u);
    // The random delay is 0 to 199 frames, hence a middle of 100 and a tolerance of 100.
    EXPECT_NEAR(double(state.notes[0].frame), 1000 + 3.99 * 24000 + 100, 100);
    EXPECT_NEAR(state.notes[0].left, 0, 1e-6);
    // The velocity varies by up to 9%, and sqrt(2) is the gain of a side that gets everything.
    EXPECT_NEAR(state.notes[0].right, std::numbers::sqrt2, 0.09 * std::numbers::sqrt2);
}

TEST(Notes, EveryInstrumentSoundsAndEnds) {
    // Exact lengths in frames. They exceed the 24000 frames of the note itself, since these voices
    // ring on: 48960 frames are 1.02 s.
    const std::pair<Instrument, size_t> fixed[] = {
        {Instrument::ArpPluck, 48960}, {Instrument::PluckBass, 34560}, {Instrument::ChordStab, 74880},
        {Instrument::Tom, 62399},      {Instrument::SubBoom, 124799},  {Instrument::HatOpen, 36960},
    };
    std::vector<PlacedNote> notes;
    for (int i = 0; i <= int(Instrument::PadBDry); ++i)
        notes.push_back({.key = {Instrument(i), 45, 500}, .seconds = 0.5f});
    // Closed hats use the pitch as the number of a variant, from 0 to 3.
    for (int i = 0; i < 4; ++i) notes.push_back({.key = {Instrument::HatClosed, i, 125}, .seconds = 0.125f});
    const NoteCache cache = synthesize_notes(notes);
    for (const auto& [key, samples] : cache) {
        const auto name = instrument_name(key.instrument);
        float peak = 0;
        for (float sample : samples) {
            ASSERT_TRUE(std::isfinite(sample)) << name;
            peak = std::max(peak, std::abs(sample));
        }
        EXPECT_GT(peak, 0.05f) << name;
        EXPECT_LT(peak, 4) << name;
        // A sound that starts or stops far from zero would click.
        EXPECT_LT(std::abs(samples.front()), 0.05f) << name;
        EXPECT_LT(std::abs(samples.back()), 0.01f) << name;
    }
    for (const auto& [instrument, size] : fixed) {
        EXPECT_EQ(cache.at({instrument, 45, 500}).size(), size) << instrument_name(instrument);
    }
    // Each variant is 1344 frames, or 28 ms, longer than the one before, starting from 140 ms.
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(cache.at({Instrument::HatClosed, i, 125}).size(), 6720u + 1344 * size_t(i));

    // Notes without a length are silent or short, but never invalid.
    for (int i = 0; i <= int(Instrument::PadBDry); ++i) {
        // A division by the length would show up here as infinity or NaN. The samples may be
        // empty, so front() and back() aren't used.
        const PlacedNote nothing = {.key = {Instrument(i), 45, 0}};
        const NoteCache made = synthesize_notes({&nothing, 1});
        for (float sample : made.at(nothing.key))
            ASSERT_TRUE(std::isfinite(sample)) << instrument_name(Instrument(i));
    }
}

// Pitch 57 is 220 Hz, so a period has 48000 / 220 = 218.2 frames. A sound an octave too low would
// differ from itself after 218 frames, and one an octave too high would still resemble itself
// after 109, so the two checks together catch both.
TEST(Notes, SoundAtTheirPitch) {
    for (Instrument instrument : {Instrument::SineBass, Instrument::Mallet, Instrument::Piano,
                                  Instrument::StringPluck, Instrument::SawBass, Instrument::FmKeys}) {
        const PlacedNote note = {.key = {instrument, 57, 1000}, .seconds = 1};
        const Samples samples = synthesize_notes({&note, 1}).at(note.key);
        // Compares the sound with itself one period of 220 Hz later, or half a period.
        const auto alike = [&](size_t later) {
            double sum = 0, whole = 0;
            // Measures from 0.2 s to 0.4 s, after the attack. The quotient is 1 for a perfect
            // repetition and negative for an inverted one.
            for (size_t i = 9600; i < 19200; ++i)
                sum += samples[i] * samples[i + later], whole += samples[i] * samples[i];
            return sum / whole;
        };
        EXPECT_GT(alike(218), 0.8) << instrument_name(instrument);
        EXPECT_LT(alike(109), 0.5) << instrument_name(instrument);
    }
}

// ---- Phrases and bars

std::string describe(const SynthState& state) {
    std::string text;
    for (const PlacedNote& note : state.notes) {
        // Rounds down to hundredths of a beat, which are 240 frames. The random delay of at most
        // 199 frames therefore doesn't show for notes on the beat.
        text += fill("{}{} {}@{}", text.empty() ? "" : ", ", instrument_name(note.key.instrument),
                     note.key.pitch, std::floor(double(note.frame) / 240) / 100);
    }
    return text;
}

TEST(Phrases, Steps) {
    SynthState state = steady();
    play_step_pattern(state, Instrument::Kick, 0, "x.o.g..........", 1);
    // The hits are on sixteenths 0, 2 and 4, and a sixteenth has 6000 frames.
    EXPECT_EQ(state.kicks, (std::vector<uint64_t>{0, 12000, 24000}));
    // Can be exact, since the velocity of kicks isn't varied.
    EXPECT_FLOAT_EQ(state.notes[1].left, 0.6f);
    state = steady();
    // The pitch of 9 must not appear in the result, because closed hats choose their own variants.
    play_step_pattern(state, Instrument::HatClosed, 9, "xxxxxxxxxxxxxxxx", 1);
    std::string variants;
    for (const PlacedNote& note : state.notes) variants += std::to_string(note.key.pitch);
    EXPECT_EQ(variants, "0332211003322110");
    state = steady();
    play_hat_roll(6, state, 6);
    EXPECT_EQ(state.notes.size(), 6u);
    // The random delay is at most 199 / 24000 = 0.0083 beats, just within the tolerance.
    EXPECT_NEAR(double(state.notes[1].frame) / 24000, 3 + 1 / 6.0, 0.01);
}

TEST(Phrases, MelodiesMeetTheChordOnStrongBeats) {
    const MoodStyle& style = moods[0].style;
    for (const BarPlan& plan : plan_bars(16, style)) {
        SynthState state = steady();
        play_melody_line(state, style.key, true, plan,
                         {Instrument::FmBell, 66, 1, "x...x...x.......", "....x..........."});
        const int phrase = plan.bar % 4 == 3 ? 3 : int(plan.bar % 2);
        ASSERT_EQ(state.notes.size(), phrase % 2 ? 1u : 3u);
        // The last onset of the rhythm is sixteenth 8, which leaves 2 beats or 1000 ms. The answer
        // starts at 4 and lasts 3 beats.
        EXPECT_EQ(state.notes.back().key.milliseconds, phrase % 2 ? 1500u : 1000u);
        for (const PlacedNote& note : state.notes) {
            EXPECT_GE(note.key.pitch, 60);
            // The highest degree, 6, is 15 semitones above the root in minor, so 24 leaves room
            // for the move to the chord.
            EXPECT_LE(note.key.pitch, 66 + 11 + 24);
        }
        // The answer begins on sixteenth 4, where a note needn't belong to the chord.
        if (phrase % 2) continue;
        std::vector<int> chord;
        for (int interval : plan.chord.intervals())
            chord.push_back(wrap(style.key + plan.chord.root + interval, 12));
        // Compares without octaves, since the melody may play the chord's notes in any of them.
        EXPECT_THAT(chord, testing::Contains(wrap(state.notes[0].key.pitch, 12)));
    }
}

TEST(Bars, Sections) {
    // Writes each bar as the digit of its kind, with B for the other chords and ! for a fill. A
    // space separates the sections.
    const auto plan = [](size_t bars) {
        std::string text;
        for (const BarPlan& bar : plan_bars(bars, moods[0].style)) {
            if (bar.bar == 0 && bar.section) text += ' ';
            text += char('0' + int(bar.kind));
            if (bar.other) text += 'B';
            if (bar.fill) text += '!';
        }
        return text;
    };
    EXPECT_EQ(plan(1), "2!");
    EXPECT_EQ(plan(3), "233!");
    EXPECT_EQ(plan(8), "1111! 4444!");
    EXPECT_EQ(plan(16), "1111! 3333 2B2B2B2B! 4444!");
    // The sections have 8, 8, 8, 8 and 9 bars, so the bar left over goes to the last one.
    EXPECT_EQ(plan(41), "11111111! 22222222! 44444444 2B2B2B2B2B2B2B2B! 444444444!");
    // The final bar has the chord that leads to the ending instead of one of the regular four.
    EXPECT_EQ(plan_bars(3, moods[0].style)[2].chord.root, moods[0].style.last.root);
}

TEST(Bars, Chords) {
    EXPECT_THAT(voice_chord(60, std::array{0, 4, 7, 11}, 60), ElementsAre(60, 64, 67, 71));
    // The plain chord would be 64, 67, 71, 74, 78. The voicing moves 74 down an octave to 62 and
    // sorts the result, but leaves 78 on top.
    EXPECT_THAT(voice_chord(64, std::array{0, 3, 7, 10, 14}, 60), ElementsAre(62, 64, 67, 71, 78));
}

TEST(Bars, QuietOnesHaveNoDrums) {
    for (size_t mood = 0; mood < moods.size(); ++mood) {
        for (const BarPlan& plan : plan_bars(41, moods[mood].style)) {
            SynthState state = steady();
            sequence_bar(state, Mood(mood), plan);
            ASSERT_FALSE(state.notes.empty());
            // The first half of an intro: bars 0 to 3 if it has 8.
            const bool is_quiet = plan.kind == SectionKind::Intro && 2 * plan.bar < plan.section_bars;
            for (const PlacedNote& note : state.notes) {
                // Stops at Tom, so RimClick and the effects after it are allowed in quiet bars. In
                // Calm, the shaker is the only instrument of this range that may play.
                const bool is_beat =
                    note.key.instrument >= Instrument::Kick && note.key.instrument <= Instrument::Tom;
                EXPECT_FALSE(is_beat && (is_quiet || (Mood(mood) == Mood::Calm &&
                                                      note.key.instrument != Instrument::Shaker)))
                    << moods[mood].id;
            }
        }
    }
    SynthState state = steady();
    sequence_bar(state, Mood::Tension, plan_bars(8, moods[1].style)[0]);
    EXPECT_THAT(describe(state), testing::StartsWith("PadA 50@0, PadB 50@0, PadA 53@0"));
    // One click on each beat, which also shows that the random delays are hidden by the rounding.
    EXPECT_THAT(describe(state), testing::EndsWith("RimClick 0@0, RimClick 0@1, RimClick 0@2, RimClick 0@3"));
}

// ---- The master

TEST(Master, TheKickPushesTheRestAsideAndTheBassIsInTheMiddle) {
    const size_t size = 48000;
    Buses buses = {std::vector<Pair>(size), std::vector<Pair>(size), std::vector<Pair>(size)};
    // A bass tone of 60 Hz on the left only, so whatever arrives on the right was put there by the
    // master.
    for (size_t i = 0; i < size; ++i) buses.tonal[i] = Pair{std::sin(float(i) * 2 * pi * 60 / rate), 0};
    const auto play = [&](std::vector<uint64_t> kicks) {
        MasterChain chain = {.reverb = reverb_new(1, 1, 3500)};
        Frames frames;
        process_master_block(chain, buses, std::move(kicks), 8000, 0.5f, frames);
        return frames;
    };
    // Measures 1600 frames, exactly two periods of 60 Hz, so the level doesn't depend on where in
    // the wave it begins.
    const auto level = [](const Frames& frames, size_t begin, float PcmFrame::*channel) {
        double sum = 0;
        for (size_t i = begin; i < begin + 1600; ++i) sum += frames[i].*channel * frames[i].*channel;
        return std::sqrt(sum / 1600);
    };
    // A kick at `size` lies just after the block and leaves all of it unaffected, which makes it
    // the reference.
    const Frames calm = play({size}), kicked = play({24000});
    EXPECT_NEAR(level(calm, 30000, &PcmFrame::left) / level(calm, 30000, &PcmFrame::right), 1, 0.35);
    // With a depth of 0.5, the level is still near half 800 frames after the kick. After 22000
    // frames it must have recovered.
    EXPECT_NEAR(level(kicked, 24800, &PcmFrame::left) / level(calm, 24800, &PcmFrame::left), 0.55, 0.06);
    EXPECT_NEAR(level(kicked, 46000, &PcmFrame::left) / level(calm, 46000, &PcmFrame::left), 1, 0.02);
    // Nothing may change before the kick, so this compares exactly.
    EXPECT_EQ(kicked[23000].left, calm[23000].left);
}

TEST(Reverb, FallsSilentInItsTime) {
    for (float decay : {0.5f, 2.f}) {
        // A high damping frequency absorbs little, so the gains of the lines determine the decay.
        RoomReverb room = reverb_new(1, decay, 20000);
        const auto energy = [&](size_t frames) {
            double sum = 0;
            for (size_t i = 0; i < frames; ++i) {
                const Pair out = reverb_process(room, Pair{});
                sum += out[0] * out[0] + out[1] * out[1];
            }
            return sum;
        };
        reverb_process(room, Pair{1, 1});
        // Called only to advance the room by 0.1 s, past the first echoes.
        energy(4800);
        const double begin = energy(4800);
        // Together with the 4800 frames just measured, this makes the next window start exactly
        // `decay` seconds after the first, where 60 dB must be gone.
        energy(size_t(decay * rate) - 4800);
        EXPECT_NEAR(10 * std::log10(energy(4800) / begin), -60, 8) << decay;
    }
    // The smallest room still has usable buffers: 0.3 * 142 = 42.6 is cut to 42, and the lines
    // have their minimum of 8.
    EXPECT_EQ(reverb_new(0, 1, 3500).diffusers[0].buffer.size(), 42u);
    EXPECT_EQ(reverb_new(0, 1, 3500).lines[7].buffer.size(), 8u);
}

// ---- Whole sounds

float peak_of(std::span<const PcmFrame> frames) {
    float peak = 0;
    for (const PcmFrame& frame : frames) peak = std::max({peak, std::abs(frame.left), std::abs(frame.right)});
    return peak;
}

TEST(Loudness, IsMeasuredAndLimited) {
    Frames tone(96000);
    // 48 frames per period are exactly 1 kHz.
    for (size_t i = 0; i < tone.size(); ++i)
        tone[i].left = tone[i].right = 0.5f * std::sin(float(i % 48) * 2 * pi / 48);
    EXPECT_NEAR(measure_loudness(tone), 20 * std::log10(0.5),
                0.1);  // a tone of 1 kHz on both sides has a loudness equal to its level
    normalize_loudness(tone);
    EXPECT_NEAR(measure_loudness(tone), -16, 0.01);
    // A single peak far above the ceiling, which the limiter has to bring down to about 0.84.
    tone[50000].left = 3;
    limit_peaks(tone);
    EXPECT_NEAR(tone[50000].left, 0.84f, 0.02);
    EXPECT_LE(peak_of(tone), 0.8401f);
    // So few frames can't be measured and give a fixed, very low value instead of minus infinity.
    EXPECT_EQ(measure_loudness(std::span(tone).first(100)), -0.691 - 120);
}

TEST(Wav, KeepsSilenceSilent) {
    const Frames frames = {{0, 0}, {1, -1}, {0.5f, 0}};
    const std::string file = encode_wav(frames);
    // A header of 44 bytes, then three frames of two 16-bit samples.
    ASSERT_EQ(file.size(), 56u);
    const auto at = [&](size_t offset) {
        int16_t value;
        std::memcpy(&value, &file[offset], 2);
        return value;
    };
    EXPECT_EQ(at(44), 0);
    EXPECT_NEAR(at(48), 32767, 1);
    EXPECT_NEAR(at(50), -32767, 1);
    EXPECT_NEAR(at(52), 16384, 2);
    EXPECT_EQ(at(54), 0);
    // The size of the sample data in bytes: 3 frames * 4.
    EXPECT_EQ(at(40), 12);
}

// The expected peaks, in the order of one_shots. A new effect needs its value at the same
// position.
constexpr float decibels_of_effects[] = {-5,    -2,    -5, -4, -3, -5, -4, -5, -6, -5, -5, -5, -2,
                                         -1.5f, -1.5f, -3, -3, -6, -8, -6, -4, -8, -4, -4, -4, -8};

TEST(Effects, LengthPeakAndEnds) {
    for (size_t i = 0; i < one_shots.size(); ++i) {
        const OneShotSpec& spec = one_shots[i];
        const Frames frames = render_one_shot(spec.id);
        EXPECT_EQ(frames.size(), size_t(std::round(spec.seconds * 48000))) << spec.id;
        EXPECT_NEAR(20 * std::log10(peak_of(frames)), decibels_of_effects[i], 0.01) << spec.id;
        // Effects start at exactly zero and are nearly silent for their last millisecond, so they
        // can be cut in anywhere without a click.
        EXPECT_EQ(peak_of(std::span(frames).first(1)), 0) << spec.id;
        EXPECT_LT(peak_of(std::span(frames).last(1)), 1e-6) << spec.id;
        EXPECT_LT(peak_of(std::span(frames).last(48)), 0.001f) << spec.id;
        // Renders again, since randomness that isn't seeded per effect would make the second file
        // differ.
        const std::string again = encode_wav(render_one_shot(spec.id));
        EXPECT_EQ(again, encode_wav(frames)) << spec.id;
    }
    // An id that no effect has gives no frames, rather than an error.
    EXPECT_TRUE(render_one_shot("Pop").empty());
}

// Fails if notes are summed in an order that depends on the threads, or if a voice's noise depends
// on which one runs first.
TEST(Music, IsTheSameOnAnyNumberOfCores) {
    const std::string all = encode_wav(render_music(Mood::Hype, 12));
    stage::set_parallel_threads(1);
    EXPECT_EQ(encode_wav(render_music(Mood::Hype, 12)), all);
    stage::set_parallel_threads(0);
}

TEST(Music, AnyLength) {
    // These lengths aren't whole bars, so the ending has to fill up the rest to the exact frame.
    for (double seconds : {3.0, 4.999, 7.3}) {
        for (size_t mood = 0; mood < moods.size(); ++mood) {
            const Frames frames = render_music(Mood(mood), seconds);
            EXPECT_EQ(frames.size(), size_t(std::round(seconds * 48000)));
            EXPECT_GT(peak_of(frames), 0.2f) << moods[mood].id;
            // The ceiling of the limiter is 0.84, with a little room for rounding.
            EXPECT_LE(peak_of(frames), 0.8401f) << moods[mood].id;
            EXPECT_LT(peak_of(std::span(frames).last(48)), 0.001f) << moods[mood].id;
        }
    }
    const Score score = write_score(Mood::Tech, 3);  // two beats, and 1.26 s for the end
    EXPECT_EQ(score.blocks.size(), 2u);
    // Of 3 s, 1.74 s remain before the tail, or 3.2 beats at 112 per minute, which are cut to one
    // pair. The second block holds the ending.
    EXPECT_EQ(score.blocks[0].end, uint64_t(std::round(2 * 60.0 / 112 * 48000)));
}

}  // namespace
}  // namespace app
