/*
 * Turns runs of canvas items into layers for the engine. build walks a run in painting order,
 * collects what blends normally into vector layers and gives each group with mixing content layers
 * of its own; the functions that add these usually fit a sheet around the group and come back to
 * build one level deeper. Within a vector layer, build_list replaces groups that only the engine
 * can draw with pictures rendered beforehand. Both ways spend the same groups_left_ budget and
 * stop at max_levels. A sheet's view is shifted to its corner, so a layer drawn on it has to be
 * moved back by that corner.
 */
#include "design/preview/layer_builder.h"

#include <algorithm>
#include <deque>

#include "curve/rect.h"
#include "design/preview/effects.h"
#include "design/preview/vector_run.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/stages.h"

namespace app::preview {

using namespace stage;

namespace {

struct BlendName {
    std::string_view name;
    BlendMode mode;
};
// add_plain looks names up here and refuses any that is missing. NORMAL has to stay in the list,
// because a normal group still becomes a layer if something inside it mixes.
constexpr BlendName blend_names[] = {
    {"NORMAL", BlendMode::Normal},
    {"MULTIPLY", BlendMode::Multiply},
    {"SCREEN", BlendMode::Screen},
    {"OVERLAY", BlendMode::Overlay},
    {"DARKEN", BlendMode::Darken},
    {"COLOR_BURN", BlendMode::ColorBurn},
    {"LINEAR_BURN", BlendMode::LinearBurn},
    {"LIGHTEN", BlendMode::Lighten},
    {"COLOR_DODGE", BlendMode::ColorDodge},
    {"HARD_LIGHT", BlendMode::HardLight},
    {"DIFFERENCE", BlendMode::Difference},
    {"EXCLUSION", BlendMode::Exclusion},
    {"HUE", BlendMode::Hue},
    {"SATURATION", BlendMode::Saturation},
    {"COLOR", BlendMode::Color},
    {"LUMINOSITY", BlendMode::Luminosity},
    {"SOFT_LIGHT", BlendMode::SoftLightFigma},
    {"LINEAR_DODGE", BlendMode::LinearDodgeClamped},
};

SceneLayer group_layer(std::vector<SceneLayer> layers, PictureSize size) {
    return wrap_layer_content({GroupContent{size.width, size.height, std::move(layers)}});
}

bool is_plain_vector(const SceneLayer& layer) {
    return std::holds_alternative<VectorContent>(layer.content->kind) && layer.blend == BlendMode::Normal &&
           layer.opacity == 1;
}

Drawn<SceneLayer> attach(SceneLayer layer, Stages stages) {
    auto staged = attach_layer_stages(std::move(layer), std::move(stages));
    if (!staged) return refuse(fmt_engine_error(staged.error()));
    return *std::move(staged);
}

}  // namespace

const Group* scope_at(const CanvasItem& item, size_t level) {
    return level < item.scopes.size() ? item.scopes[level].get() : nullptr;
}

// ---- Levels

// Returns the end of the items from `first` on that are in the same groups up to `level`.
size_t LayerBuilder::find_end(Run run, size_t first, size_t level) const {
    // Compares pointers, as equal scopes share one Group. With the scopes [A, B], [A, C] and [A],
    // a search from the first item finds all three at level 0 but only the first at level 1.
    const auto groups = [&](size_t i) {
        const auto& scopes = items_.all[run[i]].scopes;
        return std::span(scopes).first(std::min(level + 1, scopes.size()));
    };
    size_t end = first + 1;
    while (end < run.size() && std::ranges::equal(groups(end), groups(first))) ++end;
    return end;
}

// Returns the items from `first` on that the matte cuts.
LayerBuilder::Run LayerBuilder::find_cut(Run run, size_t first, const Matte& matte, size_t level) const {
    // The source and the items it cuts are different groups that share ID and luma, and the cut
    // items must follow the source directly. For a matte that is not a source the result is empty.
    const auto is_cut = [&](uint32_t index) {
        const Group* group = scope_at(items_.all[index], level);
        const auto* by = group ? std::get_if<Matte>(&group->scope) : nullptr;
        return by && !by->source && by->id == matte.id && by->luma == matte.luma;
    };
    size_t end = first;
    while (matte.source && end < run.size() && is_cut(run[end])) ++end;
    return run.subspan(first, end - first);
}

Drawn<LayerBuilder::Layers> LayerBuilder::build(Run run, const Target& target) {
    if (target.level >= max_levels) return refuse("효과 중첩 한도");
    const auto mixes = [&](uint32_t index) {
        const auto& scopes = items_.all[index].scopes;
        return std::any_of(scopes.begin() + ptrdiff_t(std::min(target.level, scopes.size())), scopes.end(),
                           [](const GroupPtr& scope) { return scope->mixes; });
    };
    Layers layers;
    size_t drawn = 0;  // the items after it are drawings that still need a layer
    // Puts the drawings that are still waiting into one layer. It has to run before the layers of
    // a mixing group are added, so that what lies below is there to mix with.
    const auto add_drawings = [&](size_t end) -> Drawn<void> {
        if (drawn == end) return {};
        VectorContent content = {target.size.width, target.size.height, {}};
        TRY(build_list(content.items, run.subspan(drawn, end - drawn), target));
        layers.push_back(wrap_layer_content({std::move(content)}));
        return {};
    };
    // If only items 2 and 3 of the items 0 to 4 share a multiplying group, the result is three
    // layers: items 0 and 1, the group, and item 4. Groups without mixing content are passed over
    // and wait for add_drawings.
    for (size_t i = 0, end = 0; i < run.size(); i = end) {
        const Group* group = scope_at(items_.all[run[i]], target.level);
        end = group ? find_end(run, i, target.level) : i + 1;
        const Run members = run.subspan(i, end - i);
        const auto* matte = group ? std::get_if<Matte>(&group->scope) : nullptr;
        const Run cut = matte ? find_cut(run, end, *matte, target.level) : Run();
        end += cut.size();
        if (std::ranges::none_of(members, mixes) && std::ranges::none_of(cut, mixes)) continue;
        if (groups_left_-- == 0) return refuse("효과 레이어 한도 초과");
        TRY(add_drawings(i));
        TRY(matte ? add_matte(layers, *matte, members, cut, target) : add_group(layers, members, target));
        drawn = end;
    }
    TRY(add_drawings(run.size()));
    return layers;
}

Drawn<void> LayerBuilder::build_list(DrawList& list, Run run, const Target& target) {
    std::vector<const CanvasItem*> drawn;
    drawn.reserve(run.size());
    // A deque, because `drawn` points to its elements and they must not move as more are added.
    std::deque<CanvasItem> pictures;
    for (size_t i = 0; i < run.size();) {
        const CanvasItem& item = items_.all[run[i]];
        const auto needs_engine = [](const GroupPtr& scope) { return scope->needs_engine; };
        const auto inner = item.scopes.begin() + ptrdiff_t(std::min(target.level, item.scopes.size()));
        // Looks for the first group that needs the engine, since its picture includes all deeper
        // ones. Groups between the target's level and this one stay on as scopes of the picture
        // and are left to build_vector_run.
        const size_t level =
            size_t(std::find_if(inner, item.scopes.end(), needs_engine) - item.scopes.begin());
        if (level == item.scopes.size()) {
            drawn.push_back(&item);
            ++i;
            continue;
        }
        const size_t end = find_end(run, i, level);
        const auto* matte = std::get_if<Matte>(&item.scopes[level]->scope);
        const Run cut = matte ? find_cut(run, end, *matte, level) : Run();
        auto picture = TRY(draw_picture(run.subspan(i, end - i), cut, {target.view, target.size, level}));
        if (picture) drawn.push_back(&pictures.emplace_back(*std::move(picture)));
        i = end + cut.size();
    }
    return build_vector_run(list, drawn, target.level, target.view);
}

// Draws a group that only the engine can draw, and returns an item that shows the picture. Returns nothing if
// there is nothing to see.
Drawn<std::optional<CanvasItem>> LayerBuilder::draw_picture(Run group, Run cut, const Target& target) {
    if (target.level >= max_levels) return refuse("효과 중첩 한도");
    if (groups_left_-- == 0) return refuse("효과 레이어 한도 초과");
    const CanvasItem& first = items_.all[group.front()];
    const auto* matte = std::get_if<Matte>(&first.scopes[target.level]->scope);
    if (matte && cut.empty()) return std::nullopt;
    const Sheet sheet = fit_sheet(matte ? cut : group, target);
    if (sheet.empty()) return std::nullopt;
    // Takes the sheet's view and size but not its level, which is already one deeper: add_group
    // and add_matte work on the group at its own level.
    const Target own = {sheet.target.view, sheet.target.size, target.level};
    Layers layers;
    TRY(matte ? add_matte(layers, *matte, group, cut, own) : add_group(layers, group, own));
    if (layers.empty()) return std::nullopt;
    const Pixels pixels = TRY(render_engine_layers(tools_, std::move(layers), {0, 0, 0, 0}, own.size,
                                                   {.premultiplied = true, .final_quality = final_quality_}));

    const Point corner = {double(own.size.width), double(own.size.height)};
    // The shape is in the sheet's pixels, and the inverse view takes it to canvas units, shift
    // included. At a view scale of 2, a picture 200 pixels wide becomes 100 units wide.
    ShapeItem shape = {.path = rect_path({0, 0}, corner),
                       .stroke = {},
                       .brush = ImageBrush{shared_bytes(pixels), own.size.width, own.size.height},
                       .transform = inverse(own.view),
                       .brush_transform = {}};
    CanvasItem item;
    // Keeps only the scopes outside the group. The others are already in the picture and would be
    // applied twice.
    item.scopes.assign(first.scopes.begin(), first.scopes.begin() + ptrdiff_t(target.level));
    item.draws.push_back(std::make_shared<const ShapeItem>(std::move(shape)));
    return item;
}

// ---- Sheets

LayerBuilder::Sheet LayerBuilder::cut_sheet(const Box& seen, const Target& target, double margin) const {
    // Rounds outwards to whole pixels and cuts off what lies more than `margin` outside the
    // target. With a target 40 wide and no margin, a box from 10.4 to 50.2 gives a left edge of 10
    // and a width of 30.
    const double left = std::max(std::floor(seen.min.x), -margin),
                 top = std::max(std::floor(seen.min.y), -margin);
    const double width = std::min(std::ceil(seen.max.x), target.size.width + margin) - left,
                 height = std::min(std::ceil(seen.max.y), target.size.height + margin) - top;
    if (!(width > 0 && height > 0)) return {};
    return {{Affine::translate({-left, -top}) * target.view,
             {uint32_t(width), uint32_t(height)},
             target.level + 1},
            {left, top}};
}

LayerBuilder::Sheet LayerBuilder::fit_sheet(Run group, const Target& target, double margin) const {
    // An item on a plane is positioned in the plane's units.
    const auto outer = std::span(items_.all[group.front()].scopes).first(target.level);
    // find_end only joins items with the same outer scopes, so the first item stands for its
    // group. A plane at the target's own level does not count: seen from outside, its items are
    // measured by the area it covers on the canvas.
    const bool on_plane =
        std::ranges::any_of(outer, [](const GroupPtr& scope) { return scope->shown.has_value(); });
    Box seen;
    for (const uint32_t index : group) {
        const CanvasItem& item = items_.all[index];
        seen.add(map_box(target.view, on_plane ? item.on_plane : item.bounds));
    }
    constexpr Point slack = {2, 2};
    return cut_sheet({seen.min - slack, seen.max + slack}, target, margin);
}

Drawn<LayerBuilder::Sheet> LayerBuilder::fit_effect(const Effect& effect, Run group,
                                                    const Target& target) const {
    const double scale = view_scale(target.view);
    if (effect.backdrop) {
        // Includes the surroundings that a blur or the edge of the glass reads. Close up these become so
        // large that drawing would take too long, so less of them is used.
        const auto& [radius, rect, ramp, glass] = *effect.backdrop;
        // Four times the target's area, so 2,000,000 pixels for a target of 1000 by 500, before
        // the limits on both sides apply. The 64-bit factor comes first so that the product
        // doesn't overflow in 32 bits.
        const uint64_t enough =
            std::clamp<uint64_t>(uint64_t(4) * target.size.width * target.size.height, 1 << 20, max_area);
        const Box seen = map_box(target.view, rect);
        double reach =
            std::clamp(std::ceil(scale * (glass ? glass->depth : 2 * radius)) + 2, 2.0, double(max_side));
        Sheet sheet = cut_sheet(seen, target, reach);
        // The loop below halves the reach until the sheet fits, for example from 42 to 21, 10, 5,
        // 2, 1 and 0.
        const auto is_large = [&](uint64_t most) {
            const auto [width, height] = sheet.target.size;
            return std::max(width, height) > max_side || uint64_t(width) * height > most;
        };
        while (is_large(enough) && reach > 0) sheet = cut_sheet(seen, target, reach = std::floor(reach / 2));
        // With no reach left the sheet may still be larger than `enough`; only the hard limits
        // refuse it.
        if (is_large(max_area)) return refuse("배경 흐림 영역 한도");
        return sheet;
    }
    const double border = std::ceil(scale * TRY(check_effect_scope(effect)));
    if (border > max_effect_length) return refuse("효과 여백 한도 초과");
    // Assumes the whole target with the margin that fit_sheet gets on both sides, so the answer
    // does not depend on where the items lie. 1000 by 800 pixels with a border of 50 make 1104 by
    // 904.
    const double width = target.size.width + 2 * border + 4, height = target.size.height + 2 * border + 4;
    if (std::max(width, height) > max_side || width * height > 24'000'000) return refuse("효과 영역 한도");
    return fit_sheet(group, target, border + 2);
}

// Draws the group's items as one layer of the sheet.
Drawn<SceneLayer> LayerBuilder::draw_sheet(Run group, const Sheet& sheet) {
    Layers inner = TRY(build(group, sheet.target));
    // Several layers need a group, so that opacity, blending and stages act on them as one
    // picture; a single plain one can carry these itself.
    if (inner.size() == 1 && is_plain_vector(inner.front())) return std::move(inner.front());
    return group_layer(std::move(inner), sheet.target.size);
}

// ---- Groups

Drawn<void> LayerBuilder::add_group(Layers& layers, Run group, const Target& target) {
    const Group& scope = *scope_at(items_.all[group.front()], target.level);
    if (const auto* effect = std::get_if<EffectGroup>(&scope.scope))
        return add_effect(layers, effect->fx, group, target);
    if (const auto* plane = std::get_if<Plane>(&scope.scope)) return add_plane(layers, *plane, group, target);
    if (std::holds_alternative<Depth>(scope.scope)) return add_depth(layers, group, target);
    // Unlike in build, the group's own scope is left out: what matters here is whether something
    // inside the clip mixes.
    const auto mixes = [&](uint32_t index) {
        const auto inner = std::span(items_.all[index].scopes).subspan(target.level + 1);
        return std::ranges::any_of(inner, [](const GroupPtr& scope) { return scope->mixes; });
    };
    if (std::holds_alternative<Clip>(scope.scope) && std::ranges::any_of(group, mixes))
        return add_open_clip(layers, std::get<PushClip>(*scope.push), group, target);
    return add_plain(layers, scope, group, target);
}

Drawn<void> LayerBuilder::add_plain(Layers& layers, const Group& scope, Run group, const Target& target) {
    const Sheet sheet = fit_sheet(group, target);
    if (sheet.empty()) return {};
    SceneLayer layer = TRY(draw_sheet(group, sheet));
    if (const auto* opacity = std::get_if<Opacity>(&scope.scope)) layer.opacity = opacity->opacity;
    if (const auto* blend = std::get_if<Blend>(&scope.scope)) {
        const auto found = std::ranges::find(blend_names, blend->mode, &BlendName::name);
        if (found == std::end(blend_names)) return refuse("레이어 혼합 모드 오류");
        layer.blend = found->mode;
    }
    if (std::holds_alternative<Clip>(scope.scope)) {
        const auto& clip = std::get<PushClip>(*scope.push);
        PathMask mask{.path = clip.path, .rule = clip.fill_rule, .mode = 0};
        // Maps the clip from its own units to the canvas and on to the sheet's pixels, in which
        // the layer is drawn.
        mask.path.transform(sheet.target.view * clip.transform);
        Stages stages;
        stages.masks = std::make_shared<const MaskSet>(MaskSet{{}, {}, {std::move(mask)}});
        layer = TRY(attach(std::move(layer), std::move(stages)));
    }
    layer.transform = Affine::translate(sheet.corner);
    layers.push_back(std::move(layer));
    return {};
}

// Clips each layer by itself, because layers that mix with what lies below must still see what is outside the
// clip.
Drawn<void> LayerBuilder::add_open_clip(Layers& layers, const PushClip& clip, Run group,
                                        const Target& target) {
    // Drawn at the target's size and view rather than on a sheet, because the layers below are
    // built for the target itself.
    const DrawList shape = {FillItem{clip.path, target.view * clip.transform, {1, 1, 1, 1}, clip.fill_rule}};
    const SceneLayer cut = wrap_layer_content({VectorContent{target.size.width, target.size.height, shape}});
    for (SceneLayer& layer : TRY(build(group, {target.view, target.size, target.level + 1}))) {
        // The existing stages are taken out, extended by the clip and attached again to the bare
        // content. If the content stayed wrapped, they would be applied twice.
        Stages stages = stages_of(*layer.content);
        stages.mattes.push_back({cut, MatteMode::Alpha});
        if (const auto* staged = std::get_if<StagedContent>(&layer.content->kind))
            layer.content = staged->inner;
        layers.push_back(TRY(attach(std::move(layer), std::move(stages))));
    }
    return {};
}

Drawn<void> LayerBuilder::add_effect(Layers& layers, const Effect& effect, Run group, const Target& target) {
    const Sheet sheet = TRY(fit_effect(effect, group, target));
    if (sheet.empty()) return {};
    Stages stages;
    // Uses the sheet's view, not the target's, so that the effect matches content that has been
    // shifted by the corner.
    stages.effects = TRY(build_effect_nodes(effect, sheet.target.view));
    SceneLayer layer = TRY(attach(TRY(draw_sheet(group, sheet)), std::move(stages)));
    layer.opacity = effect.opacity;
    layer.transform = Affine::translate(sheet.corner);
    layers.push_back(std::move(layer));
    return {};
}

Drawn<void> LayerBuilder::add_matte(Layers& layers, const Matte& matte, Run source, Run cut,
                                    const Target& target) {
    if (cut.empty()) return {};
    const Sheet behind = fit_sheet(source, target), sheet = fit_sheet(cut, target);
    if (behind.empty() || sheet.empty()) return {};
    SceneLayer by = TRY(draw_sheet(source, behind));
    by.transform = Affine::translate(behind.corner);
    Stages stages;
    // A luma matte gets two entries, since the alpha one is added in either case. This one has to
    // copy `by` before the line below moves it away.
    if (matte.luma) stages.mattes.push_back({by, MatteMode::Luma});
    stages.mattes.push_back({std::move(by), MatteMode::Alpha});
    SceneLayer layer = TRY(attach(TRY(draw_sheet(cut, sheet)), std::move(stages)));
    layer.transform = Affine::translate(sheet.corner);
    layers.push_back(std::move(layer));
    return {};
}

}  // namespace app::preview
