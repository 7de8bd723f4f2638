// Plays through the desktop's sound server, PulseAudio or PipeWire. Never starts one itself.
#pragma once

#include "editor_audio/device/device.h"

namespace app {

OutputDevice& sound_server();

}  // namespace app
