// Notes of a piece of music: each is placed in time, synthesised once, and mixed as often as it is played.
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
    // Drums and effects, which neither the kick nor the tone filter touches:
    Kick, KickSoft, Snare, SnareSoft, Clap, HatClosed, HatOpen, Shaker, Tom, RimClick, Crash, NoiseRiser, SubBoom,
    VinylCrackle, PadBDry,
};
// clang-format on
std::string_view instrument_name(Instrument instrument);

// Notes with the same key share their samples.
struct NoteKey {
    Instrument instrument;
    int32_t pitch = 0;  // MIDI
    uint32_t milliseconds = 0;
    auto operator<=>(const NoteKey&) const = default;
};

struct PlacedNote {
    NoteKey key;
    float seconds = 0;
    uint64_t frame = 0;  // from the beginning of the piece
    float left = 0, right = 0;
};

struct SynthState {
    double seconds_per_beat = 0.5;
    double end_beat = 4;  // later notes of this bar are left out
    float swing = 0;      // how late every other sixteenth is, as a part of one
    NoiseGenerator humanize;
    uint64_t bar_begin = 0;  // the frame of beat 0
    std::vector<PlacedNote> notes = {};
    std::vector<uint64_t> kicks = {};  // frames of this bar
};

// Places a note in the current bar. Start and length are in beats; the pan goes from -1 to 1.
void render_note(SynthState& state, Instrument instrument, int32_t pitch, double start, double length,
                 float velocity, float pan);

// The samples of all notes, each key once, on all cores.
using NoteCache = std::map<NoteKey, Samples>;
NoteCache synthesize_notes(std::span<const PlacedNote> notes);

struct Buses {
    std::vector<Pair> tonal, drums, send;  // the last one goes to the reverb
};
// Adds the parts of the notes that lie in the buses' frames from `begin` on.
void mix_notes(std::span<const PlacedNote> notes, const NoteCache& cache, uint64_t begin, Buses& buses);

}  // namespace app
