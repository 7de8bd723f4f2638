/*
 * Checks the values and channels of properties against their definitions. check_props_against_defs
 * goes through the fixed values of one owner and then its channels, and finds each definition
 * through the function it is given. Channels that may be animated go on to check_channel_keys,
 * which looks at the keys one by one. check_part_props provides the lookup for a single part.
 */
#include "stage-doc/check/props.h"

#include <cmath>

#include "base/message.h"
#include "stage-doc/check/settings.h"

namespace stage {

void check_channel_keys(Issues& issues, std::string_view target, std::string_view prop, const PropDef& def,
                        std::span<const Key> keys, std::string_view label) {
    // An error here doesn't end the check: the keys are still examined one by one.
    if (auto checked = check_key_interps(keys, def.kind); !checked) {
        push_error(issues, target, prop, fill("{}: {}", label, fmt_key_error(checked.error())));
    }
    if (keys.empty()) {
        push_warning(issues, target, prop, fill("{}: 키가 없는 채널이다", label));
        return;
    }
    for (size_t i = 0; i < keys.size(); ++i) {
        const Key& key = keys[i];
        // Infinity and NaN are passed over, so they don't get the message about the range.
        if (std::isfinite(key.time) && !is_document_time(key.time)) {
            push_error(issues, target, prop,
                       fill("{}: 키 {}의 시각 {}초가 0~86400초를 벗어난다", label, i, key.time));
        }
        // The check above has already reported values of the wrong kind.
        if (value_kind(key.value) != def.kind) continue;
        if (auto checked = check_prop_value(def, key.value); !checked) {
            push_error(issues, target, prop,
                       fill("{}: 키 {}: {}", label, i, fmt_value_error(checked.error())));
        }
    }
}

namespace {

void check_channel(Issues& issues, std::string_view target, const std::string& name, const PropDef& def,
                   const Channel& channel) {
    // The keys of such a channel aren't examined, since the channel itself is the error.
    if (!def.animatable) {
        push_error(issues, target, name, "키를 놓을 수 없는 속성이다");
    } else {
        check_channel_keys(issues, target, name, def, channel.keys, "키");
    }
}

}  // namespace

void check_props_against_defs(Issues& issues, std::string_view target, OwnerLabel label, const PropMap& props,
                              const ChannelMap& channels, const FindPropDef& find_def) {
    auto push_unknown = [&](const std::string& name) {
        // The inner call builds the owner's name: the pattern "{} 부품" with the name "a" gives "a
        // 부품".
        push_error(issues, target, name, fill("{}에는 이 속성이 없다", fill(label.pattern, label.name)));
    };
    for (const auto& [name, value] : props) {
        const PropDef* def = find_def(name);
        if (!def) {
            push_unknown(name);
            continue;
        }
        if (auto checked = check_prop_value(*def, value); !checked) {
            push_error(issues, target, name, fmt_value_error(checked.error()));
        }
        // A channel without keys doesn't count here; check_channel_keys has its own warning for
        // it.
        if (const Channel* channel = channels.get(name); channel && !channel->keys.empty()) {
            push_warning(issues, target, name, fill("{}: 키가 있어 고정 값이 쓰이지 않는다", name));
        }
    }
    // Runs apart from the loop above, so an unknown name that has both a value and a channel is
    // reported twice.
    for (const auto& [name, channel] : channels) {
        if (const PropDef* def = find_def(name)) {
            check_channel(issues, target, name, *def, channel);
        } else {
            push_unknown(name);
        }
    }
}

void check_part_props(Issues& issues, const PartKindRegistry& registry, const Part& part) {
    const PartKindDef* kind = find_part_kind(registry, part.kind);
    // Nothing is reported for an unknown kind, as there are no definitions to check against.
    // check_layer_part_tree does report it.
    if (!kind) return;
    check_props_against_defs(
        issues, part.id, {"{}", kind->name}, part.props, part.channels,
        [kind](std::string_view name) { return find_prop_def_in_list(kind->props, name); });
}

}  // namespace stage
