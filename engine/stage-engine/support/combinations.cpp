// What a layer does to its picture and to the canvas can't all be combined. Layers that nobody sees may do
// what they like.
#include <algorithm>
#include <cmath>
#include <set>

#include "stage-engine/scene/stages.h"
#include "stage-engine/support/canvas_work.h"
#include "stage-engine/support/part_references.h"
#include "stage-engine/support/rules.h"
#include "stage-engine/support/support.h"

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

// ---- When they show

constexpr TimeRange always = {-INFINITY, INFINITY};
// Then it is enough to know that the rest is shown some time.
constexpr size_t max_places = 10'000;

// An artboard that shows from time to time. Its own clock is behind by `shift`; none: nobody knows how far.
struct Place {
    const DocArtboard* artboard;
    std::optional<double> shift;
    double start, end;
    auto operator<=>(const Place&) const = default;
};

class CombinationCheck {
  public:
    CombinationCheck(Issues& issues, const DocVersion& document, const TimeRange& shown)
        : issues_(issues), document_(document) {
        const bool timed = shown != always;
        for (const DocScene& scene : document.project.scenes)
            show(scene.artboard, timed ? std::optional(0.0) : std::nullopt,
                 {std::max(shown.start, timed ? scene.range.start : -INFINITY),
                  std::min(shown.end, timed ? scene.range.end : INFINITY)});
        if (document.project.overlay)
            show(*document.project.overlay, timed ? std::optional(0.0) : std::nullopt, shown);
    }

    void run() {
        while (!waiting_.empty()) {
            const Place place = waiting_.back();
            waiting_.pop_back();
            for (const LayerPtr& layer : place.artboard->layers) check_layer(place, *layer);
        }
    }

  private:
    void show(std::string_view id, std::optional<double> shift, const TimeRange& range) {
        const DocArtboard* artboard = find_artboard(document_, id);
        if (!artboard || !(range.start < range.end)) return;
        Place place{artboard, shift, range.start, range.end};
        if (!shift || known_.size() >= max_places) place = {artboard, {}, always.start, always.end};
        if (known_.insert(place).second) waiting_.push_back(place);
    }

    void check_layer(const Place& place, const DocLayer& layer) {
        TimeRange range{place.start, place.end};
        if (place.shift) {
            range.start = std::max(range.start, *place.shift + layer.range.start);
            range.end = std::min(range.end, *place.shift + layer.range.end);
        }
        if (!(range.start < range.end)) return;
        if (checked_.insert(&layer).second && is_visible(document_, layer)) {
            std::set<const DocLayer*> seen;
            check_with_mattes(issues_, document_, layer, seen);
        }
        const auto mapping = read_layer_time_props(layer);
        const bool mapped = !mapping || *mapping;
        if (const auto* shown = std::get_if<layer_kind::Artboard>(&layer.kind)) {
            const double start = place.shift.value_or(0) + layer.range.start;
            show(shown->artboard, place.shift && !mapped ? std::optional(start) : std::nullopt, range);
        }
        for (const auto& [part, id] : find_shown_pictures(layer))
            show(id, mapped ? std::nullopt : place.shift, range);
    }

    Issues& issues_;
    const DocVersion& document_;
    std::vector<Place> waiting_;
    std::set<Place> known_;
    std::set<const DocLayer*> checked_;
};

}  // namespace

void check_combinations(Issues& issues, const DocVersion& document) {
    CombinationCheck(issues, document, always).run();
}

Result<void, EngineError> check_shown_combinations(const DocVersion& document, const TimeRange& shown) {
    Issues issues;
    CombinationCheck(issues, document, shown).run();
    if (!issues.empty()) return invalid(fmt_issue(issues.front()));
    return {};
}

}  // namespace stage
