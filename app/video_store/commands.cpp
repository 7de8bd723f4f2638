/*
 * Answers the app's commands about the video library: channels, costs, settings, learned data and
 * categories. Each handler checks its arguments where needed, opens the main database if it reads
 * from it, and passes the work to the library's functions. TRY leaves a handler at the first
 * error, which then becomes the command's answer. The json_record overloads describe how the
 * structs defined here are turned into JSON. The table at the end connects command names to
 * handlers, and its span is all that the rest of the program sees.
 */
#include "video_store/commands.h"

#include "agents/providers.h"
#include "agents/question/ai_client.h"
#include "base/json/value.h"
#include "base/message.h"
#include "video_store/channels/channels.h"
#include "video_store/dictionary.h"
#include "video_store/domains.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_store/library/settings.h"
#include "video_store/library/usage.h"

namespace app {

using namespace stage;

namespace {

// ---- Channels

Answer<std::vector<ChannelSummary>> video_channels(Caller&) {
    Database database = TRY(open_main_db());
    return TRY(list_channels(database));
}

// An unknown ID isn't an error: the answer is then an empty optional.
Answer<std::optional<ChannelDetail>> video_channel(Caller&, const std::string& id) {
    Database database = TRY(open_main_db());
    return TRY(load_channel_detail(database, id));
}

// ---- Costs

Answer<std::vector<VideoUsageCall>> video_usage(Caller&, const std::string& id) {
    // Called only for its check, which refuses an ID such as "../v1" before the database is
    // opened. An empty ID names no job and has no directory, so it skips the check and goes to
    // list_video_usage as it is.
    if (!id.empty()) TRY(video_job_dir(id));
    Database database = TRY(open_main_db());
    return TRY(list_video_usage(database, id));
}

// Wraps the list in an object, so that other totals can be added without changing the shape of the
// answer.
struct UsageSummary {
    std::vector<ModelUsage> by_model;
};
constexpr auto json_record(UsageSummary*) {
    return json_members("UsageSummary", json_member<&UsageSummary::by_model>("by_model", Required));
}

Answer<UsageSummary> video_usage_summary(Caller&) {
    Database database = TRY(open_main_db());
    UsageSummary summary;
    summary.by_model = TRY(sum_model_usage(database));
    return summary;
}

// ---- Settings

struct ModelChoice {
    std::string id, name, note;
    double input = 0, output = 0;  // US dollars per million tokens
    bool operator==(const ModelChoice&) const = default;
};
constexpr auto json_record(ModelChoice*) {
    return json_members("ModelChoice", json_member<&ModelChoice::id>("id", Required),
                        json_member<&ModelChoice::name>("name", Required),
                        json_member<&ModelChoice::note>("note", Required),
                        json_member<&ModelChoice::input>("input", Required),
                        json_member<&ModelChoice::output>("output", Required));
}

struct BrowserChoice {
    std::string id, name;
    bool operator==(const BrowserChoice&) const = default;
};
constexpr auto json_record(BrowserChoice*) {
    return json_members("BrowserChoice", json_member<&BrowserChoice::id>("id", Required),
                        json_member<&BrowserChoice::name>("name", Required));
}

// Holds both the current choices and the lists to choose from, so one call is enough to show the
// settings.
struct VideoSettings {
    std::string model;
    std::vector<ModelChoice> models;
    std::string cookies_browser;
    std::vector<BrowserChoice> cookie_browsers;
};
constexpr auto json_record(VideoSettings*) {
    return json_members("VideoSettings", json_member<&VideoSettings::model>("model", Required),
                        json_member<&VideoSettings::models>("models", Required),
                        json_member<&VideoSettings::cookies_browser>("cookies_browser", Required),
                        json_member<&VideoSettings::cookie_browsers>("cookie_browsers", Required));
}

// Needs no database and can't be refused. The choices come from tables in the program, in the
// order of those tables.
Answer<VideoSettings> video_settings(Caller&) {
    VideoSettings settings;
    settings.model = video_model_setting();
    settings.cookies_browser = read_cookies_browser();
    for (const AgentModel& model : claude_models) {
        // The table's names lack the brand, which is added here. The ID stays as it is, since
        // video_set_model compares it exactly.
        settings.models.push_back({std::string(model.id), fill("Claude {}", model.name),
                                   std::string(model.note), model.input, model.output});
    }
    for (const CookieBrowser& browser : cookie_browsers) {
        settings.cookie_browsers.push_back({std::string(browser.id), std::string(browser.name)});
    }
    return settings;
}

// The check is in set_video_model, which refuses an unknown model and leaves the stored one alone.
Answer<void> video_set_model(Caller&, const std::string& model) {
    TRY(set_video_model(model));
    return {};
}

Answer<void> video_set_cookies_browser(Caller&, const std::string& browser) {
    TRY(set_cookies_browser(browser));
    return {};
}

// ---- What was learned

Answer<JsonValue> video_extra(Caller&, const std::string& id) {
    // Only the check matters here, so the directory isn't used. It comes first, so a malformed ID
    // never reaches the queries.
    TRY(video_job_dir(id));
    Database database = TRY(open_main_db());
    JsonValue enrich = TRY(load_video_enrich(database, id));
    std::vector<JsonValue> terms = TRY(load_job_dictionary_terms(database, id));
    int64_t embeds = 0;
    // COUNT(*) without GROUP BY gives exactly one row even if nothing matches, so front() below
    // always has a row to read.
    const auto rows =
        TRY(query_videos(database, "SELECT COUNT(*) FROM video_embeds WHERE job_id = ?1", {id}));
    TRY(read_row(rows.front(), embeds));
    return JsonValue::Object{{"enrich", std::move(enrich)},
                             {"terms", JsonValue::Array(terms.begin(), terms.end())},
                             {"embeds", embeds}};
}

Answer<JsonValue> video_dict(Caller&) {
    Database database = TRY(open_main_db());
    const std::vector<JsonValue> entries = TRY(list_dict_entries(database));
    return JsonValue::Array(entries.begin(), entries.end());
}

// ---- Categories

Answer<JsonValue> video_categories(Caller&) {
    // Maps each domain's ID to its list of category names.
    JsonValue::Object tree;
    for (const VideoDomain& domain : video_domains) {
        // Domains without categories are left out, so a reader can't expect an entry for each
        // domain.
        if (domain.categories.empty()) continue;
        tree[domain.id] = JsonValue::Array(domain.categories.begin(), domain.categories.end());
    }
    return tree;
}

// The strings in angle brackets name the JSON members that become the parameters after Caller, in
// the same order. A handler can't be called by name until it has a row here.
constexpr CommandRow rows[] = {
    row<video_channels>("video_channels"),
    row<video_channel, "id">("video_channel"),
    row<video_extra, "id">("video_extra"),
    row<video_dict>("video_dict"),
    row<video_usage, "id">("video_usage"),
    row<video_usage_summary>("video_usage_summary"),
    row<video_settings>("video_settings"),
    row<video_set_model, "model">("video_set_model"),
    row<video_set_cookies_browser, "browser">("video_set_cookies_browser"),
    row<video_categories>("video_categories"),
};

}  // namespace

// The span points into `rows`, which lives as long as the program. Both are constant-initialized,
// so other static initializers can use them.
const std::span<const CommandRow> video_store_commands = rows;

}  // namespace app
