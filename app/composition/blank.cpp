// The scene that a new project begins with.
#include "composition/composition.h"

namespace app {

using namespace stage;

namespace {

// The only screen covers the whole film of 540 frames, 9 seconds at 60 a second, so its end_frame
// must change with total_frames. The empty `tracks` has to stay, since check_composition refuses a
// scene without that array.
constexpr std::string_view blank = R"({
  "version": 1,
  "job_id": "__blank__",
  "title": "Mivex Live MCP Composition",
  "aspect_ratio": "9:16",
  "width": 1080,
  "height": 1920,
  "fps": 60,
  "total_frames": 540,
  "background_color": "#F6F5F2",
  "accent_color": "#E11D48",
  "guides": {
    "showGrid": false,
    "gridCols": 12,
    "showSafeZone": false,
    "showRulers": false,
    "snapToGrid": true,
    "onionSkin": false
  },
  "screens": [
    {
      "id": "screen-1",
      "name": "Screen 01 · Main Artboard",
      "role": "Hook / Hero Stage",
      "start_frame": 0,
      "end_frame": 540,
      "layout_preset": "3d-showcase",
      "transition_out": "match-cut-flip",
      "notes": "메인 화면 아트보드",
      "accent": "#71717a"
    }
  ],
  "tracks": []
})";

}  // namespace

// Parsed anew on each call, so callers may change what they get.
JsonValue blank_composition() {
    return parse_json(blank).value();
}

}  // namespace app
