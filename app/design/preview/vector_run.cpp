/*
 * Flattens a run of canvas items into one draw list, in two steps. order_run collects pointers to
 * the drawings, with pushes and pops where the groups change; build_vector_run then copies them in
 * parallel and maps the copies to the view. The pointers lead into the items, so these must stay
 * unchanged until the copies are made.
 */
#include "design/preview/vector_run.h"

#include <algorithm>

#include "base/parallel.h"

namespace app::preview {

using namespace stage;

namespace {

// Drawings of the canvas and the items that open and close their groups, in drawing order.
using Order = std::vector<const DrawItem*>;

Drawn<Order> order_run(std::span<const CanvasItem* const> run, size_t level) {
    static const DrawItem pop = Pop{};
    Order order;
    order.reserve(run.size());
    std::span<const GroupPtr> open;
    const auto close = [&](size_t from) {
        for (const GroupPtr& group : open.subspan(from))
            if (group->push) order.push_back(&pop);
    };
    for (const CanvasItem* item : run) {
        const auto scopes = std::span(item->scopes).subspan(std::min(level, item->scopes.size()));
        const size_t common = size_t(std::ranges::mismatch(open, scopes).in1 - open.begin());
        // Groups shared with the item before stay open: going from A, B, C to A, D closes two
        // groups and then opens D.
        close(common);
        for (const GroupPtr& group : scopes.subspan(common)) {
            if (group->needs_engine) return refuse("레이어 처리 순서 오류");
            if (group->push) order.push_back(&*group->push);
        }
        open = scopes;
        for (const DrawItem& draw : item->draws) order.push_back(&draw);
    }
    close(0);
    return order;
}

// Maps a drawing from the canvas to the pixels of a view.
struct Viewer {
    const Affine& view;

    void operator()(FillItem& item) const { item.transform = view * item.transform; }
    void operator()(PushClip& clip) const { clip.transform = view * clip.transform; }
    void operator()(std::shared_ptr<const ShapeItem>& item) const {
        // The copied list entry still shares its shape with the canvas, so the shape is cloned
        // before its transform changes.
        auto shape = std::make_shared<ShapeItem>(*item);
        shape->transform = view * shape->transform;
        item = std::move(shape);
    }
    void operator()(auto&) const {}
};

}  // namespace

Drawn<void> build_vector_run(DrawList& list, std::span<const CanvasItem* const> run, size_t level,
                             const Affine& view) {
    const Order order = TRY(order_run(run, level));
    list.resize(order.size());
    parallel_ranges(order.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            list[i] = *order[i];
            std::visit(Viewer{view}, list[i]);
        }
    });
    return {};
}

}  // namespace app::preview
