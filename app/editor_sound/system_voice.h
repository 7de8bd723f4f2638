// The computer's own voices: they sound like a machine, but read without a key. Errors are texts for users.
#pragma once

#include "editor_sound/reuse.h"

namespace app {

inline constexpr std::string_view system_voice_prefix = "macos:";  // what keys and rows call them by

struct SystemVoice {
    std::string id, name, lang;
};
// None when no speech program is installed.
std::vector<SystemVoice> system_voices();
std::vector<SystemVoice> parse_system_voices(std::string_view list);

// Reads the text of the request into a WAV file with 16 bits at 44.1 kHz.
SoundAnswer<void> synthesize_system_voice(const CheckedAsk& ask, const std::filesystem::path& file);

}  // namespace app
