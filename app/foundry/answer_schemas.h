// JSON schemas for the answers of models. Not every agent follows them, so check each answer.
#pragma once

#include "base/json/value.h"

namespace app {

const stage::JsonValue& foundry_module_output_schema();
// For a clip, in answers about clips and scenes.
const stage::JsonValue& foundry_node_output_schema();
const stage::JsonValue& foundry_node_patch_schema();
const stage::JsonValue& foundry_scene_output_schema();
// For a scene that is made from a video. Its clips have fewer members.
const stage::JsonValue& foundry_composition_schema();

}  // namespace app
