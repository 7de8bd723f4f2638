// The forms that models are held to in their answers. Not every agent keeps to them: check what it says.
#pragma once

#include "base/json/value.h"

namespace app {

const stage::JsonValue& foundry_module_output_schema();
// A clip, in answers about clips and scenes.
const stage::JsonValue& foundry_node_output_schema();
const stage::JsonValue& foundry_node_patch_schema();
const stage::JsonValue& foundry_scene_output_schema();
// A scene made out of a video: its clips say less.
const stage::JsonValue& foundry_composition_schema();

}  // namespace app
