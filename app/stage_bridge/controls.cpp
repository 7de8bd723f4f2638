// Handles for the layers that are visible in a frame.
#include "stage_bridge/controls.h"

#include <cmath>

#include "curve/overlay.h"
#include "stage-doc/records/digest.h"
#include "stage-engine/document/time_map.h"
#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/build.h"
#include "stage-engine/scene/layer_props.h"
#include "stage-engine/scene/stages.h"
#include "stage-kinds/layer_props.h"
#include "stage_bridge/drawn.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

namespace {

// Names that a layer's type doesn't define are left out of its sample, so a reader of the sample
// can't count on finding each of them.
constexpr std::string_view sampled_props[] = {"position.x", "position.y", "scale.x",   "scale.y", "rotation",
                                              "anchor.x",   "anchor.y",   "font.size", "text"};

Matrix6 matrix_of(const Affine& m) {
    return {m.a, m.b, m.c, m.d, m.e, m.f};
}

StageThreadError sampling_error(std::string message) {
    return {std::move(message)};
}

// Turns the artboard's time into the layer's own time, evaluates the layer's properties once at
// that time, and copies the ones listed above into a JSON object. The first failure ends the whole
// sample, so a partly filled one is never returned.
StageResult<JsonValue> sample_layer(const PreparedDocument& document, const CheckedLayer& layer,
                                    double time) {
    const auto own = compute_key_time(*layer.layer, time);
    if (!own) return fail(sampling_error(fmt_engine_error(own.error())));
    const auto props = evaluate_layer_props(document, layer, *own);
    if (!props) return fail(sampling_error(fmt_engine_error(props.error())));
    JsonValue::Object sample;
    for (std::string_view name : sampled_props) {
        // Asked before the lookup, so that a property the type lacks is skipped, while a defined
        // property that can't be read is an error.
        if (!find_layer_prop_def(layer_type(layer.layer->kind), name)) continue;
        const auto value = lookup_prop_value(*props, name);
        if (!value) return fail(sampling_error(fmt_engine_error(value.error())));
        auto json = stage_value_json(**value);
        if (!json) return fail(sampling_error(std::move(json).error()));
        sample[name] = *std::move(json);
    }
    return sample;
}

// Returns the time on a layer's artboard, which belongs to the scene, is the overlay above all scenes or has
// been opened.
class LocalTimes {
  public:
    // Finds the scene and the overlay for the frame once, so that `of` can answer for many layers
    // without searching again. Either entry may stay empty, which `of` allows for.
    static Result<LocalTimes, EngineError> make(const PreparedDocument& document, int64_t frame) {
        LocalTimes times(document);
        times.contexts_[0] = TRY(find_scene_at_frame(*document.checked, frame));
        times.contexts_[1] = TRY(find_overlay_at_frame(*document.checked, frame));
        return times;
    }
    // Also knows the layers on the artboard that this layer shows.
    void open(std::string_view layer, double time) {
        // An unknown layer, or one that doesn't show an artboard, leaves the opened artboard as it
        // was.
        const CheckedLayer* shown = document_.checked->find_layer(layer);
        const auto* kind = shown ? std::get_if<layer_kind::Artboard>(&shown->layer->kind) : nullptr;
        if (kind) opened_ = {kind->artboard, time};
    }
    // Finds the artboard that holds the layer and returns the time on it, or nothing if that
    // artboard is neither opened nor showing in this frame. ControlList::add takes nothing as a
    // reason to skip the layer.
    std::optional<double> of(std::string_view layer) const {
        const DocVersion& version = *document_.checked->version;
        const auto place = find_layer_place(version.project, version.index, layer);
        // The opened artboard comes first, so the time given for it wins even if the same artboard
        // is also the scene or the overlay.
        if (place && version.project.artboards[place->artboard].id == opened_.artboard) return opened_.time;
        for (const auto& context : contexts_) {
            // Artboards are compared by address, which works because the contexts were found in
            // the same document that is read here.
            if (!place || !context || context->artboard != &version.project.artboards[place->artboard])
                continue;
            // With a context time of 5 and an offset of 2, the layer's artboard is at 3.
            return context->time - context->offset;
        }
        return std::nullopt;
    }

  private:
    explicit LocalTimes(const PreparedDocument& document) : document_(document) {}
    // Only a reference, so the document must outlive this object.
    const PreparedDocument& document_;
    std::optional<ArtboardContext> contexts_[2];
    struct {
        std::string artboard;
        double time = 0;
    } opened_;
};

// Builds the entry without its visible area, which ControlList keeps separately until the end. The
// layer must have a `pick`, because it is read without a test: `add` makes sure of this through
// can_be_pointed_at, and find_within only returns layers that have one.
StageResult<ControlEntry> control_of(const SceneLayer& layer, JsonValue sample) {
    const auto bounds = compute_layer_bounds(layer);
    if (!bounds) return fail(engine_error_record(bounds.error()));
    // Locked and fully transparent layers still get an entry with an outline, but are marked as
    // not pickable.
    ControlEntry entry = {.id = layer.pick->layer,
                          .sample = std::move(sample),
                          .matrix = matrix_of(layer.transform),
                          .pickable = !layer.pick->locked && layer.opacity > 0};
    if (const LayerPlane* plane = stages_of(*layer.content).plane.get()) {
        // The layer's own pixels go straight into the projection, and the layer's transform then
        // places the result in the picture.
        entry.plane = {matrix_of({}), plane->projection.matrix, entry.matrix};
    }
    for (const Point& point : bounds->outline) entry.points.push_back({point.x, point.y});
    return entry;
}

// Rounds to thousandths of a pixel, because a reply can contain many numbers.
double short_number(double value) {
    // For example, 12.34567 becomes 12345.67, is rounded to 12346 and ends as 12.346.
    return std::round(value * 1000) / 1000;
}

// Looks through any number of nested stages to the content inside. Returns null if that isn't a
// group.
const GroupContent* group_in(const LayerContent& content) {
    const auto* staged = std::get_if<StagedContent>(&content.kind);
    return staged ? group_in(*staged->inner) : std::get_if<GroupContent>(&content.kind);
}

// Finds a layer at any depth, with its transform to the picture.
std::optional<SceneLayer> find_within(std::span<const SceneLayer> layers, std::string_view id,
                                      const Affine& place = {}) {
    // Each layer is copied, so that its transform can be changed without touching the scene. A
    // parent is tested before the layers inside it.
    for (SceneLayer layer : layers) {
        layer.transform = place * layer.transform;
        if (layer.pick && layer.pick->layer == id) return layer;
        const GroupContent* group = group_in(*layer.content);
        // Groups in space aren't searched, because an affine transform can't express their
        // projection. A layer inside one counts as not found.
        if (!group || stages_of(*layer.content).plane) continue;
        if (auto found = find_within(group->layers, id, layer.transform)) return found;
    }
    return std::nullopt;
}

Polylines common_area(const Polylines& a, const Polylines& b) {
    return overlay_contours(a, b, OverlayRule::Intersect, FillRule::NonZero);
}

// Moves a layer from the picture of a group in space to where it is seen.
void put_in_space(ControlEntry& entry, const SceneLayer& group) {
    // The group must have a plane, which `add` has checked before it calls this.
    const PerspectiveMatrix& projection = stages_of(*group.content).plane->projection.matrix;
    for (auto& [x, y] : entry.points) {
        // A point that has no projection keeps its coordinates, but still goes through the group's
        // transform.
        const Point at = group.transform * project(projection, {x, y}).value_or(Point{x, y});
        x = at.x, y = at.y;
    }
    // The entry's matrix leads to the group's flat picture, so it is the first of the three steps,
    // before the group's projection and transform.
    if (!entry.plane) entry.plane = {entry.matrix, projection, matrix_of(group.transform)};
}

// Collects entries in drawing order, a group before the layers in it. `entries` and `areas` run in
// parallel: whatever adds to one must add to the other, because `finish` joins them by index.
struct ControlList {
    PreparedDocument& document;
    const LocalTimes& times;
    FontCache& fonts;
    std::vector<ControlEntry> entries = {};
    std::vector<Polylines> areas = {};  // what is visible of each entry

    // If a group is drawn as a single picture, adds its layers too, but only the part of them that the group
    // shows.
    StageResult<void> add(const SceneLayer& layer, bool pickable = true, const Polylines* shown = nullptr) {
        const CheckedLayer* checked = layer.pick ? document.checked->find_layer(layer.pick->layer) : nullptr;
        const std::optional<double> time = checked ? times.of(layer.pick->layer) : std::nullopt;
        // A time is only present if `checked` is set, so reading `checked->layer` is valid here.
        // Returning early also leaves out everything inside the layer.
        if (!time || checked->layer->adjustment || !can_be_pointed_at(layer)) return {};
        ControlEntry entry = TRY(control_of(layer, TRY(sample_layer(document, *checked, *time))));
        entry.pickable = entry.pickable && pickable;
        Polylines area = find_drawn_area(document, layer, fonts);
        if (shown) area = common_area(area, *shown);
        // Inner layers inherit this, so nothing in a locked or fully transparent group can be
        // picked.
        pickable = entry.pickable;
        entries.push_back(std::move(entry));
        // Stores a copy, because `area` is still needed below as the limit for inner layers. A
        // pointer into the vector could dangle once they are added to it.
        areas.push_back(area);
        const GroupContent* group = group_in(*layer.content);
        if (!group) return {};
        // Inner layers are only limited to the group's area if the group has masks or is itself
        // limited from outside.
        const bool cut = shown || stages_of(*layer.content).masks;
        if (!stages_of(*layer.content).plane)
            return add_inner(layer.transform, *group, pickable, cut ? &area : nullptr);

        // The inner layers are first added as if the group's flat picture were the whole picture.
        // Then each entry added since `first`, at any depth, is moved into space. The cut has to
        // come last, because `area` is already in the coordinates of the outer picture.
        const size_t first = entries.size();
        TRY(add_inner({}, *group, pickable));
        for (size_t i = first; i < entries.size(); ++i) {
            put_in_space(entries[i], layer);
            areas[i] = place_area(std::move(areas[i]), layer);
            if (cut) areas[i] = common_area(areas[i], area);
        }
        return {};
    }
    StageResult<void> add_inner(const Affine& place, const GroupContent& group, bool pickable = true,
                                const Polylines* shown = nullptr) {
        for (SceneLayer inner : group.layers) {
            inner.transform = place * inner.transform;
            TRY(add(inner, pickable, shown));
        }
        return {};
    }
    // Adds the layer that shows an artboard, and then only what is on it.
    StageResult<void> open(const SceneLayer& layer) {
        // The layer that shows the artboard gets an empty sample and an empty area. The empty area
        // keeps both lists the same length.
        entries.push_back(TRY(control_of(layer, JsonValue::Object())));
        areas.emplace_back();
        const GroupContent* group = group_in(*layer.content);
        // If the layer is in space, only its own entry is listed and the layers on its artboard
        // are left out.
        return group && !entries.back().plane ? add_inner(layer.transform, *group) : StageResult<void>();
    }

    // Turns each contour of an area into one polygon of its entry and gives the entries away, so
    // the list can't be used afterwards.
    std::vector<ControlEntry> finish() && {
        for (size_t i = 0; i < entries.size(); ++i) {
            for (size_t line = 0; line < areas[i].size(); ++line) {
                auto& polygon = entries[i].area.emplace_back();
                polygon.reserve(areas[i][line].size());
                for (const Point& point : areas[i][line])
                    polygon.push_back({short_number(point.x), short_number(point.y)});
            }
        }
        return std::move(entries);
    }
};

}  // namespace

bool can_be_pointed_at(const SceneLayer& layer) {
    const double size = layer.transform.determinant();
    // A layer scaled to 0 on one axis has a determinant of 0 and covers no area. The absolute
    // value lets mirrored layers through: a horizontal scale of -1 gives -1.
    if (!layer.pick || !is_finite(layer.transform) || std::abs(size) < 1e-12) return false;
    // Planes behind the camera have no outline.
    const LayerPlane* plane = stages_of(*layer.content).plane.get();
    return !plane || !plane->projection.points.empty();
}

StageResult<std::vector<ControlEntry>> list_controls(DrawingThreadState& state, uint64_t revision,
                                                     int64_t frame, const OpenedArtboard& opened) {
    stage_viewer_refresh(state);
    PreparedDocument& document = *TRY(open_document(state));
    // Compared only after the refresh and the opening, so that the page's revision is checked
    // against the document that is about to be read.
    if (state.info.revision != revision) return fail(StageThreadError{"다른 문서 개정입니다"});
    const auto scene = build_frame_scene(document, frame, 1);
    if (!scene) return fail(engine_error_record(scene.error()));
    auto times = LocalTimes::make(document, frame);
    if (!times) return fail(StageThreadError{"그림판이 없습니다"});

    state.drawn_fonts.drop_unused();
    ControlList list{document, *times, state.drawn_fonts};
    if (!opened.layer.empty()) {
        // The list refers to the same `times`, so opening the artboard here is enough for `add` to
        // find times for its layers.
        times->open(opened.layer, opened.seconds);
        // If the layer isn't in this frame, the answer is an empty list and not an error.
        if (const auto layer = find_within(scene->layers, opened.layer)) TRY(list.open(*layer));
        return std::move(list).finish();
    }
    for (const SceneLayer& layer : scene->layers) TRY(list.add(layer));
    return std::move(list).finish();
}

}  // namespace app
