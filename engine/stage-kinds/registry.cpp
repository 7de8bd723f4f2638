/*
 * Collects the kinds of parts from all tables, adds ports to simulations and effects, and indexes
 * the kinds by name. `part_kind_registry` does this once: `init_part_kind_registry` joins the
 * tables, and `index_part_kinds` checks each kind before it enters the index. The first error ends
 * the work and is kept in place of a registry. `effect_groups` reads the tables directly, so it
 * doesn't depend on that result.
 */
#include "stage-kinds/registry.h"

#include <algorithm>

#include "base/message.h"
#include "stage-core/names.h"
#include "stage-kinds/clouds.h"
#include "stage-kinds/effects.h"
#include "stage-kinds/masks.h"
#include "stage-kinds/rows.h"
#include "stage-kinds/shapes.h"
#include "stage-kinds/simulations.h"

namespace stage {
namespace {

using namespace rows;

// The position of a name is the value of its EffectCategory, so the order has to follow the enum.
// The assertion below compares only the count, with Other as the last value; it can't notice two
// swapped names.
constexpr std::string_view category_names[] = {"흐림",          "빛과 그림자", "색과 질감",
                                               "일렁임과 유리", "재질",        "그 밖에"};
static_assert(std::size(category_names) == size_t(EffectCategory::Other) + 1, "a category has no name");

// Ports say which effect of the layer provides the picture, and where the result goes.
PropDef port(std::string_view name) {
    // The name serves as the label too, because `check_part_kind` refuses an empty label.
    return fixed(text(name, name));
}
PropDef port(std::string_view name, std::span<const std::string_view> choices) {
    return fixed(choice(name, name, choices));
}
PropDef output_route() {
    return port("output_route", one_of<"", "here", "off", "source">);
}

std::vector<PartKindDef> simulation_kinds() {
    std::vector<PartKindDef> kinds = build_sim_part_kinds();
    for (PartKindDef& kind : kinds) {
        // Added to a copy, so the tables that `effect_groups` reads have no ports.
        kind.props.push_back(port("input_a", one_of<"", ":none">));
        kind.props.push_back(output_route());
    }
    return kinds;
}

std::vector<PartKindDef> effect_kinds() {
    std::vector<PartKindDef> kinds;
    for (const EffectDef& effect : all_effect_defs()) {
        // The effect's own rows come before the ports. An effect that names a row of its own like
        // a port is refused later as having a duplicate name.
        kinds.push_back(leaf(effect.kind, effect.summary, effect.props, port("node_key"), port("input_a"),
                             output_route()));
        if (effect.reads_backdrop) kinds.back().props.push_back(port("input_b"));
    }
    return placed(std::move(kinds), "effects");
}

Result<PartKindRegistry, std::string> init_part_kind_registry() {
    std::vector<PartKindDef> kinds;
    // If several tables have errors, this order decides which one is reported.
    for (const auto& part : {build_cloud_part_kinds(), simulation_kinds(), build_shape_part_kinds(),
                             mask_part_kinds(), effect_kinds()})
        kinds.insert(kinds.end(), part.begin(), part.end());
    return index_part_kinds(std::move(kinds));
}

bool is_kind_name(std::string_view name) {
    const auto allowed = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_'; };
    // The test for an empty name is needed because `all_of` is true for an empty range. "a_1"
    // passes; "a.b" and "Shape" don't.
    return !name.empty() && std::ranges::all_of(name, allowed);
}

std::vector<std::string_view> listed_layer_names() {
    std::vector<std::string_view> names;
    for (LayerType type : listed_layer_types) names.push_back(layer_type_name(type));
    return names;
}

Result<void, std::string> check_places(const PartKindDef& kind, const std::vector<std::string_view>& places,
                                       std::span<const std::string_view> known, std::string_view message) {
    // An empty list of places passes. That is allowed for layers, while the caller refuses empty
    // lists beforehand.
    for (std::string_view place : places) {
        if (std::ranges::find(known, place) != known.end()) continue;
        std::string names;
        for (std::string_view name : known) names.append(names.empty() ? "" : ", ").append(name);
        return fail(fill(message, kind.name, quoted(place), names));
    }
    return {};
}

Result<void, std::string> check_part_kind(const PartKindDef& kind) {
    // The name is checked first, because the messages after this one begin with it.
    if (!is_kind_name(kind.name))
        return fail(fill("{}: 종류 이름에 쓸 수 없는 글자가 있다", quoted(kind.name)));
    if (kind.label.empty()) return fail(fill("{}: 설명(label)이 비어 있다", kind.name));
    if (kind.lists.empty()) return fail(fill("{}: 넣을 수 있는 목록(lists)이 없다", kind.name));
    TRY(check_places(kind, kind.lists, part_list_names, "{}: 모르는 목록 {}. {} 가운데 하나다"));
    TRY(check_places(kind, kind.layers, listed_layer_names(), "{}: 모르는 레이어 종류 {}. {} 가운데 하나다"));
    for (const PropDef& prop : kind.props) {
        // A lookup finds one row per name, so of two rows with the same name, one isn't the row
        // found. This compares addresses and therefore has to search `kind.props` itself, not a
        // copy.
        if (find_prop_def_in_list(kind.props, prop.name) != &prop)
            return fail(fill("{}: 속성 이름이 겹친다: {}", kind.name, prop.name));
        if (prop.label.empty()) return fail(fill("{}: {}: 설명(label)이 비어 있다", kind.name, prop.name));
        if (auto checked = check_prop_def(prop); !checked)
            return fail(fill("{}: {}", kind.name, checked.error()));
    }
    return {};
}

}  // namespace

Result<PartKindRegistry, std::string> index_part_kinds(std::vector<PartKindDef> kinds) {
    PartKindRegistry registry{.kinds = std::move(kinds), .index = {}};
    for (size_t i = 0; i < registry.kinds.size(); ++i) {
        const PartKindDef& kind = registry.kinds[i];
        TRY(check_part_kind(kind));
        // `emplace` leaves an existing entry alone and returns false, which reveals the duplicate.
        // The index stores positions rather than pointers, so it stays right when the registry is
        // moved.
        if (!registry.index.emplace(kind.name, i).second)
            return fail(fill("종류 이름이 겹친다: {}", kind.name));
    }
    return registry;
}

std::vector<EffectGroup> effect_groups() {
    std::vector<EffectGroup> groups;
    // All categories get a group before anything else is added, so that the value of a category is
    // also the position of its group. One without effects stays as an empty group.
    for (std::string_view name : category_names) groups.push_back({name, {}});
    for (const EffectDef& effect : all_effect_defs())
        groups[size_t(effect.category)].kinds.push_back(effect.kind);
    const auto add = [&](std::string_view name, const std::vector<PartKindDef>& kinds) {
        groups.push_back({name, {}});
        for (const PartKindDef& kind : kinds)
            if (kind.offered) groups.back().kinds.push_back(kind.name);
    };
    add("마스크", mask_part_kinds());
    add("입자", build_sim_part_kinds());
    add("점과 선", build_cloud_part_kinds());
    return groups;
}

Result<const PartKindRegistry*, std::string> part_kind_registry() {
    static const Result<PartKindRegistry, std::string> registry = init_part_kind_registry();
    if (!registry) return fail(registry.error());
    // Points into the static result, so callers can keep the pointer.
    return &*registry;
}

}  // namespace stage
