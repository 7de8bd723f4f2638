// Effects that consist of a single shader function: those that come with the program, and those that users
// write into a layer.
#pragma once

#include "stage-core/value/key.h"
#include "stage-fx/custom/custom.h"

namespace stage {

// Compiles and registers the code for a part of this kind: the kind's own function, or the part's text
// property `wgsl`.
Result<std::shared_ptr<const CustomEffect>, EffectError> register_material(EffectRuntime& runtime,
                                                                           const EffectDef& material,
                                                                           const PropMap& props);

}  // namespace stage
