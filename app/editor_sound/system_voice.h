// The computer's own voices. They sound like a machine, but need no key. Errors are texts for users.
#pragma once

#include "editor_sound/reuse.h"

namespace app {

inline constexpr std::string_view system_voice_prefix = "macos:";  // how keys and rows name these voices

struct SystemVoice {
    std::string id, name, lang;
};
// Empty if no speech program is installed.
std::vector<SystemVoice> system_voices();
std::vector<SystemVoice> parse_system_voices(std::string_view list);

// Reads the request's text aloud into a WAV file with 16 bits at 44.1 kHz.
SoundAnswer<void> synthesize_system_voice(const CheckedAsk& ask, const std::filesystem::path& file);

}  // namespace app
