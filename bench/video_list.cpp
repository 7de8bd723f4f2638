// link: video_store
// Listing 2,000 analysed videos must be faster than reading everything that was learned from them.
#include <filesystem>

#include "best_time.h"
#include "system/tools.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/library/job_list.h"

using namespace app;

namespace {

// 60 KB, like a record of every frame of a few minutes.
std::string learned() {
    // 250 frames with about 240 bytes of JSON each make the 60 KB.
    stage::JsonValue::Array frames;
    for (int second = 0; second < 250; ++second) {
        frames.push_back(stage::JsonValue::Object{
            {"time_sec", second}, {"visual", std::string(180, 'v')}, {"on_screen_text", "text"}});
    }
    return stage::json_text(stage::JsonValue::Object{
        {"frame_scan", stage::JsonValue::Object{{"frames", std::move(frames)}}},
        {"dataset", stage::JsonValue::Object{{"category", "IT"}, {"ad", false}, {"title", "title"}}}});
}

// Adds 42 rows for each of 2,000 videos, 84,000 in all. One transaction spares a commit for each
// of them. The first insert that fails ends the filling, and the result is then false.
bool fill_library(Database& database) {
    // Made once and used for every video, as only its size matters.
    const std::string data = learned();
    return in_video_transaction(
               database,
               [&]() -> VideoAnswer<void> {
                   for (int i = 0; i < 2000; ++i) {
                       const std::string id = "v" + std::to_string(i);
                       TRY(insert_video_job_row(database,
                                                {.id = id, .source = "https://youtu.be/" + id, .dir = id}));
                       TRY(query_videos(database, "INSERT INTO video_enrich (job_id, data) VALUES (?1, ?2)",
                                        {id, data}));
                       for (int call = 0; call < 20; ++call) {
                           TRY(query_videos(database,
                                            "INSERT INTO claude_calls (job_id, input) VALUES (?1, 1)", {id}));
                           TRY(query_videos(database,
                                            "INSERT INTO video_items (job_id, moment_idx) VALUES (?1, 1)",
                                            {id}));
                       }
                   }
                   return {};
               })
        .has_value();
}

}  // namespace

int main() {
    // An array and not a pointer to a literal, since mkdtemp writes the name it chose over the
    // X's.
    char name[] = "/tmp/bench-XXXXXX";
    const std::filesystem::path folder = ::mkdtemp(name);
    // Starts as true, so that a database that can't be opened or filled also counts as a failure.
    bool is_slow = true;
    if (auto database = open_main_db(folder / "mivex.db"); database && fill_library(*database)) {
        double first = 1e9;
        // Measured by itself, before any other query has warmed up the caches.
        keep_best(first, [&] { return query_video_job_list(*database); });
        std::printf("first list: %.1f ms\n", first);
        // The length of a text is its number of characters, so SQLite has to go through all of it:
        // 2,000 records of 60 KB are about 120 MB.
        const double read =
            best_time([&] { return !database->query("SELECT sum(length(data)) FROM video_enrich"); });
        const double list = best_time([&] { return !query_video_job_list(*database); });
        is_slow = !compare("list", list, 1, read);
    }
    // The database only lives within the if, so it's closed before its folder goes.
    std::filesystem::remove_all(folder);
    return is_slow;
}
