// For tests: a video with knowledge about it.
#pragma once

#include <gmock/gmock.h>

#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {

// `result` is the result of its analysis. The ID and folder are added.
inline void add_learned_video(Database& database, const std::string& id, stage::JsonValue::Object result,
                              const stage::JsonValue& dataset) {
    ASSERT_TRUE(insert_video_job_row(database, {.id = id, .source = id, .dir = id}));
    result["id"] = id;
    result["dir"] = id;
    ASSERT_TRUE(store_video_result(database, std::move(result)));
    ASSERT_TRUE(finish_video_job(database, id, {}, 1));
    ASSERT_TRUE(set_video_enrich_state(database, id, {"done", "done", ""}, 1));
    ASSERT_TRUE(put_video_enrich_data(database, id, knowledge("dataset"), dataset));
}

}  // namespace app
