// All kinds of parts that a document can contain.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

// Built when first used, and never changed. If there is an error in the tables, every call returns it.
Result<const PartKindRegistry*, std::string> part_kind_registry();

// What people can add to layers, as the library shows it.
struct EffectGroup {
    std::string_view name;
    std::vector<std::string_view> kinds;
};
std::vector<EffectGroup> effect_groups();

// Checks the kinds one by one and sorts them by name. Stops at the first error.
Result<PartKindRegistry, std::string> index_part_kinds(std::vector<PartKindDef> kinds);

}  // namespace stage
