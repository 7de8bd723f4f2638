// The parts of a layer: checked once, then valued at any time.
#pragma once

#include <map>
#include <span>

#include "stage-anim/sample/checked.h"
#include "stage-core/limits.h"
#include "stage-core/part/node.h"
#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

struct PropChannel {
    std::string_view name;
    CheckedChannel channel;
};
// Pairs the channels with their definitions. A name that `find_def` doesn't know gives `unknown(name)`.
Result<std::vector<PropChannel>, EngineError> check_prop_channels(
    const ChannelMap& channels, const std::function<const PropDef*(std::string_view)>& find_def,
    const std::function<std::string(std::string_view)>& unknown);

// Refers to the document's part.
struct CheckedPartTree {
    const Part* part = nullptr;
    const PartKindDef* kind = nullptr;
    std::vector<PropChannel> channels = {};
    std::vector<CheckedPartTree> children = {};
    // The part without its children as it is where no key says otherwise; none when it can't be valued.
    std::optional<PartNode> base = {};
};
Result<CheckedPartTree, EngineError> check_part_tree(const Part& part, const PartKindRegistry& registry,
                                                     uint32_t level);
Result<PartNode, EngineError> evaluate_part_tree(const CheckedPartTree& tree, double time);

using PartNodes = std::shared_ptr<const std::vector<PartNode>>;

struct CheckedPartList {
    std::vector<CheckedPartTree> trees;
    PartNodes fixed;  // the nodes at all times; null when a part has keys, or can't be valued
};
using CheckedPartLists = std::map<PartList, CheckedPartList>;
Result<CheckedPartLists, EngineError> check_layer_part_trees(const DocLayer& layer,
                                                             const PartKindRegistry& registry);

// Never null; empty for a list that the layer doesn't have. Parts without keys give the same object each
// time.
Result<PartNodes, EngineError> evaluate_part_list(const CheckedPartLists& parts, PartList list, double time);

}  // namespace stage
