/*
 * Checks where parts may stand: in which list, on which type of layer, and with or without
 * children. check_part_list and check_part_layer each judge one rule and return the message as an
 * error. check_layer_part_tree walks a whole tree, turns those errors into issues on the part, and
 * has the properties checked as well.
 */
#include "base/message.h"
#include "base/text/text.h"
#include "stage-core/limits.h"
#include "stage-doc/check/layers.h"
#include "stage-doc/check/props.h"

namespace stage {
namespace {

bool contains(std::span<const std::string_view> names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

// Checks where the part stands, and whether it may contain others.
void check_place(Issues& issues, const PartKindDef& kind, LayerType layer, PartList list, const Part& part) {
    // The three tests are independent, so one part can get several errors.
    if (auto checked = check_part_list(kind, list); !checked) {
        push_error(issues, part.id, "kind", std::move(checked).error());
    }
    if (auto checked = check_part_layer(kind, layer); !checked) {
        push_error(issues, part.id, "kind", std::move(checked).error());
    }
    if (!kind.children && !part.children.empty()) {
        push_error(issues, part.id, "children", fill("{} 부품은 자식을 가지지 않는다", kind.name));
    }
}

}  // namespace

Result<void, std::string> check_part_list(const PartKindDef& kind, PartList list) {
    if (contains(kind.lists, part_list_name(list))) return {};
    return fail(fill("{} 부품은 {} 목록에 넣지 않는다. {} 가운데 하나에 넣는다", kind.name,
                     part_list_name(list), join(kind.lists)));
}

Result<void, std::string> check_part_layer(const PartKindDef& kind, LayerType layer) {
    // An empty list of layers allows every layer type, whereas an empty list of part lists would
    // allow none.
    if (kind.layers.empty() || contains(kind.layers, layer_type_name(layer))) return {};
    return fail(fill("{} 부품은 {} 레이어에 붙지 않는다. {} 레이어에만 붙는다", kind.name,
                     layer_type_name(layer), join(kind.layers)));
}

void check_layer_part_tree(Issues& issues, const PartKindRegistry& registry, LayerType layer, PartList list,
                           std::span<const Part> parts, uint32_t depth) {
    for (const Part& part : parts) {
        // This also bounds the recursion: a part one level past the limit is reported, and its
        // children aren't visited.
        if (depth > max_part_depth) {
            push_error(issues, part.id, "children", fill("부품 트리가 {}단계보다 깊다", max_part_depth));
            continue;
        }
        if (const PartKindDef* kind = find_part_kind(registry, part.kind)) {
            check_place(issues, *kind, layer, list, part);
            check_props_against_defs(
                issues, part.id, {"{} 부품", kind->name}, part.props, part.channels,
                [kind](std::string_view name) { return find_prop_def_in_list(kind->props, name); });
        } else {
            push_error(issues, part.id, "kind", fill("종류 표에 없는 부품 종류다: {}", part.kind));
        }
        // Children are checked even if the kind of their parent is unknown, and against the same
        // list and layer as the root.
        check_layer_part_tree(issues, registry, layer, list, part.children, depth + 1);
    }
}

}  // namespace stage
