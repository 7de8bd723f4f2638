/*
 * Turns an annotation change into a JSON object with one member and back. Both directions use one
 * table: reading finds a row by the member's key, builds that alternative in place and lets its
 * form fill it, while writing finds the row by the variant's index. Records with a single member
 * are written as that member's value, so a Ripple that is on gives {"ripple": true}.
 */
#include "stage-doc/command/annotation_change.h"

#include "base/match.h"

namespace stage {

// A record with a single member, written as the value of that member alone.
template <class T, auto& member_form>
constexpr JsonForm<T> bare_form =
    converted_form<T, member_form, [](JsonValueOf<member_form> member) { return T{std::move(member)}; },
                   [](const T& record) {
                       // The binding only compiles for a record with exactly one member, so a
                       // second one cannot be dropped unnoticed.
                       const auto& [member] = record;
                       return member;
                   }>;
template <>
inline constexpr JsonForm<annotation_change::Remove> json_form<annotation_change::Remove> =
    bare_form<annotation_change::Remove, id_form>;
template <>
inline constexpr JsonForm<annotation_change::Ripple> json_form<annotation_change::Ripple> =
    bare_form<annotation_change::Ripple, json_form<bool>>;
template <>
inline constexpr JsonForm<annotation_change::Migrated> json_form<annotation_change::Migrated> =
    bare_form<annotation_change::Migrated, json_form<bool>>;

namespace {

struct Alternative {
    std::string_view name;
    const AnyJsonForm* form;
    void* (*emplace)(AnnotationChange&);
    size_t place;
};
template <class T>
constexpr Alternative alternative(std::string_view name) {
    // Erasing the type to a void pointer lets one table hold the rows. Form and pointer come from
    // the same T, so they fit together.
    return {name, &json_form<T>, [](AnnotationChange& change) -> void* { return &change.emplace<T>(); },
            place_among<AnnotationChange, T>};
}
constexpr Alternative alternatives[] = {
    alternative<Marker>("marker"), alternative<annotation_change::Remove>("remove"),
    alternative<Tag>("tag"),       alternative<annotation_change::Ripple>("ripple"),
    alternative<Bins>("bins"),     alternative<annotation_change::Migrated>("migrated"),
};
constexpr auto by_place = rows_by_place<AnnotationChange>(alternatives);

bool read_alternative(JsonReader& in, uint32_t node, AnnotationChange& change) {
    const JsonTree& tree = in.tree;
    // A bare string never reads successfully, but its name is still looked up, so that a known
    // name and an unknown one give different errors.
    bool bare = tree[node].kind == JsonKind::Text;
    if (!bare && tree[node].kind != JsonKind::Object) return in.wrong_type(node, "string or map");
    if (!bare && tree.count(node) != 1) return in.fail(invalid_value("map", "map with a single key"), node);
    // An object's first key follows it directly in the tree and the value follows the key, hence
    // node + 1 and name + 1.
    uint32_t name = bare ? node : node + 1;
    auto held =
        std::ranges::find_if(alternatives, [&](auto& each) { return tree.is_string(name, each.name); });
    if (held == std::end(alternatives)) {
        std::vector<std::string_view> names;
        for (const Alternative& each : alternatives) names.push_back(each.name);
        return in.fail(unknown_variant(tree.string(name), names), node);
    }
    if (bare) return in.fail(invalid_type("unit variant", "newtype variant"), node);
    // emplace runs before the read, so a failed read has already replaced what `change` held.
    return held->form->read(*held->form, in, name + 1, held->emplace(change));
}

}  // namespace

bool read_annotation_change(JsonReader& in, uint32_t node, AnnotationChange& change) {
    if (read_alternative(in, node, change)) return true;
    // For null the fault stays where read_alternative put it. Otherwise the loop below steps back
    // to the nearest earlier node whose `next` lies past this one.
    if (in.tree[node].kind == JsonKind::Null) return false;
    // A change counts as part of its command, so an error is reported at the object around it.
    in.fault.node = node - 1;
    while (in.tree[in.fault.node].next <= node) --in.fault.node;
    return false;
}

void write_annotation_change(JsonWriter& out, const AnnotationChange& change) {
    out.begin_object();
    out.key(by_place[change.index()]->name);
    std::visit([&](const auto& held) { write_json(out, held); }, change);
    out.end_object();
}

}  // namespace stage
