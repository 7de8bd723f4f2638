/*
 * Inserts or removes one key on a copy of the channel and reports how well the curve survived.
 * Both edits validate their input, let split_segment or merge_segments work out the new
 * interpolations, write these into the copy and lower the tangents around the edit. finish then
 * checks the result and compares only the affected stretch with the keys it replaces.
 */
#include "stage-anim/edit/key_edit.h"

#include <algorithm>
#include <cmath>

#include "stage-anim/edit/merge.h"
#include "stage-anim/edit/split.h"
#include "stage-anim/sample/checked.h"
#include "stage-anim/sample/limits.h"

namespace stage {
namespace {

// Finds the first of the two keys around a time.
Result<size_t, AnimError> find_segment(std::span<const Key> keys, double time) {
    TRY(check_sample_time(time));
    if (keys.empty()) return refuse(AnimError::NoKeys{});
    std::optional<size_t> first = key_index_at_or_before(keys, time);
    // Tested before the range, so a time on the last key is reported as an existing key and not as
    // outside.
    if (first && time <= keys[*first].time + key_time_tolerance)
        return refuse(AnimError::KeyExists{time, *first});
    if (!first || *first + 1 == keys.size()) {
        return refuse(AnimError::OutsideKeys{time, keys.front().time, keys.back().time});
    }
    return *first;
}

// Checks the edited keys begin … end - 1 and compares their curve with the one that they replace.
Result<KeyEditResult, AnimError> finish(std::vector<Key> keys, ValueKind kind, size_t begin, size_t end,
                                        std::span<const Key> replaced, bool exact) {
    TRY(check_channel_keys(keys, kind));
    // The last edited key starts no edited segment, hence end - 1.
    TRY(check_handle_values(keys, begin, end - 1));
    CurveChange change =
        TRY(measure_curve_change(exact, replaced, std::span(keys).subspan(begin, end - begin)));
    return KeyEditResult{std::move(keys), change.outcome, change.max_error};
}

}  // namespace

Result<KeyEditResult, AnimError> insert_key_on_curve(std::span<const Key> keys, const PropDef& def,
                                                     double time) {
    TRY(check_channel_def(def));
    TRY(check_channel_keys(keys, def.kind));
    size_t first = TRY(find_segment(keys, time));
    // These refer to the caller's keys, so changing the copy below doesn't disturb them.
    const Key &a = keys[first], &b = keys[first + 1];
    SplitResult split = split_segment(a, b, &def, segment_fraction(a.time, b.time, time));
    if (!prop_value_is_finite(split.value)) return refuse(AnimError::NotFinite{time});

    std::vector<Key> edited;
    edited.reserve(keys.size() + 1);
    edited.assign(keys.begin(), keys.end());
    edited[first].interp = split.left;
    edited.insert(edited.begin() + first + 1, {time, std::move(split.value), split.right, split.tangent});
    // Must follow both changes above, as each tangent is judged by the handles now on its two
    // sides.
    for (size_t i = first; i <= first + 2; ++i) demote_key_tangent(edited, i);
    return finish(std::move(edited), def.kind, first, first + 3, keys.subspan(first, 2), split.exact);
}

Result<KeyEditResult, AnimError> remove_key_on_curve(std::span<const Key> keys, ValueKind kind,
                                                     size_t index) {
    TRY(check_channel_keys(keys, kind));
    if (index >= keys.size()) return refuse(AnimError::NoSuchKey{index, keys.size()});
    std::vector<Key> edited(keys.begin(), keys.end());
    edited.erase(edited.begin() + index);
    // No segment is joined, so the outcome keeps its default, Unmeasured. Removing the only key
    // leaves an empty channel.
    if (index == 0 || index == keys.size() - 1) return KeyEditResult{std::move(edited)};

    MergedInterp merged = merge_segments(kind, keys[index - 1], keys[index], keys[index + 1]);
    edited[index - 1].interp = merged.interp;
    demote_key_tangent(edited, index - 1);
    // After the erasure, this index is the key that followed the removed one.
    demote_key_tangent(edited, index);
    return finish(std::move(edited), kind, index - 1, index + 1, keys.subspan(index - 1, 3), merged.exact);
}

}  // namespace stage
