// Notes of a piece of music. Each is placed in time, synthesised once, and mixed in wherever it is played.
#pragma once

#include <compare>
#include <map>
#include <span>
#include <string_view>

#include "editor_synth/signal.h"

namespace app {

// clang-format off
enum class Instrument : uint8_t {
    PadA, PadB, SawLead, ArpPluck, PluckBass, ChordStab, StringPluck, FmKeys, FmBell, Mallet, Piano, SawBass, SineBass,
    PickBass,
    // Drums and effects, which aren't affected by the kick or the tone filter:
    Kick, KickSoft, Snare, SnareSoft, Clap, HatClosed, HatOpen, Shaker, Tom, RimClick, Crash, NoiseRiser, SubBoom,
    VinylCrackle, PadBDry,
};
// clang-format on
std::string_view instrument_name(Instrument instrument);

// Notes with the same key share their samples.
struct NoteKey {
    Instrument instrument;
    int32_t pitch = 0;  // MIDI number
    uint32_t milliseconds = 0;
    auto operator<=>(const NoteKey&) const = default;
};

struct PlacedNote {
    NoteKey key;
    float seconds = 0;
    uint64_t frame = 0;  // from the start of the piece
    float left = 0, right = 0;
};

struct SynthState {
    double seconds_per_beat = 0.5;
    double end_beat = 4;  // notes of this bar that start later are left out
    float swing = 0;      // how late every other sixteenth note is, as a fraction of one
    NoiseGenerator humanize;
    uint64_t bar_begin = 0;  // the position of beat 0
    std::vector<PlacedNote> notes = {};
    std::vector<uint64_t> kicks = {};  // positions within this bar
};

// Adds a note to the current bar. Start and length are in beats, and the pan goes from -1 to 1.
void render_note(SynthState& state, Instrument instrument, int32_t pitch, double start, double length,
                 float velocity, float pan);

// Synthesises all notes on all cores, but each key only once.
using NoteCache = std::map<NoteKey, Samples>;
NoteCache synthesize_notes(std::span<const PlacedNote> notes);

struct Buses {
    std::vector<Pair> tonal, drums, send;  // `send` goes to the reverb
};
// Adds the parts of the notes that are in the buses' frames, which start at `begin`.
void mix_notes(std::span<const PlacedNote> notes, const NoteCache& cache, uint64_t begin, Buses& buses);

}  // namespace app
