/*
 * Settles for each video whether it is an advertisement, and keeps the judgement with its source
 * and reason under `ad`. A check first respects a user's choice, then reads the site's label, then
 * falls back on an earlier judgement; a model is asked when these give nothing. Asking happens
 * outside the database change, and the record is built from the data as it is at the moment of
 * storing. A choice that the user makes in between therefore survives, and its value is what
 * callers get back.
 */
#include "video_jobs/site/ads.h"

#include "base/json/member.h"
#include "base/text/unicode.h"
#include "video_jobs/dataset/upload.h"
#include "video_steps/viewers.h"
#include "video_store/channels/addresses.h"
#include "video_store/enrich_data.h"
#include "video_store/library/job_list.h"
#include "video_tools/site/site_page.h"

namespace app {

using namespace stage;

namespace {

// An error means that the lookup failed, while an empty optional means that there is no such video
// in this state.
VideoAnswer<std::optional<LearnedJob>> find_video(const std::string& id, JobState state) {
    Database database = TRY(open_main_db());
    return find_learned_job(database, id, state);
}

// Keeps "not known" apart from false: a missing value or one that isn't a bool gives nothing.
std::optional<bool> flag_or_none(const JsonValue& value) {
    const bool* flag = value.get<bool>();
    return flag ? std::optional(*flag) : std::nullopt;
}

bool is_by_user(const JsonValue& data) {
    return text_at(data, {"ad", "by"}) == "user";
}

// In older data this is part of the facts.
std::optional<bool> earlier_judgement(const JsonValue& data) {
    // Tests whether a judgement exists, not whether it is true. An own value of false therefore
    // wins over true in the facts.
    const auto own = flag_or_none(json_at(data, {"ad", "value"}));
    return own ? own : flag_or_none(json_at(data, {"dataset", "ad"}));
}

JsonValue::Object ad_record(const char* by, std::string_view reason, std::optional<bool> value,
                            JsonValue paid) {
    JsonValue::Object record{{"by", by}, {"reason", reason}, {"paid", std::move(paid)}};
    // Without a judgement the key is left out, so that reading the record later gives nothing
    // rather than false.
    if (value) record["value"] = *value;
    return record;
}

// `paid` is the site's answer, or null if there was none.
JsonValue::Object record_of_check(const JsonValue& data, const JsonValue& paid) {
    // Only a positive label decides. If the answer is false or null, the earlier judgement stays
    // and is stored together with that answer.
    if (paid == JsonValue(true)) return ad_record("youtube", "유튜브 '유료 프로모션 포함' 표시", true, paid);
    const auto judged = earlier_judgement(data);
    if (!judged) return ad_record("auto", "", {}, paid);
    const std::string_view own = text_at(data, {"ad", "reason"}),
                           reason = own.empty() ? text_at(data, {"dataset", "ad_reason"}) : own;
    return ad_record("auto", truncate_chars(reason, 200), judged, paid);
}

// Creates the record from the latest data, since asking takes seconds and the user may have made a choice
// meanwhile. Returns the judgement that is valid.
template <class MakeRecord>
VideoAnswer<std::optional<bool>> store_unless_users(const std::string& id, const MakeRecord& make) {
    std::optional<bool> standing;
    Database database = TRY(open_main_db());
    TRY(change_video_enrich_data(database, id, [&](VideoData data) -> VideoAnswer<void> {
        // A copy, because `record` refers into the same data and is about to be overwritten, while
        // `make` still has to read the earlier values.
        const JsonValue known = data.members;
        JsonValue& record = data[knowledge("ad")];
        if (!is_by_user(known)) record = make(known);
        // Read after the change, so this is the user's value if the record was left alone.
        standing = flag_or_none(json_at(record, {"value"}));
        return {};
    }));
    return standing;
}

VideoAnswer<std::optional<bool>> ask_model(App& app, const std::string& id) {
    const auto video = TRY(find_video(id, JobState::Finished));
    if (!video) return std::nullopt;
    const AiClient client = TRY(new_video_client(app, id));
    const JsonValue answer = TRY(judge_advertisement(
        client, {std::string(text_at(video->job, {"title"})), std::string(text_at(video->job, {"channel"})),
                 json_at(video->data, {"dataset"})}));
    // `paid` comes from the latest data, so the model's record keeps the site's answer that an
    // earlier check stored.
    return store_unless_users(id, [&](const JsonValue& data) {
        return ad_record("auto", text_at(answer, {"reason"}), flag_at(answer, {"ad"}),
                         json_at(data, {"ad", "paid"}));
    });
}

}  // namespace

// Errors aren't reported: a failed lookup or a failed write gives nothing, just like a video
// without a judgement.
std::optional<bool> check_paid_promotion_flag(const std::string& id, JobState state) {
    const auto video = find_video(id, state);
    if (!video || !*video) return std::nullopt;
    const JsonValue& data = (*video)->data;
    if (is_by_user(data)) return flag_or_none(json_at(data, {"ad", "value"}));
    const auto site_id = parse_youtube_video_id(video_address((*video)->job));
    // A video from elsewhere has no label to read and counts as unpaid. Nothing here means that
    // the site gave no usable answer.
    const std::optional<bool> paid = site_id ? read_paid_promotion(*site_id) : false;
    // With neither an answer nor a judgement, nothing is stored. An answer of false without a
    // judgement is stored, but the function still returns nothing, and `detect_ads` goes on to the
    // model.
    if (!paid && !earlier_judgement(data)) return std::nullopt;
    return store_unless_users(id,
                              [&](const JsonValue& data) {
                                  return record_of_check(data, paid ? JsonValue(*paid) : JsonValue());
                              })
        .value_or(std::nullopt);
}

VideoAnswer<AdCounts> detect_ads(App& app) {
    std::vector<VideoJobEntry> jobs;
    {
        Database database = TRY(open_main_db());
        jobs = TRY(query_video_job_list(database));
    }
    AdCounts counts;
    for (const VideoJobEntry& job : jobs) {
        // Skipping needs both a judgement and a finished check, so a judgement from older data is
        // still compared with the site's label.
        if (job.enrich_state != "done" || (job.ad != -1 && job.ad_checked)) continue;
        if (video_queue(app).is_closed()) return fail(std::string("앱이 꺼지는 중이에요"));
        std::optional<bool> is_ad = check_paid_promotion_flag(job.id);
        // An error from the model ends the whole run. Judgements stored for earlier videos remain.
        if (!is_ad) is_ad = TRY(ask_model(app, job.id));
        // The bools count as 0 or 1: an advertisement raises both numbers, another judged video
        // only `checked`, and a video without a judgement neither.
        counts.checked += is_ad.has_value();
        counts.ads += is_ad.value_or(false);
        // `job.ad` is the value from before this run, so only videos that have just become
        // advertisements are uploaded again.
        if (is_ad.value_or(false) && job.ad != 1) renew_upload(app, job.id);
    }
    return counts;
}

VideoAnswer<void> set_ad(const std::string& id, bool is_ad) {
    // Called for its error alone, which stops an unusable ID before the database is opened.
    TRY(video_job_dir(id));
    Database database = TRY(open_main_db());
    // Replaces the whole record, including `paid`. The "user" entry is what makes later checks
    // leave it alone.
    return put_video_enrich_data(database, id, knowledge("ad"),
                                 JsonValue::Object{{"value", is_ad}, {"by", "user"}, {"reason", ""}});
}

}  // namespace app
