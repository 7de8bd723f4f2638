#include "design/preview/vector_run.h"

#include <algorithm>

namespace app::preview {

using namespace stage;

namespace {

// A drawing of the canvas in the pixels of a view.
struct Viewer {
    const Affine& view;

    DrawItem operator()(const FillItem& item) const {
        return FillItem{item.path, view * item.transform, item.color, item.fill_rule};
    }
    DrawItem operator()(const PushClip& clip) const {
        return PushClip{clip.path, view * clip.transform, clip.fill_rule, clip.inverse};
    }
    DrawItem operator()(const std::shared_ptr<const ShapeItem>& item) const {
        auto shape = std::make_shared<ShapeItem>(*item);
        shape->transform = view * shape->transform;
        return std::shared_ptr<const ShapeItem>(std::move(shape));
    }
    DrawItem operator()(const auto& item) const { return item; }
};

}  // namespace

Drawn<DrawList> build_vector_run(const CanvasItems& items, std::span<const uint32_t> run, size_t level,
                                 const Affine& view) {
    DrawList list;
    list.reserve(run.size());
    const Viewer viewer{view};
    std::span<const GroupPtr> open;
    const auto close = [&](size_t from) {
        for (const GroupPtr& group : open.subspan(from))
            if (group->push) list.push_back(Pop{});
    };
    for (const uint32_t index : run) {
        const CanvasItem& item = items.all[index];
        const auto scopes = std::span(item.scopes).subspan(std::min(level, item.scopes.size()));
        const size_t common = size_t(std::ranges::mismatch(open, scopes).in1 - open.begin());
        close(common);
        for (const GroupPtr& group : scopes.subspan(common)) {
            if (group->needs_engine) return refuse("레이어 처리 순서 오류");
            if (group->push) list.push_back(std::visit(viewer, *group->push));
        }
        open = scopes;
        for (const DrawItem& draw : item.draws) list.push_back(std::visit(viewer, draw));
    }
    close(0);
    return list;
}

}  // namespace app::preview
