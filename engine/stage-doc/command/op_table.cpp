/*
 * Holds the catalogue of editing operations as compile-time data, so that reading a command,
 * naming it in messages and explaining it in the help draw on the same rows. A C++ member pointer
 * and a type word become a field with its JSON form, an array of fields and a record type become
 * an operation, and the operations form one list in the order of the help. The reader looks up an
 * operation by name there, creates its record through the row and fills that record through the
 * row's members. Two further tables are derived from the list, one indexed by a command's variant
 * position and one with the bare names. Everything is constexpr with static storage, so the spans
 * and views handed out stay valid.
 */
#include "stage-doc/command/op_table.h"

#include <algorithm>

#include "base/match.h"
#include "stage-doc/command/annotation_change.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// Tells whether a type is a Removable and, if so, what it wraps. The primary template answers
// false and deliberately has no Type, so Type may be used only after is has been tested, as
// field_form does with if constexpr.
template <class T>
struct RemovableValue {
    static constexpr bool is = false;
};
// Matches by pattern: for Removable<Mask>, T is deduced as Mask, is becomes true and Type names
// Mask.
template <class T>
struct RemovableValue<command::Removable<T>> {
    static constexpr bool is = true;
    using Type = T;
};

// Can be missing, null or a value.
template <auto& inner_form>
constexpr auto& removable_form = optional_of<optional_of<inner_form, true>>;

// Some types are written in JSON in several ways. The type's name in the help tells which.
template <class T>
constexpr const JsonForm<T>& field_form(std::string_view type) {
    // The test is a plain prefix match on the help's word. "id" and "id 또는 null" pass, while
    // "integer" and "interp" do not. A new type word for ordinary strings must therefore not begin
    // with "id", or its values would be read as IDs.
    bool is_id = type.starts_with("id");
    if constexpr (std::same_as<T, std::string>) {
        return is_id ? id_form : json_form<T>;
    } else if constexpr (std::same_as<T, std::optional<std::string>>) {
        // This test has to come before the one for IDs, because "id 또는 null" also starts with "id"
        // and would otherwise get optional_id_form. It does not look at is_id, so a type word with
        // the null suffix on an optional string means an ID here.
        if (type.ends_with(or_null_type)) return id_or_null_form;
        return is_id ? optional_id_form : json_form<T>;
    } else if constexpr (std::same_as<T, std::vector<std::string>>) {
        // The type word is not consulted, so a list of strings is treated as a list of IDs
        // whatever the help calls it.
        return ids_form;
    } else if constexpr (std::same_as<T, std::optional<Mask>>) {
        // Null is a proper value for a mask: set_mask requires its field, and a request asks for
        // no mask by writing null rather than by leaving the field out.
        return or_null<json_form<Mask>>;
    } else if constexpr (std::same_as<T, command::Removable<std::string>>) {
        // Strings are handled before the general Removable branch, which would match them too but
        // would give an ID the form of an ordinary string. With "id 또는 null" the inner form is
        // id_form, and with "file_path 또는 null" it is that of a plain string.
        return is_id ? removable_form<id_form> : removable_form<json_form<std::string>>;
    } else if constexpr (RemovableValue<T>::is) {
        return removable_form<json_form<typename RemovableValue<T>::Type>>;
    } else if constexpr (std::same_as<T, uint64_t>) {
        // The comparison is with the exact type, so a member of another integer type falls through
        // to the last branch and gets its own json_form, even if its type word is also "integer".
        return index_form;
    } else if constexpr (std::same_as<T, std::optional<uint64_t>>) {
        return optional_of<index_form>;
    } else if constexpr (std::same_as<T, std::vector<Key>>) {
        // Lists of keys get a form of their own for commands, instead of the json_form that the
        // last branch would choose. Removing this branch would still leave a candidate form, but a
        // different one.
        return command_keys_form;
    } else {
        return json_form<T>;
    }
}

// Builds one row of the help together with the member that the reader uses, so the two cannot
// disagree about the name or about whether the field is required. The C++ type comes from the
// member pointer, and the type word only settles cases where one C++ type has several JSON forms.
template <auto pointer>
constexpr FieldHelp field(std::string_view name, std::string_view type, std::string_view absent = {}) {
    using Value = json_detail::MemberOf<pointer>;
    // The text in absent doubles as the switch for presence. In add_scene, "name" has no such text
    // and becomes Required, while "id" has "자동 ID(scene-N)" and becomes Sparse. An optional field
    // must therefore have a non-empty text, and adding or deleting one changes what the reader
    // accepts, not just the help.
    JsonPresence presence = absent.empty() ? Required : Sparse;
    return {json_member<pointer>(name, presence, field_form<Value>(type)), type, absent};
}

// The order in which the reader looks for missing fields and lists them all. It matches the help, except that
// some operations have a different field in second place.
template <auto& fields, size_t second>
constexpr auto reader_members = [] {
    // The array has one entry for each field, and as a variable template it exists once, with
    // static storage, for each pair of arguments. The rows in the help keep their own order, since
    // only this copy is rearranged.
    std::array<JsonMember, std::size(fields)> members = {};
    std::ranges::transform(fields, members.begin(), &FieldHelp::member);
    // Moves the member at index second to index 1 and shifts those between one place back. With
    // second = 3, duplicate_scene's scene, id, at, split_at becomes scene, split_at, id, at, and
    // the rest stays. The guard matters for operations with a single field, where members[1] would
    // not exist. The end is written as &members[second] + 1 because indexing one further would be
    // out of range if the last member were moved. The index must be smaller than the number of
    // fields.
    if (second > 1) std::rotate(&members[1], &members[second], &members[second] + 1);
    return members;
}();

// Makes the row of one operation. Record must be an alternative of Command, and the fields must
// point into that same Record, because the reader passes the record on as an untyped pointer. The
// argument second is needed only where the reader's order differs from the help's.
template <class Record, auto& fields, size_t second = 1>
constexpr OpHelp op(std::string_view name, std::string_view title, std::string_view about,
                    std::string_view example) {
    // The values follow the order of OpHelp's members. The name is given twice, once for the
    // lookup and the help and once as the name of the JSON record. The lambda captures nothing, so
    // it converts to the plain function pointer that OpHelp stores. Calling it replaces whatever
    // the command held with a fresh Record, so pointers to the former contents are no longer
    // valid.
    return {name,
            title,
            about,
            example,
            fields,
            {name, reader_members<fields, second>},
            [](Command& command) -> void* { return &command.emplace<Record>(); },
            place_among<Command, Record>};
}

using namespace command;

// Says that a field left out keeps its current value. Since it is not empty, using it also makes
// the field optional for the reader.
constexpr std::string_view unchanged = "그대로";

constexpr FieldHelp annotate_fields[] = {
    field<&Annotate::change>("change", "annotation"),
};
// No field is required, so a request may name just the settings that it changes. The last three
// distinguish a missing field, which keeps the setting, from null, which clears it.
constexpr FieldHelp set_project_fields[] = {
    field<&SetProject::width>("width", "integer", unchanged),
    field<&SetProject::height>("height", "integer", unchanged),
    field<&SetProject::fps>("fps", "fps", unchanged),
    field<&SetProject::background>("background", "color", unchanged),
    field<&SetProject::working_space>("working_space", "working_space", unchanged),
    field<&SetProject::soundtrack>("soundtrack", "file_path 또는 null", unchanged),
    field<&SetProject::overlay>("overlay", "id 또는 null", unchanged),
    field<&SetProject::camera>("camera", "camera 또는 null", unchanged),
};
constexpr FieldHelp set_optics_fields[] = {
    field<&SetOptics::optics>("optics", "optics"),
};
constexpr FieldHelp add_font_fields[] = {
    field<&AddFont::family>("family", "string"),
    field<&AddFont::path>("path", "file_path"),
};
constexpr FieldHelp remove_font_fields[] = {
    field<&RemoveFont::family>("family", "string"),
};
// A missing id is accepted by the reader, and the text tells the caller that one is generated in
// the given pattern. The same holds for the other operations that create something with an
// optional id.
constexpr FieldHelp add_media_fields[] = {
    field<&AddMedia::id>("id", "id", "자동 ID(media-N)"),
    field<&AddMedia::kind>("kind", "media_kind"),
    field<&AddMedia::path>("path", "file_path"),
};
constexpr FieldHelp set_media_path_fields[] = {
    field<&SetMediaPath::media>("media", "id"),
    field<&SetMediaPath::path>("path", "file_path"),
};
constexpr FieldHelp remove_media_fields[] = {
    field<&RemoveMedia::media>("media", "id"),
};
// Leaving out artboard asks for a new one, and new_artboard_id then lets the caller choose its ID,
// so that later commands can refer to it.
constexpr FieldHelp add_scene_fields[] = {
    field<&AddScene::id>("id", "id", "자동 ID(scene-N)"),
    field<&AddScene::name>("name", "string"),
    field<&AddScene::at>("at", "time"),
    field<&AddScene::duration>("duration", "number"),
    field<&AddScene::placement>("placement", "placement"),
    field<&AddScene::artboard>("artboard", "id", "새 그림판"),
    field<&AddScene::new_artboard_id>("new_artboard_id", "id", "자동 ID(board-N)"),
};
// The position of split_at counts: the row in ops passes 3 as its index, which brings it to second
// place for the reader. Inserting or removing a field before it means changing that number. The
// rule that at is left out when splitting stands only in the help text, as both fields are simply
// optional to the reader.
constexpr FieldHelp duplicate_scene_fields[] = {
    field<&DuplicateScene::scene>("scene", "id"),
    field<&DuplicateScene::id>("id", "id", "자동 ID(scene-N)"),
    field<&DuplicateScene::at>("at", "time", "원본 끝 바로 뒤"),
    field<&DuplicateScene::split_at>("split_at", "time",
                                     "생략 시 전체 복제. 지정 시 프로젝트 시각에서 분할(at 생략, strict)"),
    field<&DuplicateScene::placement>("placement", "placement"),
    field<&DuplicateScene::copy_artboard>("copy_artboard", "bool", "false(같은 그림판을 함께 쓴다)"),
};
constexpr FieldHelp move_scene_fields[] = {
    field<&MoveScene::scene>("scene", "id"),
    field<&MoveScene::to>("to", "time"),
    field<&MoveScene::placement>("placement", "placement"),
};
constexpr FieldHelp resize_scene_fields[] = {
    field<&ResizeScene::scene>("scene", "id"),
    field<&ResizeScene::duration>("duration", "number"),
    field<&ResizeScene::placement>("placement", "placement"),
};
constexpr FieldHelp remove_scene_fields[] = {
    field<&RemoveScene::scene>("scene", "id"),
    field<&RemoveScene::close_gap>("close_gap", "bool", "false(빈자리를 둔다)"),
};
constexpr FieldHelp rename_scene_fields[] = {
    field<&RenameScene::scene>("scene", "id"),
    field<&RenameScene::name>("name", "string"),
};
constexpr FieldHelp set_scene_artboard_fields[] = {
    field<&SetSceneArtboard::scene>("scene", "id"),
    field<&SetSceneArtboard::artboard>("artboard", "id"),
};
constexpr FieldHelp add_artboard_fields[] = {
    field<&AddArtboard::id>("id", "id", "자동 ID(board-N)"),
    field<&AddArtboard::name>("name", "string"),
    field<&AddArtboard::width>("width", "integer"),
    field<&AddArtboard::height>("height", "integer"),
};
constexpr FieldHelp set_artboard_fields[] = {
    field<&SetArtboard::artboard>("artboard", "id"),
    field<&SetArtboard::name>("name", "string", unchanged),
    field<&SetArtboard::width>("width", "integer", unchanged),
    field<&SetArtboard::height>("height", "integer", unchanged),
};
constexpr FieldHelp remove_artboard_fields[] = {
    field<&RemoveArtboard::artboard>("artboard", "id"),
};
// Texts such as "false", "[]" and "normal" are descriptions and are not turned into values here.
// If the value used for a missing field changes elsewhere, the text must be changed by hand.
constexpr FieldHelp add_layer_fields[] = {
    field<&AddLayer::id>("id", "id", "자동 ID(layer-N)"),
    field<&AddLayer::artboard>("artboard", "id"),
    field<&AddLayer::name>("name", "string"),
    field<&AddLayer::kind>("kind", "layer_kind"),
    field<&AddLayer::range>("range", "range"),
    field<&AddLayer::parent>("parent", "id", "부모 없음"),
    field<&AddLayer::index>("index", "integer", "맨 위"),
    field<&AddLayer::blend>("blend", "blend", "normal"),
    field<&AddLayer::clips>("clips", "clips", "[]"),
    field<&AddLayer::adjustment>("adjustment", "bool", "false"),
    field<&AddLayer::isolate>("isolate", "bool", "false"),
    field<&AddLayer::continuous_raster>("continuous_raster", "bool", "false"),
    field<&AddLayer::cloud>("cloud", "cloud", "없음"),
    field<&AddLayer::transform_3d>("transform_3d", "transform_3d", "없음"),
    field<&AddLayer::meta>("meta", "layer_meta", "없음"),
    field<&AddLayer::props>("props", "props", "모두 기본값"),
};
constexpr FieldHelp duplicate_layer_fields[] = {
    field<&DuplicateLayer::layer>("layer", "id"),
    field<&DuplicateLayer::id>("id", "id", "자동 ID(layer-N)"),
    field<&DuplicateLayer::split_at>("split_at", "time", "지정하면 그림판 시각에서 클립과 마커 분할"),
};
constexpr FieldHelp remove_layer_fields[] = {
    field<&RemoveLayer::layer>("layer", "id"),
    field<&RemoveLayer::with_children>("with_children", "bool", "false(자식이 있으면 오류)"),
};
// The row in ops passes 8, the index of motion_links counted from layer as 0, so the reader sees
// layer, motion_links, name and so on. A field added before motion_links shifts that index. Only
// layer is required, and the others keep their value when missing.
constexpr FieldHelp set_layer_fields[] = {
    field<&SetLayer::layer>("layer", "id"),
    field<&SetLayer::name>("name", "string", unchanged),
    field<&SetLayer::visible>("visible", "bool", unchanged),
    field<&SetLayer::blend>("blend", "blend", unchanged),
    field<&SetLayer::clips>("clips", "clips", unchanged),
    field<&SetLayer::adjustment>("adjustment", "bool", unchanged),
    field<&SetLayer::isolate>("isolate", "bool", unchanged),
    field<&SetLayer::continuous_raster>("continuous_raster", "bool", unchanged),
    field<&SetLayer::motion_links>("motion_links", "motion_links", unchanged),
    field<&SetLayer::cloud>("cloud", "cloud 또는 null", unchanged),
    field<&SetLayer::transform_3d>("transform_3d", "transform_3d 또는 null", unchanged),
    field<&SetLayer::meta>("meta", "layer_meta 또는 null", "그대로(통째로 바꾼다. null이면 지운다)"),
};
constexpr FieldHelp set_locked_fields[] = {
    field<&SetLocked::layer>("layer", "id"),
    field<&SetLocked::locked>("locked", "bool"),
};
constexpr FieldHelp set_layer_range_fields[] = {
    field<&SetLayerRange::layer>("layer", "id"),
    field<&SetLayerRange::range>("range", "range"),
};
constexpr FieldHelp reorder_layer_fields[] = {
    field<&ReorderLayer::layer>("layer", "id"),
    field<&ReorderLayer::index>("index", "integer"),
};
constexpr FieldHelp set_parent_fields[] = {
    field<&SetParent::layer>("layer", "id"),
    field<&SetParent::parent>("parent", "id 또는 null"),
};
constexpr FieldHelp set_mask_fields[] = {
    field<&SetMask::layer>("layer", "id"),
    field<&SetMask::mask>("mask", "mask 또는 null"),
};
constexpr FieldHelp set_shape_fields[] = {
    field<&SetShape::layer>("layer", "id"),
    field<&SetShape::shape>("shape", "shape"),
};
constexpr FieldHelp set_layer_media_fields[] = {
    field<&SetLayerMedia::layer>("layer", "id"),
    field<&SetLayerMedia::media>("media", "id"),
};
constexpr FieldHelp set_layer_artboard_fields[] = {
    field<&SetLayerArtboard::layer>("layer", "id"),
    field<&SetLayerArtboard::artboard>("artboard", "id"),
};
constexpr FieldHelp add_part_fields[] = {
    field<&AddPart::id>("id", "id", "자동 ID(part-번호)"),
    field<&AddPart::layer>("layer", "id"),
    field<&AddPart::list>("list", "part_list"),
    field<&AddPart::kind>("kind", "part_kind"),
    field<&AddPart::parent>("parent", "id", "목록의 맨 위 단계"),
    field<&AddPart::index>("index", "integer", "끝"),
    field<&AddPart::name>("name", "string", "빈 이름"),
    field<&AddPart::enabled>("enabled", "bool", "true"),
    field<&AddPart::props>("props", "props", "모두 기본값"),
};
constexpr FieldHelp remove_part_fields[] = {
    field<&RemovePart::part>("part", "id"),
    field<&RemovePart::with_children>("with_children", "bool", "false(자식이 있으면 오류)"),
};
// Unlike in add_part, parent has no text for its absence and is thus required: moving a part to
// the top level takes an explicit null. Layer and list may be left out, since they follow from the
// parent or stay as they are.
constexpr FieldHelp move_part_fields[] = {
    field<&MovePart::part>("part", "id"),
    field<&MovePart::layer>("layer", "id", "부모 부품의 레이어, 부모가 없으면 지금 레이어"),
    field<&MovePart::list>("list", "part_list", "부모 부품의 목록, 부모가 없으면 지금 목록"),
    field<&MovePart::parent>("parent", "id 또는 null"),
    field<&MovePart::index>("index", "integer", "끝"),
};
constexpr FieldHelp duplicate_part_fields[] = {
    field<&DuplicatePart::part>("part", "id"),
    field<&DuplicatePart::id>("id", "id", "자동 ID(part-번호)"),
};
constexpr FieldHelp set_part_fields[] = {
    field<&SetPart::part>("part", "id"),
    field<&SetPart::name>("name", "string", unchanged),
    field<&SetPart::enabled>("enabled", "bool", unchanged),
};
constexpr FieldHelp set_prop_fields[] = {
    field<&SetProp::path>("path", "prop_path"),
    field<&SetProp::value>("value", "value"),
};
constexpr FieldHelp reset_prop_fields[] = {
    field<&ResetProp::path>("path", "prop_path"),
};
constexpr FieldHelp set_text_styles_fields[] = {
    field<&SetTextStyles::layer>("layer", "id"),
    field<&SetTextStyles::styles>("styles", "text_styles"),
};
// Whether value may be missing depends on the keys around time, which the reader cannot know. It
// is therefore optional here, and the text states the cases in which the caller has to give it.
constexpr FieldHelp set_key_fields[] = {
    field<&SetKey::path>("path", "prop_path"),
    field<&SetKey::time>("time", "time"),
    field<&SetKey::value>("value", "value", "두 키 사이면 곡선 값, 키가 있으면 그대로. 그 밖에는 꼭 적는다"),
    field<&SetKey::interp>("interp", "interp",
                           "새 키: 나눈 곡선(두 키 사이) 또는 숫자·색 linear, 글·참거짓 hold"),
    field<&SetKey::tangent>("tangent", "tangent", "키가 있으면 그대로, 새 키는 broken"),
};
constexpr FieldHelp remove_key_fields[] = {
    field<&RemoveKey::path>("path", "prop_path"),
    field<&RemoveKey::time>("time", "time"),
};
constexpr FieldHelp move_key_fields[] = {
    field<&MoveKey::path>("path", "prop_path"),
    field<&MoveKey::time>("time", "time"),
    field<&MoveKey::to>("to", "time"),
};
constexpr FieldHelp set_key_interp_fields[] = {
    field<&SetKeyInterp::path>("path", "prop_path"),
    field<&SetKeyInterp::time>("time", "time"),
    field<&SetKeyInterp::interp>("interp", "interp"),
};
constexpr FieldHelp set_key_tangent_fields[] = {
    field<&SetKeyTangent::path>("path", "prop_path"),
    field<&SetKeyTangent::time>("time", "time"),
    field<&SetKeyTangent::tangent>("tangent", "tangent"),
};
constexpr FieldHelp set_channel_fields[] = {
    field<&SetChannel::path>("path", "prop_path"),
    field<&SetChannel::keys>("keys", "keys"),
};
constexpr FieldHelp clear_channel_fields[] = {
    field<&ClearChannel::path>("path", "prop_path"),
};
constexpr FieldHelp align_layers_fields[] = {
    field<&AlignLayers::layers>("layers", "ids"),
    field<&AlignLayers::axis>("axis", "axis"),
    field<&AlignLayers::mode>("mode", "alignment"),
};
constexpr FieldHelp paste_keys_fields[] = {
    field<&PasteKeys::path>("path", "prop_path"),
    field<&PasteKeys::keys>("keys", "keys"),
    field<&PasteKeys::at>("at", "time"),
};
constexpr FieldHelp import_keys_fields[] = {
    field<&ImportKeys::path>("path", "prop_path"),
    field<&ImportKeys::format>("format", "data_format"),
    field<&ImportKeys::data>("data", "string"),
};
// Time selects what is edited: with it, the path held by the key at that time, and without it, the
// property's fixed path.
constexpr FieldHelp edit_vertex_fields[] = {
    field<&EditVertex::path>("path", "prop_path"),
    field<&EditVertex::edit>("edit", "vertex_edit"),
    field<&EditVertex::time>("time", "time", "고정 값"),
};

// The order is that of the published help and need not match the alternatives of Command. Names
// must be unique, because the reader takes the first row that matches. A "{}" in a title stands
// for the name of the changed property. The examples are raw strings, so the \n in that of
// import_keys remains a JSON escape; a real line break inside a JSON string would be invalid.
// Nothing here checks the examples against the fields, so they have to be kept in step by hand.
constexpr OpHelp ops[] = {
    op<Annotate, annotate_fields>(
        "annotate", "표시 바꾸기",
        "편집용 마커·색상·원본 플래그를 편집한다. 같은 marker id는 전체 교체한다. 기존 사용자 메모를 "
        "보존하고 검수 결과는 새 ID로 기록한다.",
        R"({"op":"annotate","change":{"marker":{"id":"review","time":1,"label":"검수","color":"#ef6969"}}})"),
    op<SetProject, set_project_fields>(
        "set_project", "영상 설정 바꾸기",
        "해상도, 프레임률, 배경색, 배경음 등을 바꾼다. overlay는 프로젝트 레이어 전용 그림판이다. 배경음과 "
        "overlay는 null로 해제한다. 준 칸만 바꾼다",
        R"({"op":"set_project","width":1280,"height":720})"),
    op<SetOptics, set_optics_fields>("set_optics", "광학 바꾸기", "광학 설정을 통째로 바꾼다",
                                     R"({"op":"set_optics","optics":{"bloom":0.25,"grain":0.08}})"),
    op<AddFont, add_font_fields>("add_font", "글꼴 더하기", "글꼴을 목록 끝에 넣는다",
                                 R"({"op":"add_font","family":"Pretendard","path":"fonts/Pretendard.otf"})"),
    op<RemoveFont, remove_font_fields>("remove_font", "글꼴 지우기", "글꼴을 지운다. 글 레이어가 쓰면 오류",
                                       R"({"op":"remove_font","family":"Pretendard"})"),
    op<AddMedia, add_media_fields>(
        "add_media", "자료 더하기", "영상이나 이미지 파일을 미디어 목록에 넣는다",
        R"({"op":"add_media","id":"clip","kind":"video","path":"media/clip.mp4"})"),
    op<SetMediaPath, set_media_path_fields>(
        "set_media_path", "자료 파일 바꾸기", "미디어의 파일 경로를 바꾼다. 잠긴 레이어가 쓰면 오류",
        R"({"op":"set_media_path","media":"clip","path":"media/clip-2.mp4"})"),
    op<RemoveMedia, remove_media_fields>("remove_media", "자료 지우기", "미디어를 지운다. 레이어가 쓰면 오류",
                                         R"({"op":"remove_media","media":"clip"})"),
    op<AddScene, add_scene_fields>(
        "add_scene", "장면 더하기",
        "프로젝트 시각 at에 길이 duration의 장면을 넣는다. artboard가 없으면 빈 그림판을 새로 만든다",
        R"({"op":"add_scene","id":"intro","name":"처음","at":0,"duration":4,"placement":"push"})"),
    op<DuplicateScene, duplicate_scene_fields, 3>(
        "duplicate_scene", "장면 복제",
        "장면을 복제한다. copy_artboard가 참이면 그림판과 레이어도 새 ID로 복사한다",
        R"({"op":"duplicate_scene","scene":"intro","placement":"push"})"),
    op<MoveScene, move_scene_fields>("move_scene", "장면 옮기기",
                                     "장면의 시작을 to로 옮긴다. 원래 자리는 비워 둔다",
                                     R"({"op":"move_scene","scene":"intro","to":2,"placement":"push"})"),
    op<ResizeScene, resize_scene_fields>(
        "resize_scene", "장면 길이 바꾸기", "장면의 길이를 바꾼다. 시작은 그대로다",
        R"({"op":"resize_scene","scene":"intro","duration":6,"placement":"push"})"),
    op<RemoveScene, remove_scene_fields>("remove_scene", "장면 지우기", "장면을 지운다. 그림판은 남는다",
                                         R"({"op":"remove_scene","scene":"intro","close_gap":true})"),
    op<RenameScene, rename_scene_fields>("rename_scene", "장면 이름 바꾸기", "장면 이름을 바꾼다",
                                         R"({"op":"rename_scene","scene":"intro","name":"시작"})"),
    op<SetSceneArtboard, set_scene_artboard_fields>(
        "set_scene_artboard", "장면의 그림판 바꾸기", "장면이 보여 줄 그림판을 바꾼다",
        R"({"op":"set_scene_artboard","scene":"intro","artboard":"main"})"),
    op<AddArtboard, add_artboard_fields>(
        "add_artboard", "그림판 만들기", "그림판을 만든다",
        R"({"op":"add_artboard","id":"badge","name":"배지","width":400,"height":400})"),
    op<SetArtboard, set_artboard_fields>(
        "set_artboard", "그림판 바꾸기", "그림판의 이름과 크기를 바꾼다. 준 칸만 바꾼다",
        R"({"op":"set_artboard","artboard":"badge","width":600,"height":600})"),
    op<RemoveArtboard, remove_artboard_fields>("remove_artboard", "그림판 지우기",
                                               "그림판을 지운다. 장면이나 레이어가 쓰면 오류",
                                               R"({"op":"remove_artboard","artboard":"badge"})"),
    op<AddLayer, add_layer_fields>(
        "add_layer", "레이어 더하기", "그림판에 레이어를 넣는다",
        R"({"op":"add_layer","id":"title","artboard":"main","name":"제목","kind":{"type":"text"},"range":{"start":0,"end":4},"props":{"text":{"text":"안녕"}}})"),
    op<DuplicateLayer, duplicate_layer_fields>("duplicate_layer", "레이어 복제",
                                               "레이어(그룹이면 자식까지)를 복사해 바로 위에 놓는다",
                                               R"({"op":"duplicate_layer","layer":"title"})"),
    op<RemoveLayer, remove_layer_fields>("remove_layer", "레이어 지우기", "레이어를 지운다",
                                         R"({"op":"remove_layer","layer":"title"})"),
    op<SetLayer, set_layer_fields, 8>(
        "set_layer", "레이어 바꾸기", "레이어의 이름, 보임, 블렌드를 바꾼다. 준 칸만 바꾼다",
        R"({"op":"set_layer","layer":"title","name":"큰 제목","blend":"screen"})"),
    op<SetLocked, set_locked_fields>("set_locked", "잠금 바꾸기",
                                     "잠금을 켜고 끈다. 잠긴 레이어에도 쓸 수 있는 유일한 명령",
                                     R"({"op":"set_locked","layer":"title","locked":true})"),
    op<SetLayerRange, set_layer_range_fields>(
        "set_layer_range", "레이어 길이 바꾸기", "레이어의 그림판 시각 구간을 바꾼다. 키는 그대로다",
        R"({"op":"set_layer_range","layer":"title","range":{"start":1,"end":3}})"),
    op<ReorderLayer, reorder_layer_fields>("reorder_layer", "레이어 순서 바꾸기",
                                           "그리는 순서를 바꾼다. index는 옮긴 뒤의 자리(0이 맨 아래)",
                                           R"({"op":"reorder_layer","layer":"title","index":0})"),
    op<SetParent, set_parent_fields>("set_parent", "부모 바꾸기",
                                     "부모 레이어를 정한다. null이면 부모가 없다",
                                     R"({"op":"set_parent","layer":"title","parent":"box"})"),
    op<SetMask, set_mask_fields>(
        "set_mask", "마스크 바꾸기", "마스크를 정한다. null이면 마스크가 없다",
        R"({"op":"set_mask","layer":"title","mask":{"layer":"box","mode":"alpha"}})"),
    op<SetShape, set_shape_fields>("set_shape", "모양 바꾸기", "도형 레이어의 모양을 바꾼다",
                                   R"({"op":"set_shape","layer":"box","shape":"ellipse"})"),
    op<SetLayerMedia, set_layer_media_fields>("set_layer_media", "레이어의 자료 바꾸기",
                                              "미디어 레이어가 보여 줄 미디어를 바꾼다",
                                              R"({"op":"set_layer_media","layer":"box","media":"clip"})"),
    op<SetLayerArtboard, set_layer_artboard_fields>(
        "set_layer_artboard", "레이어의 그림판 바꾸기", "그림판 레이어가 보여 줄 그림판을 바꾼다",
        R"({"op":"set_layer_artboard","layer":"box","artboard":"badge"})"),
    op<AddPart, add_part_fields>(
        "add_part", "부품 더하기",
        "레이어의 부품 목록에 부품을 넣는다. parent를 주면 그 부품의 자식으로 넣는다",
        R"({"op":"add_part","layer":"title","list":"effects","kind":"gaussian_blur","props":{"blurriness":8}})"),
    op<RemovePart, remove_part_fields>("remove_part", "부품 지우기", "부품을 지운다",
                                       R"({"op":"remove_part","part":"blur"})"),
    op<MovePart, move_part_fields>(
        "move_part", "부품 옮기기",
        "부품의 순서, 부모, 목록, 레이어를 바꾼다. parent가 null이면 목록의 맨 위 단계",
        R"({"op":"move_part","part":"blur","parent":null,"index":0})"),
    op<DuplicatePart, duplicate_part_fields>("duplicate_part", "부품 복제",
                                             "부품(자식까지)을 복사해 바로 뒤에 놓는다",
                                             R"({"op":"duplicate_part","part":"blur"})"),
    op<SetPart, set_part_fields>("set_part", "부품 바꾸기", "부품의 이름과 켜짐을 바꾼다. 준 칸만 바꾼다",
                                 R"({"op":"set_part","part":"blur","enabled":false})"),
    op<SetProp, set_prop_fields>(
        "set_prop", "{} 바꾸기", "고정 값을 정한다. 키가 있는 속성이면 오류(keyed)",
        R"({"op":"set_prop","path":{"target":"title","prop":"opacity"},"value":0.8})"),
    op<ResetProp, reset_prop_fields>("reset_prop", "{} 처음대로", "고정 값을 지워 기본값으로 되돌린다",
                                     R"({"op":"reset_prop","path":{"target":"title","prop":"opacity"}})"),
    op<SetTextStyles, set_text_styles_fields>(
        "set_text_styles", "글자 꾸미기",
        "글 레이어의 글자 범위 스타일을 통째로 바꾼다. 빈 목록이면 지운다. 고정 글(text)을 set_prop으로 "
        "바꾸면 범위는 바뀐 글자 번호로 따라간다",
        R"({"op":"set_text_styles","layer":"title","styles":[{"start":0,"end":2,"props":{"font.weight":700}}]})"),
    op<SetKey, set_key_fields>(
        "set_key", "{} 키 넣기",
        "time에 키를 놓는다. 두 키 사이면 곡선을 나눠 모양을 지키고, value를 빼면 그 시각의 곡선 값을 쓴다",
        R"({"op":"set_key","path":{"target":"title","prop":"position.x"},"time":1,"value":300})"),
    op<RemoveKey, remove_key_fields>(
        "remove_key", "{} 키 지우기", "키를 지운다. 가운데 키면 앞뒤 구간을 합친다",
        R"({"op":"remove_key","path":{"target":"title","prop":"position.x"},"time":1})"),
    op<MoveKey, move_key_fields>(
        "move_key", "{} 키 옮기기", "키를 to로 옮긴다. to에 다른 키가 있으면 오류",
        R"({"op":"move_key","path":{"target":"title","prop":"position.x"},"time":1,"to":2})"),
    op<SetKeyInterp, set_key_interp_fields>(
        "set_key_interp", "{} 키의 빠르기 바꾸기", "키에서 다음 키까지 가는 방법을 바꾼다",
        R"({"op":"set_key_interp","path":{"target":"title","prop":"position.x"},"time":1,"interp":{"type":"smooth"}})"),
    op<SetKeyTangent, set_key_tangent_fields>(
        "set_key_tangent", "{} 키의 손잡이 바꾸기", "키의 핸들 묶음을 바꾼다",
        R"({"op":"set_key_tangent","path":{"target":"title","prop":"position.x"},"time":1,"tangent":"mirrored"})"),
    op<SetChannel, set_channel_fields>(
        "set_channel", "{} 움직임 바꾸기", "키 목록을 통째로 바꾼다. 빈 목록이면 모두 지운다",
        R"({"op":"set_channel","path":{"target":"title","prop":"opacity"},"keys":[{"time":0,"value":0,"interp":{"type":"linear"}},{"time":1,"value":1,"interp":{"type":"linear"}}]})"),
    op<ClearChannel, clear_channel_fields>(
        "clear_channel", "{} 움직임 지우기", "키를 모두 지운다",
        R"({"op":"clear_channel","path":{"target":"title","prop":"opacity"}})"),
    op<AlignLayers, align_layers_fields>(
        "align_layers", "레이어 맞추기",
        "같은 부모 좌표계에서 기준점을 정렬하거나 분배한다",
        R"({"op":"align_layers","layers":["a","b"],"axis":"x","mode":"center"})"),
    op<PasteKeys, paste_keys_fields>(
        "paste_keys", "키 붙이기", "복사한 키의 첫 키를 at에 놓는다",
        R"({"op":"paste_keys","path":{"target":"box","prop":"opacity"},"at":1,"keys":[{"time":0,"value":1,"interp":{"type":"linear"}}]})"),
    op<ImportKeys, import_keys_fields>(
        "import_keys", "키 가져오기", "time과 value 열을 숫자 키로 바꾼다",
        R"({"op":"import_keys","path":{"target":"box","prop":"position.x"},"format":"csv","data":"time,value\n0,10\n1,20"})"),
    op<EditVertex, edit_vertex_fields>(
        "edit_vertex", "점 바꾸기", "고정 경로나 지정한 키의 정점을 편집한다",
        R"({"op":"edit_vertex","path":{"target":"outline","prop":"path"},"edit":{"type":"move","index":0,"pos":[2,4]}})"),
};

// Rearranges the rows by their place among the alternatives of Command, so a command's index leads
// straight to its row without a search. The entries point into ops, which keeps the texts in one
// spot.
constexpr auto ops_by_place = rows_by_place<Command>(ops);

// Collects the names in the order of the help, as the reader needs a plain list of them when it
// reports an unknown operation. The size comes from ops, so a new row appears here by itself.
constexpr auto names = [] {
    std::array<std::string_view, std::size(ops)> names;
    std::ranges::transform(ops, names.begin(), &OpHelp::op);
    return names;
}();

}  // namespace

// The span refers to the static table, so callers may keep it, as well as pointers to its rows;
// the reader does so while it reads a command's fields.
std::span<const OpHelp> command_help_catalogue() {
    return ops;
}

std::span<const std::string_view> op_names() {
    return names;
}
// The entry is dereferenced without a check, so each alternative of Command needs a row in ops,
// and the command must hold one of them. A new record type therefore has to be added to the table
// along with Command.
std::string_view op_name(const Command& command) {
    return ops_by_place[command.index()]->op;
}

}  // namespace stage
