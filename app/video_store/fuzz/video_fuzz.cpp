// Fuzzes what sites and models say about a video: everything that is stored must be readable.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "base/json/member.h"
#include "system/tools.h"
#include "video_store/channels/addresses.h"
#include "video_store/dictionary.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_store/library/job_list.h"
#include "video_store/transcript.h"

using namespace app;
using stage::JsonValue;

namespace {

// Aborts on failure, because the fuzzer reports an input when the process crashes.
template <class T>
void require(const VideoAnswer<T>& answer) {
    if (answer) return;
    std::fputs((answer.error() + "\n").c_str(), stderr);
    std::abort();
}

// Made on the first call and shared by all later inputs of the process, so whatever keep() stores
// lasts until it is overwritten or deleted.
Database& library() {
    static Database database = [] {
        // mkdtemp replaces the X's in place, so this has to be a writable array and not a pointer
        // to a literal.
        char name[] = "/tmp/fuzz-XXXXXX";
        static const std::filesystem::path folder = mkdtemp(name);
        // Exit handlers and static destructors run in reverse order. The database is completed
        // last and so destroyed first, then the folder is removed, and only then is its path
        // destroyed.
        std::atexit([] { std::filesystem::remove_all(folder); });
        set_app_data_dir(folder);
        Database made = *open_main_db(folder / "mivex.db");
        // Doesn't wait for the disk, which is fine for a folder that is removed at exit.
        require(made.run("PRAGMA synchronous=OFF"));
        require(insert_video_job_row(made, {.id = "v1", .source = "a", .dir = "a", .created_at = 1}));
        return made;
    }();
    return database;
}

void keep(Database& database, JsonValue result) {
    for (const TranscriptLine& line : collect_transcript_lines(result)) {
        (void)is_hallucinated_transcript({&line, 1});
    }
    // An entry may be refused, but once it is accepted, everything that reads it must succeed.
    if (const auto entry = upsert_dict_entry(database, result, 1)) {
        const std::string said[] = {std::string(stage::text_at(result, {"name"}))};
        require(upsert_video_term(database, "v1", *entry, said));
        require(list_dict_entries(database));
        require(load_job_dictionary_terms(database, "v1"));
    }
    auto* members = result.get<JsonValue::Object>();
    if (!members) return;
    require(change_video_enrich_data(database, "v1", [&](VideoData data) -> VideoAnswer<void> {
        return data.members = *members, VideoAnswer<void>();
    }));
    // Points the result at the job that library() has inserted, whatever id the input contains.
    members->insert_or_assign("id", "v1");
    if (store_video_result(database, result)) require(load_video_job(database, "v1", JobState::Any));
    (void)query_video_job_list(database);  // fails if it can't show a value
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    (void)parse_youtube_video_id(text);
    const auto value = stage::parse_json(text);
    if (!value) return 0;
    Database& database = library();
    keep(database, *value);
    // Otherwise entries would pile up, and a failure could depend on earlier inputs.
    require(database.run("DELETE FROM video_terms; DELETE FROM dict_entries"));
    return 0;
}
