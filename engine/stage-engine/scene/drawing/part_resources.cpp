/*
 * Finds, loads and prepares what shape parts refer to. find_part_needs collects the IDs of
 * pictures, load_part_pictures turns them into contents, and read_part_resources turns these into
 * pixels and samples the formula paths. The functions share the layer's memory of pictures:
 * loading reads the previous sources from it, and read_part_resources then updates it, so loading
 * must come first. Unchanged pictures keep their object, which lets later steps compare pointers
 * instead of pixels.
 */
#include "stage-engine/scene/drawing/part_resources.h"

#include "base/parallel.h"
#include "stage-anim/expr/expr.h"
#include "stage-anim/sample/checked.h"
#include "stage-engine/document/media_frames.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/evaluate.h"
#include "stage-shape/tree.h"

namespace stage {

namespace {

// Visits the part and all parts below it that are drawn.
template <class Visit>
Result<void, EngineError> visit_enabled(std::span<const PartNode> parts, const Visit& visit) {
    for (const PartNode& part : parts) {
        // Skips the children too, so an enabled part below a disabled one isn't visited.
        if (!part.enabled) continue;
        TRY(visit(part));
        TRY(visit_enabled(part.children, visit));
    }
    return {};
}

// ---- Formulas

struct PathFormulas {
    AnimExpr x, y;
    ExprEnv env;
};

constexpr double max_path_coordinate = 1e8;

// Evaluates both formulas for one point. The index is only used to say in the error which point
// failed.
Result<Point, ShapeError> path_point(const PathFormulas& formulas, size_t index) {
    const auto at = [&](const AnimExpr& formula) -> Result<double, AnimError> {
        TRY(check_sample_time(formulas.env.t));
        const double value = TRY(eval_anim_expr(formula, formulas.env));
        if (!std::isfinite(value)) return refuse(AnimError::NotFinite{formulas.env.t});
        return value;
    };
    // If x fails, its error is passed on as y, so the one check below covers both formulas and y
    // isn't evaluated in vain.
    const Result<double, AnimError> x = at(formulas.x), y = x ? at(formulas.y) : x;
    if (!y) return fail(ShapeError::ExpressionPoint{index, fmt_anim_error(y.error())});
    if (std::max(std::abs(*x), std::abs(*y)) > max_path_coordinate)
        return fail(ShapeError("식 경로 좌표 범위"));
    return Point{*x, *y};
}

// Handles are a sixth as long as the line between both neighbours. The ends of an open path have only one.
void smooth_path(PathValue& path) {
    const size_t count = path.points.size();
    // Only positions are read and only handles written, so the path can be changed in place. With
    // neighbours at x = 0 and x = 60, the handles reach 10 to either side.
    for (size_t i = 0; i < count; ++i) {
        const bool first = !path.closed && i == 0, last = !path.closed && i + 1 == count;
        // An open end uses itself as its missing neighbour. Adding count - 1 instead of
        // subtracting 1 keeps the unsigned index from wrapping below zero at the first point.
        const Point before = path.points[first ? i : (i + count - 1) % count].pos;
        const Point after = path.points[last ? i : (i + 1) % count].pos;
        const Point handle = (after - before) * (1.0 / 6);
        if (!first) path.points[i].handle_in = -handle;
        if (!last) path.points[i].handle_out = handle;
    }
}

// Places the points by evaluating the formulas of x and y at one time, while `value` in their
// environment runs along the path.
Result<PathValue, EngineError> sample_path(const PartNode& part, FpsParts fps, double time) {
    const ExpressionPathSettings settings = TRY(read_expression_path(part));
    const auto parse = [](std::string_view text) -> Result<AnimExpr, EngineError> {
        Result<AnimExpr, MotionError> formula = parse_anim_expr(text);
        if (!formula) return fail(AnimError(formula.error()));
        return *std::move(formula);
    };
    PathFormulas formulas = {
        .x = TRY(parse(settings.x)), .y = {}, .env = {.t = time, .fps = fps.per_second()}};
    formulas.y = TRY(parse(settings.y));
    PathValue path = {.closed = settings.closed, .points = std::vector<PathPoint>(settings.samples)};
    // A closed path leaves out the value 1, which would be one step past its last point: 4 samples
    // give 0, 0.25, 0.5 and 0.75. An open path includes both ends: 5 samples give 0, 0.25, 0.5,
    // 0.75 and 1.
    const double steps = settings.closed ? settings.samples : settings.samples - 1;
    for (size_t i = 0; i < path.points.size(); ++i) {
        formulas.env.value = double(i) / steps;
        path.points[i].pos = TRY(path_point(formulas, i));
    }
    if (settings.smooth) smooth_path(path);
    return path;
}

// ---- Pictures

Result<ShapePicture, EngineError> premultiply(const PictureContent& shown) {
    // Expects four bytes per pixel with alpha last, and no padding between rows.
    const PixelBytes from = TRY(shown.picture.media_pixels());
    const size_t rows = shown.picture.height(), row = size_t(shown.picture.width()) * 4;
    auto pixels = std::make_shared<std::vector<uint8_t>>(rows * row);
    // Each range writes only its own rows of the output, so the ranges need no locking.
    parallel_ranges(rows, 64, [&](size_t begin, size_t end) {
        const uint8_t* in = from.get() + begin * row;
        uint8_t* out = pixels->data() + begin * row;
        for (size_t i = 0; i < (end - begin) * row; i += 4) {
            const uint32_t alpha = in[i + 3];
            // Adding 127 rounds to the nearest value: 200 at alpha 128 gives 25727 / 255 = 100. At
            // alpha 255 the colour stays exactly the same.
            for (size_t c = 0; c < 3; ++c) out[i + c] = uint8_t((in[i + c] * alpha + 127) / 255);
            out[i + 3] = uint8_t(alpha);
        }
    });
    return ShapePicture{std::move(pixels), shown.picture.width(), shown.picture.height()};
}

// The vector starts out as zeros, so the picture is fully transparent. The cast makes the product
// size_t, since 32 bits could overflow.
ShapePicture blank_picture(FrameSize size) {
    return {std::make_shared<const std::vector<uint8_t>>(size_t(size.width) * size.height * 4), size.width,
            size.height};
}

// Evaluates the artboard in the same timeline and scene as the layer, but at the given time and
// one level deeper, so that nesting is counted.
Result<ContentPtr, EngineError> show_artboard(const LayerScope& scope, LayerMemory& memory,
                                              const DocArtboard& artboard, double time) {
    const ArtboardContext& outer = scope.moment.context;
    const ArtboardContext inner = {.timeline = outer.timeline,
                                   .scene = outer.scene,
                                   .artboard = &artboard,
                                   .frame = frame_at(scope.moment.settings.fps, time),
                                   .time = time};
    const auto shown = memory.pictures.find(artboard.id);
    // A local copy: it offers the previous content for reuse, while the memory itself is only
    // changed by read_part_resources.
    std::array<ContentPtr, 2> kept = {shown == memory.pictures.end() ? nullptr : shown->second.source};
    return build_artboard_content(scope.document, inner, scope.depth + 1, kept);
}

}  // namespace

PartNeeds find_part_needs(std::span<const PartNode> parts) {
    PartNeeds needs;
    (void)visit_enabled(parts, [&](const PartNode& part) -> Result<void, EngineError> {
        needs.formulas |= part.kind == "shape_expression";
        const PropValue* image = part.props.get("image");
        // An image property that isn't text, or is empty, refers to nothing. The set keeps an ID
        // used by several parts once.
        const auto* name = image ? std::get_if<std::string>(image) : nullptr;
        if (name && !name->empty()) needs.pictures.insert(*name);
        return {};
    });
    return needs;
}

Result<PartPictures, EngineError> load_part_pictures(const LayerScope& scope, LayerMemory& memory,
                                                     const PartNeeds& needs, double time) {
    PartPictures pictures;
    for (const std::string& id : needs.pictures) {
        // Artboards are looked up first, so an ID is only loaded as media if no artboard has it.
        const DocArtboard* artboard = find_artboard(*scope.document.checked->version, id);
        ContentPtr content = artboard ? TRY(show_artboard(scope, memory, *artboard, time))
                                      : TRY(load_layer_media_frame(scope.document, id, time)).content;
        const auto kept = memory.pictures.find(id);
        // Equal content is replaced by the previous object, so the pointer checks in
        // read_part_resources and in the key of the parts recognise it as unchanged.
        const bool same = kept != memory.pictures.end() && compare_contents(kept->second.source, content);
        pictures.emplace(id, same ? kept->second.source : std::move(content));
    }
    return pictures;
}

Result<PartResources, EngineError> read_part_resources(const LayerScope& scope, LayerMemory& memory,
                                                       std::span<const PartNode> parts,
                                                       const PartPictures& pictures, double time) {
    const BuildSettings& settings = scope.moment.settings;
    PartResources resources = {.gamma = settings.space == WorkingSpace::Gamma};
    TRY(visit_enabled(parts, [&](const PartNode& part) -> Result<void, EngineError> {
        if (part.kind == "shape_expression")
            resources.expression_paths.insert_or_assign(part.id, TRY(sample_path(part, settings.fps, time)));
        return {};
    }));
    // Forgets pictures that the parts no longer use, so their pixels don't pile up.
    std::erase_if(memory.pictures, [&](const auto& kept) { return !pictures.contains(kept.first); });
    for (const auto& [id, content] : pictures) {
        KeptPicture& kept = memory.pictures[id];
        const auto* shown = std::get_if<PictureContent>(&content->kind);
        const FrameSize size = measure_layer_node(*content);
        // A new entry has no source yet, so its pixels are always computed. Later this only
        // happens when the source is another object, as premultiplying touches every pixel.
        if (shown && kept.source != content) kept.pixels = TRY(premultiply(*shown));
        // Other content has no pixels yet, and only its size matters here. For artboards,
        // compose_draw_list puts in the rendered pixels later.
        if (!shown && FrameSize{kept.pixels.width, kept.pixels.height} != size)
            kept.pixels = blank_picture(size);
        // Must come after the comparison above, which needs the previous source. If premultiplying
        // fails, the old source remains and the next call tries again.
        kept.source = content;
        resources.pictures.emplace(id, kept.pixels);
    }
    return resources;
}

}  // namespace stage
