// Operations on the parts of layers.
#include "base/message.h"
#include "stage-doc/check/layers.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/new_ids.h"
#include "stage-doc/edit/ops/copies.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/ops/users.h"
#include "stage-doc/edit/targets.h"

namespace stage {
namespace {

using Parts = std::vector<Part>;

// Returns the bare std::unexpected, so that functions with an EditResult and those with a Result
// can both return it.
std::unexpected<edit_error::Invalid> refuse(const std::string& target, std::string reason) {
    return fail(edit_error::Invalid{target, std::move(reason)});
}

// The reference points into the project, so use it before that layer changes.
const std::string& layer_id(const CommandContext& context, const PartLocation& at) {
    return layer_at(context.project(), {at.artboard, at.layer}).id;
}

// Checks whether this kind of part may stand in this list of the layer.
EditResult check_place(const PartKindDef& kind, const DocLayer& layer, PartList list,
                       const std::string& target) {
    // The layer's type is checked after the list has passed, so the message gives the first reason
    // that applies.
    auto checked = check_part_list(kind, list);
    if (checked) checked = check_part_layer(kind, layer_type(layer.kind));
    if (!checked) return refuse(target, std::move(checked).error());
    return {};
}

// A parent must be editable itself, and its kind must allow children.
Result<PartLocation, EditError> find_parent_part(const CommandContext& context, const std::string& id) {
    PartLocation at = TRY(find_editable_part(context, id));
    const PartKindDef* kind = TRY(find_part_kind_def(context, part_at(context.project(), at).kind));
    if (!kind->children) return fail(edit_error::WrongTarget{id, "자식을 가질 수 있는 부품"});
    return at;
}

// The children of a parent part, or the list itself if no parent is given.
Parts& parts_below(DocLayer& layer, PartList list, const std::optional<std::string>& parent) {
    // Follows the path down from the list: {2, 0} leads to the children of part 2's first child.
    // The parent is looked up by id on each call because a move takes its part out first, which
    // can shift the parent. If part 1 leaves the list, a parent at 3 is then at 2. Callers must
    // have checked that the parent is in this list, since a path left empty means the list itself.
    Parts* parts = &layer.parts[list];
    std::vector<size_t> path;
    if (parent) find_part_path(*parts, *parent, path);
    for (size_t index : path) parts = &(*parts)[index].children;
    return *parts;
}

// A bad index is refused before the list changes.
EditResult insert_part(Parts& parts, Part part, std::optional<uint64_t> index) {
    size_t at = TRY(check_index(part.id, index, parts.size()));
    parts.insert(parts.begin() + ptrdiff_t(at), std::move(part));
    return {};
}

// The list that a part stands in, and its position there.
struct Siblings {
    // Refers to the list inside the layer being changed, so it must not outlive the callback that
    // receives it.
    Parts& parts;
    // Signed, because it is added to iterators.
    ptrdiff_t position;
};
// The last step of a part's path is its position among its siblings, so the path must not be
// empty.
Siblings siblings_of(DocLayer& layer, const PartLocation& at) {
    return {part_siblings(layer, at), ptrdiff_t(at.path.back())};
}

// Changes the layer that holds a part by calling change(siblings).
template <class Change>
void change_siblings(CommandContext& context, const PartLocation& at, Change&& change) {
    // The siblings are looked up in the layer that change_layer hands over, not in one read
    // earlier. The location must still be current: adding or removing parts since it was found can
    // make its path point elsewhere.
    change_layer(context.project(), {at.artboard, at.layer},
                 [&](DocLayer& layer) { change(siblings_of(layer, at)); });
}

// Works like the check for layer values, but takes the known names from the part's kind. The first
// unknown name or bad value fails the whole map.
Result<PropMap, EditError> check_part_values(const std::string& part, const PartKindDef& kind,
                                             const PropMap& given) {
    PropMap props;
    for (const auto& [name, value] : given) {
        const PropDef* def = find_prop_def_in_list(kind.props, name);
        if (!def) return fail(edit_error::NoSuchPartProp{part, std::string(kind.name), name});
        props[name] = TRY(check_value(part, *def, value));
    }
    return props;
}

}  // namespace

// Adds a part at the top of a list or below a parent. Place, parent, id and values are checked
// before the layer is changed, and the index during the change.
template <>
EditResult run_command(CommandContext& context, const command::AddPart& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    const PartKindDef* kind = TRY(find_part_kind_def(context, command.kind));
    TRY(check_place(*kind, layer_at(context.project(), at), command.list, command.layer));
    if (command.parent) {
        PartLocation parent = TRY(find_parent_part(context, *command.parent));
        // The parent must stand in the very layer and list that the command names, because
        // parts_below will search for it just there.
        if (LayerPlace{parent.artboard, parent.layer} != at || parent.list != command.list) {
            return refuse(*command.parent, fill("부모 부품이 레이어 {}의 {} 목록에 있지 않다", command.layer,
                                                part_list_name(command.list)));
        }
    }
    // The three empty fields include props, which is filled afterwards because its check needs the
    // new id for its errors.
    Part part = {TRY(resolve_new_id(context, command.id, "part")),
                 command.kind,
                 command.name,
                 command.enabled,
                 {},
                 {},
                 {}};
    part.props = TRY(check_part_values(part.id, *kind, command.props));
    EditResult inserted;
    // The index can be checked once the sibling list is at hand, which is inside the callback, so
    // the result comes out through a variable.
    change_layer(context.project(), at, [&](DocLayer& layer) {
        inserted =
            insert_part(parts_below(layer, command.list, command.parent), std::move(part), command.index);
    });
    return inserted;
}

// Children live inside their part and go with it. That is why a part with children needs
// with_children, and the refusal lists the direct ones.
template <>
EditResult run_command(CommandContext& context, const command::RemovePart& command) {
    PartLocation at = TRY(find_editable_part(context, command.part));
    std::vector<std::string> children;
    for (const Part& child : part_at(context.project(), at).children) children.push_back(child.id);
    if (!children.empty() && !command.with_children) {
        return refuse(
            command.part,
            fill("자식 부품이 있다({}). with_children을 참으로 하거나 자식을 먼저 옮긴다", join(children)));
    }
    change_siblings(context, at, [](Siblings at) { at.parts.erase(at.parts.begin() + at.position); });
    return {};
}

namespace {

// Where a moved part goes, without its parent: MovePart passes command.parent to parts_below
// separately.
struct PartTarget {
    LayerPlace layer;
    PartList list;
};

EditResult check_not_below(const CommandContext& context, const PartLocation& part,
                           const PartLocation& parent) {
    // The new parent lies below the part if both are in the same list and the part's path is a
    // prefix of the parent's. The part {1} and the parent {1, 0, 2} match to the end of the first
    // path, so this is a cycle. With {1, 0} and {1} the match stops early, and the move is fine.
    bool is_below = part.artboard == parent.artboard && part.layer == parent.layer &&
                    part.list == parent.list &&
                    std::ranges::mismatch(part.path, parent.path).in1 == part.path.end();
    if (!is_below) return {};
    std::string id = part_at(context.project(), part).id;
    std::string chain = id;
    // Climbs from the new parent back to the part itself. For {1} and {1, 0, 2} it adds the parts
    // at {1, 0, 2}, {1, 0} and {1}, so the chain begins and ends with the same id.
    for (PartLocation at = parent; at.path.size() >= part.path.size(); at.path.pop_back()) {
        chain += " → " + part_at(context.project(), at).id;
    }
    return fail(edit_error::Cycle{id, "부품 부모", std::move(chain)});
}

// Decides where a moved part goes: to its new parent, to the place that the command names, or nowhere else.
Result<PartTarget, EditError> find_part_target(const CommandContext& context,
                                               const command::MovePart& command, const PartLocation& from) {
    // Without a parent the part goes to the top level of a list, even if it was nested before. A
    // layer or list that the command leaves out stays the current one.
    if (!command.parent) {
        LayerPlace layer = {from.artboard, from.layer};
        if (command.layer) layer = TRY(find_editable_layer(context, *command.layer));
        return PartTarget{layer, command.list.value_or(from.list)};
    }
    const std::string& parent = *command.parent;
    // Tested before the parent is looked up, so that a part of a kind without children is reported
    // as a cycle here and not as a wrong target.
    if (parent == command.part) {
        return fail(edit_error::Cycle{parent, "부품 부모", fill("{} → {}", parent, parent)});
    }
    PartLocation at = TRY(find_parent_part(context, parent));
    TRY(check_not_below(context, from, at));
    const std::string& layer = layer_id(context, at);
    // With a parent given, layer and list are redundant. They may be repeated but must agree with
    // where the parent is.
    if (command.layer && *command.layer != layer) {
        return refuse(command.part,
                      fill("부모 부품 {}는 레이어 {}에 있다. layer를 빼거나 맞춘다", parent, layer));
    }
    if (command.list && *command.list != at.list) {
        return refuse(command.part, fill("부모 부품 {}는 {} 목록에 있다. list를 빼거나 맞춘다", parent,
                                         part_list_name(at.list)));
    }
    return PartTarget{{at.artboard, at.layer}, at.list};
}

}  // namespace

// Takes the part out of its old list and then inserts it in the new one. Its children move along
// inside it.
template <>
EditResult run_command(CommandContext& context, const command::MovePart& command) {
    Project& project = context.project();
    PartLocation from = TRY(find_editable_part(context, command.part));
    const PartKindDef* kind = TRY(find_part_kind_def(context, part_at(project, from).kind));
    PartTarget to = TRY(find_part_target(context, command, from));
    TRY(check_place(*kind, layer_at(project, to.layer), to.list, command.part));

    Part part;
    // The part leaves before the index is applied, so within one list the index counts the others
    // alone. Moving a to index 1 in a, b, c leaves b, c and then gives b, a, c.
    change_siblings(context, from, [&](Siblings at) {
        part = std::move(at.parts[size_t(at.position)]);
        at.parts.erase(at.parts.begin() + at.position);
    });
    EditResult inserted;
    change_layer(project, to.layer, [&](DocLayer& layer) {
        inserted = insert_part(parts_below(layer, to.list, command.parent), std::move(part), command.index);
    });
    return inserted;
}

// Puts a copy of the part and its children directly behind the original, in the same list.
template <>
EditResult run_command(CommandContext& context, const command::DuplicatePart& command) {
    PartLocation at = TRY(find_editable_part(context, command.part));
    Part copy = part_at(context.project(), at);
    copy.id = TRY(resolve_new_id(context, command.id, "part"));
    // The copied children still carry the ids of the originals, so they need new ones as well.
    TRY(renumber_parts(context, copy.children));
    change_siblings(context, at, [&](Siblings at) {
        at.parts.insert(at.parts.begin() + at.position + 1, std::move(copy));
    });
    return {};
}

// Changes the name, the enabled flag or both. A field that the command leaves out keeps its value.
template <>
EditResult run_command(CommandContext& context, const command::SetPart& command) {
    PartLocation at = TRY(find_editable_part(context, command.part));
    if (!command.name && !command.enabled) return refuse(command.part, "바꿀 칸이 하나도 없다");
    change_siblings(context, at, [&](Siblings at) {
        Part& part = at.parts[size_t(at.position)];
        if (command.name) part.name = *command.name;
        if (command.enabled) part.enabled = *command.enabled;
    });
    return {};
}

}  // namespace stage
