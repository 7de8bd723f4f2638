// Tests a fashion video from its file to descriptions and a dictionary, with stand-ins for agents and shops.
#include <arpa/inet.h>

#include "agents/test_agents.h"
#include "backend/http.h"
#include "backend/stand_in.h"
#include "base/json/member.h"
#include "command/ask.h"
#include "system/run_tool.h"
#include "video_jobs/commands.h"
#include "video_jobs/context.h"
#include "video_store/commands.h"
#include "video_store/dictionary.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_tools/python/test_python_tools.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
namespace fs = std::filesystem;

// The same product is seen twice, once with its place and once without. The other one's place is never found.
constexpr const char* answers = R"([
    {"program": "claude", "asked": "초 장면이다. 위 프레임", "steps": [{"reply": {"items": [
        {"category": "아우터", "name": "워크 재킷", "brand": "들판", "frame_second": 1, "confidence": 0.9,
         "box": [0.1, 0.1, 0.6, 0.9]},
        {"category": "아우터", "name": "워크재킷", "brand": "들판", "frame_second": 2, "box": "?"},
        {"category": "모자", "name": "베레모", "brand": "", "frame_second": 2, "box": "?"}]}}]},
    {"program": "claude", "asked": "상품이 있는 자리를", "steps": [{"reply": {"boxes": [
        {"key": "m0i1", "box": [0.2, 0.2, 0.7, 0.8]}]}}]},
    {"program": "claude", "asked": "찾은 상품이다", "steps": [{"write": "$HOME/asked"}, {"pause": 1500}, {"reply": {"entries": [
        {"kind": "brand", "name": "들판", "meaning": "모델이 적은 뜻", "name_en": "Field", "said": ["들판"]}]}}]},
    {"program": "claude", "asked": "상품 목록이다", "steps": [{"reply": {"items": [
        {"n": 0, "name": "워크 재킷", "brand": "들판", "product_pages": ["SHOP/page", "http://127.0.0.1:1/"]}]}}]},
    {"program": "claude", "asked": "사진이 한 장씩 있다", "steps": [{"reply": {"items": [
        {"n": 0, "look": "남색 면 재킷"}]}}]},
    {"program": "claude", "asked": "패션 사전의 뜻풀이들이다", "steps": [{"reply": {"items": [
        {"id": 1, "related": ["트윌"]}]}}]},
    {"program": "claude", "asked": "- 트윌 (나온 곳", "steps": [{"reply": {"entries": [
        {"kind": "term", "name": "트윌", "for": "트윌"}]}}]},
    {"program": "claude"}])";

// Global, so that the address rule below can read it without capturing anything.
uint16_t shop_port = 0;

struct FashionVideo : testing::Test {
    StandInService shop;
    AgentHome home{with_shop(answers)};
    Database database = *open_main_db();
    App app;

    FashionVideo() {
        // Takes the digits after the last colon, so an address ending in ":8080" gives 8080.
        shop_port = uint16_t(std::stoi(shop.address().substr(shop.address().rfind(':') + 1)));
        public_address_rule = [](const sockaddr& address) {
            return ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port) == shop_port;
        };
        // The page only names its picture by a relative path, so the code has to complete the
        // address and make a second request.
        shop.answer("GET /page", {.body = R"(<meta property="og:image" content="/jacket.jpg">)"});
        shop.answer("GET /jacket.jpg", {.body = "\xff\xd8\xff" + std::string(2000, 'x'),
                                        .headers = "Content-Type: image/jpeg\r\n"});
    }
    // Closes the queue while the app still exists, and puts the usual address rule back, since it
    // is global and would affect other tests.
    ~FashionVideo() override {
        video_queue(app).close();
        public_address_rule = is_public_address;
    }

    // Replaces only the first "SHOP", which is the only one in the answers. A text without it
    // would make replace throw.
    std::string with_shop(std::string text) { return text.replace(text.find("SHOP"), 4, shop.address()); }
    // Four seconds at ten pictures a second, drawn by ffmpeg itself, so no film has to be
    // supplied. That covers seconds 1 and 2, which the scripted answers name.
    std::string make_film() {
        const std::string film = (home.folder / "film.mp4").native();
        ChildCommand command = new_tool_command("ffmpeg");
        command.add({"-v", "error", "-f", "lavfi", "-i", "testsrc=s=160x90:r=10:d=4", film});
        EXPECT_TRUE(run_tool_capture(std::move(command), "film"));
        return film;
    }
    std::string ask(std::string name, const JsonValue::Object& args = {}) {
        // The dictionary's list belongs to the store's commands; the other commands used here
        // belong to the jobs.
        const bool is_kept = name == "video_dict";
        return ask_command(app, is_kept ? video_store_commands : video_job_commands, std::move(name),
                           json_text(args));
    }
};

// Follows one film through analysis, edits during the run, product search, dictionary and
// descriptions, and finally through a second run whose product check fails.
TEST_F(FashionVideo, IsReadToItsLastButton) {
    const std::string agent = (home.folder / ".local/bin/claude").native();
    EXPECT_THAT(ask("video_tools_status"), HasSubstr("\"claude_cli\":\"" + agent + "\""));
    EXPECT_THAT(ask("video_tools_status"), HasSubstr(R"("embed":false,"textvec":false)"));
    // Done before the analysis, so that its run can also prepare the search for similar pictures,
    // which the notes below confirm.
    make_python_tools_ready();
    EXPECT_THAT(ask("video_tools_status"), HasSubstr(R"("embed":true,"textvec":true)"));
    const std::string ids =
        ask("video_analyze_many", {{"sources", JsonValue::Array{make_film()}}, {"domain", "fashion"}});
    const std::string id = *parse_json(ids)->get<JsonValue::Array>()->at(0).get<std::string>();
    // While the model is working, the user and another video's run continue.
    for (int i = 0; i < 600 && !fs::exists(home.folder / "asked"); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    // The agent writes "asked" and then pauses for 1.5 seconds, so these edits fall into the
    // middle of the run. The wait for that file lasts at most 600 times 50 ms, or 30 seconds.
    EXPECT_EQ(ask("video_set_tags", {{"id", id}, {"tags", JsonValue::Array{"가을"}}}), R"(["가을"])");
    EXPECT_EQ(ask("video_set_ad", {{"id", id}, {"ad", true}}), "null");
    const JsonValue known = parse_json(R"({"name": "들판", "meaning": "먼저 적힌 뜻"})").value();
    // Stored before the agent answers with the same brand, to show below that an existing meaning
    // isn't overwritten.
    ASSERT_TRUE(upsert_dict_entry(database, known, 1));
    // The place isn't kept beyond this line, so the second run below can take the job again.
    ASSERT_TRUE(video_queue(app).take(id));  // waits until its run is over

    const auto job = load_video_job(database, id);
    ASSERT_TRUE(job && *job);
    const JsonValue::Array& items = list_at(list_at(**job, {"moments"}).at(0), {"items"});
    // The first answer had "?" here; this place comes from the separate question about places.
    EXPECT_EQ(json_text(json_at(items.at(1), {"box"})), "[0.2,0.2,0.7,0.8]");
    EXPECT_EQ(json_text(json_at(**job, {"user_tags"})), R"(["가을"])");
    const fs::path folder(text_at(**job, {"dir"}));
    // The first jacket came with a place and the second got one later. The beret never gets one,
    // so it has no crop.
    EXPECT_TRUE(fs::exists(folder / "crops/m0i0.jpg") && fs::exists(folder / "crops/m0i1.jpg"));
    EXPECT_FALSE(fs::exists(folder / "crops/m0i2.jpg"));

    const JsonValue enrich = load_video_enrich(database, id).value();
    EXPECT_EQ(text_at(enrich, {"state"}), "done") << json_text(enrich);
    // Set by the user during the run, and still there after the run stored its own results.
    EXPECT_TRUE(flag_at(enrich, {"data", "ad", "value"}));
    EXPECT_EQ(json_text(json_at(enrich, {"data", "notes"})),
              R"(["브랜드 · 용어 1개를 사전에 넣었어요","이미지 3장으로 비슷한 이미지를 찾을 수 있어요"])");
    EXPECT_EQ(ask("video_similar", {{"id", id}}), R"({"m0i0":[],"m0i1":[]})");
    const JsonValue& product = json_at(enrich, {"data", "items", "m0i1"});
    // "워크 재킷" and "워크재킷" differ only by a space, so both jackets fall into one group.
    EXPECT_EQ(text_at(product, {"group"}), "들판워크재킷");
    // The file bears the key of the group's first item, although this is the second.
    EXPECT_EQ(text_at(list_at(product, {"refs"}).at(0), {"path"}), (folder / "refs/m0i0_0.jpg").native());
    // Two items share the product, yet its page and picture are each requested once.
    EXPECT_THAT(shop.requests(), ElementsAre("GET /page", "GET /jacket.jpg"));

    // The earlier meaning stays, while the English name that it lacked is added from the agent's
    // answer.
    EXPECT_THAT(ask("video_dict"), HasSubstr(R"("meaning":"먼저 적힌 뜻","name":"들판","name_en":"Field")"));
    EXPECT_EQ(ask("video_dict_expand"), "1");
    EXPECT_THAT(ask("video_dict"), HasSubstr(R"("related":[{"id":2,"label":"트윌","name":"트윌"}])"));
    // The term was added and linked by the first call, so repeating it adds nothing.
    EXPECT_EQ(ask("video_dict_expand"), "0");
    // Both jackets count as one product, and the beret isn't counted.
    EXPECT_EQ(ask("video_look_status"), R"({"missing":1,"total":1})");
    EXPECT_EQ(ask("video_look_fill"), R"({"done":1,"total":1,"empty":0})");
    // The description is stored now, so no candidate is left and the total is 0.
    EXPECT_EQ(ask("video_look_fill"), R"({"done":0,"total":0,"empty":0})");

    // If a check fails, the earlier results are kept.
    home.play(
        R"([{"program": "claude", "asked": "상품 목록이다", "steps": [{"errors": "limit"}], "status": 1}, {"program": "claude"}])");
    // Only the question about the product list fails now, with exit status 1. The run still has to
    // finish and note the failure.
    EXPECT_EQ(ask("video_enrich", {{"ids", JsonValue::Array{id}}}), "null");
    ASSERT_TRUE(video_queue(app).take(id));
    const JsonValue again = load_video_enrich(database, id).value();
    EXPECT_THAT(json_text(json_at(again, {"data", "notes"})), HasSubstr("상품 보강 실패: "));
    // This description came from video_look_fill, not from the run, and must survive the failed
    // check.
    EXPECT_EQ(text_at(again, {"data", "items", "m0i0", "look"}), "남색 면 재킷");
}

TEST_F(FashionVideo, NothingCanBeAskedWithoutAnAgent) {
    EXPECT_EQ(ask("video_dict"), "[]");
    EXPECT_EQ(ask("video_dict_expand"), "0");
    EXPECT_EQ(ask("video_look_status"), R"({"missing":0,"total":0})");
    // Without an entry, video_dict_expand would return 0 before it needs an agent, as it did
    // above.
    ASSERT_TRUE(upsert_dict_entry(database, parse_json(R"({"name": "들판", "meaning": "뜻"})").value(), 1));
    fs::remove_all(home.folder / ".local/bin");
    // Refused even though no product is waiting, because fill_looks makes its client before it
    // looks at the number of products.
    EXPECT_THAT(ask("video_look_fill"), StartsWith("refused "));
    EXPECT_THAT(ask("video_dict_expand"), StartsWith("refused "));
}

}  // namespace
}  // namespace app
