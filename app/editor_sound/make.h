// A sound from words: one that the library has or others share, else a new one by the computer's voice or by
// the voice service, which costs the user credits.
#pragma once

#include "command/command.h"
#include "editor_sound/reuse.h"

namespace app {

struct SoundAsk {
    std::string kind = {}, text = {};
    std::optional<double> seconds = {};
    std::string title = {}, voice = {};  // "macos:ko" or "eleven:" and an ID
    std::optional<double> speed = {};
    bool fresh = false;
    bool operator==(const SoundAsk&) const = default;
};
struct MadeSound {
    SoundEntry sound;
    bool reused = false;
};

SoundAnswer<MadeSound> make_sound(App& app, const SoundAsk& ask);

// ---- Its steps, for tests

SoundAnswer<CheckedAsk> check_ask(const SoundAsk& ask);
std::string cache_key(const CheckedAsk& ask);

struct VoiceServiceRequest {
    std::string path;
    stage::JsonValue body;
};
SoundAnswer<VoiceServiceRequest> build_voice_service_request(const CheckedAsk& ask);

}  // namespace app
