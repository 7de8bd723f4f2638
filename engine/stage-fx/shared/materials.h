// Effects of one shader function: the ones that come with the program, and those that users write into a
// layer.
#pragma once

#include "stage-core/value/key.h"
#include "stage-fx/custom/custom.h"

namespace stage {

// Compiles and registers what a part of that kind runs: the kind's own function, or its text property `wgsl`.
Result<std::shared_ptr<const CustomEffect>, EffectError> register_material(EffectRuntime& runtime,
                                                                           const EffectDef& material,
                                                                           const PropMap& props);

}  // namespace stage
