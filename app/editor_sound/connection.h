// What the user has connected to make and share sounds. Marker files tell it, so the keyring stays shut.
#pragma once

namespace app {

bool has_voice_service_key();
bool has_saved_backend_login();
// Sounds are shared with the user's account. On for whoever is logged in, until it is switched off.
bool sound_cloud_enabled();

}  // namespace app
