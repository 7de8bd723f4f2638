/*
 * Maps the document's structs to JSON, through tables of members where a struct matches an object
 * key for key and through hand-written readers and writers where it doesn't. Each table pairs a
 * member with its key, a presence rule and sometimes a form of its own, and a JsonRecord then
 * gives the table a name that the json_form specializations in the header refer to. Reading a
 * Project starts at project_record and descends from form to form into layers, channels and parts.
 * The hand-written readers take the index of a node in a flat tree and return false once the
 * reader holds a fault, so callers only pass the false on.
 */
#include "stage-doc/records/schema.h"

#include <ranges>

#include "base/message.h"
#include "base/text/text.h"
#include "stage-core/id.h"

namespace stage {
namespace {

constexpr JsonMember time_range_members[] = {
    json_member<&TimeRange::start>("start", Required),
    json_member<&TimeRange::end>("end", Required),
};

// Only the type is Required, because one table serves every kind of interpolation. The table
// doesn't tie the other members to a type; that is left to interp_from_fields, which turns the
// filled InterpFields into an Interp. This record may also be read from an array, which has no
// keys, so the order of the entries here is the order of the elements. A new member put in the
// middle would shift those after it.
constexpr JsonMember interp_members[] = {
    json_member<&InterpFields::type>("type", Required),
    json_member<&InterpFields::x1>("x1", Sparse),
    json_member<&InterpFields::y1>("y1", Sparse),
    json_member<&InterpFields::x2>("x2", Sparse),
    json_member<&InterpFields::y2>("y2", Sparse),
    json_member<&InterpFields::dv1>("dv1", Sparse),
    json_member<&InterpFields::dv2>("dv2", Sparse),
    json_member<&InterpFields::amplitude>("amplitude", Sparse),
    json_member<&InterpFields::period>("period", Sparse),
    json_member<&InterpFields::ease>("ease", Sparse),
    json_member<&InterpFields::mass>("mass", Sparse),
    json_member<&InterpFields::stiffness>("stiffness", Sparse),
    json_member<&InterpFields::damping>("damping", Sparse),
    json_member<&InterpFields::velocity>("velocity", Sparse),
    json_member<&InterpFields::bounce>("bounce", Sparse),
};
// The order counts here too, since a key may be an array: time, value, interp, then tangent.
constexpr JsonMember key_members[] = {
    json_member<&Key::time>("time", Required),
    json_member<&Key::value>("value", Required),
    json_member<&Key::interp>("interp", Required),
    json_member<&Key::tangent>("tangent", Sparse),
};
// As an object a channel is {"keys": [...]}. As an array it has one element, the list of keys, so
// the list is nested: [[...]].
constexpr JsonMember channel_members[] = {
    json_member<&Channel::keys>("keys", Required),
};

// The children are parts themselves, so this table is used again at each level of nesting. A part
// in a layer's own list may be an array and then follows the order of this table.
constexpr JsonMember part_members[] = {
    json_member<&Part::id>("id", Required, id_form),  json_member<&Part::kind>("kind", Required),
    json_member<&Part::name>("name", Sparse),         json_member<&Part::enabled>("enabled", Always),
    json_member<&Part::props>("props", Sparse),       json_member<&Part::channels>("channels", Sparse),
    json_member<&Part::children>("children", Sparse),
};

// The id of the other layer is checked by read_id, which sees only its text. Whether such a layer
// exists has to be settled after reading, and the same goes for the other ids in these tables.
constexpr JsonMember mask_members[] = {
    json_member<&Mask::layer>("layer", Required, id_form),
    json_member<&Mask::mode>("mode", Always),
};
constexpr JsonMember clip_members[] = {
    json_member<&Clip::layer>("layer", Required, id_form),
    json_member<&Clip::inverted>("inverted", Always),
};
// The scene may be missing, but a source that is given or missing is no choice: it is Required and
// must pass the id check.
constexpr JsonMember motion_link_members[] = {
    json_member<&MotionLink::source>("source", Required, id_form),
    json_member<&MotionLink::scene>("scene", Sparse, optional_id_form),
    json_member<&MotionLink::event>("event", Required),
    json_member<&MotionLink::label>("label", Required),
    json_member<&MotionLink::time>("time", Required),
    json_member<&MotionLink::point>("point", Required),
};

constexpr JsonMember cloud_generator_members[] = {
    json_member<&CloudGenerator::name>("name", Required),
    json_member<&CloudGenerator::props>("props", Always),
    json_member<&CloudGenerator::channels>("channels", Sparse),
    json_member<&CloudGenerator::expressions>("expressions", Sparse),
};
constexpr JsonMember cloud_point_members[] = {
    json_member<&CloudPoint::position>("position", Required),
    json_member<&CloudPoint::size>("size", Always),
    json_member<&CloudPoint::color>("color", Always),
    json_member<&CloudPoint::brightness>("brightness", Always),
};
constexpr JsonMember cloud_line_members[] = {
    json_member<&CloudLine::vertices>("vertices", Required),
    json_member<&CloudLine::width>("width", Always),
    json_member<&CloudLine::color>("color", Always),
};
constexpr JsonMember cloud_members[] = {
    json_member<&Cloud::generator>("generator", Sparse),   json_member<&Cloud::points>("points", Sparse),
    json_member<&Cloud::lines>("lines", Sparse),           json_member<&Cloud::edge>("edge", Always),
    json_member<&Cloud::width_mode>("width_mode", Always), json_member<&Cloud::falloff>("falloff", Always),
};

constexpr JsonMember char_channel_members[] = {
    json_member<&CharChannel::prop>("prop", Required),
    json_member<&CharChannel::start>("start", Required),
    json_member<&CharChannel::end>("end", Required),
    json_member<&CharChannel::keys>("keys", Required),
};
constexpr JsonMember text_style_range_members[] = {
    json_member<&TextStyleRange::start>("start", Required),
    json_member<&TextStyleRange::end>("end", Required),
    json_member<&TextStyleRange::props>("props", Sparse),
};

constexpr JsonMember meta_origin_members[] = {
    json_member<&MetaOrigin::source>("source", Required),
    json_member<&MetaOrigin::doc>("doc", Required),
    json_member<&MetaOrigin::node>("node", Required),
    json_member<&MetaOrigin::part>("part", Sparse),
};
// Free text under free names. A name given twice is an error, so {"a": "1", "a": "2"} is refused
// here, while the maps of Bins below would keep "2".
constexpr JsonForm<NameMap<std::string>> meta_data_form =
    map_of<json_form<std::string>, JsonRepeat::Refuse>(named_values);
constexpr JsonMember layer_meta_members[] = {
    json_member<&LayerMeta::origin>("origin", Sparse),
    json_member<&LayerMeta::data>("data", Sparse, meta_data_form),
};

// The table accepts a shape, a media id and an artboard id with any type. Which of them belongs to
// which type is enforced afterwards by build_layer_kind.
constexpr JsonMember kind_members[] = {
    json_member<&KindFields::type>("type", Required),
    json_member<&KindFields::shape>("shape", Sparse),
    json_member<&KindFields::media>("media", Sparse, optional_id_form),
    json_member<&KindFields::artboard>("artboard", Sparse, optional_id_form),
};
// Layers aren't nested in one another: a layer names its parent by id. The kind is an object of
// its own, read through KindFields, and the parts go through read_part_lists, which accepts more
// notations than the children of a part do.
constexpr JsonMember layer_members[] = {
    json_member<&DocLayer::id>("id", Required, id_form),
    json_member<&DocLayer::name>("name", Required),
    json_member<&DocLayer::kind>("kind", Required),
    json_member<&DocLayer::range>("range", Required),
    json_member<&DocLayer::parent>("parent", Sparse, optional_id_form),
    json_member<&DocLayer::locked>("locked", Always),
    json_member<&DocLayer::visible>("visible", Always),
    json_member<&DocLayer::blend>("blend", Always),
    json_member<&DocLayer::mask>("mask", Sparse),
    json_member<&DocLayer::clips>("clips", Sparse),
    json_member<&DocLayer::adjustment>("adjustment", Sparse),
    json_member<&DocLayer::isolate>("isolate", Sparse),
    json_member<&DocLayer::continuous_raster>("continuous_raster", Sparse),
    json_member<&DocLayer::motion_links>("motion_links", Sparse),
    json_member<&DocLayer::cloud>("cloud", Sparse),
    json_member<&DocLayer::transform_3d>("transform_3d", Sparse),
    json_member<&DocLayer::props>("props", Sparse),
    json_member<&DocLayer::channels>("channels", Sparse),
    json_member<&DocLayer::char_channels>("char_channels", Sparse),
    json_member<&DocLayer::text_styles>("text_styles", Sparse),
    json_member<&DocLayer::parts>("parts", Sparse),
    json_member<&DocLayer::meta>("meta", Sparse),
};

// The owner uses id_or_null_form, so null is accepted beside a valid id. Markers may also be
// arrays, so keep the order of the entries.
constexpr JsonMember marker_members[] = {
    json_member<&Marker::id>("id", Required, id_form),
    json_member<&Marker::owner>("owner", Sparse, id_or_null_form),
    json_member<&Marker::time>("time", Required),
    json_member<&Marker::duration>("duration", Always),
    json_member<&Marker::label>("label", Required),
    json_member<&Marker::color>("color", Required),
    json_member<&Marker::notes>("notes", Always),
    json_member<&Marker::keywords>("keywords", Always),
};
// Read by position when a tag is an array: kind, target, colors. A null can stand in the place of
// the target.
constexpr JsonMember tag_members[] = {
    json_member<&Tag::kind>("kind", Required),
    json_member<&Tag::target>("target", Sparse, id_or_null_form),
    json_member<&Tag::colors>("colors", Required),
};
// The keys of this map are ids and go through read_id, unlike the keys of the colors below, which
// are free text. A repeated key isn't an error; the last value wins.
constexpr JsonForm<NameMap<std::string>> bin_files_form =
    map_of<json_form<std::string>, JsonRepeat::KeepLast, id_form>("a map");
constexpr JsonForm<NameMap<std::string>> bin_colors_form =
    map_of<json_form<std::string>, JsonRepeat::KeepLast>("a map");
// Bins may be an array of three elements in this order. The two maps need forms of their own
// because they keep the last of repeated keys.
constexpr JsonMember bins_members[] = {
    json_member<&Bins::folders>("folders", Always),
    json_member<&Bins::files>("files", Always, bin_files_form),
    json_member<&Bins::colors>("colors", Always, bin_colors_form),
};
// The annotations themselves must be an object, though the markers, tags and bins inside them may
// be arrays.
constexpr JsonMember annotations_members[] = {
    json_member<&Annotations::markers>("markers", Always),
    json_member<&Annotations::tags>("tags", Always),
    json_member<&Annotations::ripple>("ripple", Always),
    json_member<&Annotations::migrated>("migrated", Always),
    json_member<&Annotations::bins>("bins", Always),
};

constexpr JsonMember camera_members[] = {
    json_member<&Camera::type>("type", Required),
    json_member<&Camera::props>("props", Always),
    json_member<&Camera::channels>("channels", Sparse),
};
constexpr JsonMember optics_members[] = {
    json_member<&OpticsSettings::shutter_samples>("shutter_samples", Always),
    json_member<&OpticsSettings::shutter_angle>("shutter_angle", Always),
    json_member<&OpticsSettings::bloom>("bloom", Always),
    json_member<&OpticsSettings::bloom_threshold>("bloom_threshold", Always),
    json_member<&OpticsSettings::bloom_radius>("bloom_radius", Always),
    json_member<&OpticsSettings::lens_distortion>("lens_distortion", Always),
    json_member<&OpticsSettings::chromatic_aberration>("chromatic_aberration", Always),
    json_member<&OpticsSettings::grain>("grain", Always),
    json_member<&OpticsSettings::dither>("dither", Always),
    json_member<&OpticsSettings::seed>("seed", Always),
};

constexpr JsonMember font_members[] = {
    json_member<&DocFont::family>("family", Required),
    json_member<&DocFont::path>("path", Required),
};
constexpr JsonMember media_members[] = {
    json_member<&DocMedia::id>("id", Required, id_form),
    json_member<&DocMedia::kind>("kind", Required),
    json_member<&DocMedia::path>("path", Required),
};
// A scene holds no layers. It names an artboard by id, and the layers are in the table of that
// artboard.
constexpr JsonMember scene_members[] = {
    json_member<&DocScene::id>("id", Required, id_form),
    json_member<&DocScene::source_in>("source_in", Sparse),
    json_member<&DocScene::name>("name", Required),
    json_member<&DocScene::range>("range", Required),
    json_member<&DocScene::artboard>("artboard", Required, id_form),
};
constexpr JsonMember artboard_members[] = {
    json_member<&DocArtboard::id>("id", Required, id_form),
    json_member<&DocArtboard::name>("name", Required),
    json_member<&DocArtboard::width>("width", Required),
    json_member<&DocArtboard::height>("height", Required),
    json_member<&DocArtboard::layers>("layers", Sparse),
};

// Filled as plain numbers first; the form of FpsParts in the header then passes both to
// FpsParts::make.
constexpr JsonMember fps_members[] = {
    json_member<&FpsFields::num>("num", Required),
    json_member<&FpsFields::den>("den", Required),
};
// The root of the document. The lists of fonts, media, scenes and artboards are Sparse, but
// next_id is Required, so even a project without lists has to carry it.
constexpr JsonMember project_members[] = {
    json_member<&Project::format>("format", Required),
    json_member<&Project::width>("width", Required),
    json_member<&Project::height>("height", Required),
    json_member<&Project::fps>("fps", Required),
    json_member<&Project::background>("background", Required),
    json_member<&Project::working_space>("working_space", Sparse),
    json_member<&Project::soundtrack>("soundtrack", Sparse),
    json_member<&Project::annotations>("annotations", Sparse),
    json_member<&Project::overlay>("overlay", Sparse, optional_id_form),
    json_member<&Project::camera>("camera", Sparse),
    json_member<&Project::optics>("optics", Always),
    json_member<&Project::next_id>("next_id", Required),
    json_member<&Project::fonts>("fonts", Sparse),
    json_member<&Project::media>("media", Sparse),
    json_member<&Project::scenes>("scenes", Sparse),
    json_member<&Project::artboards>("artboards", Sparse),
};

}  // namespace

// The tables above are local to this file, so the records are the way to them from outside. A
// const at namespace scope would be local as well without the extern declaration in the header, so
// a new record needs one there. constinit guarantees that the records are ready before any dynamic
// initialization, whatever the order of the source files.
constinit const JsonRecord time_range_record = {"TimeRange", time_range_members};
constinit const JsonRecord interp_record = {"InterpFields", interp_members};
constinit const JsonRecord key_record = {"Key", key_members};
constinit const JsonRecord channel_record = {"Channel", channel_members};
constinit const JsonRecord part_record = {"Part", part_members};
constinit const JsonRecord mask_record = {"Mask", mask_members};
constinit const JsonRecord clip_record = {"Clip", clip_members};
constinit const JsonRecord motion_link_record = {"MotionLink", motion_link_members};
constinit const JsonRecord cloud_generator_record = {"CloudGenerator", cloud_generator_members};
constinit const JsonRecord cloud_point_record = {"CloudPoint", cloud_point_members};
constinit const JsonRecord cloud_line_record = {"CloudLine", cloud_line_members};
constinit const JsonRecord cloud_record = {"Cloud", cloud_members};
constinit const JsonRecord char_channel_record = {"CharChannel", char_channel_members};
constinit const JsonRecord text_style_range_record = {"TextStyleRange", text_style_range_members};
constinit const JsonRecord meta_origin_record = {"MetaOrigin", meta_origin_members};
constinit const JsonRecord layer_meta_record = {"LayerMeta", layer_meta_members};
constinit const JsonRecord kind_record = {"KindFields", kind_members};
constinit const JsonRecord layer_record = {"DocLayer", layer_members};
constinit const JsonRecord marker_record = {"Marker", marker_members};
constinit const JsonRecord tag_record = {"Tag", tag_members};
constinit const JsonRecord bins_record = {"Bins", bins_members};
constinit const JsonRecord annotations_record = {"Annotations", annotations_members};
constinit const JsonRecord camera_record = {"Camera", camera_members};
constinit const JsonRecord optics_record = {"OpticsSettings", optics_members};
constinit const JsonRecord font_record = {"DocFont", font_members};
constinit const JsonRecord media_record = {"DocMedia", media_members};
constinit const JsonRecord scene_record = {"DocScene", scene_members};
constinit const JsonRecord artboard_record = {"DocArtboard", artboard_members};
// Named after FpsParts, the type that users of the value see, though the table fills an FpsFields.
constinit const JsonRecord fps_record = {"FpsParts", fps_members};
constinit const JsonRecord project_record = {"Project", project_members};

// Reads the text into id first and then hands it to check_id, which returns it or an error. After
// a failed check the contents of id are unspecified, because the string was given away, so callers
// must not use it when this returns false. The fault is placed at the node of the id.
bool read_id(JsonReader& in, uint32_t node, std::string& id) {
    if (!read_text(in, node, id)) return false;
    Result<std::string, IdError> checked = check_id(std::move(id));
    if (!checked) return in.fail(fmt_id_error(checked.error()), node);
    // id was moved from above, so it has to be filled again with the checked text.
    id = *std::move(checked);
    return true;
}

// ---- Layer kinds

Result<LayerKind, std::string> build_layer_kind(KindFields fields) {
    // The fields are taken by value so that the ids in them can be moved into the result at the
    // end.
    std::optional<LayerType> type = find_name<LayerType>(layer_type_names, fields.type);
    if (!type) {
        // The message repeats the unknown name and lists the types in listed_layer_types as the
        // ones to choose from.
        auto names = listed_layer_types | std::views::transform(layer_type_name);
        return fail(fill("모르는 레이어 종류다: {}. {} 가운데 하나를 쓴다", fields.type, join(names)));
    }
    // Three types need a value, in a member with the same name as the type.
    const std::pair<LayerType, bool> extras[] = {{LayerType::Shape, fields.shape.has_value()},
                                                 {LayerType::Media, fields.media.has_value()},
                                                 {LayerType::Artboard, fields.artboard.has_value()}};
    // A value must be present exactly when its type is the chosen one. A "solid" layer with a
    // shape gives true against false, and the message says that it doesn't use "shape". A "media"
    // layer without an id gives false against true, and the message says that it needs "media".
    // The name of the type can serve as the name of the member because the two are the same. With
    // several mistakes, the first in the order of extras is reported.
    for (auto [owner, present] : extras) {
        if (present == (owner == *type)) continue;
        return fail(fill(present ? "{} 레이어에는 {} 칸을 쓰지 않는다" : "{} 레이어에는 {} 칸이 있어야 한다",
                         fields.type, layer_type_name(owner)));
    }
    // The loop above makes the dereferences valid: the value of the chosen type is known to be
    // present.
    switch (*type) {
        case LayerType::Shape:
            return layer_kind::Shape{*fields.shape};
        case LayerType::Solid:
            return layer_kind::Solid{};
        case LayerType::Cloud:
            return layer_kind::Cloud{};
        case LayerType::Text:
            return layer_kind::Text{};
        case LayerType::Media:
            return layer_kind::Media{*std::move(fields.media)};
        case LayerType::Group:
            return layer_kind::Group{};
        case LayerType::Artboard:
            return layer_kind::Artboard{*std::move(fields.artboard)};
    }
    // Reaching this is undefined behaviour, so every type that find_name can return needs a case
    // above. A new LayerType must be added there, and to extras as well if it carries a value.
    std::unreachable();
}

// The reverse of build_layer_kind. A variant holds one alternative, so at most one of the three
// tests succeeds and the other members stay empty. The result therefore meets the rule that
// build_layer_kind checks.
KindFields layer_kind_fields(const LayerKind& kind) {
    KindFields fields;
    fields.type = layer_type_name(layer_type(kind));
    if (auto* shape = std::get_if<layer_kind::Shape>(&kind)) fields.shape = shape->shape;
    if (auto* media = std::get_if<layer_kind::Media>(&kind)) fields.media = media->media;
    if (auto* artboard = std::get_if<layer_kind::Artboard>(&kind)) fields.artboard = artboard->artboard;
    return fields;
}

// ---- Objects that aren't plain records

bool read_transform_3d(JsonReader& in, uint32_t node, Transform3D& transform) {
    // One JSON object holds both parts of the transform: "channels" is a reserved key, and each
    // other key is a property. The object is walked twice, first for the channels and then by
    // read_map, which skips that key. Without the key, transform.channels stays as the caller
    // passed it.
    constexpr std::string_view channels = "channels";
    const JsonTree& tree = in.tree;
    if (tree[node].kind != JsonKind::Object) return in.wrong_type(node, "JSON 객체");
    bool seen = false;
    // In the flat tree a key is followed directly by its value, and next of the value leads past
    // everything inside it to the next key. For an object at 5 with a single number in it, the key
    // is 6, the value 7 and its next 8, which is also next of the object, so the loop ends.
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        if (!tree.is_string(at, channels)) continue;
        // read_map skips this key below and so can't notice that it is repeated; it has to be
        // refused here.
        if (seen) return in.fail(duplicate_field(channels), node, tree[at].end);
        seen = true;
        constexpr auto& form = json_form<ChannelMap>;
        // A form's read function takes the form itself as its first argument.
        if (!form.read(form, in, at + 1, &transform.channels)) return false;
    }
    // Everything else is a property. An error in any of them is reported for the object as a whole.
    if (read_map(json_form<PropMap>, in, node, transform.props, JsonRepeat::Refuse, channels)) return true;
    // Only the node is replaced; the rest of the fault stays as read_map left it.
    in.fault.node = node;
    return false;
}
// The properties are written straight into the open object, beside the channels and not in an
// object of their own, as read_transform_3d expects. Hence no property may be named "channels";
// the reader never stores one under that name. Empty channels are left out.
void write_transform_3d(JsonWriter& out, const Transform3D& transform) {
    out.begin_object();
    if (!transform.channels.empty()) {
        out.key("channels");
        write_json(out, transform.channels);
    }
    write_entries(json_form<PropValue>, out, transform.props);
    out.end_object();
}

namespace {

// Parts directly in a layer's list may also be written as arrays; their children may not.
constexpr JsonForm<Part> listed_part_form = record_or_array_form<Part>(part_record);
constexpr auto& listed_parts_form = list_of<listed_part_form>;

}  // namespace

// The keys are names of part lists and the values are arrays of parts. An unknown name fails at
// its key, with the known names in the message. Lists read before a fault remain in parts, so the
// result counts only when this returns true.
bool read_part_lists(JsonReader& in, uint32_t node, PartLists& parts) {
    const JsonTree& tree = in.tree;
    if (tree[node].kind != JsonKind::Object) return in.wrong_type(node, "a map");
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        std::string name = tree.string(at);
        std::optional<PartList> list = find_name<PartList>(part_list_names, name);
        if (!list) return in.fail(unknown_variant(name, part_list_names), at);
        // A fresh vector for each key, moved in as a whole, so a list name that occurs twice keeps
        // the later list and doesn't join the two.
        std::vector<Part> listed;
        if (!listed_parts_form.read(listed_parts_form, in, at + 1, &listed)) return false;
        parts[*list] = std::move(listed);
    }
    return true;
}
// Lists come out in the order in which PartLists yields them, and an empty list that is present
// still gets its key. The parts are written in their usual form as objects, even if they were read
// from arrays.
void write_part_lists(JsonWriter& out, const PartLists& parts) {
    out.begin_object();
    for (const auto& [list, listed] : parts) {
        out.key(part_list_name(list));
        write_json(out, listed);
    }
    out.end_object();
}

}  // namespace stage
