// What a layer does to its picture and to the canvas can't all be combined. Layers that nobody sees may do
// what they like.
#include <algorithm>
#include <set>

#include "base/message.h"
#include "stage-engine/canvas_work.h"
#include "stage-engine/support_rules.h"

namespace stage {
namespace {

// The texts are those of the compositor, which refuses the same.
void check_own_work(Issues& issues, const DocLayer& layer) {
    const CanvasWork work = find_canvas_work(layer);
    const auto refuse = [&](std::string message) { push_error(issues, layer.id, {}, std::move(message)); };
    if (work.stands_in_space && (work.adjusts || work.reads_backdrop)) {
        refuse(unsupported("3D 평면과 뒤 그림 효과 또는 조정의 조합"));
    }
    if (work.stands_in_space && work.is_continuous) {
        refuse(unsupported("연속 래스터화는 로컬 마스크·효과·투영이 없는 벡터와 그림판에만 지정할 수 있다"));
    }
    if (work.adjusts && work.blends) {
        refuse("추가 세기는 Normal에서 0~1이며 조정 레이어는 기본 블렌드만 지원한다");
    }
}

bool is_visible(const DocVersion& document, const DocLayer& layer) {
    for (const DocLayer* at = &layer; at; at = at->parent ? find_layer(document, *at->parent) : nullptr) {
        if (!at->visible) return false;
    }
    return true;
}

// ---- Artboards that are drawn at the canvas's resolution

// Whether the layer is drawn on the canvas itself: a group that changes its picture keeps its layers to
// itself.
bool lies_on_canvas(const DocVersion& document, const DocLayer& layer) {
    for (const DocLayer* at = &layer; at->parent;) {
        at = find_layer(document, *at->parent);
        if (!at) return true;
        if (group_needs_surface(*at) && find_canvas_work(*at).changes_picture) return false;
    }
    return true;
}

class ExpandedArtboard {
  public:
    explicit ExpandedArtboard(const DocVersion& document) : document_(document) {}

    // Whether it holds a layer that needs a canvas of its own.
    bool needs_canvas(std::string_view id) {
        const DocArtboard* artboard = find_artboard(document_, id);
        if (!artboard || !seen_.insert(artboard).second) return false;
        return std::ranges::any_of(artboard->layers, [&](const LayerPtr& layer) {
            if (!is_visible(document_, *layer) || !lies_on_canvas(document_, *layer)) return false;
            const CanvasWork work = find_canvas_work(*layer);
            if (work.adjusts || work.reads_backdrop || work.is_cut || work.stands_in_space) return true;
            const auto* shown = std::get_if<layer_kind::Artboard>(&layer->kind);
            return shown && !work.changes_picture && needs_canvas(shown->artboard);
        });
    }

  private:
    const DocVersion& document_;
    std::set<const DocArtboard*> seen_;
};

}  // namespace

void check_combinations(Issues& issues, const DocVersion& document, const DocLayer& layer) {
    if (!is_visible(document, layer)) return;
    check_own_work(issues, layer);
    const auto check_matte = [&](std::string_view id) {
        const DocLayer* matte = find_layer(document, id);
        if (matte && !is_visible(document, *matte)) check_own_work(issues, *matte);
    };
    if (layer.mask) check_matte(layer.mask->layer);
    for (const Clip& clip : layer.clips) check_matte(clip.layer);

    const auto* shown = std::get_if<layer_kind::Artboard>(&layer.kind);
    if (shown && layer.continuous_raster && ExpandedArtboard(document).needs_canvas(shown->artboard)) {
        push_error(issues, layer.id, {}, unsupported("펼친 그림판 안의 뒤 그림 연산·매트·투영"));
    }
}

}  // namespace stage
