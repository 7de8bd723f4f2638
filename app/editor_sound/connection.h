// The user's connections for making and sharing sounds: the key of the voice service, and the setting for the
// cloud.
#pragma once

#include "backend/http.h"
#include "backend/session.h"
#include "editor_sound/store.h"

namespace app {

// The code of faults that the user mends by entering another key.
inline constexpr std::string_view voice_key_code = "voice_key";

bool has_voice_service_key();
SoundAnswer<std::string> voice_service_key(App& app);
// Only stores the key if the service accepts it.
SoundAnswer<void> save_voice_service_key(App& app, std::string_view key);
SoundAnswer<void> forget_voice_service_key(App& app);

// Sends a request to the voice service; with a JSON body it uses POST. Returns only successful answers.
SoundAnswer<std::string> ask_voice_service(const std::string& key, const std::string& path,
                                           const std::optional<stage::JsonValue>& body = {});

// Whether sounds are shared through the user's account. This is on for everybody who is logged in, until they
// switch it off.
bool sound_cloud_enabled();
SoundAnswer<void> switch_sound_cloud(bool on);

}  // namespace app
