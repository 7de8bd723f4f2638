// Reads arguments and writes answers that several tools have in common.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Models often write the revision as a text, which is plain enough. All other arguments are left as they are.
void read_written_revision(stage::JsonValue::Object& args);

struct Paging {
    uint64_t offset = 0, limit = 100;
    uint64_t end() const { return offset + limit < offset ? UINT64_MAX : offset + limit; }
};
ToolResult<Paging> read_paging(const stage::JsonValue::Object& args);

// Returns `end` if the list continues there, otherwise null.
stage::JsonValue next_offset(uint64_t end, uint64_t total);

// Adds the film's revision, so that each reading tool says which state it describes.
stage::JsonValue with_reply_header(stage::JsonValue::Object result, const DocumentSnapshot& snapshot);

// Reads a time in seconds, up to the longest duration that a film can have. Returns `fallback` if it is
// missing.
ToolResult<double> read_time(const stage::JsonValue* value, double fallback);

}  // namespace app
