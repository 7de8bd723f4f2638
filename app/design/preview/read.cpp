/*
 * Describes how the page's packets map to structs, for reading and for writing. Small forms turn
 * rows of numbers into geometry and colours, tables of members build records from them, and Scope
 * gets its own reader and writer, because its kind decides which table applies. Each type's form
 * is defined before the records that contain it, up to packet_record at the end, which holds the
 * entry's members. The order within a table matters as well, since many records may also arrive as
 * arrays, where only the position tells the members apart.
 */
#include "design/preview/read.h"

using namespace stage;
using namespace app::preview;

// ---- Numbers in a row

namespace {

// Plain rows of numbers, which the forms below convert to and from their own types.
constexpr auto& six = json_form<std::array<double, 6>>;
constexpr auto& four = json_form<std::array<double, 4>>;
constexpr auto& two = json_form<std::array<double, 2>>;
constexpr auto& color = json_form<std::array<float, 4>>;

}  // namespace

// Films write the same types differently, so these forms are defined here and not for the types themselves.
namespace {

// The order is a, b, c, d, e, f, with x' = a * x + c * y + e and y' = b * x + d * y + f. So
// [0,1,-1,0,5,0] takes (x, y) to (5 - y, x).
constexpr auto affine_form =
    converted_form<Affine, six,
                   [](std::array<double, 6> m) { return Affine{m[0], m[1], m[2], m[3], m[4], m[5]}; },
                   [](const Affine& m) { return std::array{m.a, m.b, m.c, m.d, m.e, m.f}; }>;
constexpr auto point_form = converted_form<Point, two,
                                           [](std::array<double, 2> p) {
                                               return Point{p[0], p[1]};
                                           },
                                           [](const Point& p) {
                                               return std::array{p.x, p.y};
                                           }>;
// Holds two corners, not a corner and a size: [10,20,30,50] is 20 wide and 30 high.
constexpr auto box_form = converted_form<Box, four,
                                         [](std::array<double, 4> b) {
                                             return Box{{b[0], b[1]}, {b[2], b[3]}};
                                         },
                                         [](const Box& b) {
                                             return std::array{b.min.x, b.min.y, b.max.x, b.max.y};
                                         }>;
constexpr auto color_form = converted_form<Rgba, color,
                                           [](std::array<float, 4> c) {
                                               return Rgba{c[0], c[1], c[2], c[3]};
                                           },
                                           [](const Rgba& c) {
                                               return std::array{c.r, c.g, c.b, c.a};
                                           }>;

}  // namespace

// ---- Records

namespace {

// Accepts null besides the type's usual form. In a scene_form this also means that an array can't
// leave the member out.
template <class T>
constexpr auto& nullable = or_null<json_form<T>>;

// Reads an object, or an array of its members in which only lists and flags may be missing at the end.
template <class T>
constexpr JsonForm<T> scene_form(const JsonRecord& record) {
    // Starts from the usual record form and replaces only how it reads, so writing stays as
    // record_form has it.
    JsonForm<T> form = record_form<T>(record);
    form.read = [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
        if (!read_record_or_array(*form.record, in, node, value)) return false;
        const auto members = form.record->members;
        // For an object the count is set to all members, so the loop below has nothing to check
        // and only arrays are held to the stricter rule.
        const size_t given = in.tree[node].kind == JsonKind::Array ? in.tree.count(node) : members.size();
        // Looks at the members past the end of the array. One that may be null has to be written
        // as null there, while others that got this far may stay away. A Part of four elements
        // lacks only evenodd and passes.
        for (size_t i = given; i < members.size(); ++i) {
            if (members[i].form->shape == JsonShape::Optional)
                return in.fail(missing_field(members[i].name), node);
        }
        return true;
    };
    return form;
}

// Reads two values that are always written as an array.
template <class T>
constexpr JsonForm<T> pair_form(const JsonRecord& record) {
    JsonForm<T> form = record_form<T>(record);
    form.read = [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
        // Objects are refused here, although the form was made from a record with named members.
        if (in.tree[node].kind != JsonKind::Array) return in.wrong_type(node, "a tuple of size 2");
        // A node's children follow it directly in the tree, so the first element is at node + 1.
        return read_elements(*form.record, in, node, node + 1, value, "a tuple of size 2");
    };
    form.write = [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
        out.begin_array();
        // Writes the values in the table's order without their names, which is the order that read
        // expects. The const_cast is needed only because get takes a plain pointer; nothing is
        // changed through it.
        for (const JsonMember& member : form.record->members)
            member.form->write(*member.form, out, member.get(const_cast<void*>(value)));
        out.end_array();
    };
    // To other forms a pair is a single value, not a record with named members.
    form.shape = JsonShape::Value;
    return form;
}

}  // namespace

// Makes the table of members, the record around it and the type's json_form. The table's order is
// also the order of the elements when the record comes as an array, so moving or inserting a
// member changes what such arrays mean. It opens and closes its own namespace, so it has to be
// used outside of any.
#define RECORD(Type, ...)                                                               \
    namespace {                                                                         \
    constexpr JsonMember Type##_members[] = {__VA_ARGS__};                              \
    constexpr JsonRecord Type##_record = {#Type, Type##_members, JsonRecord::PassOver}; \
    }                                                                                   \
    template <>                                                                         \
    inline constexpr JsonForm<Type> stage::json_form<Type> = scene_form<Type>(Type##_record)

// A member without a form of its own in the last place takes json_form of its type. Point, Rgba,
// Box and Affine therefore have to name the page's form each time.
RECORD(Shadow,  //
       json_member<&Shadow::offset>("offset", Required, point_form),
       json_member<&Shadow::color>("color", Required, color_form),
       json_member<&Shadow::radius>("radius", Required), json_member<&Shadow::spread>("spread", Required),
       json_member<&Shadow::behind>("behind", Required),
       json_member<&Shadow::blend>("blend", Sparse, nullable<std::string>));

RECORD(Grain,  //
       json_member<&Grain::size>("size", Required, point_form), json_member<&Grain::seed>("seed", Required),
       json_member<&Grain::kind>("kind", Required), json_member<&Grain::color>("color", Required, color_form),
       json_member<&Grain::other>("other", Required, color_form),
       json_member<&Grain::opacity>("opacity", Required), json_member<&Grain::density>("density", Required),
       json_member<&Grain::blend>("blend", Required));

RECORD(Scatter,  //
       json_member<&Scatter::size>("size", Required, point_form),
       json_member<&Scatter::seed>("seed", Required), json_member<&Scatter::radius>("radius", Required),
       json_member<&Scatter::clip>("clip", Required));

// Stands before Backdrop and Effect, which both contain it: a specialization has to be declared
// before anything uses it.
RECORD(Ramp,  //
       json_member<&Ramp::radius>("radius", Required),
       json_member<&Ramp::start>("start", Required, point_form),
       json_member<&Ramp::end>("end", Required, point_form));

RECORD(Glass,  //
       json_member<&Glass::depth>("depth", Required), json_member<&Glass::refraction>("refraction", Required),
       json_member<&Glass::dispersion>("dispersion", Required), json_member<&Glass::angle>("angle", Required),
       json_member<&Glass::intensity>("intensity", Required), json_member<&Glass::splay>("splay", Required));

// As an array it needs all four elements: [4,[0,0,8,4],null,null] is complete, but without the
// nulls it fails for the missing ramp.
RECORD(Backdrop,  //
       json_member<&Backdrop::radius>("radius", Required),
       json_member<&Backdrop::rect>("rect", Required, box_form),
       json_member<&Backdrop::ramp>("ramp", Sparse, nullable<Ramp>),
       json_member<&Backdrop::glass>("glass", Sparse, nullable<Glass>));

// The last member may be null, so an array has to give all thirteen elements, even though
// additional, inner and noise could be missing from an object.
RECORD(Effect,  //
       json_member<&Effect::id>("id", Required), json_member<&Effect::opacity>("opacity", Required),
       json_member<&Effect::blur>("blur", Required),
       json_member<&Effect::shadow>("shadow", Sparse, nullable<Shadow>),
       json_member<&Effect::additional>("additional", Sparse), json_member<&Effect::inner>("inner", Sparse),
       json_member<&Effect::gain>("gain", Sparse, nullable<double>),
       json_member<&Effect::invert>("invert", Sparse, nullable<float>),
       json_member<&Effect::grid>("grid", Sparse, or_null<affine_form>),
       json_member<&Effect::noise>("noise", Sparse),
       json_member<&Effect::texture>("texture", Sparse, nullable<Scatter>),
       json_member<&Effect::backdrop>("backdrop", Sparse, nullable<Backdrop>),
       json_member<&Effect::ramp>("ramp", Sparse, nullable<Ramp>));

// ---- Scopes

namespace {

constexpr JsonMember depth_members[] = {json_member<&Depth::id>("id", Required)};
// The depth may be left out for a plane that is drawn by itself, but LayerBuilder::add_depth
// refuses a plane without it. The matrix has nine numbers, row by row, and not the six of an
// affine_form.
constexpr JsonMember plane_members[] = {
    json_member<&Plane::id>("id", Required),
    json_member<&Plane::depth>("depth", Sparse, nullable<std::array<double, 3>>),
    json_member<&Plane::matrix>("matrix", Required),
    json_member<&Plane::rect>("rect", Required, box_form),
};
constexpr JsonMember matte_members[] = {
    json_member<&Matte::id>("id", Required),
    json_member<&Matte::source>("source", Required),
    json_member<&Matte::luma>("luma", Required),
};
// This scope is called "Effect" in packets, although its type is EffectGroup.
constexpr JsonMember effect_group_members[] = {json_member<&EffectGroup::fx>("fx", Required)};
constexpr JsonMember opacity_members[] = {
    json_member<&Opacity::id>("id", Required),
    json_member<&Opacity::opacity>("opacity", Required),
};
constexpr JsonMember clip_members[] = {
    json_member<&Clip::id>("id", Required),
    json_member<&Clip::path>("path", Required),
    json_member<&Clip::matrix>("matrix", Required, affine_form),
    json_member<&Clip::evenodd>("evenodd", Required),
};
constexpr JsonMember blend_members[] = {
    json_member<&Blend::id>("id", Required),
    json_member<&Blend::mode>("mode", Required),
};

// Replaces whatever the scope held by an empty T and returns its address without the type, so that
// one table can serve all kinds. The address is good only until the scope changes its kind again.
template <class T>
void* make_scope(Scope& scope) {
    return &scope.emplace<T>();
}
// Joins the members of a kind with the function that creates it, so that the two can't be mixed up
// when reading.
struct ScopeKind {
    JsonRecord record;
    void* (*make)(Scope& scope);
};
// Has to keep the order of scope_kinds, as find_kind uses one index for both, and the order of the
// alternatives in Scope, as write_scope looks up both by scope.index(). A new kind needs its place
// in all three.
constexpr std::string_view scope_names[] = {"Depth", "Plane", "Matte", "Effect", "Opacity", "Clip", "Blend"};
constexpr ScopeKind scope_kinds[] = {
    {{"Depth", depth_members, JsonRecord::PassOver}, make_scope<Depth>},
    {{"Plane", plane_members, JsonRecord::PassOver}, make_scope<Plane>},
    {{"Matte", matte_members, JsonRecord::PassOver}, make_scope<Matte>},
    {{"Effect", effect_group_members, JsonRecord::PassOver}, make_scope<EffectGroup>},
    {{"Opacity", opacity_members, JsonRecord::PassOver}, make_scope<Opacity>},
    {{"Clip", clip_members, JsonRecord::PassOver}, make_scope<Clip>},
    {{"Blend", blend_members, JsonRecord::PassOver}, make_scope<Blend>},
};

// Returns null after it has reported the error to the reader, so callers only need to stop.
const ScopeKind* find_kind(JsonReader& in, uint32_t name) {
    if (in.tree[name].kind != JsonKind::Text) return in.wrong_type(name, "variant identifier"), nullptr;
    for (size_t i = 0; i < std::size(scope_names); ++i) {
        if (in.tree.is_string(name, scope_names[i])) return &scope_kinds[i];
    }
    in.fail(unknown_variant(in.tree.string(name), scope_names), name);
    return nullptr;
}

// Reads an object that names its kind as "type", or an array that begins with the kind.
bool read_scope(JsonReader& in, uint32_t node, Scope& scope) {
    const JsonTree& tree = in.tree;
    if (tree[node].kind == JsonKind::Array) {
        // Has to come before the kind is looked up: in an empty array node + 1 would already
        // belong to something else.
        if (tree.count(node) == 0) return in.fail(missing_field("type"), node);
        const ScopeKind* kind = find_kind(in, node + 1);
        // The members begin after the kind's name, and the count in the message leaves that name
        // out. The scope is replaced only once the kind is known.
        return kind && read_elements(kind->record, in, node, tree[node + 1].next, kind->make(scope),
                                     element_count(kind->record.members.size()));
    }
    if (tree[node].kind != JsonKind::Object) return in.wrong_type(node, "internally tagged enum Scope");
    // 0 can stand for "not found", since a value inside this object comes after node and so is
    // never node 0.
    uint32_t type = 0;
    // Keys and values take turns. The step goes from the value's node to its next, which passes
    // over all that is nested in it, so a "type" deeper inside isn't mistaken for this one.
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        if (!tree.is_string(at, "type")) continue;
        // The search goes on after the first match just to find a second one, as there would be no
        // telling which of them counts.
        if (type) return in.fail(duplicate_field("type"), node, tree[at].end);
        type = at + 1;
    }
    if (!type) return in.fail(missing_field("type"), node);
    const ScopeKind* kind = find_kind(in, type);
    // The kind can stand anywhere in the object, so it was looked for first and the members are
    // read in a second pass. That pass is told about "type", which isn't in the kind's table.
    return kind && read_record(kind->record, in, node, kind->make(scope), "type");
}

// Writes the object form even if the scope was read from an array.
void write_scope(JsonWriter& out, const Scope& scope) {
    const ScopeKind& kind = scope_kinds[scope.index()];
    out.begin_object();
    out.key("type");
    out.text(scope_names[scope.index()]);
    // The visitor passes the address of the value that the scope holds now, which fits kind.record
    // because both were chosen by the same index.
    std::visit([&](const auto& value) { write_members(kind.record, out, &value); }, scope);
    out.end_object();
}

}  // namespace

template <>
inline constexpr JsonForm<Scope> stage::json_form<Scope> = custom_form<Scope, read_scope, write_scope>;

// ---- Items

namespace {

// A stop is written as [0.5,[1,0,0,1]]: the offset, then the colour.
constexpr JsonMember stop_members[] = {json_member<&Stop::offset>("offset", Required),
                                       json_member<&Stop::color>("color", Required, color_form)};
constexpr JsonRecord stop_record = {"Stop", stop_members};

}  // namespace

// Has to stand before Gradient, whose list of stops uses this form.
template <>
inline constexpr JsonForm<Stop> stage::json_form<Stop> = pair_form<Stop>(stop_record);

RECORD(Gradient,  //
       json_member<&Gradient::kind>("kind", Required),
       json_member<&Gradient::focus>("focus", Sparse, or_null<point_form>),
       json_member<&Gradient::matrix>("matrix", Required, affine_form),
       json_member<&Gradient::stops>("stops", Required));

RECORD(Pattern,  //
       json_member<&Pattern::id>("id", Required),
       json_member<&Pattern::matrix>("matrix", Required, affine_form),
       json_member<&Pattern::repeat>("repeat", Required),
       json_member<&Pattern::opacity>("opacity", Required));

// Gradient and pattern come first, so an array without them starts with two nulls:
// [null,null,path,color].
RECORD(Part,  //
       json_member<&Part::gradient>("gradient", Sparse, nullable<Gradient>),
       json_member<&Part::pattern>("pattern", Sparse, nullable<Pattern>),
       json_member<&Part::path>("path", Required), json_member<&Part::color>("color", Required, color_form),
       json_member<&Part::evenodd>("evenodd", Sparse));

// Objects may leave out effect, scopes and parts, as the boxes in preview_test.cpp do.
RECORD(Item,  //
       json_member<&Item::effect>("effect", Sparse, nullable<Effect>),
       json_member<&Item::scopes>("scopes", Sparse), json_member<&Item::ellipse>("ellipse", Required),
       json_member<&Item::matrix>("matrix", Required, affine_form),
       json_member<&Item::size>("size", Required, point_form),
       json_member<&Item::color>("color", Required, color_form), json_member<&Item::parts>("parts", Sparse));

// Holds whole items, so it comes after Item and before Bitmap, which contains it. The views need
// list_of, because the form of an element can't be named through the list's own type.
RECORD(Tile,  //
       json_member<&Tile::items>("items", Required),
       json_member<&Tile::views>("views", Required, list_of<affine_form>));

RECORD(Bitmap,  //
       json_member<&Bitmap::id>("id", Required), json_member<&Bitmap::width>("width", Required),
       json_member<&Bitmap::height>("height", Required),
       json_member<&Bitmap::data>("data", Sparse, nullable<std::string>),
       json_member<&Bitmap::tile>("tile", Sparse, nullable<Tile>));

#undef RECORD

// ---- The packet

namespace {

// A change is written as [0,{…}]: the place in the list of items, then the item for it.
constexpr JsonMember change_members[] = {json_member<&Change::index>("index", Required),
                                         json_member<&Change::item>("item", Required)};
constexpr JsonRecord change_record = {"Change", change_members};

}  // namespace

template <>
inline constexpr JsonForm<Change> stage::json_form<Change> = pair_form<Change>(change_record);

namespace {

// Members marked Always may still be missing when a packet is read: those in preview_test.cpp give
// neither p3 nor base. The Required ones, from width on, have to be there.
constexpr JsonMember packet_members[] = {
    json_member<&Packet::session>("session", Always),
    json_member<&Packet::p3>("p3", Always),
    json_member<&Packet::tile>("tile", Always),
    json_member<&Packet::zooming>("zooming", Always),
    json_member<&Packet::metrics>("metrics", Always),
    json_member<&Packet::profile_pan>("profile_pan", Always),
    json_member<&Packet::transient>("transient", Always),
    json_member<&Packet::regions>("regions", Always),
    json_member<&Packet::images>("images", Always),
    json_member<&Packet::base>("base", Always, nullable<uint64_t>),
    json_member<&Packet::width>("width", Required),
    json_member<&Packet::height>("height", Required),
    json_member<&Packet::view>("view", Required, affine_form),
    json_member<&Packet::background>("background", Required, color_form),
    json_member<&Packet::count>("count", Required),
    json_member<&Packet::changes>("changes", Required),
};

}  // namespace

// Unlike the tables above, this record is visible to other files. With constinit it is complete
// before any code runs, so it doesn't matter in which order files are initialised.
constinit const JsonRecord app::preview::packet_record = {"Packet", packet_members, JsonRecord::PassOver};
