// How loud people hear a sound, and the file that it becomes.
#pragma once

#include <span>
#include <string>

#include "editor_synth/signal.h"

namespace app {

// In LUFS, as broadcasters measure it.
double measure_loudness(std::span<const stage::PcmFrame> frames);
// To -16 LUFS.
void normalize_loudness(std::span<stage::PcmFrame> frames);
// Turns down what would be louder than -1.5 dB, before it comes.
void limit_peaks(std::span<stage::PcmFrame> frames);

// A WAV file of 16 bits.
std::string encode_wav(std::span<const stage::PcmFrame> frames);

}  // namespace app
