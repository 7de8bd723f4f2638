/*
 * Takes notes from beats to sound. render_note converts each to a frame and two gains and appends
 * it to the SynthState, synthesize_notes makes the samples for every distinct key, and mix_notes
 * adds them to the buses. The cache must hold the key of each note that is mixed, because looking
 * up an absent one throws. The instrument table supplies the voice and the reverb share to both
 * later steps.
 */
#include "editor_synth/notes.h"

#include "base/parallel.h"
#include "base/saturate.h"
#include "editor_synth/voices/voices.h"

namespace app {

using namespace stage;

namespace {

struct InstrumentRow {
    std::string_view name;
    Voice play;
    float send;  // the part that goes to the reverb
};

// Indexed by the value of Instrument, so the rows must follow the order of the enum. Instruments
// that share a voice are told apart by the `instrument` passed to it.
constexpr InstrumentRow instruments[] = {
    {"PadA", play_pad, 0.3f},
    {"PadB", play_pad, 0.3f},
    {"SawLead", play_saw_lead, 0.28f},
    {"ArpPluck", play_pluck, 0.2f},
    {"PluckBass", play_pluck, 0.2f},
    {"ChordStab", play_pluck, 0.2f},
    {"StringPluck", play_string, 0.08f},
    {"FmKeys", play_fm_keys, 0.28f},
    {"FmBell", play_fm_bell, 0.5f},
    {"Mallet", play_mallet, 0.28f},
    {"Piano", play_piano, 0.28f},
    {"SawBass", play_saw_bass, 0},
    {"SineBass", play_sine_bass, 0},
    {"PickBass", play_pick_bass, 0},
    {"Kick", play_kick, 0},
    {"KickSoft", play_kick, 0},
    {"Snare", play_snare, 0.2f},
    {"SnareSoft", play_snare, 0.2f},
    {"Clap", play_clap, 0.2f},
    {"HatClosed", play_hat, 0.08f},
    {"HatOpen", play_hat, 0.08f},
    {"Shaker", play_shaker, 0.08f},
    {"Tom", play_low_drum, 0.3f},
    {"RimClick", play_rim_click, 0.2f},
    {"Crash", play_crash, 0.3f},
    {"NoiseRiser", play_noise_riser, 0.3f},
    {"SubBoom", play_low_drum, 0.3f},
    {"VinylCrackle", play_vinyl_crackle, 0},
    {"PadBDry", play_pad, 0},
};
// Checks only the number of rows, not their order, and relies on PadBDry being the last
// instrument.
static_assert(std::size(instruments) == size_t(Instrument::PadBDry) + 1);

const InstrumentRow& row_of(Instrument instrument) {
    return instruments[size_t(instrument)];
}

// Returns how late an off-beat sixteenth note is, in beats.
double swing_of(const SynthState& state, double start) {
    // With a swing of 0.5, a note at beat 0.25 is sixteenth 1 and comes 0.125 beats late. The
    // tolerance lets 0.2501 swing too, but 0.26 is sixteenth 1.04 and stays where it is.
    const double sixteenths = start * 4, nearest = std::round(sixteenths);
    const bool is_off_beat =
        nearest > 0 && std::fmod(nearest, 2) == 1 && std::abs(sixteenths - nearest) < 0.01;
    return is_off_beat ? state.swing * 0.25 : 0;
}

}  // namespace

std::string_view instrument_name(Instrument instrument) {
    return row_of(instrument).name;
}

void render_note(SynthState& state, Instrument instrument, int32_t pitch, double start, double length,
                 float velocity, float pan) {
    // Returns before any random number is drawn, so a note that is left out doesn't change the
    // variation of later ones.
    if (start >= state.end_beat) return;
    uint64_t frame =
        saturate<uint64_t>((start + swing_of(state, start)) * state.seconds_per_beat * sample_rate);
    if (instrument == Instrument::Kick || instrument == Instrument::KickSoft) {
        // Kicks keep their exact frame, so that the position given to the master matches the
        // sound.
        state.kicks.push_back(frame);
    } else {  // nobody plays exactly on the beat
        // Moves the note by 0 to 199 frames, about 4 ms at most, and only later, so it can't slip
        // in front of its bar. The modulo keeps out 200 itself.
        frame += uint64_t(state.humanize.uniform() * 200) % 200;
        velocity *= 1 + 0.09f * state.humanize.value();
    }
    const float seconds = float(length * state.seconds_per_beat);
    // Pans with constant power: the centre gives both sides cos(45°) * sqrt(2) = 1 times the
    // velocity, and a pan of 1 gives 0 and sqrt(2).
    const float angle = (std::clamp(pan, -1.f, 1.f) + 1) * pi / 4,
                loud = std::numbers::sqrt2_v<float> * velocity;
    // The gains and the frame stay out of the key, so repeats at other volumes or places reuse the
    // same samples.
    state.notes.push_back({.key = {instrument, pitch, saturate<uint32_t>(seconds * 1000)},
                           .seconds = seconds,
                           .frame = state.bar_begin + frame,
                           .left = std::cos(angle) * loud,
                           .right = std::sin(angle) * loud});
}

NoteCache synthesize_notes(std::span<const PlacedNote> notes) {
    NoteCache cache;
    // Pointers into the map stay valid while more keys are inserted, since std::map never moves
    // its entries.
    std::vector<std::pair<const PlacedNote*, Samples*>> missing;
    for (const PlacedNote& note : notes) {
        const auto [entry, is_new] = cache.try_emplace(note.key);
        if (is_new) missing.emplace_back(&note, &entry->second);
    }
    // Each task writes only to its own entry and the map itself no longer changes, so no lock is
    // needed.
    parallel_for(missing.size(), [&](size_t i) {
        const auto& [note, samples] = missing[i];
        // Pitch 69 is 440 Hz, and 57, an octave lower, 220 Hz. The noise is seeded from the
        // instrument and pitch, so the sound doesn't depend on which core makes it or when.
        const auto [instrument, pitch, _] = note->key;
        *samples = row_of(instrument)
                       .play({.instrument = instrument,
                              .pitch = pitch,
                              .frequency = 440 * std::exp2(float(pitch - 69) / 12),
                              .seconds = note->seconds,
                              .noise = {noise_seed(131 * uint32_t(instrument) + uint32_t(pitch) + 1)}});
    });
    return cache;
}

void mix_notes(std::span<const PlacedNote> notes, const NoteCache& cache, uint64_t begin, Buses& buses) {
    constexpr size_t grain = 4096;  // frames; small enough for a core's own cache
    // Each range writes only its own frames and adds the notes in the same order, so rounding is
    // the same for any number of cores.
    parallel_ranges(buses.tonal.size(), grain, [&](size_t from, size_t to) {
        for (const PlacedNote& note : notes) {
            const Samples& samples = cache.at(note.key);
            // In frames of the buses, which may begin in the middle of the note.
            const int64_t first = int64_t(note.frame) - int64_t(begin);
            // If the block begins at 24000 and a note of 3000 samples at 23000, `first` is -1000.
            // The range from 0 to 4096 then mixes frames 0 to 1999, starting with sample 1000.
            const int64_t at = std::max(first, int64_t(from)),
                          end = std::min(first + int64_t(samples.size()), int64_t(to));
            if (at >= end) continue;
            // Relies on the order of the enum: everything from Kick onwards goes to the drum bus,
            // including the effects and PadBDry.
            const bool is_drum = note.key.instrument >= Instrument::Kick;
            const Pair gain = {note.left, note.right}, send = gain * row_of(note.key.instrument).send;
            std::vector<Pair>& bus = is_drum ? buses.drums : buses.tonal;
            const float* sample = &samples[size_t(at - first)];
            for (int64_t i = at; i < end; ++i, ++sample) {
                bus[size_t(i)] += *sample * gain;
                buses.send[size_t(i)] += *sample * send;
            }
        }
    });
}

}  // namespace app
