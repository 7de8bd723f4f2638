// The parts of a layer: checked once, and then evaluated at any time.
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
// Combines the channels with their definitions. If `find_def` doesn't know a name, the error is
// `unknown(name)`.
Result<std::vector<PropChannel>, EngineError> check_prop_channels(
    const ChannelMap& channels, const std::function<const PropDef*(std::string_view)>& find_def,
    const std::function<std::string(std::string_view)>& unknown);

// Refers to a part in the document.
struct CheckedPartTree {
    const Part* part = nullptr;
    const PartKindDef* kind = nullptr;
    std::vector<PropChannel> channels = {};
    std::vector<CheckedPartTree> children = {};
    // The part without children and with its fixed values, or nothing if it can't be evaluated.
    std::optional<PartNode> base = {};
};
Result<CheckedPartTree, EngineError> check_part_tree(const Part& part, const PartKindRegistry& registry,
                                                     uint32_t level);
Result<PartNode, EngineError> evaluate_part_tree(const CheckedPartTree& tree, double time);

using PartNodes = std::shared_ptr<const std::vector<PartNode>>;

struct CheckedPartList {
    std::vector<CheckedPartTree> trees;
    PartNodes fixed;  // the nodes for all times; null if a part has keys or can't be evaluated
};
using CheckedPartLists = std::map<PartList, CheckedPartList>;
Result<CheckedPartLists, EngineError> check_layer_part_trees(const DocLayer& layer,
                                                             const PartKindRegistry& registry);

// Never returns null; if the layer has no such list, the result is empty. Parts without keys always return
// the same object.
Result<PartNodes, EngineError> evaluate_part_list(const CheckedPartLists& parts, PartList list, double time);

}  // namespace stage
