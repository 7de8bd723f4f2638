// Not everything that a layer does to its own picture and to the canvas can be combined. Layers that nobody
// sees may do anything.
#include <algorithm>
#include <cmath>
#include <set>

#include "stage-3d/instances.h"
#include "stage-engine/scene/stages.h"
#include "stage-engine/support/canvas_work.h"
#include "stage-engine/support/inherited.h"
#include "stage-engine/support/part_references.h"
#include "stage-engine/support/rules.h"
#include "stage-engine/support/support.h"

namespace stage {
namespace {

// Also the mark for a check without times: the constructor compares `shown` with it and then gives
// the places no shift.
constexpr TimeRange always = {-INFINITY, INFINITY};
// With more places than this, it only matters that the rest is shown at some time.
constexpr size_t max_places = 10'000;

// An artboard and the times at which it shows. Its own time is behind by `shift`, if that is known.
struct Place {
    const DocArtboard* artboard;
    std::optional<double> shift;
    double start, end;
    // known_ sorts and compares places by this, so an artboard is visited again only if its shift
    // or times differ.
    auto operator<=>(const Place&) const = default;
};

// Walks from the scenes and the overlay through the artboards they show, and reports layers whose
// work can't be combined. show() queues each new place, run() empties the queue, and check_layer()
// queues what it finds inside. A layer's own work doesn't depend on the time, so checked_ lets it
// be checked once however many places show it.
class CombinationCheck {
  public:
    CombinationCheck(Issues& issues, const DocVersion& document, const TimeRange& shown)
        : issues_(issues),
          document_(document),
          visible_(document, true,
                   [](bool around, const DocLayer& layer) { return around && layer.visible; }),
          on_canvas_(document, true, [](bool around, const DocLayer& layer) {
              // Turns false for a group that has its own surface and changes the picture on it,
              // and stays false for everything deeper.
              return around && !(group_needs_surface(layer) && find_canvas_work(layer).changes_picture);
          }) {
        const bool timed = shown != always;
        for (const DocScene& scene : document.project.scenes)
            show(scene.artboard, timed ? std::optional(0.0) : std::nullopt,
                 {std::max(shown.start, timed ? scene.range.start : -INFINITY),
                  std::min(shown.end, timed ? scene.range.end : INFINITY)});
        if (document.project.overlay)
            show(*document.project.overlay, timed ? std::optional(0.0) : std::nullopt, shown);
    }

    // Comes to an end even if artboards contain themselves, as show() queues no place twice and,
    // beyond max_places, has just one possible place left per artboard.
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
        // Without a shift or beyond the limit, the place stands for all times. This can only widen
        // what is checked, not narrow it.
        if (!shift || known_.size() >= max_places) place = {artboard, {}, always.start, always.end};
        if (known_.insert(place).second) waiting_.push_back(place);
    }

    void check_layer(const Place& place, const DocLayer& layer) {
        TimeRange range{place.start, place.end};
        if (place.shift) {
            // The layer's range is in the artboard's time. With shift 2, a place from 0 to 10 and
            // a layer from 1 to 3, the result is 3 to 5.
            range.start = std::max(range.start, *place.shift + layer.range.start);
            range.end = std::min(range.end, *place.shift + layer.range.end);
        }
        if (!(range.start < range.end)) return;
        if (visible_.of(layer)) check_with_mattes(layer);
        const auto mapping = read_layer_time_props(layer);
        // Time properties that can't be read count as a mapping, which leaves the shift of
        // anything shown inside unknown.
        const bool mapped = !mapping || *mapping;
        if (const auto* shown = std::get_if<layer_kind::Artboard>(&layer.kind)) {
            // The shown artboard starts its time with the layer: shift 2 and a layer start of 1
            // give shift 3.
            const double start = place.shift.value_or(0) + layer.range.start;
            show(shown->artboard, place.shift && !mapped ? std::optional(start) : std::nullopt, range);
        }
        for (const auto& [part, id] : find_shown_pictures(layer))
            show(id, mapped ? std::nullopt : place.shift, range);
    }

    // Hidden layers are still drawn if they cut others.
    void check_with_mattes(const DocLayer& first) {
        std::vector<const DocLayer*> waiting = {&first};
        while (!waiting.empty()) {
            const DocLayer& layer = *waiting.back();
            waiting.pop_back();
            // Also ends the loop when layers cut each other in a circle.
            if (!checked_.insert(&layer).second) continue;
            check_own_work(layer);
            const auto add_matte = [&](std::string_view id) {
                const DocLayer* matte = find_layer(document_, id);
                if (matte && !visible_.of(*matte)) waiting.push_back(matte);
            };
            if (layer.mask) add_matte(layer.mask->layer);
            for (const Clip& clip : layer.clips) add_matte(clip.layer);
        }
    }

    void check_own_work(const DocLayer& layer) {
        const CanvasWork work = find_canvas_work(layer);
        const auto refuse = [&](const char* message) { push_error(issues_, layer.id, {}, message); };
        if (work.stands_in_space && (work.adjusts || work.reads_backdrop))
            refuse(refusal::plane_with_backdrop);
        if (work.stands_in_space && work.is_continuous) refuse(refusal::continuous_with_work);
        if (work.adjusts && work.blends) refuse(refusal::blended_adjustment);
        const auto* shown = std::get_if<layer_kind::Artboard>(&layer.kind);
        if (shown && work.is_continuous && needs_canvas(shown->artboard))
            refuse(refusal::expanded_with_canvas);
        for (const Part* look : find_missing_textures(layer))
            push_error(issues_, look->id, {}, no_piece_picture);
    }

    // Whether an artboard drawn at the canvas's resolution contains a layer that needs a canvas of its own.
    bool needs_canvas(std::string_view id) {
        const DocArtboard* artboard = find_artboard(document_, id);
        if (!artboard) return false;
        if (const auto known = needs_canvas_.find(artboard); known != needs_canvas_.end())
            return known->second;
        needs_canvas_[artboard] = false;  // for artboards that contain themselves
        // The right side runs first, so nested calls may add to the map before this entry is
        // looked up again and set.
        return needs_canvas_[artboard] = std::ranges::any_of(artboard->layers, [&](const LayerPtr& layer) {
                   // The layers in a group that changes its picture are drawn on the group's own canvas.
                   if (!visible_.of(*layer) || !on_canvas_.around(*layer)) return false;
                   const CanvasWork work = find_canvas_work(*layer);
                   if (work.adjusts || work.reads_backdrop || work.is_cut || work.stands_in_space)
                       return true;
                   const auto* shown = std::get_if<layer_kind::Artboard>(&layer->kind);
                   return shown && !work.changes_picture && needs_canvas(shown->artboard);
               });
    }

    Issues& issues_;
    // Places, cached values and checked_ hold pointers into the document, so it must outlive the
    // check and stay unchanged meanwhile.
    const DocVersion& document_;
    Inherited<bool> visible_, on_canvas_;
    std::unordered_map<const DocArtboard*, bool> needs_canvas_;
    std::vector<Place> waiting_;
    std::set<Place> known_;
    std::set<const DocLayer*> checked_;
};

}  // namespace

// Ignores the ranges of scenes and layers, so a visible layer is checked even if its time never
// comes.
void check_combinations(Issues& issues, const DocVersion& document) {
    CombinationCheck(issues, document, always).run();
}

// Looks only at what shows within `shown`, and returns just the first issue as the error.
Result<void, EngineError> check_shown_combinations(const DocVersion& document, const TimeRange& shown) {
    Issues issues;
    CombinationCheck(issues, document, shown).run();
    if (!issues.empty()) return invalid(fmt_issue(issues.front()));
    return {};
}

}  // namespace stage
