#include "design/preview/layer_builder.h"

#include <algorithm>

#include "design/preview/effects.h"
#include "design/preview/vector_run.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/stages.h"

namespace app::preview {

using namespace stage;

namespace {

constexpr size_t max_levels = 13;
constexpr double max_side = 8192;

struct BlendName {
    std::string_view name;
    BlendMode mode;
};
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

Affine moved(const Affine& view, Point by) {
    return Affine::translate(by) * view;
}

}  // namespace

// ---- Levels

Drawn<std::vector<SceneLayer>> LayerBuilder::build(Run run, const Affine& view, PictureSize target,
                                                   size_t level) {
    if (level >= max_levels) return refuse("효과 중첩 한도");
    Layers layers;
    size_t begin = 0;  // of the vectors that wait for their layer
    const auto scope_at = [&](size_t i) -> const Group* {
        const auto& scopes = items_.all[run[i]].scopes;
        return level < scopes.size() ? scopes[level].get() : nullptr;
    };
    for (size_t i = 0; i < run.size();) {
        const Group* scope = scope_at(i);
        size_t end = i + 1;
        while (scope && end < run.size() && scope_at(end) == scope) ++end;
        const auto needs_engine = [&](uint32_t index) {
            return items_.all[index].engine_level.value_or(0) >= level && items_.all[index].engine_level;
        };
        const Run group = run.subspan(i, end - i);
        if (!scope || std::ranges::none_of(group, needs_engine)) {
            i = end;
            continue;
        }
        if (groups_left_-- == 0) return refuse("효과 레이어 한도 초과");
        TRY(add_vectors(layers, run.subspan(begin, i - begin), view, target, level));
        i = begin = end;
        const Matte* matte = std::get_if<Matte>(&scope->scope);
        if (!matte) {
            TRY(add_group(layers, group, view, target, level));
            continue;
        }
        if (!matte->source) continue;  // it has no source
        const auto is_target = [&](size_t k) {
            const Group* other = scope_at(k);
            const Matte* cut = other ? std::get_if<Matte>(&other->scope) : nullptr;
            return cut && !cut->source && cut->id == matte->id && cut->luma == matte->luma;
        };
        while (end < run.size() && is_target(end)) ++end;
        const Run targets = run.subspan(i, end - i);
        i = begin = end;
        TRY(add_matte(layers, *matte, group, targets, view, target, level));
    }
    TRY(add_vectors(layers, run.subspan(begin), view, target, level));
    return layers;
}

Drawn<void> LayerBuilder::add_vectors(Layers& layers, Run run, const Affine& view, PictureSize target,
                                      size_t level) {
    if (run.empty()) return {};
    DrawList list = TRY(build_vector_run(items_, run, level, view));
    layers.push_back(wrap_layer_content({VectorContent{target.width, target.height, std::move(list)}}));
    return {};
}

// ---- Sheets

LayerBuilder::Sheet LayerBuilder::fit_sheet(Run group, const Affine& view, PictureSize target, size_t level,
                                            double margin) const {
    // What lies on a plane has its place there.
    const auto outer = std::span(items_.all[group.front()].scopes).first(level);
    const bool on_plane =
        std::ranges::any_of(outer, [](const GroupPtr& scope) { return scope->shown.has_value(); });
    Box seen;
    for (const uint32_t index : group) {
        const CanvasItem& item = items_.all[index];
        seen.add(map_box(view, on_plane ? item.on_plane : item.bounds));
    }
    const auto cut = [&](double from, double to, uint32_t side) {
        return std::pair(std::max(std::floor(from) - 2, -margin), std::min(std::ceil(to) + 2, side + margin));
    };
    const auto [left, right] = cut(seen.min.x, seen.max.x, target.width);
    const auto [top, bottom] = cut(seen.min.y, seen.max.y, target.height);
    if (!(left < right && top < bottom)) return {};
    return {moved(view, {-left, -top}), {left, top}, {uint32_t(right - left), uint32_t(bottom - top)}};
}

// The group's items one level deeper, as one layer of the sheet.
Drawn<SceneLayer> LayerBuilder::draw_sheet(Run group, const Sheet& sheet, size_t level) {
    Layers inner = TRY(build(group, sheet.view, sheet.size, level + 1));
    if (inner.size() == 1 && is_plain_vector(inner.front())) return std::move(inner.front());
    return group_layer(std::move(inner), sheet.size);
}

// ---- Groups

Drawn<void> LayerBuilder::add_group(Layers& layers, Run group, const Affine& view, PictureSize target,
                                    size_t level) {
    const Group& scope = *items_.all[group.front()].scopes[level];
    if (const auto* effect = std::get_if<EffectGroup>(&scope.scope))
        return add_effect(layers, effect->fx, group, view, target, level);
    if (const auto* plane = std::get_if<Plane>(&scope.scope))
        return add_plane(layers, *plane, group, view, target, level);
    if (std::holds_alternative<Depth>(scope.scope)) return add_depth(layers, group, view, target, level);
    const auto mixes = [&](uint32_t index) {
        return std::ranges::any_of(std::span(items_.all[index].scopes).subspan(level + 1),
                                   [](const GroupPtr& inner) { return inner->mixes; });
    };
    if (std::holds_alternative<Clip>(scope.scope) && std::ranges::any_of(group, mixes))
        return add_open_clip(layers, scope, group, view, target, level);
    return add_plain(layers, scope, group, view, target, level);
}

Drawn<void> LayerBuilder::add_plain(Layers& layers, const Group& scope, Run group, const Affine& view,
                                    PictureSize target, size_t level) {
    const Sheet sheet = fit_sheet(group, view, target, level);
    if (sheet.empty()) return {};
    SceneLayer layer = TRY(draw_sheet(group, sheet, level));
    if (const auto* opacity = std::get_if<Opacity>(&scope.scope)) layer.opacity = opacity->opacity;
    if (const auto* blend = std::get_if<Blend>(&scope.scope)) {
        const auto found = std::ranges::find(blend_names, blend->mode, &BlendName::name);
        if (found == std::end(blend_names)) return refuse("레이어 혼합 모드 오류");
        layer.blend = found->mode;
    }
    if (std::holds_alternative<Clip>(scope.scope)) {
        const auto* clip = scope.push ? std::get_if<PushClip>(&*scope.push) : nullptr;
        if (!clip) return refuse("클립 누락");
        PathMask mask{.path = clip->path, .rule = clip->fill_rule, .mode = 0};
        mask.path.transform(sheet.view * clip->transform);
        Stages stages;
        stages.masks = std::make_shared<const MaskSet>(MaskSet{{}, {}, {std::move(mask)}});
        layer = TRY(attach(std::move(layer), std::move(stages)));
    }
    layer.transform = Affine::translate(sheet.corner);
    layers.push_back(std::move(layer));
    return {};
}

// What mixes with things below must still see those outside of the clip: so each layer is cut by itself.
Drawn<void> LayerBuilder::add_open_clip(Layers& layers, const Group& scope, Run group, const Affine& view,
                                        PictureSize target, size_t level) {
    const auto& clip = std::get<PushClip>(*scope.push);
    const DrawList shape = {FillItem{clip.path, view * clip.transform, {1, 1, 1, 1}, clip.fill_rule}};
    const SceneLayer cut = wrap_layer_content({VectorContent{target.width, target.height, shape}});
    for (SceneLayer& layer : TRY(build(group, view, target, level + 1))) {
        Stages stages = stages_of(*layer.content);
        stages.mattes.push_back({cut, MatteMode::Alpha});
        if (const auto* staged = std::get_if<StagedContent>(&layer.content->kind))
            layer.content = staged->inner;
        layers.push_back(TRY(attach(std::move(layer), std::move(stages))));
    }
    return {};
}

Drawn<void> LayerBuilder::add_effect(Layers& layers, const Effect& effect, Run group, const Affine& view,
                                     PictureSize target, size_t level) {
    const double scale = view_scale(view);
    Sheet sheet;
    if (effect.backdrop) {
        // Only what is seen, and what that is made of.
        const Backdrop& backdrop = *effect.backdrop;
        const double reach = std::ceil(scale * (2 * backdrop.radius +
                                                (backdrop.glass ? std::abs(backdrop.glass->depth) : 0))) +
                             2;
        const Box box = map_box(view, backdrop.rect);
        const double left = std::max(std::floor(box.min.x), -reach),
                     top = std::max(std::floor(box.min.y), -reach);
        const double right = std::min(std::ceil(box.max.x), target.width + reach),
                     bottom = std::min(std::ceil(box.max.y), target.height + reach);
        if (!(left < right && top < bottom)) return {};
        if (right - left > max_side || bottom - top > max_side ||
            (right - left) * (bottom - top) > 12'000'000)
            return refuse("배경 흐림 영역 한도");
        sheet = {moved(view, {-left, -top}), {left, top}, {uint32_t(right - left), uint32_t(bottom - top)}};
    } else {
        const double border = std::ceil(scale * TRY(check_effect_scope(effect)));
        if (border > max_effect_length) return refuse("효과 여백 한도 초과");
        const double width = target.width + 2 * border + 4, height = target.height + 2 * border + 4;
        if (width > max_side || height > max_side || width * height > 24'000'000)
            return refuse("효과 영역 한도");
        sheet = fit_sheet(group, view, target, level, border + 2);
        if (sheet.empty()) return {};
    }
    SceneLayer layer = TRY(draw_sheet(group, sheet, level));
    Stages stages;
    stages.effects = TRY(build_effect_nodes(effect, sheet.view));
    layer = TRY(attach(std::move(layer), std::move(stages)));
    layer.opacity = effect.opacity;
    layer.transform = Affine::translate(sheet.corner);
    layers.push_back(std::move(layer));
    return {};
}

Drawn<void> LayerBuilder::add_matte(Layers& layers, const Matte& matte, Run source, Run targets,
                                    const Affine& view, PictureSize target, size_t level) {
    if (targets.empty()) return {};
    const Sheet cut = fit_sheet(source, view, target, level), shown = fit_sheet(targets, view, target, level);
    if (cut.empty() || shown.empty()) return {};
    SceneLayer by = TRY(draw_sheet(source, cut, level));
    by.transform = Affine::translate(cut.corner);
    SceneLayer layer = group_layer({TRY(draw_sheet(targets, shown, level))}, shown.size);
    Stages stages;
    if (matte.luma) stages.mattes.push_back({by, MatteMode::Luma});
    stages.mattes.push_back({std::move(by), MatteMode::Alpha});
    layer = TRY(attach(std::move(layer), std::move(stages)));
    layer.transform = Affine::translate(shown.corner);
    layers.push_back(std::move(layer));
    return {};
}

}  // namespace app::preview
