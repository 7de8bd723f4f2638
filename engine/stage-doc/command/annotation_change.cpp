#include "stage-doc/command/annotation_change.h"

namespace stage {

// A record of one member, written as the bare member.
template <class T, auto& member_form>
constexpr JsonForm<T> bare_form =
    converted_form<T, member_form, [](JsonValueOf<member_form> member) { return T{std::move(member)}; },
                   [](const T& record) {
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
    const AnyJsonForm* form;
    void* (*emplace)(AnnotationChange&);
};
template <class T>
constexpr Alternative alternative = {&json_form<T>,
                                     [](AnnotationChange& change) -> void* { return &change.emplace<T>(); }};

constexpr std::string_view names[] = {"marker", "remove", "tag", "ripple", "bins", "migrated"};
constexpr Alternative alternatives[] = {
    alternative<Marker>, alternative<annotation_change::Remove>,
    alternative<Tag>,    alternative<annotation_change::Ripple>,
    alternative<Bins>,   alternative<annotation_change::Migrated>,
};

bool read_alternative(JsonReader& in, uint32_t node, AnnotationChange& change) {
    const JsonTree& tree = in.tree;
    bool bare = tree[node].kind == JsonKind::Text;
    if (!bare && tree[node].kind != JsonKind::Object) return in.wrong_type(node, "string or map");
    if (!bare && tree.count(node) != 1) return in.fail(invalid_value("map", "map with a single key"), node);
    uint32_t name = bare ? node : node + 1;
    auto found = std::ranges::find_if(names, [&](std::string_view n) { return tree.is_string(name, n); });
    if (found == std::end(names)) return in.fail(unknown_variant(tree.string(name), names), node);
    if (bare) return in.fail(invalid_type("unit variant", "newtype variant"), node);
    const Alternative& held = alternatives[found - names];
    return held.form->read(*held.form, in, name + 1, held.emplace(change));
}

}  // namespace

bool read_annotation_change(JsonReader& in, uint32_t node, AnnotationChange& change) {
    if (read_alternative(in, node, change)) return true;
    if (in.tree[node].kind == JsonKind::Null) return false;
    // A change is one with its command: a fault has the place of what stands around the change.
    in.fault.node = node - 1;
    while (in.tree[in.fault.node].next <= node) --in.fault.node;
    return false;
}

void write_annotation_change(JsonWriter& out, const AnnotationChange& change) {
    out.begin_object();
    out.key(names[change.index()]);
    std::visit([&](const auto& held) { write_json(out, held); }, change);
    out.end_object();
}

}  // namespace stage
