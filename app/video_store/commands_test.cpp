/*
 * Runs the video library's commands by name with JSON text and compares the text that comes back,
 * so that names, arguments and JSON shapes are tested together. A refusal comes back as "refused"
 * and a quoted message, and a command without a result as "null". Data is put directly into the
 * fixture's database or folder, which the commands then read by themselves.
 */
#include "video_store/commands.h"

#include "base/files.h"
#include "base/json/value.h"
#include "command/ask.h"
#include "video_store/domains.h"
#include "video_store/enrich_data.h"
#include "video_store/library/settings.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
using testing::StartsWith;

class VideoCommands : public TestVideos {
  protected:
    // Looks the command up in video_store_commands, so a command without a row there can't pass.
    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, video_store_commands, std::move(name), std::move(args));
    }
    App app;
};

TEST_F(VideoCommands, KeepTheSettings) {
    EXPECT_THAT(ask("video_settings"), StartsWith(R"({"model":"claude-opus-5-5","models":[{"id":)"));
    // "lynx" isn't a supported browser, so reading gives an empty choice. The unrelated `api_url`
    // must still be there after the changes below.
    ASSERT_TRUE(write_file(folder / "video_settings.json", R"({"api_url":"a","cookies_browser":"lynx"})"));
    EXPECT_EQ(read_cookies_browser(), "");
    EXPECT_EQ(ask("video_set_model", R"({"model":"claude-haiku-5-5"})"), "null");
    EXPECT_EQ(ask("video_set_cookies_browser", R"({"browser":"firefox"})"), "null");
    // Model IDs are compared exactly, so a capital letter is enough for a refusal.
    EXPECT_EQ(ask("video_set_model", R"({"model":"Claude-haiku-5-5"})"), R"(refused "모르는 모델이에요")");
    EXPECT_EQ(ask("video_set_cookies_browser", R"({"browser":"lynx"})"),
              R"(refused "지원하지 않는 브라우저예요")");
    // Both refused values left the file alone. Parsing and writing the text again makes the
    // comparison independent of the file's layout.
    EXPECT_EQ(json_text(parse_json(*read_file(folder / "video_settings.json")).value()),
              R"({"api_url":"a","cookies_browser":"firefox","model":"claude-haiku-5-5"})");
    EXPECT_THAT(ask("video_settings"),
                HasSubstr(R"("cookies_browser":"firefox","cookie_browsers":[{"id":"",)"));
    // An empty ID is a valid choice and turns the setting off.
    EXPECT_EQ(ask("video_set_cookies_browser", R"({"browser":""})"), "null");
    EXPECT_EQ(read_cookies_browser(), "");
}

TEST_F(VideoCommands, TellWhatModelsCost) {
    EXPECT_EQ(ask("video_usage_summary"), R"({"by_model":[]})");
    // The rows get the IDs 1, 2 and 3 in this order, but their times fall: 7, 6 and 5. This shows
    // that the calls are listed by time and not by ID. The last one belongs to no job.
    ASSERT_TRUE(database.run(
        R"(INSERT INTO claude_calls (job_id, step, requested, model, input, cost, web, error, created_at)
        VALUES ('v1', 'b', 'x', 'm', 1, 0.5, 1, NULL, 7), ('v1', 'a', 'y', 'm', 2, 1, 0, 'e', 6), ('', 'd', '', 'n', 3, 9, 0, NULL, 5))"));
    EXPECT_EQ(
        ask("video_usage", R"({"id":"v1"})"),
        R"([{"id":2,"step":"a","label":"","via":"","requested":"y","model":"m","input":2,"output":0,"cache_read":0,)"
        R"("cache_write":0,"web_search":0,"web_fetch":0,"cost":1.0,"turns":0,"duration_ms":0,"web":false,"error":"e",)"
        R"("created_at":6},{"id":1,"step":"b","label":"","via":"","requested":"x","model":"m","input":1,"output":0,)"
        R"("cache_read":0,"cache_write":0,"web_search":0,"web_fetch":0,"cost":0.5,"turns":0,"duration_ms":0,)"
        R"("web":true,"error":null,"created_at":7}])");
    EXPECT_THAT(ask("video_usage", R"({"id":""})"), StartsWith(R"([{"id":3,)"));
    EXPECT_EQ(ask("video_usage", R"({"id":"../v1"})"), R"(refused "잘못된 작업이에요")");
    // The two calls of "m" are added up: input 1 + 2 = 3 and cost 0.5 + 1 = 1.5. The call without
    // a job counts as well.
    EXPECT_EQ(ask("video_usage_summary"),
              R"({"by_model":[{"model":"n","calls":1,"input":3,"output":0,"cache_read":0,"cache_write":0,)"
              R"("web_search":0,"cost":9.0},{"model":"m","calls":2,"input":3,"output":0,"cache_read":0,)"
              R"("cache_write":0,"web_search":0,"cost":1.5}]})");
}

TEST_F(VideoCommands, TellWhatWasLearned) {
    // A job about which nothing was learned still gets a complete answer with idle and empty
    // values, and not an error.
    add_job("v1");
    EXPECT_EQ(
        ask("video_extra", R"({"id":"v1"})"),
        R"({"embeds":0,"enrich":{"data":{},"error":null,"label":"","state":"idle","step":"","updated_at":0},)"
        R"("terms":[]})");
    ASSERT_TRUE(
        put_video_enrich_data(database, "v1", knowledge("recipe"), JsonValue::Object{{"dish", "찌개"}}));
    // One row for the job is enough to raise `embeds` from 0 to 1.
    ASSERT_TRUE(database.run("INSERT INTO video_embeds VALUES ('k', 'v1', 'item', 'm0i0', '', '')"));
    EXPECT_THAT(ask("video_extra", R"({"id":"v1"})"), HasSubstr(R"("recipe":{"dish":"찌개"})"));
    EXPECT_THAT(ask("video_extra", R"({"id":"v1"})"), HasSubstr(R"("embeds":1)"));
    EXPECT_EQ(ask("video_extra", R"({"id":"../v1"})"), R"(refused "잘못된 작업이에요")");
}

TEST_F(VideoCommands, ShowTheCategoriesOfEachDomain) {
    const JsonValue tree = parse_json(ask("video_categories")).value();
    // Adds up the categories of all domains, to notice if one is lost or added by mistake.
    size_t names = 0;
    for (const auto& [domain, categories] : *tree.get<JsonValue::Object>()) {
        EXPECT_TRUE(is_video_domain(domain));
        names += categories.get<JsonValue::Array>()->size();
    }
    // Counts only the domains that have categories, since the command leaves out the others.
    EXPECT_EQ(tree.get<JsonValue::Object>()->size(), 7);
    EXPECT_EQ(names, 77);
    EXPECT_EQ(domain_display_name("auto"), "자동");
    // IDs are case-sensitive, so "Food" is unknown and gets the fallback name, while "food" below
    // is found.
    EXPECT_EQ(domain_display_name("Food"), "패션");
    // "auto" leads to different domains: fashion for datasets, but "other" for transcripts.
    EXPECT_EQ(dataset_domain("auto").id, "fashion");
    EXPECT_EQ(transcript_domain("auto").id, "other");
    EXPECT_EQ(transcript_domain("food").id, "food");
}

}  // namespace
}  // namespace app
