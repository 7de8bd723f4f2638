/*
 * Turns an analysed video into stored knowledge. The transcript is corrected and the video gets a
 * domain, then the first table of steps runs, then the learned records, then the last table. One
 * Enrichment passes by reference through all of this: steps read what earlier ones left in its
 * `video` and add notes for people. carry_out skips steps of other domains, reports progress, runs
 * the work, and either stores the result through keep or turns a failure into a note. The notes
 * and the "done" state are written after the last table, and the follow-ups after that can no
 * longer make the run fail.
 */
#include "video_jobs/run/enrichment.h"

#include <algorithm>
#include <cstdio>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_jobs/dataset/polish.h"
#include "video_jobs/dataset/upload.h"
#include "video_jobs/products/products.h"
#include "video_jobs/products/similar.h"
#include "video_jobs/run/frame_analysis.h"
#include "video_jobs/run/moments.h"
#include "video_jobs/run/speech.h"
#include "video_jobs/site/ads.h"
#include "video_jobs/site/comments.h"
#include "video_steps/learned.h"
#include "video_steps/products/terms.h"
#include "video_steps/transcript_steps.h"
#include "video_store/dictionary.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_store/known_texts.h"
#include "video_tools/download.h"
#include "video_tools/python/image_vectors.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// The first three members refer to the caller's objects, so a run must not outlive the call of
// run_video_enrichment that made it.
struct Enrichment {
    const VideoJobContext& job;
    const AiClient& client;
    const VideoReport& report;
    Corrections corrections;  // New: everything is processed again
    LearnedVideo video = {};
    JsonValue::Array notes = {};

    // Refuses to write once the job is over. carry_out passes this error up instead of making a
    // note of it, so quitting ends the run at the next step that changes the state. The database
    // is open only during the call, not during the AI requests between calls.
    VideoAnswer<void> set_state(std::string_view state, std::string_view step, std::string_view label) const {
        if (job.is_over()) return fail(std::string("앱이 꺼지는 중이에요"));
        Database database = TRY(open_main_db());
        return set_video_enrich_state(database, job.id,
                                      {std::string(state), std::string(step), std::string(label)},
                                      int64_t(unix_time_ms()));
    }
    // Edits the stored data under the same condition as set_state. Its error also ends the run,
    // because keep returns it directly.
    VideoAnswer<void> change(const EnrichChange& change) const {
        if (job.is_over()) return fail(std::string("앱이 꺼지는 중이에요"));
        Database database = TRY(open_main_db());
        return change_video_enrich_data(database, job.id, change);
    }
};

// ---- The steps

VideoAnswer<JsonValue> scan_frames_with_ai(Enrichment& run) {
    const JsonValue& job = run.video.job;
    ScanFrameSet set = TRY(extract_scan_frames(text_at(job, {"dir"}), job_duration(job)));
    // When a clean-up has left fewer pictures than the job had, the stored scan becomes the result
    // of this step and the AI isn't asked.
    if (auto known = TRY(find_fuller_scan(run.job.id, job, set))) return *std::move(known);
    // This must come after find_fuller_scan, which compares the number of pictures with
    // `frame_count`. If 600 frames were thinned to 200 first, 200 < 600 would look like a clean-up
    // and an old scan would win over the full set.
    set.frames = thin_frames(std::move(set.frames));
    JsonValue scan =
        TRY(analyze_frames_in_batches(run.client, run.video.title(), run.video.domain, set, run.report));
    // Reached only when the analysis has succeeded, so new pictures aren't confirmed without a
    // scan that belongs to them.
    if (set.renewed) set.renewed->keep_new();
    return scan;
}

// The empty value returned here and in similar steps goes nowhere: their rows have no key, so keep
// stores nothing.
VideoAnswer<JsonValue> learn_terms(Enrichment& run) {
    const size_t count = TRY(extract_brand_terms(run.client, run.job.id, run.video));
    run.notes.push_back(fill("브랜드 · 용어 {}개를 사전에 넣었어요", count));
    return JsonValue();
}

// A row of its own, so that it runs even if learn_terms has failed and left a note. Terms that the
// dictionary already has for this job still reach the later steps. A database error ends the run,
// as the row has no failure text.
VideoAnswer<JsonValue> find_heard_terms(Enrichment& run) {
    Database database = TRY(open_main_db());
    for (JsonValue& term : TRY(load_job_dictionary_terms(database, run.job.id)))
        run.video.terms.push_back(std::move(term));
    return JsonValue();
}

// The video was read before it was known to be about clothes.
VideoAnswer<JsonValue> find_missed_moments(Enrichment& run) {
    JsonValue& job = run.video.job;
    const fs::path frames = run.job.folder / "frames";
    const auto count = uint64_t(whole_at(job, {"frame_count"}));
    // Nothing is searched if the run reuses stored corrections, if there are moments already, or
    // if pictures are missing from the folder. The test for 0 also protects find_moments, which
    // subtracts 1 from this unsigned count.
    if (run.corrections == Corrections::Stored || !list_at(job, {"moments"}).empty() || count == 0 ||
        count_dir_entries(frames) < count)
        return JsonValue();
    const AboutVideo about = {std::string(run.video.title()), std::string(text_at(job, {"description"})),
                              run.video.lines};
    (*job.get<JsonValue::Object>())["moments"] =
        TRY(find_moments(run.job, run.client, about, count, run.report));
    // Moments are part of the job's record and not of the learned data, so they are stored here
    // instead of by keep.
    store_record(run.job, job);
    return JsonValue();
}

// Its row has no failure text, so an error here ends the run.
VideoAnswer<JsonValue> find_product_pictures(Enrichment& run) {
    TRY(cut_products_out(run.job, run.client, run.video, run.report));
    return JsonValue();
}

VideoAnswer<JsonValue> learn_products(Enrichment& run) {
    {
        // If the check fails, facts are based on what is known already.
        Database database = TRY(open_main_db());
        // If there are no stored items, or they aren't an object, `record` stays as it was. After
        // a successful check, keep replaces it with the new items.
        const JsonValue known = TRY(load_video_enrich(database, run.job.id));
        if (const auto* items = json_at<JsonValue::Object>(known, {"data", "items"}))
            run.video.record = *items;
    }
    return check_products(run.job, run.client, run.video, run.report);
}

// Always adds exactly one note.
VideoAnswer<JsonValue> prepare_similar(Enrichment& run) {
    // Tested before any progress is reported, so pages don't show a stage that can't run. That is
    // why the table row has no report or state and the step reports for itself.
    if (!image_embed_tool_ready()) {
        run.notes.push_back(no_similar_tool.text);
        return JsonValue();
    }
    run.report("similar", "상품을 오려 비슷한 이미지를 찾을 준비를 하는 중", {});
    // An error here ends the run, while a failure of the preparation below only becomes a note.
    TRY(run.set_state("running", "similar", "비슷한 이미지 준비 중"));
    const auto count = prepare_similar_images(run.job, run.video);
    run.notes.push_back(count ? fill("이미지 {}장으로 비슷한 이미지를 찾을 수 있어요", *count)
                              : fill("비슷한 이미지 준비 실패: {}", truncate_chars(count.error(), 200)));
    return JsonValue();
}

// Both tables' worth of kinds are covered by two rows in `last_steps`, one for fashion and one for
// the rest, so exactly one of them applies to a video.
VideoAnswer<JsonValue> collect_facts(Enrichment& run) {
    return build_video_dataset(run.client, run.video);
}

// A step of a run. If it fails, `failure` is added to the notes and earlier results are kept. If `failure` is
// empty, the run ends.
struct EnrichStep {
    std::string_view domain;  // for videos of this kind; empty: all except "fashion"
    std::string_view step;    // for the program; empty: not reported
    std::string_view report;  // for people; empty: the step reports its own progress
    std::string_view state;   // for the job's row; empty: not changed
    // Stays null in the steps that learn_record builds. carry_out gets its work as a separate
    // argument and doesn't read this field.
    VideoAnswer<JsonValue> (*run)(Enrichment&) = nullptr;
    std::string_view failure;
    std::optional<DataKey> key = {};          // where the result is stored; absent: the step stores it itself
    // A pointer to a member, so that a constant table can name a field of a LearnedVideo that
    // exists only during a run.
    JsonValue LearnedVideo::*seen = nullptr;  // where later steps find it
};
// After these steps, videos teach what is special to their kind (learned_records).
constexpr EnrichStep first_steps[] = {
    {"", "vision", "", "1프레임씩 이미지 · 화면 자막 분석 중", scan_frames_with_ai,
     "프레임별 이미지 분석 실패: {}", own_keys.frame_scan, &LearnedVideo::frame_scan},
    {"fashion", "", "", "", find_missed_moments, "장면을 고르지 못했어요: {}"},
    {"fashion", "terms", "브랜드와 패션 용어를 찾아 미국 · 일본 자료로 확인하는 중", "브랜드 · 용어 확인 중",
     learn_terms, "브랜드 · 용어 확인 실패: {}"},
    {"fashion", "", "", "", find_heard_terms, ""},
    {"fashion", "", "", "", find_product_pictures, ""},
    {"fashion", "verify", "상품 정보를 미국 · 일본 자료로 교차 확인하는 중", "상품 보강 중", learn_products,
     "상품 보강 실패: {}", knowledge("items"), &LearnedVideo::record},
    {"fashion", "", "", "", scan_frames_with_ai, "프레임별 이미지 분석 실패: {}", own_keys.frame_scan,
     &LearnedVideo::frame_scan},
};
// These come after learned_records, so the dataset is built when the records of the video's kind
// have had their turn.
constexpr EnrichStep last_steps[] = {
    {"", "dataset", "말투를 빼고 분류 · 태그로 정리하는 중", "분류 · 정리 중", collect_facts,
     "분류 · 정리 실패: {}", knowledge("dataset")},
    {"fashion", "dataset", "유튜버 말투를 빼고 분류 · 태그로 정리하는 중", "분류 · 정리 중", collect_facts,
     "분류 · 정리 실패: {}", knowledge("dataset")},
    {"fashion", "", "", "", prepare_similar, ""},
};

// An empty text is accepted because such a failure ends the run and leaves no note that a page
// would have to recognise.
constexpr bool has_known_failure(const EnrichStep& step) {
    return step.failure.empty() || tells_of_failure(step.failure);
}
static_assert(std::ranges::all_of(first_steps, has_known_failure) &&
                  std::ranges::all_of(last_steps, has_known_failure),
              "pages wouldn't know that the step has failed");

// Results with any other key would never be shown.
constexpr bool is_shown(const EnrichStep& step) {
    // A step without a key passes, as keep stores nothing for it. A step with a key outside this
    // list stops the build.
    constexpr std::string_view keys[] = {own_keys.frame_scan, "items", "dataset"};
    return !step.key || std::ranges::count(keys, std::string_view(*step.key)) > 0;
}
static_assert(std::ranges::all_of(first_steps, is_shown) && std::ranges::all_of(last_steps, is_shown),
              "a new record belongs to learned_records (video_steps/records.cpp)");

// An empty domain doesn't mean every video. For a video of the domain "other", rows with "" run
// and "fashion" rows don't; for "fashion" it is the other way round.
bool applies(const EnrichStep& step, std::string_view domain) {
    return step.domain.empty() ? domain != "fashion" : step.domain == domain;
}

// Stores the result of a step and hands it to later steps. An error ends the run even if the step
// has a failure text, since that text covers only the work itself.
VideoAnswer<void> keep(Enrichment& run, const EnrichStep& step, JsonValue learned) {
    if (!step.key) return {};
    return run.change([&](VideoData data) -> VideoAnswer<void> {
        // Later steps get what keep_learned_record returns, not `learned`, which has been moved
        // away.
        JsonValue standing = keep_learned_record(data, *step.key, std::move(learned));
        if (step.seen) run.video.*step.seen = std::move(standing);
        // Only the dataset step clears old data. By then the records of the current domain have
        // been handled, so those of other domains can go, except where the user has corrected
        // them.
        if (std::string_view(*step.key) == "dataset") {  // these were based on the earlier one
            data.members.erase("final");
            data.members.erase("neutral_title");
            // The video may have counted as another kind before.
            for (const LearnedRecord& record : learned_records)
                if (record.domain != run.video.domain && !is_corrected(data, record.key))
                    data.members.erase(record.key);
        }
        return {};
    });
}

// Runs one step. `work` may fail without ending the run if the step has a failure text; errors
// from setting the state or storing the result are passed up in any case.
VideoAnswer<void> carry_out(Enrichment& run, const EnrichStep& step,
                            const std::function<VideoAnswer<JsonValue>(Enrichment&)>& work) {
    if (!applies(step, run.video.domain)) return {};
    if (!step.report.empty()) run.report(std::string(step.step), std::string(step.report), {});
    if (!step.state.empty()) TRY(run.set_state("running", step.step, step.state));
    // Not wrapped in TRY, because the failure text decides below what an error means.
    auto learned = work(run);
    if (learned) return keep(run, step, *std::move(learned));
    if (step.failure.empty()) return fail(std::move(learned).error());
    // The reason is cut to 200 characters, so a long error message can't fill the notes. Nothing
    // is stored, so the earlier result stays.
    run.notes.push_back(fill(step.failure, truncate_chars(learned.error(), 200)));
    return {};
}

VideoAnswer<void> learn_record(Enrichment& run, const LearnedRecord& record) {
    const AiStep& question = record.question;
    // Gives a learned record the shape of a table step, so that it follows the same rules in
    // carry_out. All such records share the field `record`: if several apply to a video, later
    // steps see the last one that succeeded.
    const EnrichStep step = {.domain = record.domain,
                             .step = question.key,
                             .report = record.report,
                             .state = record.state,
                             .failure = record.failure,
                             .key = knowledge(record.key),
                             .seen = &LearnedVideo::record};
    return carry_out(run, step, [&](Enrichment&) -> VideoAnswer<JsonValue> {
        {
            // There is no need to ask about what the user has corrected.
            Database database = TRY(open_main_db());
            // The user's version is returned as if it had just been learned. It passes through
            // keep like any other result, so later steps build on it.
            if (auto corrected = TRY(find_corrected_record(database, run.job.id, record.key)))
                return *std::move(corrected);
        }
        return record.learn(run.client, question, run.video);
    });
}

// ---- Preparation

VideoAnswer<JsonValue::Array> get_corrections(Enrichment& run, const std::string& description) {
    const std::vector<TranscriptLine>& lines = run.video.lines;
    // Without lines there is nothing to correct, so even a run that asks for new corrections reads
    // the stored ones.
    if (run.corrections == Corrections::Stored || lines.empty()) {
        Database database = TRY(open_main_db());
        return list_at(TRY(load_video_enrich(database, run.job.id)), {"data", own_keys.corrections});
    }
    run.report("correct", "받아쓴 자막의 오타와 잘못 들은 말을 고치는 중", {});
    // This run's own domain isn't known yet, because prepare classifies the video from the
    // corrected lines. The correction therefore works with the domain stored for the job.
    std::string domain;
    {
        Database database = TRY(open_main_db());
        domain = TRY(load_video_job_domain(database, run.job.id));
    }
    auto corrections = TRY(
        correct_transcript_with_ai(run.client, domain, {std::string(run.video.title()), description, lines}));
    // Stored before anything else can fail, so a later run with Corrections::Stored finds them
    // even if this one ends early.
    TRY(run.change([&](VideoData data) -> VideoAnswer<void> {
        data[own_keys.corrections] = corrections;
        return {};
    }));
    forget_notices(run.job, run.video.job, {{no_corrections_notice}});
    return corrections;
}

VideoAnswer<std::vector<std::string>> load_user_tags(const std::string& id) {
    Database database = TRY(open_main_db());
    return load_video_job_tags(database, id);
}

// Fills in what all steps read: description, lines, domain and tags. The order matters, as
// corrections refer to line numbers and the domain is judged from the corrected text. Nothing here
// goes through carry_out, so any error ends the run.
VideoAnswer<void> prepare(Enrichment& run) {
    const JsonValue info = read_video_info(run.job.folder);
    const std::string description(text_at(info, {"description"}));
    (*run.video.job.get<JsonValue::Object>())["description"] = description;
    run.video.lines = collect_transcript_lines(run.video.job);
    // An analysis has just recognised the speech.
    if (run.corrections == Corrections::New &&
        repair_transcript(run.job, run.report, run.video.job, run.video.lines)) {
        // These refer to lines by number, which have changed.
        TRY(run.change([](VideoData data) -> VideoAnswer<void> {
            data.members.erase(own_keys.corrections);
            data.members.erase(own_keys.skips);
            return {};
        }));
        // The guess was based on the old text. It must go before get_corrections, which reads the
        // stored domain.
        TRY(forget_guessed_domain(run.job.id));
    }
    const JsonValue::Array corrections = TRY(get_corrections(run, description));
    run.video.lines = apply_transcript_corrections(std::move(run.video.lines), corrections);
    run.video.domain = TRY(classify_video_content(
        run.client, run.job.id, {std::string(run.video.title()), description, run.video.lines}));
    run.video.tags = TRY(load_user_tags(run.job.id));
    return {};
}

// ---- Work after learning

// If it fails, this is only logged.
struct FollowUp {
    // A plain function pointer is enough, because the lambdas below capture nothing. This also
    // lets the table be a constant.
    VideoAnswer<void> (*run)(const VideoJobContext&);
    std::string_view failure;  // gets the job and the reason
};
// Rows with an empty text always return success, so that text is never printed. The upload is
// renewed last, after the others have finished or failed.
constexpr FollowUp follow_ups[] = {
    {[](const VideoJobContext& job) -> VideoAnswer<void> {
         // TRY passes an error on; the value of a success is dropped to fit the table's signature.
         TRY(summarize_video_comments(job.app, job.id, JobState::Any));
         return {};
     },
     "댓글을 가져오지 못했어요 ({}): {}\n"},
    {[](const VideoJobContext& job) -> VideoAnswer<void> {
         check_paid_promotion_flag(job.id, JobState::Any);
         return {};
     },
     ""},
    {[](const VideoJobContext& job) -> VideoAnswer<void> {
         TRY(polish_final_dataset(job.app, job.id, JobState::Any));
         return {};
     },
     "최종 데이터셋을 다듬지 못했어요 ({}): {}\n"},
    {[](const VideoJobContext& job) -> VideoAnswer<void> {
         TRY(mark_transcript_skips(job.app, job.id, JobState::Any));
         return {};
     },
     "자막을 표시하지 못했어요 ({}): {}\n"},
    {[](const VideoJobContext& job) -> VideoAnswer<void> {
         renew_upload(job.app, job.id, JobState::Any);
         return {};
     },
     ""},
};

}  // namespace

VideoAnswer<void> run_video_enrichment(const VideoJobContext& job, const AiClient& client,
                                       const JsonValue& record, const VideoReport& report,
                                       Corrections corrections) {
    Enrichment run{job, client, report, corrections};
    // A copy, so steps can add the description and moments without touching the caller's record.
    run.video.job = record;
    TRY(run.set_state("running", "terms", "정리하는 중"));
    TRY(prepare(run));
    for (const EnrichStep& step : first_steps) TRY(carry_out(run, step, step.run));
    for (const LearnedRecord& record : learned_records) TRY(learn_record(run, record));
    for (const EnrichStep& step : last_steps) TRY(carry_out(run, step, step.run));
    // Replaces the notes of the previous run. A run that ends early doesn't get here and leaves
    // the old notes in place.
    TRY(run.change([&](VideoData data) -> VideoAnswer<void> {
        data[own_keys.notes] = run.notes;
        return {};
    }));
    // From here on the row says "done", so a restart during the follow-ups doesn't repeat the
    // whole run.
    TRY(run.set_state("done", "done", "정리가 끝났어요"));
    report("finish", "댓글을 읽고 사실을 다듬는 중", {});  // the job is still in use
    for (const FollowUp& next : follow_ups) {
        // Checked before each follow-up, so quitting waits for at most the one in progress.
        if (job.is_over()) break;
        const auto done = next.run(job);
        if (!done) std::fputs(fill(next.failure, job.id, done.error()).c_str(), stderr);
    }
    return {};
}

}  // namespace app
