#include "stage-engine/scene/node.h"

#include "base/match.h"
#include "stage-core/limits.h"
#include "stage-engine/error.h"

namespace stage {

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
    for (LayerMatte& matte : copy.stages.mattes)
        TRY(transform_layer_tree(matte.layer, by, moved, depth + 1));
    const ContentPtr before =
        std::exchange(layer.content, std::make_shared<const LayerContent>(std::move(copy)));
    moved.emplace(before, layer.content);
    return {};
}

}  // namespace stage
