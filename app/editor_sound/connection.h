// What the user has connected to make and share sounds: the key of the voice service, and the switch of the
// cloud. Errors are texts for users.
#pragma once

#include "backend/http.h"
#include "backend/session.h"
#include "editor_sound/store.h"

namespace app {

bool has_voice_service_key();
SoundAnswer<std::string> voice_service_key(App& app);
// Kept only when the service accepts it.
SoundAnswer<void> save_voice_service_key(App& app, std::string_view key);
SoundAnswer<void> forget_voice_service_key(App& app);

// Asks the voice service for a path, with a JSON body by POST. Only good answers come back.
SoundAnswer<std::string> ask_voice_service(const std::string& key, const std::string& path,
                                           const std::optional<stage::JsonValue>& body = {});

// Sounds are shared with the user's account. On for whoever is logged in, until it is switched off.
bool sound_cloud_enabled();
SoundAnswer<void> switch_sound_cloud(bool on);

}  // namespace app
