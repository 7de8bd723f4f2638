// Edits that agents make to single clips.
#pragma once

#include "composition/editor_scene.h"

namespace app {

EditAnswer delete_clip(EditorScene& scene, const std::string& id);
// `now`, in milliseconds, is used to name the copy.
EditAnswer duplicate_clip(EditorScene& scene, const std::string& id, uint64_t now);

// `mode` is "replace" or "clear". Any other mode merges the keys into the existing ones.
EditAnswer set_clip_keyframes(EditorScene& scene, const std::string& id, std::string_view mode,
                              const stage::JsonValue::Array& keys);

// Returns a warning if some of the keys change nothing. Agents often count frames from the start of the clip,
// where the key then lies outside it.
std::optional<std::string> unseen_keys(const stage::JsonValue& clip, const stage::JsonValue::Array& keys);

// A labelled box that holds the place for a clip to come.
struct WireframeSlot {
    std::string_view title, role, note;
    int64_t layer = 4;
    double x = 12, y = 16, width = 76, height = 36;  // percent of the picture
};
stage::JsonValue::Object wireframe_clip(const WireframeSlot& slot, std::string id, std::string label,
                                        int64_t start, int64_t end, stage::JsonValue screen);
EditAnswer add_wireframe_slot(EditorScene& scene, const stage::JsonValue& args, uint64_t now);

}  // namespace app
