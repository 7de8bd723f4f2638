// Operations on the vertices of paths.
#include "stage-doc/edit/keys.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/vertex.h"

namespace stage {

// Without a time, the edit starts from the fixed value, or from the default if there is none, and
// the result is stored through SetProp. With a time, it changes the value of the key found there
// and keeps the rest of that key.
template <>
EditResult run_command(CommandContext& context, const command::EditVertex& command) {
    Project& project = context.project();
    PropAddress address = TRY(resolve_prop_path(context, command.path));
    if (!command.time) {
        const PropValue* fixed = fixed_props(project, address).get(address.prop);
        const PropValue& value = fixed ? *fixed : address.def->default_value;
        PropValue edited = TRY(apply_vertex_edit(command.edit, address.target, value));
        return run_command(context, command::SetProp{command.path, std::move(edited)});
    }
    KeyTime time = TRY(check_key_time(context, "edit_vertex", *command.time));
    std::span<const Key> known = read_channel_keys(project, address);
    size_t index = TRY(find_key_or_no_key(known, time, address));
    // The edit works on a copy of the keys, so a refused edit returns before anything is stored.
    std::vector<Key> keys(known.begin(), known.end());
    keys[index].value = TRY(apply_vertex_edit(command.edit, address.target, keys[index].value));
    return store_channel_keys(project, address, std::move(keys));
}

}  // namespace stage
