#include "video_jobs/commands.h"

#include "base/json/file.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "media/server.h"
#include "platform/platform.h"
#include "platform/secrets.h"
#include "system/markers.h"
#include "video_jobs/dataset/export.h"
#include "video_jobs/dataset/polish.h"
#include "video_jobs/dataset/upload.h"
#include "video_jobs/library/add.h"
#include "video_jobs/library/cleanup.h"
#include "video_jobs/library/list.h"
#include "video_jobs/library/tools_status.h"
#include "video_jobs/products/products.h"
#include "video_jobs/products/similar.h"
#include "video_jobs/run/frame_analysis.h"
#include "video_jobs/run/requests.h"
#include "video_jobs/site/ads.h"
#include "video_jobs/site/channels.h"
#include "video_jobs/site/comments.h"
#include "video_store/domains.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_tools/python/image_vectors.h"
#include "video_tools/site/channel_address.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

VideoAnswer<void> check_domain(const std::string& domain) {
    if (is_video_domain(domain)) return {};
    return fail(std::string("모르는 콘텐츠 종류예요"));
}

// ---- The library

Answer<std::string> video_analyze(Caller& caller, const std::string& source) {
    return TRY(create_video_jobs(caller.app, {source}, "auto", {})).front();
}

Answer<std::vector<std::string>> video_analyze_many(Caller& caller, const std::vector<std::string>& sources,
                                                    const std::optional<std::string>& domain,
                                                    const std::optional<std::vector<std::string>>& tags) {
    const std::string chosen = domain.value_or("auto");
    TRY(check_domain(chosen));
    return TRY(create_video_jobs(caller.app, sources, chosen,
                                 normalize_video_tags(tags.value_or(std::vector<std::string>()))));
}

Answer<std::vector<VideoJobEntry>> video_jobs(Caller& caller) {
    return TRY(list_video_jobs(caller.app));
}

Answer<bool> video_is_channel(Caller&, const std::string& input) {
    return parse_channel_input(input).has_value();
}

// ---- One job

Answer<JsonValue> video_result(Caller&, const std::string& id) {
    const fs::path folder = TRY(video_job_dir(id));
    Database database = TRY(open_main_db());
    if (auto job = TRY(load_video_job(database, id))) return *std::move(job);
    return read_json_file_value(folder / "result.json").value_or(JsonValue());
}

Result<bool, std::string> is_in_library(Database& database, const std::string& id) {
    return !TRY(query_videos(database, "SELECT 1 FROM video_jobs WHERE id = ?1", {id})).empty();
}

Answer<std::vector<std::string>> video_set_tags(Caller&, const std::string& id,
                                                const std::vector<std::string>& tags) {
    TRY(video_job_dir(id));
    std::vector<std::string> kept = normalize_video_tags(tags);
    Database database = TRY(open_main_db());
    if (!TRY(is_in_library(database, id))) return kept;
    TRY(set_video_job_tags(database, id, kept));
    TRY(note_changed_video(database, id));
    return kept;
}

Answer<void> video_set_domain(Caller&, const std::string& id, const std::string& domain) {
    TRY(video_job_dir(id));
    TRY(check_domain(domain));
    Database database = TRY(open_main_db());
    if (!TRY(is_in_library(database, id))) return {};
    TRY(set_video_job_domain(database, id, domain));
    TRY(put_video_enrich_data(database, id, own_keys.guessed_domain, ""));
    TRY(note_changed_video(database, id));
    return {};
}

Answer<void> video_open_folder(Caller& caller, const std::string& id) {
    const fs::path folder = TRY(video_job_dir(id));
    TRY(caller.find<Platform>()->open_external(folder));
    return {};
}

// A changed file has another address, so that no page plays the old one from its cache.
Answer<std::optional<std::string>> video_media_url(Caller&, const std::string& id) {
    const auto film = video_job_media_file(TRY(video_job_dir(id)));
    if (!film) return std::nullopt;
    std::error_code error;
    const uintmax_t size = fs::file_size(*film, error);
    const MediaServerHandle server = TRY(media_server_ensure());
    return fill("http://127.0.0.1:{}/media/{}/{}?s={}", server.port,
                media_url_signature(server.key, "job", id), id, error ? 0 : size);
}

// ---- What was learned

Answer<JsonValue> video_analyze_frames(Caller& caller, const std::string& id, double fps,
                                       std::optional<double> start, std::optional<double> end) {
    return TRY(analyze_job_frames(caller.app, id, {fps, start, end}));
}

Answer<void> video_enrich(Caller& caller, const std::vector<std::string>& ids) {
    Database database = TRY(open_main_db());
    for (const std::string& id : ids) {
        TRY(video_job_dir(id));
        if (!TRY(is_in_library(database, id))) continue;
        auto place = video_queue(caller.app).try_take(id);
        if (!place) continue;  // in use
        const EnrichState queued{.state = "queued", .label = "차례를 기다리는 중"};
        TRY(set_video_enrich_state(database, id, queued, int64_t(unix_time_ms())));
        enqueue_enrichment(caller.app, *std::move(place));
    }
    return {};
}

Answer<void> save_record(const std::string& id, std::string_view key, JsonValue record,
                         const char* no_object) {
    TRY(video_job_dir(id));
    if (!record.get<JsonValue::Object>()) return fail(Refusal(no_object));
    Database database = TRY(open_main_db());
    TRY(correct_video_record(database, id, key, std::move(record)));
    return {};
}

Answer<void> video_save_analysis(Caller&, const std::string& id, const JsonValue& analysis) {
    return save_record(id, "video_analysis", analysis, "올바른 영상분석 JSON 객체 형식이 아니에요");
}

Answer<void> video_save_motion(Caller&, const std::string& id, const JsonValue& motion) {
    return save_record(id, "motion", motion, "올바른 모션 템플릿 형식이 아니에요");
}

// ---- The dataset of all videos

Answer<FinalPolishReport> video_final_polish(Caller& caller) {
    return TRY(polish_final_datasets(caller.app));
}

Answer<FinalPreview> video_final_preview(Caller&, const std::string& id) {
    return TRY(preview_final_dataset(id));
}

Answer<std::string> video_export(Caller& caller) {
    const fs::path file = TRY(export_video_datasets());
    // If this fails, the page still shows the file's name.
    if (const auto platform = caller.find<Platform>()) (void)platform->reveal(file);
    return file.native();
}

Answer<void> video_show_export(Caller& caller, const std::string& file) {
    TRY(caller.find<Platform>()->reveal(TRY(dataset_folder()) / fs::path(file).filename()));
    return {};
}

// ---- Channels, and what the site says

Answer<ChannelDetail> video_channel_fetch(Caller& caller, const std::string& input) {
    return TRY(fetch_channel(caller.app, input));
}

Answer<JsonValue> video_comments_fetch(Caller& caller, const std::string& id) {
    TRY(video_job_dir(id));
    JsonValue comments = TRY(summarize_video_comments(caller.app, id));
    renew_upload(caller.app, id);
    return comments;
}

Answer<CommentCounts> video_comments_fetch_missing(Caller& caller) {
    return TRY(fetch_missing_comments(caller.app));
}

Answer<AdCounts> video_detect_ads(Caller& caller) {
    return TRY(detect_ads(caller.app));
}

Answer<void> video_set_ad(Caller& caller, const std::string& id, bool ad) {
    TRY(set_ad(id, ad));
    renew_upload(caller.app, id);
    return {};
}

// ---- The back end's search

Answer<UploadReport> video_vector_sync(Caller& caller, const std::vector<std::string>& ids) {
    return TRY(upload_videos(caller.app, ids));
}

Answer<JsonValue> video_vector_search(Caller& caller, const std::string& query,
                                      const std::optional<std::string>& domain,
                                      const std::optional<std::string>& category,
                                      const std::optional<std::string>& kind) {
    return TRY(search_uploaded_videos(
        caller.app, {query, domain.value_or(""), category.value_or(""), kind.value_or("")}));
}

// ---- Products

Answer<size_t> video_dict_expand(Caller& caller) {
    return TRY(expand_dictionary(caller.app));
}

Answer<LookStatus> video_look_status(Caller&) {
    return TRY(look_status());
}

Answer<LookCounts> video_look_fill(Caller& caller) {
    return TRY(fill_looks(caller.app));
}

Answer<void> video_embed_install(Caller& caller) {
    TRY(install_image_embed_tool(caller.app));
    return {};
}

Answer<SimilarImages> video_similar(Caller&, const std::string& id) {
    return TRY(find_similar_images(id));
}

// ---- Space

Answer<CleanupSummary> video_cleanup_preview(Caller& caller) {
    return TRY(preview_cleanup(caller.app));
}

Answer<CleanupSummary> video_cleanup_run(Caller& caller) {
    return TRY(run_cleanup(caller.app));
}

Answer<void> video_put_away(Caller& caller, const std::vector<std::string>& ids) {
    TRY(put_failed_videos_away(caller.app, ids));
    return {};
}

// ---- What the library needs

Answer<ToolsStatus> video_tools_status(Caller&) {
    return TRY(video_tools_state());
}

// ---- The key for models. It is stored in the desktop's keyring, and a marker records that it exists.

constexpr const char* key_account = "anthropic_api_key";
constexpr const char* key_marker = "anthropic_api_key.saved";

Answer<void> video_key_save(Caller& caller, const std::string& key) {
    const std::string_view trimmed = trim_white_space(key);
    if (!trimmed.starts_with("sk-ant-")) return fail(Refusal("Claude API 키는 sk-ant- 로 시작해요"));
    TRY(caller.find<SecretStore>()->store(key_account, std::string(trimmed)));
    TRY(put_marker(key_marker));
    return {};
}

Answer<void> video_key_clear(Caller& caller) {
    TRY(caller.find<SecretStore>()->remove(key_account));
    TRY(remove_marker(key_marker));
    return {};
}

constexpr CommandRow rows[] = {
    row<video_analyze, "source">("video_analyze"),
    row<video_analyze_many, "sources", "domain", "tags">("video_analyze_many"),
    row<video_jobs>("video_jobs"),
    row<video_is_channel, "input">("video_is_channel", Thread::Main),
    row<video_result, "id">("video_result"),
    row<video_set_tags, "id", "tags">("video_set_tags"),
    row<video_set_domain, "id", "domain">("video_set_domain"),
    row<video_open_folder, "id">("video_open_folder"),
    row<video_media_url, "id">("video_media_url"),
    row<video_analyze_frames, "id", "fps", "startSec", "endSec">("video_analyze_frames"),
    row<video_enrich, "ids">("video_enrich"),
    row<video_save_analysis, "id", "analysis">("video_save_analysis"),
    row<video_save_motion, "id", "motion">("video_save_motion"),
    row<video_final_polish>("video_final_polish"),
    row<video_final_preview, "id">("video_final_preview"),
    row<video_export>("video_export"),
    row<video_show_export, "file">("video_show_export"),
    row<video_channel_fetch, "input">("video_channel_fetch"),
    row<video_comments_fetch, "id">("video_comments_fetch"),
    row<video_comments_fetch_missing>("video_comments_fetch_missing"),
    row<video_detect_ads>("video_detect_ads"),
    row<video_set_ad, "id", "ad">("video_set_ad"),
    row<video_vector_sync, "ids">("video_vector_sync"),
    row<video_vector_search, "query", "domain", "category", "kind">("video_vector_search"),
    row<video_dict_expand>("video_dict_expand"),
    row<video_look_status>("video_look_status"),
    row<video_look_fill>("video_look_fill"),
    row<video_embed_install>("video_embed_install"),
    row<video_similar, "id">("video_similar"),
    row<video_cleanup_preview>("video_cleanup_preview"),
    row<video_cleanup_run>("video_cleanup_run"),
    row<video_put_away, "ids">("video_put_away"),
    row<video_tools_status>("video_tools_status"),
    row<video_key_save, "key">("video_key_save"),
    row<video_key_clear>("video_key_clear"),
};

}  // namespace

const std::span<const CommandRow> video_job_commands = rows;

}  // namespace app
