// Times, sizes, paths and values that commands give. Each check names what was wrong by `what` or `target`.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// The time as it is stored: from 0 to the end of documents, and on a frame when the batch snaps.
Result<double, EditError> check_time(const CommandContext& context, std::string_view what, double time);
EditResult check_span_length(std::string_view what, double start, double end);
// Both bounds go to frames.
Result<TimeRange, EditError> check_time_range(const CommandContext& context, std::string_view what,
                                              TimeRange range);
// The length stays as it is.
Result<TimeRange, EditError> check_time_and_duration(const CommandContext& context, std::string_view what,
                                                     double start, double duration);

// Of a sum of good times, which may miss a bound by a hair. It doesn't go to a frame.
Result<double, EditError> check_moved_time(std::string_view what, double time);
// Whether a frame begins on each side of a split.
bool splits_frames(FpsParts fps, TimeRange range, double split);

Result<uint32_t, EditError> check_size(std::string_view target, std::string_view member, uint32_t size);
// A position in a list, from 0 to `most`. None is the last.
Result<size_t, EditError> check_index(std::string_view target, std::optional<uint64_t> index, size_t most);
EditResult check_file_path(std::string_view target, std::string_view path);
// The value as it is stored.
Result<PropValue, EditError> check_value(std::string_view target, const PropDef& def, const PropValue& value);

}  // namespace stage
