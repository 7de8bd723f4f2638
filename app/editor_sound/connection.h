// What the user has connected for making and sharing sounds. Marker files tell it, so that nobody need open the keyring.
#pragma once

namespace app {

bool has_voice_service_key();
bool has_saved_backend_login();
// Sounds are shared with the user's account. On for whoever is logged in, until it is switched off.
bool sound_cloud_enabled();

}  // namespace app
