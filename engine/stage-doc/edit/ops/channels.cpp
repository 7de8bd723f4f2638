// Operations on whole lists of keys.
#include <algorithm>

#include "base/message.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/edit/keys.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/ops/ops.h"

namespace stage {
namespace {

// The error is the text to show.
Result<std::vector<Key>, std::string> merge_pasted_keys(std::span<const Key> existing,
                                                        std::vector<Key> pasted) {
    if (pasted.empty()) return fail(std::string("붙일 키가 없다"));
    // The negated comparison also catches a NaN difference, along with equal, nearly equal and
    // descending times.
    auto is_too_close = [](const Key& a, const Key& b) { return !(b.time - a.time > key_time_tolerance); };
    if (std::ranges::adjacent_find(pasted, is_too_close) != pasted.end()) {
        return fail(std::string("붙일 키 시각이 오름차순이 아니다"));
    }
    std::vector<Key> merged;
    for (const Key& key : existing) {
        // Pasted times ascend with gaps above the tolerance, so the binary search works and only
        // the first key from the start of the window needs a look. With pasted keys at 1 and 2, an
        // existing key at 2 finds the one at 2 and is dropped, while one at 3 finds none and
        // stays.
        auto near = std::ranges::lower_bound(pasted, key.time - key_time_tolerance, {}, &Key::time);
        bool is_replaced = near != pasted.end() && near->time <= key.time + key_time_tolerance;
        if (!is_replaced) merged.push_back(key);
    }
    std::ranges::move(pasted, std::back_inserter(merged));
    // The pasted keys were appended after the existing ones, so the two runs still have to be
    // merged by time.
    std::ranges::stable_sort(merged, {}, &Key::time);
    return merged;
}

}  // namespace

template <>
EditResult run_command(CommandContext& context, const command::SetChannel& command) {
    PropAddress address = TRY(resolve_key_path(context, command.path));
    std::vector<Key> keys = command.keys;
    // Each key is stored with the time and value that the checks return. The index in the label
    // tells the user which key was refused.
    for (size_t i = 0; i < keys.size(); ++i) {
        keys[i].time = TRY(check_time(context, fill("set_channel 키 {}", i), keys[i].time));
        keys[i].value = TRY(check_value(address.target, *address.def, keys[i].value));
    }
    return store_channel_keys(context.project(), address, std::move(keys));
}

template <>
EditResult run_command(CommandContext& context, const command::ClearChannel& command) {
    PropAddress address = TRY(resolve_key_path(context, command.path));
    return store_channel_keys(context.project(), address, {});
}

template <>
EditResult run_command(CommandContext& context, const command::PasteKeys& command) {
    PropAddress address = TRY(resolve_key_path(context, command.path));
    auto refuse = [&](std::string reason) {
        return fail(edit_error::Invalid{address.target, std::move(reason)});
    };
    std::vector<Key> pasted = command.keys;
    // The first pasted key lands on `at` and the others keep their distance from it: keys at 2 and
    // 3.5 pasted at 10 land at 10 and 11.5. The 0 for an empty list is never used, since
    // merge_pasted_keys refuses that list.
    double first = pasted.empty() ? 0 : pasted.front().time;
    for (Key& key : pasted) {
        // The original time needs its own check, because check_time below sees only the shifted
        // one.
        if (!is_document_time(key.time)) return refuse("원본 키 시각이 범위를 벗어난다");
        key.time = TRY(check_time(context, "paste_keys", key.time - first + command.at));
        key.value = TRY(check_value(address.target, *address.def, key.value));
    }
    auto merged = merge_pasted_keys(read_channel_keys(context.project(), address), std::move(pasted));
    if (!merged) return refuse(std::move(merged).error());
    return store_channel_keys(context.project(), address, *std::move(merged));
}

}  // namespace stage
