// Checks of property values, keys and characters against their tables.
#pragma once

#include <functional>

#include "stage-core/part/node.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// The `label` stands in front of each message.
void check_channel_keys(Issues& issues, std::string_view target, std::string_view prop, const PropDef& def,
                        std::span<const Key> keys, std::string_view label);

// Who has the properties, as messages say it: the name put into the pattern, like "{} 레이어".
struct OwnerLabel {
    std::string_view pattern, name = {};
};
// The fixed values and channels of one owner. `find_def` gives the definition of a name, or nullptr.
using FindPropDef = std::function<const PropDef*(std::string_view name)>;
void check_props_against_defs(Issues& issues, std::string_view target, OwnerLabel label, const PropMap& props,
                              const ChannelMap& channels, const FindPropDef& find_def);

// Everything of a layer that is a property: values, keys, ranges of characters and their styles.
void check_layer_props(Issues& issues, std::span<const DocFont> fonts, const DocLayer& layer);

// A part without its children. Its owner's name stands alone in the messages, as edits word them.
void check_part_props(Issues& issues, const PartKindRegistry& registry, const Part& part);

// How many characters the text has while it is shortest and while it is longest.
struct CharCounts {
    size_t smallest = 0, largest = 0;
    bool operator==(const CharCounts&) const = default;
};
CharCounts text_char_count_range(const DocLayer& layer);

}  // namespace stage
