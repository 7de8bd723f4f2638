// Finds or makes a sound for a description: from the library, from other users, or a new one. New ones are
// made by the computer's voice or by the voice service, which costs the user credits.
#pragma once

#include "command/command.h"
#include "editor_sound/reuse.h"

namespace app {

struct SoundAsk {
    std::string kind = {}, text = {};
    std::optional<double> seconds = {};
    std::string title = {}, voice = {};  // "macos:ko", or "eleven:" and an ID
    std::optional<double> speed = {};
    bool fresh = false;
    bool operator==(const SoundAsk&) const = default;
};
struct MadeSound {
    SoundEntry sound;
    bool reused = false;
};

SoundAnswer<MadeSound> make_sound(App& app, const SoundAsk& ask);

// ---- Single steps, for tests

SoundAnswer<CheckedAsk> check_ask(const SoundAsk& ask);
std::string cache_key(const CheckedAsk& ask);

struct VoiceServiceRequest {
    std::string path;
    stage::JsonValue body;
};
SoundAnswer<VoiceServiceRequest> build_voice_service_request(const CheckedAsk& ask);

}  // namespace app
