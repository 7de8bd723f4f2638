// The sound server of the desktop, PulseAudio or PipeWire. None is ever started.
#pragma once

#include "editor_audio/device/device.h"

namespace app {

OutputDevice& sound_server();

}  // namespace app
