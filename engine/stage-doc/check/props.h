// Checks the values, keys and character ranges of properties against their tables.
#pragma once

#include <functional>

#include "stage-core/part/node.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Each message begins with `label`.
void check_channel_keys(Issues& issues, std::string_view target, std::string_view prop, const PropDef& def,
                        std::span<const Key> keys, std::string_view label);

// How messages name the owner of the properties: a name filled into a pattern such as "{} 레이어".
struct OwnerLabel {
    std::string_view pattern, name = {};
};
// Checks the fixed values and channels of one owner. `find_def` returns the definition for a name, or
// nullptr.
using FindPropDef = std::function<const PropDef*(std::string_view name)>;
void check_props_against_defs(Issues& issues, std::string_view target, OwnerLabel label, const PropMap& props,
                              const ChannelMap& channels, const FindPropDef& find_def);

// Checks everything in a layer that is a property: values, keys, character ranges and their styles.
void check_layer_props(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer);

// Checks a part without its children. Messages name the owner alone, in the same way as edits do.
void check_part_props(Issues& issues, const PartKindRegistry& registry, const Part& part);

// How many characters the text has at its shortest and at its longest.
struct CharCounts {
    size_t smallest = 0, largest = 0;
    bool operator==(const CharCounts&) const = default;
};
CharCounts text_char_count_range(const DocLayer& layer);

}  // namespace stage
