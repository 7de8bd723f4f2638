/*
 * Builds and moves the nodes of the layer tree. Contents are shared and never change, so moving a
 * layer updates its transform in place, but gives it a new content when its mattes must move too.
 * The table of moved contents is handed down through the recursion, so layers that shared a
 * content before still share one afterwards.
 */
#include "stage-engine/scene/node.h"

#include <algorithm>

#include "base/match.h"
#include "stage-core/limits.h"
#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

GroupChain::GroupChain(LayerPtr group, GroupChainPtr outer)
    : group(std::move(group)), outer(std::move(outer)) {
    // Each link adds its own group to the answer of the chain around it. The members are read
    // through `this`, since the parameters of the same names have been moved from.
    locked = this->group->locked || (this->outer && this->outer->locked);
}

// Frees the groups one by one. Otherwise each would free the next from within, and a long chain would
// overflow the stack.
GroupChain::~GroupChain() {
    // Taking the next link out first leaves the freed group with nothing to free. The loop ends at
    // a link that is also held elsewhere.
    while (outer && outer.use_count() == 1)
        outer = std::exchange(const_cast<GroupChain&>(*outer).outer, nullptr);
}

std::vector<std::string> LayerPickInfo::ancestors() const {
    std::vector<std::string> ids;
    for (const GroupChain* at = groups.get(); at; at = at->outer.get()) ids.push_back(at->group->id);
    std::ranges::reverse(ids);
    return ids;
}

SceneLayer wrap_layer_content(LayerContent content) {
    return {.content = std::make_shared<const LayerContent>(std::move(content))};
}

FrameSize measure_layer_node(const LayerContent& content) {
    return match(
        content.kind, [](const StagedContent& staged) { return measure_layer_node(*staged.inner); },
        [](const PictureContent& shown) {
            return FrameSize{shown.picture.width(), shown.picture.height()};
        },
        [](const auto& sized) {
            return FrameSize{sized.width, sized.height};
        });
}

Result<void, EngineError> transform_layer_tree(SceneLayer& layer, const Affine& by, MovedContents& moved,
                                               uint32_t depth) {
    if (depth > max_nesting) return invalid("미리보기 매트 참조가 너무 깊다");
    layer.transform = by * layer.transform;
    const auto* staged = std::get_if<StagedContent>(&layer.content->kind);
    if (!staged || staged->stages.mattes.empty() || by == Affine()) return {};
    if (const auto known = moved.find(layer.content); known != moved.end()) {
        layer.content = known->second;
        return {};
    }
    StagedContent copy = *staged;
    for (LayerMatte& matte : copy.stages.mattes) TRY(transform_layer_tree(matte.layer, by, moved, depth + 1));
    const ContentPtr before =
        std::exchange(layer.content, std::make_shared<const LayerContent>(std::move(copy)));
    // The key keeps the old content alive, so no other content can get its address while the table
    // is in use.
    moved.emplace(before, layer.content);
    return {};
}

}  // namespace stage
