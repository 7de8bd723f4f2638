/*
 * Turns a mood and a length into finished stereo frames in two stages. write_score sequences the
 * bars into one list of notes and cuts the piece into blocks, while SynthState carries the
 * position, notes and kicks along. render_music then synthesises each distinct note once and mixes
 * the blocks strictly in order, because the reverb and the list of sounding notes carry over from
 * one block to the next.
 */
#include "editor_synth/music.h"

#include "editor_synth/arrangements.h"
#include "editor_synth/loudness.h"
#include "editor_synth/master.h"

namespace app {

using namespace stage;

namespace {

// Louder sections sound brighter.
float section_cutoff(SectionKind kind, float most) {
    // The outer minimum keeps a dark mood dark: with `most` at 3000, a Build gets 3000 rather than
    // 4200.
    return std::min(kind == SectionKind::Intro ? 1500 : kind == SectionKind::Build ? 4200 : most, most);
}

// Strums the last chord and lets it ring.
void play_ending(SynthState& state, Mood mood, double length) {
    const MoodStyle& style = moods[size_t(mood)].style;
    std::vector<int> chord = voice_chord(style.key, style.tonic.intervals(), 55);
    for (int pitch : chord) {
        render_note(state, Instrument::PadA, pitch, 0, length, 0.1f, -0.7f);
        render_note(state, Instrument::PadB, pitch, 0, length, 0.1f, 0.7f);
    }
    chord.push_back(note_above(67, style.key));
    for (size_t i = 0; i < chord.size(); ++i) {
        render_note(state, style.lead, chord[i], 0.04 * double(i), length, 0.22f, 0.2f * float(i) - 0.4f);
    }
    render_note(state, Instrument::SawBass, note_above(31, style.key), 0, length, 0.34f, 0);
    // Without this return, render_note would also add the kick to state.kicks, which the master
    // receives with the block.
    if (mood == Mood::Calm) return;
    render_note(state, Instrument::KickSoft, 0, 0, 1, 0.8f, 0);
    render_note(state, Instrument::Crash, 0, 0, 1, mood == Mood::Lofi ? 0.02f : 0.07f, -0.2f);
}

uint64_t frame_at(double seconds) {
    return uint64_t(std::round(seconds * sample_rate));
}

// The last block first rings at full level, then fades.
void fade_ends(std::span<PcmFrame> frames, uint64_t tail_begin) {
    const auto scale = [](PcmFrame& frame, float gain) { frame.left *= gain, frame.right *= gain; };
    const float tail = float(frames.size() - tail_begin);
    for (size_t i = tail_begin; i < frames.size(); ++i) {
        // smooth_step limits values above 1, so the first 30% keep their level. In a tail of 1000
        // frames, frame 299 still gets 700 / 700, and the last gets exactly 0.
        scale(frames[i], smooth_step(float(frames.size() - i - 1) / (0.7f * tail)));
    }
    constexpr size_t fade_in = 192;
    for (size_t i = 0; i < std::min(fade_in, frames.size()); ++i) scale(frames[i], float(i) / fade_in);
}

}  // namespace

Score write_score(Mood mood, double seconds) {
    const MoodSpec& spec = moods[size_t(mood)];
    const double beat = 60.0 / spec.bpm, tail = std::min(0.42 * seconds, 1.8);
    // Keeps whole pairs of beats, and at least one pair. For 10 s at 120 beats per minute, 8.2 s
    // remain before the tail, or 16.4 beats, which become 16.
    const size_t beats = std::max<size_t>(2 * size_t((seconds - tail) / beat * 0.5), 2);
    SynthState state = {.seconds_per_beat = beat,
                        .swing = spec.style.swing,
                        .humanize = {noise_seed(uint32_t(mood), 0xEC86C9A1)}};
    Score score;
    const auto end_block = [&](uint64_t end, float cutoff) {
        // Must happen before bar_begin moves on. Emptying the kicks matters because their
        // positions count from the start of their own block.
        score.blocks.push_back(
            {state.bar_begin, end, cutoff, std::exchange(state.kicks, {}), state.notes.size()});
        state.bar_begin = end;
    };
    // Rounds up, so 6 beats give two bars, the second with an end_beat of 2.
    const std::vector<BarPlan> plans = plan_bars((beats + 3) / 4, spec.style);
    for (size_t i = 0; i < plans.size(); ++i) {
        state.end_beat = double(std::min<size_t>(beats - 4 * i, 4));
        sequence_bar(state, mood, plans[i]);
        // Calculated from the start of the piece, so that rounding errors don't add up.
        end_block(frame_at((4.0 * double(i) + state.end_beat) * beat),
                  section_cutoff(plans[i].kind, spec.style.cutoff));
    }
    const uint64_t end = frame_at(seconds);
    // The last bar may have been shortened, and render_note would apply its limit to the ending
    // too.
    state.end_beat = 4;
    // bar_begin is now the end of the last bar. The chord is held for 60% of what remains,
    // converted to beats.
    play_ending(state, mood, double(end - state.bar_begin) / sample_rate * 0.6 / beat);
    end_block(end, spec.style.cutoff);
    score.notes = std::move(state.notes);
    return score;
}

Frames render_music(Mood mood, double seconds) {
    const MoodStyle& style = moods[size_t(mood)].style;
    const Score score = write_score(mood, seconds);
    const NoteCache cache = synthesize_notes(score.notes);
    MasterChain chain = {.reverb = reverb_new(1, style.reverb_seconds, 3500)};
    Frames frames;
    frames.reserve(score.blocks.back().end);
    std::vector<PlacedNote> sounding;
    size_t next = 0;
    for (const Score::Block& block : score.blocks) {
        std::erase_if(sounding, [&](const PlacedNote& note) {
            // Counts the samples instead of using the note's length, since a voice may ring on
            // after it.
            return note.frame + cache.at(note.key).size() <= block.begin;
        });
        while (next < block.notes_end) sounding.push_back(score.notes[next++]);
        const size_t size = size_t(block.end - block.begin);
        Buses buses = {std::vector<Pair>(size), std::vector<Pair>(size), std::vector<Pair>(size)};
        mix_notes(sounding, cache, block.begin, buses);
        process_master_block(chain, buses, block.kicks, block.cutoff, style.duck_depth, frames);
    }
    fade_ends(frames, score.blocks.back().begin);
    // The limiter comes last, since a gain applied after it could lift peaks above its ceiling
    // again.
    normalize_loudness(frames);
    limit_peaks(frames);
    return frames;
}

}  // namespace app
