// What a layer does to its picture and to the canvas can't all be combined. Layers that nobody sees may do
// what they like.
#include <algorithm>
#include <set>

#include "stage-engine/scene/stages.h"
#include "stage-engine/support/canvas_work.h"
#include "stage-engine/support/rules.h"

namespace stage {
namespace {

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

void check_own_work(Issues& issues, const DocVersion& document, const DocLayer& layer) {
    const CanvasWork work = find_canvas_work(layer);
    const auto refuse = [&](const char* message) { push_error(issues, layer.id, {}, message); };
    if (work.stands_in_space && (work.adjusts || work.reads_backdrop)) {
        refuse(refusal::plane_with_backdrop);
    }
    if (work.stands_in_space && work.is_continuous) {
        refuse(refusal::continuous_with_work);
    }
    if (work.adjusts && work.blends) {
        refuse(refusal::blended_adjustment);
    }
    const auto* shown = std::get_if<layer_kind::Artboard>(&layer.kind);
    if (shown && work.is_continuous && ExpandedArtboard(document).needs_canvas(shown->artboard)) {
        refuse(refusal::expanded_with_canvas);
    }
}

// Hidden layers are drawn where others are cut by them.
void check_with_mattes(Issues& issues, const DocVersion& document, const DocLayer& layer,
                       std::set<const DocLayer*>& seen) {
    if (!seen.insert(&layer).second) return;
    check_own_work(issues, document, layer);
    const auto check_matte = [&](std::string_view id) {
        const DocLayer* matte = find_layer(document, id);
        if (matte && !is_visible(document, *matte)) check_with_mattes(issues, document, *matte, seen);
    };
    if (layer.mask) check_matte(layer.mask->layer);
    for (const Clip& clip : layer.clips) check_matte(clip.layer);
}

}  // namespace

void check_combinations(Issues& issues, const DocVersion& document, const DocLayer& layer) {
    std::set<const DocLayer*> seen;
    if (is_visible(document, layer)) check_with_mattes(issues, document, layer, seen);
}

}  // namespace stage
