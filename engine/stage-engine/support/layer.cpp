// Checks each layer and its references to others.
#include <algorithm>
#include <ranges>

#include "base/message.h"
#include "stage-engine/scene/space/clouds.h"
#include "stage-engine/support/rules.h"
#include "stage-engine/support/support.h"
#include "stage-kinds/effects.h"

namespace stage {
namespace {

// The view refers to `parts`, so the vector must outlive it.
auto enabled(const std::vector<Part>& parts) {
    return std::views::filter(parts, &Part::enabled);
}

bool has_enabled_part(const DocLayer& layer, PartList list, auto&& matches) {
    auto parts = layer.parts.find(list);
    return parts != layer.parts.end() && std::ranges::any_of(enabled(parts->second), matches);
}

// An adjustment is enough on its own, while parts count only if enabled. Shapes, animators and
// modifiers count only if they are clouds.
bool mixes_continuous_raster(const DocLayer& layer) {
    auto any = [](const Part&) { return true; };
    auto is_cloud = [](const Part& part) { return part.kind == cloud_part_kind; };
    return layer.continuous_raster && (layer.adjustment || has_enabled_part(layer, PartList::Effects, any) ||
                                       has_enabled_part(layer, PartList::Masks, any) ||
                                       has_enabled_part(layer, PartList::Shapes, is_cloud) ||
                                       has_enabled_part(layer, PartList::Animators, is_cloud) ||
                                       has_enabled_part(layer, PartList::Modifiers, is_cloud));
}

// True for a group that has no picture of its own.
bool is_pass_through(const DocVersion& document, std::string_view id) {
    // An id that finds no layer gives false, so a missing source isn't reported as a pass-through
    // group.
    const DocLayer* layer = find_layer(document, id);
    return layer && layer_type(layer->kind) == LayerType::Group && !group_needs_surface(*layer);
}

// False for groups and still images. Media that can't be found count as having a time, so they
// cause no issue about time settings.
bool has_own_time(const DocVersion& document, const DocLayer& layer) {
    if (layer_type(layer.kind) == LayerType::Group) return false;
    auto* shown = std::get_if<layer_kind::Media>(&layer.kind);
    const DocMedia* media = shown ? find_media(document, shown->media) : nullptr;
    return !media || media->kind != MediaKind::Image;
}

// Any name with one of these prefixes passes, whether or not such a kind exists.
bool is_supported_kind(std::string_view kind) {
    return kind.starts_with("sim_") || kind == "shape" || kind.starts_with("shape_") || kind == "path_mask" ||
           kind == cloud_part_kind || find_effect_def(kind);
}

}  // namespace

std::string unsupported(std::string_view feature) {
    return fill("아직 지원하지 않음. {}", feature);
}

// Fails whatever the source, so a caller that asks for its colours gets this message instead of a
// picture.
Result<LinearPicture, SimError> cpu_colour_source_unsupported(std::string_view) {
    return sim_fail("아직 지원하지 않음. 원본의 CPU 색을 읽는 입자 효과");
}

// Goes on after each problem, so one layer may get several issues. They carry the layer's id,
// except that an unsupported part is reported under its own. `draft.checked` must be set even if
// the draft has a fault.
void check_layer_support(Issues& issues, const DocVersion& document, const DocArtboard& artboard,
                         const LayerDraft& draft) {
    const DocLayer& layer = *draft.checked->layer;
    auto refuse = [&](std::string message) { push_error(issues, layer.id, {}, std::move(message)); };

    if (mixes_continuous_raster(layer)) {
        refuse(unsupported("연속 래스터화와 같은 레이어의 조정·효과·경로 마스크·3D 구름"));
    }
    const LayerType type = layer_type(layer.kind);
    if (type == LayerType::Cloud) refuse(unsupported("cloud 레이어"));
    if (type == LayerType::Group && layer.adjustment) refuse(unsupported("그룹 조정"));
    auto shows_nothing = [&](const Clip& clip) { return is_pass_through(document, clip.layer); };
    if (std::ranges::any_of(layer.clips, shows_nothing)) {
        refuse(unsupported("통과 그룹을 클립 원본으로 쓰기(그룹에 isolate를 켠다)"));
    }
    // A fault in the time settings takes the place of the test below, so a layer gets at most one
    // of these two issues.
    if (draft.time_fault) {
        refuse(fmt_engine_error(*draft.time_fault));
    } else if (draft.checked->time && !has_own_time(document, layer)) {
        refuse(unsupported("그룹 또는 정지 이미지의 시간 설정"));
    }
    bool has_parts = false;
    for (const auto& [list, parts] : layer.parts) {
        // Disabled parts count too, so a layer that has only those can still reach
        // check_parts_support.
        has_parts |= !parts.empty();
        for (const Part& part : enabled(parts)) {
            if (is_supported_kind(part.kind)) continue;
            push_error(issues, part.id, {}, unsupported(fill("레이어 {}의 부품 {}", layer.id, part.kind)));
        }
    }
    // Simulations refer to other layers.
    const bool must_check_parts =
        !draft.is_known || has_enabled_part(layer, PartList::Effects,
                                            [](const Part& part) { return part.kind.starts_with("sim_"); });
    // Known drafts, such as those that edit_issues.cpp makes for unchanged layers, skip this
    // unless they have an enabled simulation effect, whose references may be affected by a change
    // elsewhere.
    if (has_parts && must_check_parts) {
        if (auto done = check_parts_support(document, artboard, draft); !done)
            refuse(fmt_engine_error(done.error()));
    }
    // Such a group has no picture that could serve as a matte; clip sources get the same test
    // above.
    if (layer.mask && is_pass_through(document, layer.mask->layer)) {
        refuse(unsupported("통과 그룹을 매트 원본으로 쓰기(그룹에 isolate를 켠다)"));
    }
}

}  // namespace stage
