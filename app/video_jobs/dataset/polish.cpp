/*
 * Asks a model for two things about a learned video: a neutral title and summary with the facts to
 * drop, and the transcript lines to skip. Both take the same path: read the data and close the
 * database, wait for the model, then open it again and store the answer if the data behind it is
 * unchanged. The run over the library picks videos that lack either result, works on up to three
 * at a time and adds up their counts under a lock.
 */
#include "video_jobs/dataset/polish.h"

#include <cstdio>
#include <mutex>

#include "agents/question/ai_client.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_steps/groups.h"
#include "video_steps/polish.h"
#include "video_steps/transcript_steps.h"
#include "video_store/enrich_data.h"
#include "video_store/library/job_list.h"
#include "video_text/hidden_names.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t videos_at_once = 3;
// Readers accept results from this version on.
constexpr int final_version = 2, skips_version = 1;

// While the model was working, something new may have been learned. The numbers in its answer would then
// refer to other facts or lines.
std::string outdated() {
    return "정리가 끝나지 않은 영상이에요";
}

// A line that the corrections leave empty gets back what was heard. This relies on corrected and
// heard lines matching position by position.
std::vector<TranscriptLine> corrected_lines(const LearnedJob& video) {
    const std::vector<TranscriptLine> heard = collect_transcript_lines(video.job);
    auto lines = apply_transcript_corrections(heard, list_at(video.data, {own_keys.corrections}));
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].text.empty()) lines[i] = heard[i];
    }
    return lines;
}

JsonValue skips_json(const std::vector<SkipRange>& ranges, size_t lines) {
    JsonValue::Array list;
    for (const SkipRange& range : ranges)
        list.push_back(JsonValue::Object{{"from", range.from}, {"to", range.to}, {"why", range.why}});
    return JsonValue::Object{
        {"v", skips_version}, {"at", unix_time_ms()}, {"lines", lines}, {"ranges", std::move(list)}};
}

// ---- All videos

VideoAnswer<FinalPolishReport> polish_video(App& app, const VideoJobEntry& job) {
    FinalPolishReport report{.done = 1};
    // An error here skips the marking too, while an error in the marking leaves the polished
    // result stored.
    if (!job.polished) report.dropped = TRY(polish_final_dataset(app, job.id));
    if (!job.marked) report.marked = TRY(mark_transcript_skips(app, job.id));
    return report;
}

struct PolishRun {
    App& app;
    std::vector<VideoJobEntry> jobs;
    std::mutex lock = {};
    FinalPolishReport report = {};

    void polish(const VideoJobEntry& job) {
        // The slow work is done before taking the lock, so videos don't wait for each other. The
        // lock guards the shared report.
        const auto polished = polish_video(app, job);
        const std::lock_guard guard(lock);
        if (!polished) {
            ++report.errors;
            std::fputs(fill("최종 데이터셋을 다듬지 못했어요: {}\n", polished.error()).c_str(), stderr);
            return;
        }
        ++report.done;
        report.dropped += polished->dropped;
        report.marked += polished->marked;
    }
    void tell() {
        // Failed videos don't count as done: with five videos and one failure, the last event says
        // 4 of 5.
        const JsonValue progress = JsonValue::Object{{"done", report.done}, {"total", jobs.size()}};
        app.events.emit("video-final-progress", json_text(progress));
    }
};

}  // namespace

VideoAnswer<size_t> polish_final_dataset(App& app, const std::string& id, JobState state) {
    LearnedJob video;
    HiddenNameFilter filter;
    {
        Database database = TRY(open_main_db());
        video = TRY(load_learned_job(database, id, state));
        filter = compile_hidden_name_filter(TRY(load_hidden_names(database)));
    }
    // Refers into `video`, which has to stay unchanged until the comparison below.
    const JsonValue& dataset = json_at(video.data, {"dataset"});
    if (!dataset.get<JsonValue::Object>()) return fail(std::string("정리가 끝나지 않은 영상이에요"));
    const PolishedDataset polished =
        TRY(polish_dataset(TRY(new_video_client(app, id)), text_at(video.job, {"domain"}), dataset));
    // The model's words may contain hidden names as well, so they are scrubbed before being
    // stored.
    const std::string title = scrub_hidden_names(filter, polished.title);
    const std::string summary = scrub_hidden_names(filter, polished.summary);

    Database database = TRY(open_main_db());
    TRY(change_video_enrich_data(database, id, [&](VideoData data) -> VideoAnswer<void> {
        // Dropped facts are given by number, so a dataset that differs in any way is refused and
        // nothing of the answer is stored.
        if (data[knowledge("dataset")] != dataset) return fail(outdated());
        // A blank title leaves an earlier neutral title in place, while `final` is replaced as a
        // whole.
        if (!is_all_white_space(title)) data[knowledge("neutral_title")] = truncate_chars(title, 80);
        data[knowledge("final")] = JsonValue::Object{{"v", final_version},
                                                     {"drop_facts", polished.dropped},
                                                     {"summary", truncate_chars(summary, 1200)},
                                                     {"category", polished.category},
                                                     {"at", unix_time_ms()}};
        return {};
    }));
    return polished.dropped.size();
}

VideoAnswer<size_t> mark_transcript_skips(App& app, const std::string& id, JobState state) {
    const auto load = [&]() -> VideoAnswer<LearnedJob> {
        Database database = TRY(open_main_db());
        return load_learned_job(database, id, state);
    };
    const LearnedJob video = TRY(load());
    const std::vector<TranscriptLine> lines = corrected_lines(video);
    std::vector<SkipRange> ranges;
    // Without lines no model is asked, but a record with 0 lines and no ranges is still stored.
    if (!lines.empty()) {
        ranges = TRY(find_useless_lines(TRY(new_video_client(app, id)),
                                        text_at(video.data, {"dataset", "category"}), lines));
    }
    Database database = TRY(open_main_db());
    TRY(change_video_enrich_data(database, id, [&](VideoData data) -> VideoAnswer<void> {
        // Compares freshly corrected lines instead of all data, so a change elsewhere doesn't
        // spoil the answer, but a correction that alters a line does.
        const LearnedJob now = TRY(load_learned_job(database, id, state));
        if (corrected_lines(now) != lines) return fail(outdated());
        data[own_keys.skips] = skips_json(ranges, lines.size());
        return {};
    }));
    size_t marked = 0;
    // Both ends of a range belong to it: from 3 to 5 marks three lines.
    for (const SkipRange& range : ranges) marked += range.to - range.from + 1;
    return marked;
}

VideoAnswer<FinalPolishReport> polish_final_datasets(App& app) {
    PolishRun run{app, {}};
    {
        Database database = TRY(open_main_db());
        run.jobs = TRY(query_video_job_list(database));
    }
    std::erase_if(run.jobs, [](const VideoJobEntry& job) {
        return job.enrich_state != "done" || job.id.empty() || (job.polished && job.marked);
    });
    std::vector<std::function<VideoAnswer<bool>()>> tasks;
    for (const VideoJobEntry& job : run.jobs) {
        // Tasks refer to the elements of `run.jobs`, so that list must stay as it is until they
        // have finished.
        tasks.push_back([&]() -> VideoAnswer<bool> {
            if (video_queue(app).is_closed()) return fail(std::string("앱이 꺼지는 중이에요"));
            run.polish(job);
            // A video that failed is already counted in the report and doesn't fail its task,
            // unlike a closed queue.
            return true;
        });
    }
    TRY(ask_in_groups<bool>(videos_at_once, tasks, [&](size_t begun) {
        if (begun > 0) run.tell();
    }));
    if (!tasks.empty()) run.tell();
    return run.report;
}

}  // namespace app
