// Checks times, sizes, paths and values given by commands. Errors name what was wrong by `what` or `target`.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// Returns the time to be stored: limited to the document's time, and moved to a frame if the batch snaps.
Result<double, EditError> check_time(const CommandContext& context, std::string_view what, double time);
EditResult check_span_length(std::string_view what, double start, double end);
// Moves both ends to frames.
Result<TimeRange, EditError> check_time_range(const CommandContext& context, std::string_view what,
                                              TimeRange range);
// Keeps the length unchanged.
Result<TimeRange, EditError> check_time_and_duration(const CommandContext& context, std::string_view what,
                                                     double start, double duration);

// For the sum of two valid times, which may be slightly out of range. It isn't moved to a frame.
Result<double, EditError> check_moved_time(std::string_view what, double time);
// Whether at least one frame begins on each side of a split.
bool splits_frames(FpsParts fps, TimeRange range, double split);

Result<uint32_t, EditError> check_size(std::string_view target, std::string_view member, uint32_t size);
// Checks a position in a list, from 0 to `most`. If none is given, returns the last.
Result<size_t, EditError> check_index(std::string_view target, std::optional<uint64_t> index, size_t most);
EditResult check_file_path(std::string_view target, std::string_view path);
// Returns the value as it is stored.
Result<PropValue, EditError> check_value(std::string_view target, const PropDef& def, const PropValue& value);

}  // namespace stage
