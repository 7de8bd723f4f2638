/*
 * Builds the content of a layer made of parts, which may include clouds, and keeps it until
 * something that determines it changes. build_cloud_scene loads the pictures, forms a key and
 * returns the kept content if the key matches. Otherwise draw_runs splits the parts at the clouds
 * and draws each stretch as a layer of its own. A stretch that shows artboards becomes a
 * composition to be drawn after them, and others become a plain vector drawing. Several layers are
 * joined in a group.
 */
#include "stage-engine/scene/drawing/shape_content.h"

#include <algorithm>

#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/drawing/composition.h"
#include "stage-engine/scene/drawing/part_resources.h"
#include "stage-engine/scene/space/clouds.h"
#include "stage-shape/geometry.h"

namespace stage {

namespace {

// Everything needed to draw the parts of one layer.
struct PartsBuild {
    const PartResources& resources;
    const PartPictures& pictures;
    FrameSize canvas;
    const PartsPlace& place;
};

// Uses the whole canvas if the drawing lies within it, so that a moving drawing keeps its size.
Box drawing_area(const DrawList& items, FrameSize canvas) {
    const Box whole = {{0, 0}, {double(canvas.width), double(canvas.height)}};
    const Box drawn = drawing_bounds(items);
    if (drawn.empty()) return whole;
    const Box area = round_outwards(drawn);
    // On a canvas of 100×100, a drawing from 10 to 40 gets the whole canvas, but one from -5 to 40
    // gets only its own box, as the canvas would cut it off.
    const bool inside =
        area.min.x >= 0 && area.min.y >= 0 && area.max.x <= whole.max.x && area.max.y <= whole.max.y;
    return inside ? whole : area;
}

Result<PlacedContent, EngineError> draw_parts(const PartsBuild& build, std::span<const PartNode> parts) {
    // Blank pictures have the size of their artboards, so the items can already be measured here.
    DrawList items = TRY(shape_parts_to_draw_list(build.resources, parts));
    const Box area = drawing_area(items, build.canvas);
    Composition composition = {.parts = {}, .resources = build.resources, .origin = area.min};
    // The lookup below isn't checked: the pictures must have been loaded for a list that includes
    // these parts. build_cloud_scene does so for the whole list.
    for (const std::string& id : find_part_needs(parts).pictures)
        if (const ContentPtr& shown = build.pictures.find(id)->second;
            std::holds_alternative<GroupContent>(shown->kind))
            composition.artboards.emplace(id, shown);
    if (composition.artboards.empty()) return place_drawing(std::move(items), area);

    // The artboards haven't been rendered yet, so the drawing has to wait for them.
    const FrameSize size = TRY(round_draw_area(area.width(), area.height()));
    // Hands over the parts and not the items, which were made with the blank pictures.
    // compose_draw_list makes them again with the real ones.
    composition.parts.assign(parts.begin(), parts.end());
    return PlacedContent{
        std::make_shared<const LayerContent>(CompositionContent{
            size.width, size.height, std::make_shared<const Composition>(std::move(composition))}),
        Affine::translate(area.min)};
}

Result<PlacedContent, EngineError> draw_cloud(const PartsBuild& build, const PartNode& part) {
    auto cloud = std::make_shared<const CloudScene>(TRY(build_cloud(part, build.canvas, build.place.clouds)));
    return PlacedContent{std::make_shared<const LayerContent>(
        CloudContent{build.canvas.width, build.canvas.height, std::move(cloud)})};
}

// Each cloud is drawn separately, and everything between two clouds together.
Result<std::vector<SceneLayer>, EngineError> draw_runs(const PartsBuild& build,
                                                       std::span<const PartNode> parts) {
    std::vector<SceneLayer> layers;
    // Applies the drawing's own placement first, then the place of the run.
    const auto add = [&](const Affine& place, PlacedContent drawn) {
        layers.push_back({.transform = place * drawn.placement, .content = std::move(drawn.content)});
    };
    const auto is_cloud = [](const PartNode& part) { return part.enabled && part.kind == cloud_part_kind; };
    for (auto first = parts.begin(); first != parts.end();) {
        // Parts A, B, cloud, C become three layers in the same order: A with B, the cloud, then C.
        // Only clouds at the top level split the list.
        const auto end = std::find_if(first, parts.end(), is_cloud);
        // A stretch without enabled parts, such as between two adjacent clouds, adds no layer.
        if (std::any_of(first, end, [](const PartNode& part) { return part.enabled; }))
            add(build.place.drawings, TRY(draw_parts(build, {first, end})));
        if (end == parts.end()) break;
        // No place is applied here, because draw_cloud already passes the one for clouds to
        // build_cloud.
        add({}, TRY(draw_cloud(build, *end)));
        first = end + 1;
    }
    return layers;
}

// Everything that determines the drawing.
KeptPartsContent collect_parts_key(const LayerScope& scope, const PartNodes& parts, const PartNeeds& needs,
                                   PartPictures pictures, double time, const PartsPlace& place) {
    // The time only counts if there are formulas, so other parts aren't drawn again on each frame.
    // Pictures that change over time show up in the key as different contents.
    return {.parts = parts,
            .settings = scope.moment.settings,
            .place = place,
            .pictures = std::move(pictures),
            .time = needs.formulas ? std::optional(time) : std::nullopt,
            .content = {},
            .placement = {}};
}
bool same_parts(const KeptPartsContent& a, const KeptPartsContent& b) {
    // Parts are compared by value only if the pointers differ, and last, since that can be the
    // longest comparison.
    return a.time == b.time && a.settings == b.settings && a.place == b.place && a.pictures == b.pictures &&
           (a.parts == b.parts || *a.parts == *b.parts);
}

}  // namespace

Result<PlacedContent, EngineError> build_cloud_scene(const LayerScope& scope, const CheckedLayer& layer,
                                                     const PartNodes& parts, double time,
                                                     const PartsPlace& place) {
    LayerMemory& memory = scope.document.caches.layers[layer.layer->id];
    const PartNeeds needs = find_part_needs(*parts);
    // The pictures are loaded even if the kept content can be used, because the key can't be
    // compared without them.
    KeptPartsContent made = collect_parts_key(
        scope, parts, needs, TRY(load_part_pictures(scope, memory, needs, time)), time, place);
    if (memory.parts && same_parts(*memory.parts, made))
        return PlacedContent{memory.parts->content, memory.parts->placement};

    const PartResources resources = TRY(read_part_resources(scope, memory, *parts, made.pictures, time));
    const FrameSize canvas = scope.moment.settings.artboard;
    std::vector<SceneLayer> layers = TRY(draw_runs({resources, made.pictures, canvas, place}, *parts));
    // A single layer needs no group and keeps its own transform. An empty list goes to
    // group_layers too.
    SceneLayer drawn =
        layers.size() == 1 ? std::move(layers[0]) : TRY(group_layers(canvas, std::move(layers)));
    made.content = std::move(drawn.content);
    made.placement = drawn.transform;
    // Stored only after each step has succeeded, so an error leaves the previous key and content
    // in place.
    memory.parts = std::move(made);
    return PlacedContent{memory.parts->content, memory.parts->placement};
}

}  // namespace stage
