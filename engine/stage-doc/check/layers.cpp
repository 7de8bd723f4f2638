/*
 * Checks an artboard's size and then its layers, adding what it finds to the caller's list. What
 * needs the whole artboard is worked out once at the start: the references between layers, the
 * cycles that mix kinds of reference, and the repeated origins. The layers are then checked in
 * pieces that may run in parallel and share those results for reading. Each layer passes through
 * its own fields, its references, its properties and its parts, in that order.
 */
#include "stage-doc/check/layers.h"

#include <cmath>
#include <set>
#include <tuple>
#include <unordered_set>

#include "base/message.h"
#include "base/parallel.h"
#include "base/text/unicode.h"
#include "stage-core/id.h"
#include "stage-doc/check/props.h"
#include "stage-doc/check/references.h"
#include "stage-doc/check/settings.h"

namespace stage {
namespace {

void check_kind(Issues& issues, const LayerSurroundings& around, const DocLayer& layer) {
    if (auto* kind = std::get_if<layer_kind::Media>(&layer.kind); kind && !around.is_media(kind->media)) {
        push_error(issues, layer.id, "kind.media", fill("없는 미디어를 가리킨다: {}", kind->media));
    }
    if (auto* kind = std::get_if<layer_kind::Artboard>(&layer.kind);
        kind && !around.is_artboard(kind->artboard)) {
        push_error(issues, layer.id, "kind.artboard", fill("없는 그림판을 가리킨다: {}", kind->artboard));
    }
}

// A layer without a 3D transform has nothing to check. The allowed names come from the camera's
// table, not from the table of the layer's type.
void check_transform_3d(Issues& issues, const DocLayer& layer) {
    if (!layer.transform_3d) return;
    check_props_against_defs(
        issues, layer.id, {"3D 변환"}, layer.transform_3d->props, layer.transform_3d->channels,
        [](std::string_view name) { return find_prop_def_in_list(build_camera_prop_defs(), name); });
}

// The limits on the event and label count bytes, not characters. A NaN coordinate fails too,
// because its comparison with the limit is false.
bool is_good_link(const DocLayer& layer, const MotionLink& link) {
    return link.source != layer.id && !link.event.empty() && link.event.size() <= 80 &&
           !is_all_white_space(link.label) && link.label.size() <= 256 && is_document_time(link.time) &&
           std::abs(link.point.x) <= max_magnitude && std::abs(link.point.y) <= max_magnitude;
}

void check_motion_links(Issues& issues, const DocLayer& layer) {
    // Holds views into the layer's own links, which outlive the set. Time, label and point are not
    // in the key, so two links that differ only in those are duplicates.
    std::set<std::tuple<std::string_view, std::optional<std::string_view>, std::string_view>> seen;
    auto is_good = [&](const MotionLink& link) {
        return is_good_link(layer, link) && seen.emplace(link.source, link.scene, link.event).second;
    };
    // The count is tested first, so a longer list isn't walked. However many links are bad, the
    // layer gets one error.
    if (layer.motion_links.size() <= 128 && std::ranges::all_of(layer.motion_links, is_good)) return;
    push_error(issues, layer.id, "motion_links",
               "연결 대상, 이벤트 이름, 시각 또는 위치가 잘못되었거나 중복된다");
}

void check_flags(Issues& issues, const DocLayer& layer) {
    LayerType type = layer_type(layer.kind);
    bool is_drawn_again = type == LayerType::Shape || type == LayerType::Text || type == LayerType::Artboard;
    if (layer.continuous_raster && !is_drawn_again) {
        push_error(issues, layer.id, "continuous_raster", "연속 래스터화는 도형·글·그림판에만 쓴다");
    }
    if (layer.isolate && type != LayerType::Group) {
        push_error(issues, layer.id, "isolate", "격리는 그룹에만 쓴다");
    }
}

// An effect can only use the outputs of effects before it, and "source", the layer's own picture.
void check_effect_routing(Issues& issues, std::span<const Part> effects) {
    // Holds views of texts inside the effects, which must not change during the loop. "source" is
    // there from the start, so no effect can take that name.
    std::unordered_set<std::string_view> outputs = {"source"};
    bool has_route = false;
    for (const Part& effect : effects) {
        // A missing property and one that isn't text both read as empty, which the rules below
        // treat as not set.
        auto text_of = [&](std::string_view name) {
            auto* text = std::get_if<std::string>(effect.props.get(name));
            return text ? std::string_view(*text) : std::string_view();
        };
        // The exchange runs only for a route that isn't empty. With "off", "" and "source", the
        // first sets the flag, the second is passed over and the third is reported.
        if (!text_of("output_route").empty() && std::exchange(has_route, true)) {
            push_error(issues, effect.id, "output_route", "레이어 출력은 하나만 지정하세요");
        }
        // Inputs are looked up before this effect's own output is added, so an effect that names
        // itself is refused.
        for (std::string_view input : {"input_a", "input_b"}) {
            std::string_view name = text_of(input);
            if (name.empty() || name == ":none" || outputs.contains(name)) continue;
            push_error(issues, effect.id, input, "앞에 있는 효과의 출력만 연결할 수 있습니다");
        }
        // The form is tested before the insertion, so a malformed name never becomes an output
        // that later effects could use. A taken name fails because the insertion adds nothing.
        std::string_view output = text_of("node_key");
        // The names of outputs have the same form as IDs.
        if (!output.empty() && !(check_id(std::string(output)) && outputs.insert(output).second)) {
            push_error(issues, effect.id, "node_key", "유효하고 중복되지 않는 출력 이름을 입력하세요");
        }
    }
}

void check_parts(Issues& issues, const PartKindRegistry& registry, const DocLayer& layer) {
    for (const auto& [list, parts] : layer.parts) {
        if (parts.empty()) {
            push_warning(issues, layer.id, part_list_name(list), "빈 부품 목록이다. 저장할 때 빠진다");
        }
        if (list == PartList::Effects) check_effect_routing(issues, parts);
        // The lists stand at level 1, from which the depth limit of the tree counts.
        check_layer_part_tree(issues, registry, layer_type(layer.kind), list, parts, 1);
    }
}

// Finds the layers that have the same origin as an earlier one.
std::unordered_set<const DocLayer*> find_repeated_origins(const DocArtboard& artboard) {
    // Compares the origins' contents rather than their addresses, so equal origins on two layers
    // meet in the set. A field left out of the tuple would not tell origins apart.
    struct Less {
        static auto members(const MetaOrigin& origin) {
            return std::tie(origin.node, origin.doc, origin.source, origin.part);
        }
        bool operator()(const MetaOrigin* a, const MetaOrigin* b) const { return members(*a) < members(*b); }
    };
    std::set<const MetaOrigin*, Less> seen;
    std::unordered_set<const DocLayer*> repeated;
    for (const LayerPtr& layer : artboard.layers) {
        // Layers without an origin are skipped. The first layer with an origin is not marked;
        // those after it are.
        if (layer->meta.origin && !seen.insert(&*layer->meta.origin).second) repeated.insert(layer.get());
    }
    return repeated;
}

}  // namespace

// Both bounds are allowed, and each side is reported on its own, so a bad width doesn't hide a bad
// height.
void check_artboard_size(Issues& issues, const DocArtboard& artboard) {
    auto check_side = [&](std::string_view name, uint32_t side) {
        if (side >= 1 && side <= max_frame_side) return;
        push_error(issues, artboard.id, name, fill("{}은(는) 1~{}이어야 한다", side, max_frame_side));
    };
    check_side("width", artboard.width);
    check_side("height", artboard.height);
}

void check_layer(Issues& issues, const LayerSurroundings& around, const DocLayer& layer, bool repeats_origin,
                 const std::function<void()>& check_others) {
    if (auto checked = check_range(layer.range); !checked) {
        push_error(issues, layer.id, "range", std::move(checked).error());
    }
    check_kind(issues, around, layer);
    check_transform_3d(issues, layer);
    check_cloud(issues, layer);
    check_motion_links(issues, layer);
    if (auto checked = check_layer_meta(layer.meta); !checked) {
        push_error(issues, layer.id, "meta", std::move(checked).error());
    }
    if (repeats_origin) {
        push_error(issues, layer.id, "meta.origin", "같은 그림판에 meta.origin이 같은 레이어가 또 있다");
    }
    check_flags(issues, layer);
    // Runs after the layer's own fields and before its properties, which fixes where the reference
    // errors stand in the list. An empty function is skipped.
    if (check_others) check_others();
    check_layer_props(issues, around.fonts, layer);
    check_parts(issues, around.registry, layer);
}

void check_document_layers(Issues& issues, const LayerSurroundings& around, const DocArtboard& artboard) {
    check_artboard_size(issues, artboard);
    const LayerReferences references(artboard);
    // Must come before the layers, so that mixed cycles stand ahead of every layer's own issues.
    references.check_mixed_cycles(issues);
    const auto repeated = find_repeated_origins(artboard);

    // Each piece collects its own list; joined in order, they read as if one thread had done it all.
    constexpr size_t piece = 64;
    // The division rounds up: 130 layers make (130 + 63) / 64 = 3 pieces of 64, 64 and 2. No
    // layers make no pieces.
    const size_t count = artboard.layers.size();
    auto found = parallel_map<Issues>((count + piece - 1) / piece, [&](size_t i) {
        Issues own;
        auto at = artboard.layers.begin() + ptrdiff_t(i * piece);
        // The last piece takes what is left, here 130 - 128 = 2. The subtraction can't wrap, since
        // each piece starts before the end.
        for (size_t left = std::min(piece, count - i * piece); left > 0; --left, ++at) {
            const DocLayer& layer = **at;
            // Layers are matched by address, so this must be the same object that
            // find_repeated_origins saw. The functions in `around` may be called from several
            // threads at once.
            check_layer(own, around, layer, repeated.contains(&layer),
                        [&] { references.check_layer(own, layer, around.is_layer); });
        }
        return own;
    });
    for (Issues& own : found) std::ranges::move(own, std::back_inserter(issues));
}

}  // namespace stage
