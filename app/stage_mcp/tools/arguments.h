// Arguments and answers that several tools share.
#pragma once

#include "stage_session/tool.h"

namespace app {

struct Paging {
    uint64_t offset = 0, limit = 100;
    uint64_t end() const { return offset + limit < offset ? UINT64_MAX : offset + limit; }
};
ToolResult<Paging> read_paging(const stage::JsonValue::Object& args);

// `end` when the list goes on there, else null.
stage::JsonValue next_offset(uint64_t end, uint64_t total);

// Every reading tool says which state of the film it speaks of.
stage::JsonValue with_reply_header(stage::JsonValue::Object result, const DocumentSnapshot& snapshot);

// In seconds, within a film's longest duration. `fallback` stands for an absent one.
ToolResult<double> read_time(const stage::JsonValue* value, double fallback);

}  // namespace app
