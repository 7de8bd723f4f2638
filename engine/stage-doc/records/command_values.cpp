/*
 * Converts the sub-targets and vertex edits of commands to and from JSON. Tables of members
 * describe the records, and a TaggedForm joins the records of one variant with their tags. Reading
 * looks for the tag first, then creates that alternative and fills it through its table; writing
 * takes the tag from the variant's index. Both directions share the tables, so a change to one
 * affects both.
 */
#include <span>

#include "base/message.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

constexpr JsonMember prop_path_members[] = {
    json_member<&PropPath::target>("target", Required, id_form),
    json_member<&PropPath::prop>("prop", Required),
    json_member<&PropPath::sub>("sub", Sparse, or_null<json_form<SubTarget>>),
};

constexpr JsonMember char_range_members[] = {
    json_member<&CharRange::start>("start", Required),
    json_member<&CharRange::end>("end", Required),
};

constexpr JsonMember insert_members[] = {
    json_member<&vertex_edit::Insert::index>("index", Required, index_form),
    json_member<&vertex_edit::Insert::t>("t", Required),
};
constexpr JsonMember remove_members[] = {
    json_member<&vertex_edit::Remove::index>("index", Required, index_form),
};
constexpr JsonMember move_members[] = {
    json_member<&vertex_edit::Move::index>("index", Required, index_form),
    json_member<&vertex_edit::Move::pos>("pos", Required),
};
constexpr JsonMember bend_members[] = {
    json_member<&vertex_edit::Bend::index>("index", Required, index_form),
    json_member<&vertex_edit::Bend::t>("t", Required),
    json_member<&vertex_edit::Bend::pos>("pos", Required),
};

// Records with a member that says which alternative of a variant they are, by its name or by its number. So
// the order of alternatives must never change.
struct TaggedForm {
    std::string_view name;
    std::span<const std::string_view> tags;
    // Entry i here, tag i and alternative i of the variant must belong together, since members are
    // filled through an untyped pointer.
    std::span<const JsonRecord> records;
};
constexpr std::string_view tag_member = "type";

constexpr std::string_view sub_target_tags[] = {"chars"};
constexpr JsonRecord sub_target_records[] = {{"Chars", char_range_members}};
static_assert(std::size(sub_target_records) == std::variant_size_v<SubTarget>);
constexpr TaggedForm sub_target = {"SubTarget", sub_target_tags, sub_target_records};

constexpr std::string_view vertex_edit_tags[] = {"insert", "remove", "move", "bend"};
constexpr JsonRecord vertex_edit_records[] = {
    {"Insert", insert_members}, {"Remove", remove_members}, {"Move", move_members}, {"Bend", bend_members}};
// Compares only the counts: a new alternative without a record stops the build, but the order has
// to be kept by hand.
static_assert(std::size(vertex_edit_records) == std::variant_size_v<VertexEdit>);
constexpr TaggedForm vertex_edit_form = {"VertexEdit", vertex_edit_tags, vertex_edit_records};

// Reads the name or the number of an alternative.
bool read_tag(const TaggedForm& form, JsonReader& in, uint32_t node, size_t& index) {
    const JsonTree& tree = in.tree;
    if (tree[node].kind == JsonKind::Text) {
        uint8_t choice = 0;
        if (!read_choice(in, node, form.tags, {}, choice)) return false;
        index = choice;
        return true;
    }
    std::optional<JsonInteger> number;
    if (tree[node].kind == JsonKind::Integer) number = tree.integer(node);
    if (!number || number->negative) return in.wrong_type(node, "variant identifier");
    // Vertex edits have four tags, so 3 means bend and 4 is refused.
    if (number->size >= form.tags.size()) {
        return in.fail(
            invalid_value(json_found(tree, node), fill("variant index 0 <= i < {}", form.tags.size())), node);
    }
    index = number->size;
    return true;
}

// Finds the tag of an object or array, which decides how the rest is read.
bool find_tag(const TaggedForm& form, JsonReader& in, uint32_t node, size_t& index) {
    const JsonTree& tree = in.tree;
    if (tree[node].kind == JsonKind::Array) {
        if (tree.count(node) == 0) return in.fail(missing_field(tag_member), node);
        // Nodes lie in the order of the text, so the first element of an array comes right after
        // the array itself.
        return read_tag(form, in, node + 1, index);
    }
    bool found = false;
    // A key is at `at` and its value at `at + 1`. The value's `next` skips everything nested in
    // it, so an inner "type" is never taken for the tag.
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        if (!tree.is_string(at, tag_member)) continue;
        // The search goes on after a hit, so that a second tag is an error wherever it stands.
        if (found) return in.fail(duplicate_field(tag_member), node, tree[at].end);
        if (!read_tag(form, in, at + 1, index)) return false;
        found = true;
    }
    return found || in.fail(missing_field(tag_member), node);
}

// Turns an index known only at run time into a type: the fold tests each alternative and runs the
// one emplace that matches. For index 2 of a VertexEdit that is emplace<2>, and the result points
// to a new Move.
template <class Variant, size_t... indexes>
void* emplace_alternative(Variant& value, size_t index, std::index_sequence<indexes...>) {
    void* made = nullptr;
    ((index == indexes ? void(made = &value.template emplace<indexes>()) : void()), ...);
    return made;
}

// The alternative is created before its members are read, so after a failure `value` may hold a
// partly filled one.
template <class Variant>
bool read_tagged(const TaggedForm& form, JsonReader& in, uint32_t node, Variant& value) {
    JsonKind kind = in.tree[node].kind;
    if (kind != JsonKind::Array && kind != JsonKind::Object) {
        return in.wrong_type(node, fill("internally tagged enum {}", form.name));
    }
    size_t index = 0;
    if (!find_tag(form, in, node, index)) return false;
    const JsonRecord& record = form.records[index];
    void* made = emplace_alternative(value, index, std::make_index_sequence<std::variant_size_v<Variant>>());
    // An array goes on after its tag, at the `next` of the first element: ["remove", 3] reads 3 as
    // the index.
    bool read = kind == JsonKind::Object
                    ? read_record(record, in, node, made, tag_member)
                    : read_elements(record, in, node, in.tree[node + 1].next, made,
                                    fill("struct variant {}::{} with {}", form.name, record.name,
                                         element_count(record.members.size())));
    // An error in any member is reported for the value as a whole.
    if (!read) in.fault.node = node;
    return read;
}

// Writes an object with the tag's name first, though the reader also takes arrays and numbers.
template <class Variant>
void write_tagged(const TaggedForm& form, JsonWriter& out, const Variant& value) {
    out.begin_object();
    out.key(tag_member);
    out.text(form.tags[value.index()]);
    std::visit([&](const auto& held) { write_members(form.records[value.index()], out, &held); }, value);
    out.end_object();
}

}  // namespace

constinit const JsonRecord prop_path_record = {"PropPath", prop_path_members};

bool read_sub_target(JsonReader& in, uint32_t node, SubTarget& target) {
    return read_tagged(sub_target, in, node, target);
}
void write_sub_target(JsonWriter& out, const SubTarget& target) {
    write_tagged(sub_target, out, target);
}

// {"type":"remove","index":3}, {"type":1,"index":3} and [1, 3] all give a Remove with index 3.
bool read_vertex_edit(JsonReader& in, uint32_t node, VertexEdit& edit) {
    return read_tagged(vertex_edit_form, in, node, edit);
}
void write_vertex_edit(JsonWriter& out, const VertexEdit& edit) {
    write_tagged(vertex_edit_form, out, edit);
}

}  // namespace stage
