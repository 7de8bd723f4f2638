/*
 * Turns the ID and property name of a command into a PropAddress, which says where the property
 * lives and which definition applies. resolve_prop_path picks the part or the layer branch by the
 * kind of the ID, and resolve_key_path adds the demand that the property be animatable. The
 * resulting address then selects the owner's map in fixed_props and channels_of. It stores places
 * rather than pointers to the owner, so it must be used with a project in which those places still
 * hold.
 */
#include "stage-doc/edit/address.h"

#include "base/message.h"
#include "stage-core/camera.h"
#include "stage-doc/check/props.h"
#include "stage-doc/edit/targets.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

std::unexpected<edit_error::Invalid> refuse(const PropPath& path, std::string reason) {
    return fail(edit_error::Invalid{path.target, std::move(reason)});
}

constexpr const char* only_for_text = "글자 범위(sub)는 글 레이어에만 쓴다";

// Begins the names of properties that place a layer in space, such as transform_3d.rotation.y.
constexpr std::string_view space_prefix = "transform_3d.";

// Checks the range before the name. The end is exclusive: in a text of 3 characters 1..3 is
// accepted, 1..4 is out of range and 2..2 is refused as empty.
Result<const PropDef*, EditError> find_char_prop(const DocLayer& layer, const PropPath& path,
                                                 CharRange chars) {
    if (chars.start >= chars.end) {
        return refuse(path, fill("글자 범위 {}..{}: 끝이 시작보다 커야 한다", chars.start, chars.end));
    }
    size_t count = text_char_count_range(layer).largest;
    if (count < chars.end) {
        return refuse(path,
                      fill("글자 범위 {}..{}: 글이 {}글자라 범위를 벗어난다", chars.start, chars.end, count));
    }
    if (const PropDef* def = find_prop_def_in_list(char_prop_defs(), path.prop)) return def;
    return fail(edit_error::NoSuchProp{path.target, "글자 범위", path.prop});
}

Result<PropAddress, EditError> resolve_layer_prop(const CommandContext& context, const PropPath& path) {
    PropAddress address = {.target = path.target, .layer = {}, .part = {}, .prop = path.prop, .chars = {}};
    address.layer = TRY(find_editable_layer(context, path.target));
    const DocLayer& layer = layer_at(context.project(), address.layer);
    LayerType type = layer_type(layer.kind);
    if (path.sub) {
        if (type != LayerType::Text) return refuse(path, only_for_text);
        address.chars = std::get<CharRange>(*path.sub);
        address.def = TRY(find_char_prop(layer, path, *address.chars));
        return address;
    }
    address.def = find_layer_prop_def(type, path.prop);
    // With a 3D transform, transform_3d.position.z becomes position.z and is looked up among the
    // camera's definitions, replacing the result of the line above. Without one the name stays
    // whole, and the ordinary layer lookup decides.
    if (layer.transform_3d && path.prop.starts_with(space_prefix)) {
        address.in_space = true;
        address.prop.erase(0, space_prefix.size());
        address.def = find_prop_def_in_list(build_camera_prop_defs(), address.prop);
    }
    if (address.def) return address;
    // Reports path.prop, because address.prop may have lost its prefix.
    return fail(edit_error::NoSuchProp{path.target, std::string(layer_type_name(type)), path.prop});
}

Result<PropAddress, EditError> resolve_part_prop(const CommandContext& context, const PropPath& path) {
    PartLocation at = TRY(find_editable_part(context, path.target));
    if (path.sub) return refuse(path, only_for_text);
    const std::string& kind = part_at(context.project(), at).kind;
    const PropDef* def = find_prop_def_in_list(TRY(find_part_kind_def(context, kind))->props, path.prop);
    if (!def) return fail(edit_error::NoSuchPartProp{path.target, kind, path.prop});
    return PropAddress{path.target, {at.artboard, at.layer}, at, path.prop, def, {}, false};
}

}  // namespace

std::string PropAddress::label() const {
    if (in_space) return std::string(space_prefix) + prop;
    return chars ? fill("{}[{}..{}]", prop, chars->start, chars->end) : prop;
}

Result<PropAddress, EditError> resolve_prop_path(const CommandContext& context, const PropPath& path) {
    std::optional<IdLabel> label = id_label(context.index(), path.target);
    // An unknown ID goes to the layer branch, which then supplies the error.
    bool is_part = label && label->kind == ObjectKind::Part;
    return is_part ? resolve_part_prop(context, path) : resolve_layer_prop(context, path);
}

Result<PropAddress, EditError> resolve_key_path(const CommandContext& context, const PropPath& path) {
    PropAddress address = TRY(resolve_prop_path(context, path));
    // `def` can be read unchecked, since both branches return an error instead of a null
    // definition.
    if (address.def->animatable) return address;
    return refuse(path, fill("{}: 키를 놓을 수 없는 속성이다. set_prop을 쓴다", path.prop));
}

// For a character range this is still the layer's own map; `chars` isn't looked at. An address
// with in_space needs a layer that still has its transform_3d.
const PropMap& fixed_props(const Project& project, const PropAddress& address) {
    if (address.part) return part_at(project, *address.part).props;
    const DocLayer& layer = layer_at(project, address.layer);
    return address.in_space ? layer.transform_3d->props : layer.props;
}
const ChannelMap& channels_of(const Project& project, const PropAddress& address) {
    if (address.part) return part_at(project, *address.part).channels;
    const DocLayer& layer = layer_at(project, address.layer);
    return address.in_space ? layer.transform_3d->channels : layer.channels;
}

}  // namespace stage
