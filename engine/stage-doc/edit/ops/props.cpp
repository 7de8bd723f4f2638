// Operations on fixed values and on the styles of characters.
#include "stage-doc/check/text.h"
#include "stage-doc/edit/address.h"
#include "stage-doc/edit/keys.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/ops/text_styles.h"

namespace stage {
namespace {

// Returns a copy, because change_props needs the old text after the map has changed. A missing
// value counts as an empty text.
std::string fixed_text(const PropMap& props) {
    const std::string* text = fixed_value<std::string>(props, "text");
    return text ? *text : std::string();
}

// Changes the fixed values of a layer or part, and keeps the styles of a text in step with it.
template <class Change>
void change_props(Project& project, const PropAddress& address, Change&& change) {
    // Values of parts and those addressed by in_space change without touching text styles. Those
    // styles belong to the layer's own text.
    if (address.part || address.in_space) {
        change_owner(project, address, [&](auto& owner) { change(owner.props); });
        return;
    }
    change_layer(project, address.layer, [&](DocLayer& layer) {
        // The old text must be read before the change, since remap_text_styles needs both
        // versions. Without a fixed text both are empty.
        std::string before = fixed_text(layer.props);
        change(layer.props);
        remap_text_styles(layer, before, fixed_text(layer.props));
    });
}

}  // namespace

// Sets a fixed value. Character ranges have none, and a property that already has keys is refused,
// so a fixed value is not set beside keys.
template <>
EditResult run_command(CommandContext& context, const command::SetProp& command) {
    PropAddress address = TRY(resolve_prop_path(context, command.path));
    if (address.chars) {
        return fail(
            edit_error::Invalid{address.target, "글자 범위에는 고정 값이 없다. set_key로 키를 놓는다"});
    }
    PropValue value = TRY(check_value(address.target, *address.def, command.value));
    if (!read_channel_keys(context.project(), address).empty()) {
        return fail(edit_error::Keyed{address.target, address.label()});
    }
    change_props(context.project(), address, [&](PropMap& props) { props[address.prop] = std::move(value); });
    return {};
}

// Erases the fixed value from the map, which does nothing if there is none. Keys are not looked at
// here. Resetting the text of a layer remaps its styles to an empty text.
template <>
EditResult run_command(CommandContext& context, const command::ResetProp& command) {
    PropAddress address = TRY(resolve_prop_path(context, command.path));
    if (address.chars) {
        return fail(edit_error::Invalid{address.target, "글자 범위에는 고정 값이 없다"});
    }
    change_props(context.project(), address, [&](PropMap& props) { props.erase(address.prop); });
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetTextStyles& command) {
    LayerPlace at = TRY(find_editable_layer(context, command.layer));
    if (layer_type(layer_at(context.project(), at).kind) != LayerType::Text) {
        return fail(edit_error::Invalid{command.layer, "글자 범위 스타일은 글 레이어에만 쓴다"});
    }
    // Replaces the layer's styles as a whole, without merging them with the old ones.
    change_layer(context.project(), at, [&](DocLayer& layer) { layer.text_styles = command.styles; });
    return {};
}

}  // namespace stage
