// Plays through the desktop's sound server, PulseAudio or PipeWire. Never starts one itself.
#pragma once

#include "editor_audio/device/device.h"

namespace app {

OutputDevice& sound_server();
// Waits up to 3 s. Also true if there is no server at all.
bool does_sound_server_answer();

}  // namespace app
