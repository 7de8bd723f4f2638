/*
 * Merges what is stored about the library's videos into JSON, one line for a video, and writes the
 * lines to a new file. A video's line joins its job, its learned data and its dictionary terms,
 * with learned items matched to seen ones by position. All lines are gathered in memory and the
 * file comes last, so an error while reading one video ends the export with nothing written.
 */
#include "video_jobs/dataset/export.h"

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "system/tools.h"
#include "video_steps/learned.h"
#include "video_store/dictionary.h"
#include "video_store/domains.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_store/library/job_list.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Missing members become null.
void copy_members(JsonValue::Object& to, const JsonValue& from, std::span<const std::string_view> names) {
    for (std::string_view name : names) to[name] = json_at(from, {name});
}

// What was learned about a product takes precedence over what was seen.
JsonValue export_item(std::string key, const JsonValue& seen, const JsonValue& learned) {
    constexpr std::string_view of_seen[] = {"category", "color", "fit", "details", "box", "frame_second"};
    constexpr std::string_view of_learned[] = {"model",       "era",    "origin", "facts",
                                               "description", "status", "sources"};
    constexpr std::string_view of_best[] = {"brand", "name"};
    JsonValue::Object item;
    copy_members(item, seen, of_seen);
    copy_members(item, learned, of_learned);
    // Brand and name come from the same source. If "A" and "Y" were seen and the learned object
    // has just the name "X", the brand is exported as null and the name as "X".
    copy_members(item, learned.get<JsonValue::Object>() ? learned : seen, of_best);
    // Material is chosen by itself: an empty learned text falls back to what was seen, even where
    // brand and name are learned.
    item["material"] = json_at(text_at(learned, {"material"}).empty() ? seen : learned, {"material"});
    item["key"] = std::move(key);
    return item;
}

JsonValue export_items(const JsonValue& job, const JsonValue& data) {
    JsonValue::Array items;
    const JsonValue::Array& moments = list_at(job, {"moments"});
    for (size_t m = 0; m < moments.size(); ++m) {
        const JsonValue::Array& seen = list_at(moments[m], {"items"});
        for (size_t i = 0; i < seen.size(); ++i) {
            // Learned items are found by zero-based positions: the first item of the second moment
            // is "m1i0". Reordering moments or items would attach the knowledge to other products.
            std::string key = fill("m{}i{}", m, i);
            const JsonValue& learned = json_at(data, {"items", key});
            items.push_back(export_item(std::move(key), seen[i], learned));
        }
    }
    return items;
}

JsonValue export_terms(const std::vector<JsonValue>& terms) {
    constexpr std::string_view members[] = {"kind", "name", "name_en", "name_native"};
    JsonValue::Array exported;
    for (const JsonValue& term : terms) {
        JsonValue::Object entry;
        copy_members(entry, term, members);
        exported.push_back(std::move(entry));
    }
    return exported;
}

// Returns an empty text for a video without facts.
VideoAnswer<std::string> export_line(Database& database, const std::string& id) {
    constexpr std::string_view of_job[] = {"user_tags", "transcript"};
    constexpr std::string_view of_dataset[] = {"category", "tags", "summary", "facts", "shots"};
    const auto job = TRY(load_video_job(database, id));
    const JsonValue enrich = TRY(load_video_enrich(database, id));
    const JsonValue& data = json_at(enrich, {"data"});
    const JsonValue& dataset = json_at(data, {"dataset"});
    // No error: the caller appends the empty text and goes on with the next video.
    if (!job || dataset == JsonValue()) return std::string();

    JsonValue::Object line;
    copy_members(line, *job, of_job);
    // Assignments replace members of the same name, so whatever is written further down wins.
    for (const LearnedRecord& record : learned_records) line[record.key] = json_at(data, {record.key});
    line[own_keys.frame_scan] = json_at(data, {own_keys.frame_scan});
    copy_members(line, dataset, of_dataset);
    const std::string_view domain = text_at(*job, {"domain"}), page = text_at(*job, {"webpage_url"});
    line["id"] = id;
    line["domain"] = domain;
    line["domain_name"] = domain_display_name(domain);
    line["source"] = page.empty() ? text_at(*job, {"source"}) : page;
    line["items"] = export_items(*job, data);
    line["terms"] = export_terms(TRY(load_job_dictionary_terms(database, id)));
    return json_text(std::move(line)) + '\n';
}

}  // namespace

// Just names the folder. The export creates it, so it may not exist yet.
VideoAnswer<fs::path> dataset_folder() {
    return TRY(app_data_dir()) / "exports";
}

VideoAnswer<fs::path> export_video_datasets() {
    std::string lines;
    Database database = TRY(open_main_db());
    for (const VideoJobEntry& job : TRY(query_video_job_list(database)))
        lines += TRY(export_line(database, job.id));
    if (lines.empty()) return fail(std::string("정리된 영상이 없어요. 먼저 정리를 해 주세요"));

    const fs::path folder = TRY(dataset_folder());
    // With an error code nothing is thrown, and a folder that already exists is no error.
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(error.message());
    // The time in milliseconds keeps exports apart, so a later one doesn't replace an earlier
    // file.
    const fs::path file = folder / fill("dataset-{}.jsonl", unix_time_ms());
    TRY(write_file(file, lines));
    return file;
}

}  // namespace app
