/*
 * Turns web addresses and file paths into queued analysis jobs. create_video_jobs checks the tools
 * and then every source before it writes anything. After that it goes source by source: it returns
 * the job that already covers the video, or lets add_job reserve an ID, write the folder and the
 * database row, and queue the analysis. The reserved JobPlace is held from the choice of the ID
 * until enqueue_analysis receives it, so the job can't be taken by others while it is half made.
 */
#include "video_jobs/library/add.h"

#include <sys/stat.h>

#include <algorithm>

#include "agents/providers.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/tools.h"
#include "video_jobs/run/analysis.h"
#include "video_jobs/run/requests.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_store/known_texts.h"
#include "video_store/library/job_list.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t most_tags = 30;

VideoAnswer<void> check_tools() {
    if (!find_ffmpeg()) return fail(std::string(no_ffmpeg));
    if (!any_agent_cli_installed()) return fail(std::string(no_agent));
    return {};
}

// An address isn't contacted here; it only needs yt-dlp to be installed. Anything else must be a
// regular file, so a folder is refused, and so is a path that can't be read, because the error
// code turns that into false.
VideoAnswer<void> check_source(const std::string& source) {
    if (is_web_address(source)) {
        if (find_tool_in_search_path({"yt-dlp"})) return {};
        return fail(std::string(no_yt_dlp));
    }
    std::error_code error;
    if (fs::is_regular_file(source, error)) return {};
    return fail(fill("영상 파일을 찾을 수 없어요: {}", source));
}

// Returns since when the source has meant the same video: for an address always, for a file since it was
// created or changed.
int64_t same_since(const std::string& source) {
    struct stat info = {};
    if (is_web_address(source) || stat(source.c_str(), &info) != 0) return 0;
    // Converts to milliseconds, so 12 s and 345,000,000 ns become 12345. This time also moves when
    // only the file's permissions change, and the file then counts as changed.
    return int64_t(info.st_ctim.tv_sec) * 1000 + info.st_ctim.tv_nsec / 1'000'000;
}

// Reserves an unused ID and creates its folder. The reservation comes first, so that the folder isn't taken
// for one that was copied here.
VideoAnswer<JobPlace> make_place(App& app, size_t index) {
    TRY(make_private_folder(TRY(app_data_dir()) / "videos"));
    // At 1,700,000,000,000 ms, index 3 starts with v170000000000003. Index 103 starts with the
    // same number, and the loop moves on until it finds a free one.
    for (uint64_t number = unix_time_ms() * 100 + index % 100;; ++number) {
        auto place = video_queue(app).try_take(fill("v{}", number));
        // Must come before the retry below, or the loop would run on without end once the closed
        // queue gives out no more places.
        if (!place && video_queue(app).is_closed()) return fail(std::string("앱이 꺼지는 중이에요"));
        if (!place) continue;
        const fs::path folder = TRY(video_job_dir(place->id()));
        std::error_code error;
        // An existing folder gives false without an error, and then the next number is tried.
        if (fs::create_directory(folder, error)) return *std::move(place);
        if (error) return fail(error.message());
    }
}

// Leaves meta.json in the folder, from which import_folder in list.cpp can rebuild the row if the
// database doesn't know the job.
VideoAnswer<void> write_job(const fs::path& folder, const NewVideoJob& job, Database& database) {
    std::error_code error;
    fs::create_directory(folder / "frames", error);
    if (error) return fail(error.message());
    TRY(write_json_pretty_file(
        folder / "meta.json",
        JsonValue::Object{{"created_at", job.created_at}, {"id", job.id}, {"source", job.source}}));
    TRY(insert_video_job_row(database, job));
    return set_video_job_step(database, job.id, "queued", "차례를 기다리는 중");
}

VideoAnswer<std::string> add_job(App& app, Database& database, size_t index, NewVideoJob job) {
    JobPlace place = TRY(make_place(app, index));
    const fs::path folder = TRY(video_job_dir(place.id()));
    job.id = place.id();
    job.dir = folder;
    job.created_at = int64_t(unix_time_ms());
    // A folder left behind with its meta.json but without a row would later be imported as if it
    // had been copied here.
    if (const auto written = write_job(folder, job, database); !written) {
        std::error_code ignored;
        fs::remove_all(folder, ignored);
        return fail(written.error());
    }
    // The place now belongs to the analysis, so the ID is returned from the job's own copy.
    enqueue_analysis(app, std::move(place), job.source);
    return job.id;
}

}  // namespace

std::vector<std::string> normalize_video_tags(const std::vector<std::string>& tags) {
    std::vector<std::string> kept;
    for (std::string_view tag : tags) {
        tag = trim_white_space(tag);
        while (tag.starts_with('#')) tag.remove_prefix(1);
        // Trimmed again, since removing "#" can uncover spaces: " ## coat" becomes "## coat", then
        // " coat", then "coat". A tag of only "#" ends up empty and is dropped.
        tag = trim_white_space(tag);
        if (!tag.empty() && kept.size() < most_tags && std::ranges::find(kept, tag) == kept.end())
            kept.emplace_back(tag);
    }
    return kept;
}

VideoAnswer<std::vector<std::string>> create_video_jobs(App& app, const std::vector<std::string>& given,
                                                        const std::string& domain,
                                                        const std::vector<std::string>& tags) {
    std::vector<std::string> sources;
    for (const std::string& source : given) {
        const std::string_view trimmed = trim_white_space(source);
        if (!trimmed.empty()) sources.emplace_back(trimmed);
    }
    if (sources.empty()) return fail(std::string("유튜브 주소나 영상 파일을 넣어 주세요"));
    TRY(check_tools());
    // A loop of its own, so that a bad last source is found before the first job exists.
    for (const std::string& source : sources) TRY(check_source(source));

    Database database = TRY(open_main_db());
    std::vector<std::string> ids;
    for (size_t i = 0; i < sources.size(); ++i) {
        if (auto known = TRY(find_job_of_source(database, sources[i], same_since(sources[i])))) {
            // Its film may have been removed to free space.
            if (!is_web_address(sources[i])) keep_whole(sources[i], TRY(video_job_dir(*known)));
            ids.push_back(*std::move(known));
            continue;
        }
        NewVideoJob job;
        job.source = sources[i];
        job.domain = domain;
        job.tags = tags;
        // The index goes into the ID, so sources added within the same millisecond start from
        // different numbers.
        ids.push_back(TRY(add_job(app, database, i, std::move(job))));
    }
    return ids;
}

}  // namespace app
