/*
 * Turns values from commands into the form to be stored, or into an error that names the culprit.
 * Time checks refuse a bad time before adjusting it, and lengths are checked after snapping, since
 * that can make a range collapse. Nothing here changes the project, so callers must use the
 * returned value instead of the one they passed in.
 */
#include "stage-doc/edit/limits.h"

#include <algorithm>

#include "base/message.h"
#include "stage-doc/check/files.h"
#include "stage-doc/check/settings.h"

namespace stage {

Result<double, EditError> check_time(const CommandContext& context, std::string_view what, double time) {
    if (!is_document_time(time)) return fail(edit_error::BadTime{std::string(what), time});
    if (context.snap) time = snap_to_frame(context.project().fps, time);
    // Limited after snapping, because the frame chosen may lie beyond the last allowed time.
    return std::clamp(time, 0.0, max_document_time) + 0.0;  // -0 becomes 0
}

EditResult check_span_length(std::string_view what, double start, double end) {
    // Written so that a NaN length fails the comparison and is refused.
    if (end - start > min_span) return {};
    return fail(edit_error::BadRange{
        std::string(what), fill("구간 {}~{}초의 길이가 0보다 커야 한다(프레임에 맞춘 뒤)", start, end)});
}

Result<TimeRange, EditError> check_time_range(const CommandContext& context, std::string_view what,
                                              TimeRange range) {
    // The ends snap separately, so the length can change. If 0.52 and 0.54 both move to 0.5, the
    // range is refused.
    range.start = TRY(check_time(context, what, range.start));
    range.end = TRY(check_time(context, what, range.end));
    TRY(check_span_length(what, range.start, range.end));
    return range;
}

Result<TimeRange, EditError> check_time_and_duration(const CommandContext& context, std::string_view what,
                                                     double start, double duration) {
    start = TRY(check_time(context, what, start));
    // Only the start snaps. If 0.52 becomes 0.5, a duration of 1.25 ends at 1.75, which may be off
    // the frames.
    double end = start + duration;
    if (!is_document_time(end)) return fail(edit_error::BadTime{std::string(what), end});
    TRY(check_span_length(what, start, end));
    return TimeRange{start, end};
}

Result<double, EditError> check_moved_time(std::string_view what, double time) {
    // Allows for rounding in the sum: -1e-9 is accepted and becomes 0, but -0.001 is refused. NaN
    // is refused too.
    constexpr double slack = 1e-6;
    bool is_good = time >= -slack && time <= max_document_time + slack;
    if (!is_good) return fail(edit_error::BadTime{std::string(what), time});
    return std::clamp(time, 0.0, max_document_time) + 0.0;
}

bool splits_frames(FpsParts fps, TimeRange range, double split) {
    int64_t frame = frame_of_bound(fps, split);
    // For a range from frame 10 to 20, a split at 10 or 20 fails, while one at 11 leaves 1 and 9
    // frames.
    return frame_of_bound(fps, range.start) < frame && frame < frame_of_bound(fps, range.end);
}

Result<uint32_t, EditError> check_size(std::string_view target, std::string_view member, uint32_t size) {
    if (size >= 1 && size <= max_frame_side) return size;
    return fail(edit_error::BadValue{std::string(target), std::string(member),
                                     fill("{}은(는) 1~{}이어야 한다: {}", member, max_frame_side, size)});
}

Result<size_t, EditError> check_index(std::string_view target, std::optional<uint64_t> index, size_t most) {
    if (!index) return most;
    // `most` itself is allowed, so passing a list's size permits insertion at its end.
    if (*index <= most) return *index;
    return fail(
        edit_error::Invalid{std::string(target), fill("index {}가 범위 0~{}을 벗어난다", *index, most)});
}

EditResult check_file_path(std::string_view target, std::string_view path) {
    auto checked = check_relative_file_path(path);
    if (checked) return {};
    return fail(
        edit_error::BadValue{std::string(target), "path", fill("{}: {}", checked.error(), quoted(path))});
}

Result<PropValue, EditError> check_value(std::string_view target, const PropDef& def,
                                         const PropValue& value) {
    if (auto checked = check_prop_value(def, value); !checked) {
        return fail(edit_error::BadValue{std::string(target), std::string(def.name),
                                         fmt_value_error(checked.error())});
    }
    return prop_value_canonical_copy(value);
}

}  // namespace stage
