// For tests: an empty library, and functions that add jobs.
#pragma once

#include <gmock/gmock.h>

#include "files/test_folder.h"
#include "system/tools.h"
#include "video_store/job_rows.h"

namespace app {

class TestVideos : public InFolder {
  protected:
    TestVideos() { set_app_data_dir(folder); }

    void add_job(const std::string& id, const std::string& source = "film.mp4", int64_t created_at = 0) {
        ASSERT_TRUE(insert_video_job_row(
            database, {.id = id, .source = source, .dir = "/videos/" + id, .created_at = created_at}));
    }

    Database database = *open_main_db(folder / "mivex.db");
};

}  // namespace app
