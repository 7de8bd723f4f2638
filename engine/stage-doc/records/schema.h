// Describes how each record of the document is written in JSON. With this header
//
//     Result<Cloud, JsonReadFault> cloud = read_json<Cloud>(tree, node, JsonDialect::Command);
//     write_json(writer, *cloud);
//
// read and write any record or value in files, edit commands and the answers of tools. The tables of members
// are in schema.cpp.
#pragma once

#include "base/json/record.h"
#include "stage-doc/records/command_values.h"

namespace stage {

// The error for a property value that isn't finite.
inline constexpr std::string_view not_finite_message = "숫자는 유한해야 한다. NaN과 무한대는 저장할 수 없다";

// ---- Values

bool read_id(JsonReader& in, uint32_t node, std::string& id);
// Gives JsonWriter::text the signature that custom_form needs. Ids are checked on reading only;
// here they are written as they are.
inline void write_text(JsonWriter& out, const std::string& text) {
    out.text(text);
}
// Ids are plain std::string in the structs, so their type can't select this form. Each member that
// holds an id has to name it in its table, or the text is read without the check.
inline constexpr JsonForm<std::string> id_form = custom_form<std::string, read_id, write_text>;
// For members such as KindFields::media, which are std::optional<std::string>. An id that is
// present is checked like any other.
inline constexpr auto& optional_id_form = optional_of<id_form>;
// Here null is a value that may be written out in place of an id, as for the owner of a marker or
// the target of a tag.
inline constexpr auto& id_or_null_form = or_null<id_form>;
inline constexpr auto& ids_form = list_of<id_form>;

// A position in a list, as given by commands.
inline constexpr JsonForm<uint64_t> index_form = unsigned_form<uint64_t>("usize");

bool read_color(JsonReader& in, uint32_t node, Rgba& color);
void write_color(JsonWriter& out, const Rgba& color);
// The shape is stated because custom_form can't tell from the two functions that a color is a JSON
// string.
template <>
inline constexpr JsonForm<Rgba> json_form<Rgba> = custom_form<Rgba, read_color, write_color, JsonShape::Text>;

// A point is the array [x, y] in JSON, so {3, 4} is written as [3, 4]. This function and
// pair_of_point must keep the same order, or values would come back swapped.
constexpr Point point_of_pair(std::array<double, 2> pair) {
    return {pair[0], pair[1]};
}
constexpr std::array<double, 2> pair_of_point(Point point) {
    return {point.x, point.y};
}
template <>
inline constexpr JsonForm<Point> json_form<Point> =
    converted_form<Point, json_form<std::array<double, 2>>, point_of_pair, pair_of_point>;
// An array of three numbers, in the order x, y, z in both directions.
template <>
inline constexpr JsonForm<Vec3> json_form<Vec3> =
    converted_form<Vec3, json_form<std::array<double, 3>>,
                   [](std::array<double, 3> triple) {
                       return Vec3{triple[0], triple[1], triple[2]};
                   },
                   [](const Vec3& vec) {
                       // The element type and count are deduced, which works only while the three
                       // members have the same type; they must be double to match the array form
                       // above.
                       return std::array{vec.x, vec.y, vec.z};
                   }>;

// These are the only values that may fail to be written: their numbers must be finite.
bool read_prop_value(JsonReader& in, uint32_t node, PropValue& value);
void write_prop_value(JsonWriter& out, const PropValue& value);
template <>
inline constexpr JsonForm<PropValue> json_form<PropValue> =
    custom_form<PropValue, read_prop_value, write_prop_value>;

// ---- Choices

inline constexpr std::array<std::string_view, 3> ease_names = {"in", "out", "in_out"};
// choice_form receives nothing but the list, so the index of a name stands for the value of the
// enumerator. The names must keep the order of the enum, and a new enumerator needs its name at
// the same place. This holds for the lists before and after this one too.
inline constexpr std::array<std::string_view, 3> tangent_names = {"broken", "aligned", "mirrored"};
inline constexpr std::array<std::string_view, 2> camera_type_names = {"one_node", "two_node"};

// The forms below differ only in their enum and its list of names. Those lists that aren't above
// come from the headers of the enums.
template <>
inline constexpr JsonForm<Ease> json_form<Ease> = choice_form<Ease>(ease_names);
template <>
inline constexpr JsonForm<Tangent> json_form<Tangent> = choice_form<Tangent>(tangent_names);
template <>
inline constexpr JsonForm<ShapeKind> json_form<ShapeKind> = choice_form<ShapeKind>(shape_kind_names);
template <>
inline constexpr JsonForm<BlendMode> json_form<BlendMode> = choice_form<BlendMode>(blend_mode_names);
template <>
inline constexpr JsonForm<PartList> json_form<PartList> = choice_form<PartList>(part_list_names);
template <>
inline constexpr JsonForm<MatteMode> json_form<MatteMode> = choice_form<MatteMode>(matte_mode_names);
// Passes its own words for the expected value, as CloudWidthMode and TagKind do; the other choices
// use the default of choice_form.
template <>
inline constexpr JsonForm<CloudEdge> json_form<CloudEdge> = choice_form<CloudEdge>(cloud_edge_names,
                                                                                   "variant identifier");
template <>
inline constexpr JsonForm<CloudWidthMode> json_form<CloudWidthMode> =
    choice_form<CloudWidthMode>(cloud_width_mode_names, "variant identifier");
template <>
inline constexpr JsonForm<MediaKind> json_form<MediaKind> = choice_form<MediaKind>(media_kind_names);
template <>
inline constexpr JsonForm<TagKind> json_form<TagKind> = choice_form<TagKind>(tag_kind_names,
                                                                             "variant identifier");
template <>
inline constexpr JsonForm<CameraType> json_form<CameraType> = choice_form<CameraType>(camera_type_names);
template <>
inline constexpr JsonForm<WorkingSpace> json_form<WorkingSpace> =
    choice_form<WorkingSpace>(working_space_names);
template <>
inline constexpr JsonForm<Alignment> json_form<Alignment> = choice_form<Alignment>(alignment_names);
template <>
inline constexpr JsonForm<Axis> json_form<Axis> = choice_form<Axis>(axis_names);
template <>
inline constexpr JsonForm<DataFormat> json_form<DataFormat> = choice_form<DataFormat>(data_format_names);
template <>
inline constexpr JsonForm<Placement> json_form<Placement> = choice_form<Placement>(placement_names);

// ---- Properties and keys

inline constexpr std::string_view named_values = "이름을 열쇠로 하는 객체";

// Naming a property twice is an error and not a silent overwrite. The channels below follow the
// same rule.
template <>
inline constexpr JsonForm<PropMap> json_form<PropMap> =
    map_of<json_form<PropValue>, JsonRepeat::Refuse>(named_values);

// The forms need only to refer to a record, so these declarations are enough and the tables can
// stay in schema.cpp. They also give the const records external linkage.
extern const JsonRecord interp_record, key_record, channel_record;
// Accepts an object or an array. The elements of an array are matched by position, so the order of
// the table in schema.cpp is part of the format.
template <>
inline constexpr JsonForm<InterpFields> json_form<InterpFields> =
    record_or_array_form<InterpFields>(interp_record);
// Read in two steps: the JSON fills an InterpFields, and interp_from_fields makes the Interp from
// it. Writing goes the other way through interp_to_fields.
template <>
inline constexpr JsonForm<Interp> json_form<Interp> =
    converted_form<Interp, json_form<InterpFields>, interp_from_fields, interp_to_fields>;
template <>
inline constexpr JsonForm<Key> json_form<Key> = record_or_array_form<Key>(key_record);
template <>
inline constexpr JsonForm<Channel> json_form<Channel> = record_or_array_form<Channel>(channel_record);
template <>
inline constexpr JsonForm<ChannelMap> json_form<ChannelMap> =
    map_of<json_form<Channel>, JsonRepeat::Refuse>(named_values);

// Keys given directly by commands are always objects.
inline constexpr JsonForm<Key> command_key_form = record_form<Key>(key_record);
// The list is still a JSON array; only its elements are bound to be objects, while json_form<Key>
// would accept arrays for them as well.
inline constexpr auto& command_keys_form = list_of<command_key_form>;

// ---- Layers

extern const JsonRecord time_range_record, mask_record, clip_record, motion_link_record;
// Made with record_form, as are the masks, clips and links below, so these are read from objects
// only and the order of their tables doesn't matter for reading.
template <>
inline constexpr JsonForm<TimeRange> json_form<TimeRange> = record_form<TimeRange>(time_range_record);
template <>
inline constexpr JsonForm<Mask> json_form<Mask> = record_form<Mask>(mask_record);
template <>
inline constexpr JsonForm<Clip> json_form<Clip> = record_form<Clip>(clip_record);
template <>
inline constexpr JsonForm<MotionLink> json_form<MotionLink> = record_form<MotionLink>(motion_link_record);

// A layer's type and contents in the form in which they are written.
struct KindFields {
    // Kept as text and not as a LayerType, so that an unknown name gets as far as
    // build_layer_kind, which answers with the names that may be used.
    std::string type;
    // Of the shape, media and artboard, only the one that the type calls for may be set, and for
    // the other types none.
    std::optional<ShapeKind> shape;
    // Both are ids and are checked as such by the table, before build_layer_kind sees them.
    std::optional<std::string> media, artboard;
};
// The error is the text to show.
Result<LayerKind, std::string> build_layer_kind(KindFields fields);
// Its result can always be turned back by build_layer_kind, since it sets just the member that
// belongs to the type.
KindFields layer_kind_fields(const LayerKind& kind);
extern const JsonRecord kind_record;
template <>
inline constexpr JsonForm<KindFields> json_form<KindFields> = record_form<KindFields>(kind_record);
// The conversion can fail, unlike that of a Point: build_layer_kind returns a Result, and its
// error text becomes the fault of the reader.
template <>
inline constexpr JsonForm<LayerKind> json_form<LayerKind> =
    converted_form<LayerKind, json_form<KindFields>, build_layer_kind, layer_kind_fields>;

extern const JsonRecord cloud_record, cloud_generator_record, cloud_point_record, cloud_line_record;
template <>
inline constexpr JsonForm<CloudGenerator> json_form<CloudGenerator> =
    record_form<CloudGenerator>(cloud_generator_record);
template <>
inline constexpr JsonForm<CloudPoint> json_form<CloudPoint> = record_form<CloudPoint>(cloud_point_record);
template <>
inline constexpr JsonForm<CloudLine> json_form<CloudLine> = record_form<CloudLine>(cloud_line_record);
template <>
inline constexpr JsonForm<Cloud> json_form<Cloud> = record_form<Cloud>(cloud_record);

// Needs its own functions because the properties lie beside "channels" in the same object, and a
// table can describe only keys that are known beforehand.
bool read_transform_3d(JsonReader& in, uint32_t node, Transform3D& transform);
void write_transform_3d(JsonWriter& out, const Transform3D& transform);
template <>
inline constexpr JsonForm<Transform3D> json_form<Transform3D> =
    custom_form<Transform3D, read_transform_3d, write_transform_3d>;

extern const JsonRecord char_channel_record, text_style_range_record;
template <>
inline constexpr JsonForm<CharChannel> json_form<CharChannel> = record_form<CharChannel>(char_channel_record);
template <>
inline constexpr JsonForm<TextStyleRange> json_form<TextStyleRange> =
    record_form<TextStyleRange>(text_style_range_record);

extern const JsonRecord part_record;
// Objects only, which also covers the children of a part. The looser form for the parts directly
// in a layer's list is in schema.cpp. A part can contain parts because this form refers to
// part_record without needing its table.
template <>
inline constexpr JsonForm<Part> json_form<Part> = record_form<Part>(part_record);

// The keys are the names of the PartList enum, and each value is read with the looser form for
// parts, so neither a table nor a plain map fits.
bool read_part_lists(JsonReader& in, uint32_t node, PartLists& parts);
void write_part_lists(JsonWriter& out, const PartLists& parts);
template <>
inline constexpr JsonForm<PartLists> json_form<PartLists> =
    custom_form<PartLists, read_part_lists, write_part_lists>;

extern const JsonRecord meta_origin_record, layer_meta_record, layer_record;
template <>
inline constexpr JsonForm<MetaOrigin> json_form<MetaOrigin> = record_form<MetaOrigin>(meta_origin_record);
template <>
inline constexpr JsonForm<LayerMeta> json_form<LayerMeta> = record_form<LayerMeta>(layer_meta_record);
template <>
inline constexpr JsonForm<DocLayer> json_form<DocLayer> = record_form<DocLayer>(layer_record);
// Layers are held through LayerPtr in memory, but nothing of that shows in the JSON: the form of
// the layer itself is used.
template <>
inline constexpr JsonForm<LayerPtr> json_form<LayerPtr> = shared_of<json_form<DocLayer>>;
// Reading collects the layers in a vector first and builds the shared list from it once all have
// been read.
template <>
inline constexpr JsonForm<SharedList<LayerPtr>> json_form<SharedList<LayerPtr>> =
    converted_form<SharedList<LayerPtr>, json_form<std::vector<LayerPtr>>,
                   [](std::vector<LayerPtr> layers) { return SharedList<LayerPtr>(std::move(layers)); },
                   [](const SharedList<LayerPtr>& layers) {
                       // Copies the LayerPtr elements into a temporary vector, since the form
                       // underneath writes vectors.
                       return std::vector<LayerPtr>(layers.begin(), layers.end());
                   }>;

// ---- The project

extern const JsonRecord marker_record, tag_record, bins_record, annotations_record;
// Markers, tags and bins may be objects or arrays, so reordering their tables would change the
// meaning of arrays already written.
template <>
inline constexpr JsonForm<Marker> json_form<Marker> = record_or_array_form<Marker>(marker_record);
template <>
inline constexpr JsonForm<Tag> json_form<Tag> = record_or_array_form<Tag>(tag_record);
template <>
inline constexpr JsonForm<Bins> json_form<Bins> = record_or_array_form<Bins>(bins_record);
template <>
inline constexpr JsonForm<Annotations> json_form<Annotations> = record_form<Annotations>(annotations_record);

// Stands in for FpsParts in the table, which needs members to point at, while FpsParts gives its
// numbers through functions. Both members are Required, so the zeros don't survive a successful
// read.
struct FpsFields {
    uint32_t num = 0, den = 0;
};
extern const JsonRecord fps_record;
template <>
inline constexpr JsonForm<FpsFields> json_form<FpsFields> = record_form<FpsFields>(fps_record);
// A rate of 24000/1001 is {"num": 24000, "den": 1001}. The numbers go through FpsParts::make and
// are never put into an FpsParts directly.
template <>
inline constexpr JsonForm<FpsParts> json_form<FpsParts> =
    converted_form<FpsParts, json_form<FpsFields>, [](FpsFields f) { return FpsParts::make(f.num, f.den); },
                   [](FpsParts fps) {
                       // The braces refuse a narrowing conversion, so num() and den() must return
                       // a type that fits uint32_t.
                       return FpsFields{fps.num(), fps.den()};
                   }>;

extern const JsonRecord camera_record, optics_record, font_record, media_record, scene_record,
    artboard_record, project_record;
template <>
inline constexpr JsonForm<Camera> json_form<Camera> = record_form<Camera>(camera_record);
template <>
inline constexpr JsonForm<OpticsSettings> json_form<OpticsSettings> =
    record_form<OpticsSettings>(optics_record);
template <>
inline constexpr JsonForm<DocFont> json_form<DocFont> = record_form<DocFont>(font_record);
template <>
inline constexpr JsonForm<DocMedia> json_form<DocMedia> = record_form<DocMedia>(media_record);
template <>
inline constexpr JsonForm<DocScene> json_form<DocScene> = record_form<DocScene>(scene_record);
template <>
inline constexpr JsonForm<DocArtboard> json_form<DocArtboard> = record_form<DocArtboard>(artboard_record);
// The form to start from for a whole document; the forms above are reached through its table.
template <>
inline constexpr JsonForm<Project> json_form<Project> = record_form<Project>(project_record);

// ---- Values that only commands have

bool read_sub_target(JsonReader& in, uint32_t node, SubTarget& target);
void write_sub_target(JsonWriter& out, const SubTarget& target);
template <>
inline constexpr JsonForm<SubTarget> json_form<SubTarget> =
    custom_form<SubTarget, read_sub_target, write_sub_target>;

bool read_vertex_edit(JsonReader& in, uint32_t node, VertexEdit& edit);
void write_vertex_edit(JsonWriter& out, const VertexEdit& edit);
template <>
inline constexpr JsonForm<VertexEdit> json_form<VertexEdit> =
    custom_form<VertexEdit, read_vertex_edit, write_vertex_edit>;

// A command names a property by an object with fixed keys, so a table is enough here, unlike for
// the two values above.
extern const JsonRecord prop_path_record;
template <>
inline constexpr JsonForm<PropPath> json_form<PropPath> = record_form<PropPath>(prop_path_record);

}  // namespace stage
