/*
 * Evaluates a layer's properties, works out its transform and then fills in a picture with the
 * content for its kind. Shapes, media, groups and nested artboards each have their own path, and
 * most of these read the transform or anchor that was set before. Layers within groups and
 * artboards are built one level deeper. Their contents go through a small store per layer, so that
 * an unchanged result keeps its old pointer and later comparisons can stop there.
 */
#include "stage-engine/scene/content.h"

#include <algorithm>

#include "base/match.h"
#include "stage-engine/document/media_frames.h"
#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/drawing/drawn.h"
#include "stage-engine/scene/drawing/shape_content.h"
#include "stage-engine/scene/evaluate.h"
#include "stage-engine/scene/space/clouds.h"

namespace stage {

namespace {

// Holds references, so it is valid only during the call that builds the layer. The functions below
// return no content but write it to `picture`.
struct ContentBuild {
    const LayerScope& scope;
    const CheckedLayer& layer;
    std::optional<double> source_time;
    double time;  // when the layer's properties and parts are sampled
    const EvaluatedLayerProps& props;
    LayerPicture& picture;

    LayerMemory& memory() const { return scope.document.caches.layers[layer.layer->id]; }
};

using Done = Result<void, EngineError>;

// Clouds are placed in space themselves, so the layer's position becomes a position there.
Result<Transform3DValues, EngineError> place_in_space(const ContentBuild& build) {
    const auto number = [&](std::string_view name) { return read_number_prop(build.props, name); };
    // The layer is flat, so it lies at depth 0, keeps a depth scale of 1 and turns only around the
    // z axis.
    return Transform3DValues{.position = {TRY(number("position.x")), TRY(number("position.y")), 0},
                             .anchor = {build.picture.anchor.x, build.picture.anchor.y, 0},
                             .scale = {TRY(number("scale.x")), TRY(number("scale.y")), 1},
                             .orientation = {},
                             .rotation = {0, 0, TRY(number("rotation"))}};
}

// Clouds are placed as the layer says already, so the drawings next to them must be as well.
Done show_parts_in_space(const ContentBuild& build, const PartNodes& parts, bool only_clouds) {
    LayerPicture& picture = build.picture;
    const Affine placed = picture.placed.transform;
    const PartsPlace place = {TRY(place_in_space(build)), placed};
    picture.content = TRY(build_cloud_scene(build.scope, build.layer, parts, build.time, place));
    if (only_clouds) {
        // The transform is already part of the content, so it is reset, and the anchor has to take
        // it on instead. A shift of (100, 50) turns an anchor of (10, 10) into (110, 60).
        picture.anchor = placed * picture.anchor;
        picture.placed.transform = {};
    } else if (placed.determinant() != 0) {
        // The layer's transform will be applied again later, and its inverse cancels that out. At
        // a scale of 2, the placement is halved here. A transform that flattens everything has no
        // inverse, so the placement is then left alone.
        picture.content.placement = inverse(placed) * picture.content.placement;
    }
    return {};
}

Done show_shape(const ContentBuild& build) {
    const PartNodes parts = TRY(evaluate_part_list(build.layer.parts, PartList::Shapes, build.time));
    const auto drawn = std::ranges::count_if(*parts, &PartNode::enabled);
    const auto clouds = std::ranges::count_if(
        *parts, [](const PartNode& part) { return part.enabled && part.kind == cloud_part_kind; });
    // Only enabled parts count. With three of them and one cloud, the drawings must be placed to
    // match the cloud; with clouds alone, the layer's transform can be dropped.
    if (clouds > 0) return show_parts_in_space(build, parts, clouds == drawn);
    build.picture.content = TRY(drawn > 0 ? build_cloud_scene(build.scope, build.layer, parts, build.time, {})
                                          : build_drawn_content(build.scope.document, build.props));
    return {};
}

Done show_media(const ContentBuild& build, std::string_view media) {
    double time = build.source_time.value_or(0);
    if (!build.source_time) {
        const double start = TRY(read_number_prop(build.props, "media.source_in"));
        const double speed = TRY(read_number_prop(build.props, "media.speed"));
        // With source_in 2, speed 0.5 and a layer that starts at 3, a local time of 7 gives 2 + 4
        // * 0.5 = 4. Before the layer's start, the time stays at source_in.
        time = start + std::max(build.scope.moment.local - build.layer.layer->range.start, 0.0) * speed;
    }
    MediaFrame frame = TRY(load_layer_media_frame(build.scope.document, media, time,
                                                  1 / largest_scale(build.picture.placed.transform)));
    build.picture.content = {std::move(frame.content)};
    build.picture.shown = frame.shown;
    return {};
}

Done show_group(const ContentBuild& build) {
    const LayerScope inner = {build.scope.document, build.scope.moment, build.scope.depth + 1};
    std::vector<SceneLayer> layers = TRY(build_layer_group(inner, &build.layer));
    SceneLayer group = TRY(group_layers(build.scope.moment.settings.artboard, std::move(layers)));
    // The group's transform says where its shifted layers belong, so it must be kept as the
    // placement of the content.
    build.picture.content = {keep_content(build.memory().group, std::move(group.content)), group.transform};
    return {};
}

Done show_artboard(const ContentBuild& build, std::string_view id) {
    ArtboardContext inner = build.scope.moment.context;
    inner.artboard = TRY(find_artboard(*inner.timeline, id));
    if (build.source_time) {
        // A given source time replaces the inner clock completely, so the offset collected so far
        // must not count as well.
        inner.frame = frame_at(build.scope.moment.settings.fps, *build.source_time);
        inner.time = *build.source_time;
        inner.offset = 0;
    } else {
        // Offsets add up through nested artboards: with 2 from outside and a layer that starts at
        // 3, it becomes 5.
        inner.offset += build.layer.layer->range.start;
    }
    build.picture.content = {TRY(
        build_artboard_content(build.scope.document, inner, build.scope.depth + 1, build.memory().group))};
    return {};
}

Done show_content(const ContentBuild& build) {
    return match(
        build.layer.layer->kind, [&](const layer_kind::Shape&) { return show_shape(build); },
        [&](const layer_kind::Media& shown) { return show_media(build, shown.media); },
        [&](const layer_kind::Group&) { return show_group(build); },
        [&](const layer_kind::Artboard& shown) { return show_artboard(build, shown.artboard); },
        [&](const layer_kind::Cloud&) -> Done { return invalid("구름은 3D 렌더러가 필요하다"); },
        [&](const auto&) -> Done {
            build.picture.content = TRY(build_drawn_content(build.scope.document, build.props));
            return {};
        });
}

}  // namespace

Result<std::optional<LayerPicture>, EngineError> build_layer_content(const LayerScope& scope,
                                                                     const CheckedLayer& layer,
                                                                     std::optional<double> source_time) {
    const double time =
        source_time && has_keys_in_source_time(layer.layer->kind) ? *source_time : scope.moment.local;
    const EvaluatedLayerProps props = TRY(evaluate_layer_props(scope.document, layer, time));
    LayerPicture picture = {
        .placed = TRY(compute_layer_transform(props)), .content = {}, .anchor = {}, .shown = {}};
    // Returns before any content is built, which spares the work for invisible layers. Layers used
    // as inputs are built regardless.
    if (!scope.as_input && picture.placed.invisible()) return std::nullopt;
    picture.anchor = {TRY(read_number_prop(props, "anchor.x")), 0};
    picture.anchor.y = TRY(read_number_prop(props, "anchor.y"));
    // The transform and anchor must be set by now, because building the content reads them and may
    // replace them.
    TRY(show_content({scope, layer, source_time, time, props, picture}));
    return picture;
}

bool part_tree_varies(const CheckedPartTree& tree) {
    // A disabled part hides its whole subtree, so nothing below it can make the result vary.
    if (!tree.part->enabled) return false;
    const PropValue* image = tree.part->props.get("image");
    const auto* name = image ? std::get_if<std::string>(image) : nullptr;
    return !tree.channels.empty() || tree.part->kind == "shape_expression" || (name && !name->empty()) ||
           std::ranges::any_of(tree.children, part_tree_varies);
}

ContentPtr keep_content(std::array<ContentPtr, 2>& kept, ContentPtr made) {
    for (const ContentPtr& known : kept)
        if (known && compare_contents(known, made)) return known;
    // The newest content moves to the front and the older of the two is dropped. After A and B,
    // another A returns the first A's pointer, but a new C leaves C and B. A match doesn't change
    // the order.
    kept[1] = std::exchange(kept[0], std::move(made));
    return kept[0];
}

}  // namespace stage
