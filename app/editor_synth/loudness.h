// Measures and adjusts how loud people hear a sound, and writes the file.
#pragma once

#include <span>
#include <string>

#include "editor_synth/signal.h"

namespace app {

// In LUFS, the unit that broadcasters use.
double measure_loudness(std::span<const stage::PcmFrame> frames);
// Adjusts the sound to -16 LUFS.
void normalize_loudness(std::span<stage::PcmFrame> frames);
// Lowers the volume just before anything that would exceed -1.5 dB.
void limit_peaks(std::span<stage::PcmFrame> frames);

// Returns a WAV file with 16 bits per sample.
std::string encode_wav(std::span<const stage::PcmFrame> frames);

}  // namespace app
