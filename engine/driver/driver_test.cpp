/*
 * Plays one long session against a single driver and compares the start of each answer with the
 * expected text. The rows depend on each other: a batch creates the layer that later rows sample,
 * and the revisions and history positions count the edits made so far. A new row that edits the
 * document therefore changes what the rows after it should expect.
 */
#include "driver/driver.h"

#include <gtest/gtest.h>

namespace stage::driver {
namespace {

TEST(Driver, AnswersEveryLine) {
    // These are the elements of a command array without its brackets, which the request adds. The
    // scene also creates the artboard `main`, so the layer can name it. The keys raise the opacity
    // from 0 to 1 within two seconds.
    constexpr const char* batch =
        R"({"op":"add_scene","id":"one","name":"","at":0,"duration":4,"placement":"push","new_artboard_id":"main"},)"
        R"({"op":"add_layer","id":"box","artboard":"main","name":"","kind":{"type":"solid"},"range":{"start":0,"end":4}},)"
        R"({"op":"set_channel","path":{"target":"box","prop":"opacity"},"keys":[)"
        R"({"time":0,"value":0,"interp":{"type":"linear"}},{"time":2,"value":1,"interp":{"type":"linear"}}]})";
    // Used twice: for the answer to the batch and for the answer to `redo`, which has to report
    // the same changes. The scene's command accounts for two of the records.
    const std::string created =
        R"([{"field":"scene","op":"created","target":"one"},{"field":"artboard","op":"created","target":"main"},)"
        R"({"field":"layer","op":"created","target":"box"}])";
    // Sampling at 0.5 gives 0.25, a quarter of the way from 0 to 1, and the key inserted at 1
    // before that doesn't bend the line. The column 34 counts from the start of the inner object;
    // in the whole line it would be 24 more. `jump` to 0 leaves nothing to undo, and one `redo`
    // then brings back just the first batch. The expression gives 4 * 2 + 1 = 9.
    const std::pair<std::string, std::string> session[] = {
        {"", R"({"error":{"code":"syntax","column":0,)"},
        {"[]", R"({"error":{"message":"the request needs a text \"do\""}})"},
        {R"({"do":"dance"})", R"({"error":{"message":"there is no request \"dance\""}})"},
        {R"({"do":"new"})", R"({"ok":{"issues":[],"revision":0}})"},
        {std::string(R"({"do":"apply","request":{"commands":[)") + batch + "]}}",
         R"({"ok":{"changes":)" + created + R"(,"label":"add_scene 외 2개","revision":1}})"},
        {R"({"do":"apply","text":"{\"commands\":[{\"op\":\"set_key\",\"path\":{\"target\":\"box\",\"prop\":\"opacity\"},\"time\":1}]}"})",
         R"({"ok":{"changes":[{"field":"channels.opacity","op":"updated","target":"box"}],)"
         R"("curves":[{"command":0,"edit":"insert","kept":true,"prop":"opacity","target":"box","time":1.0}],)"
         R"("label":"set_key","revision":2}})"},
        {R"({"do":"sample","owner":"box","path":"opacity","time":0.5})", R"({"ok":0.25})"},
        {R"({"do":"sample","owner":"box","path":"fill.color","time":0.5})", R"({"ok":"#)"},
        {R"({"do":"sample","owner":"box","path":"nope","time":0.5})",
         R"({"error":{"message":"\"box\" has no)"},
        {R"({"do":"apply","request":{"commands":[{"op":"remove_layer","layer":"box"},{"op":"remove_layer","layer":"a"}]}})",
         R"({"error":{"code":"not_found","hint":"stage_summary로 ID를, stage_help로 명령의 칸과 순서를 확인하세요.",)"
         R"("index":1,"message":"a: 없는 대상이다","target":"a"}})"},
        {R"({"do":"apply","request":{"commands":[{"op":"remove_layer"}]}})",
         R"({"error":{"code":"shape","column":34,)"},
        {R"({"do":"jump","to":0})", R"({"ok":{"changes":[{"field":"scene","op":"removed","target":"one"},)"},
        {R"({"do":"undo"})", R"({"error":{"code":"nothing_to_undo",)"},
        {R"({"do":"redo"})", R"({"ok":{"changes":)" + created},
        {R"({"do":"load","text":"{}"})", R"({"error":{"code":"missing_version",)"},
        {R"({"do":"reload","text":"{}"})", R"({"error":{"code":"missing_version",)"},
        {R"({"do":"open","file":"/nowhere"})", R"({"error":{"code":"io",)"},
        {R"({"do":"check"})", R"({"ok":{"issues":[)"},
        {R"({"do":"digest"})", R"({"ok":")"},
        {R"({"do":"text"})", R"({"ok":"{\n  \"format\": 2,)"},
        {R"({"do":"help"})", R"({"ok":{"commands":[{"about":)"},
        {R"({"do":"properties"})", R"({"ok":{"artboard":[{"animatable":)"},
        {R"({"do":"expression","text":"x * 2 + t","time":1,"x":4})", R"({"ok":9.0})"},
        {R"({"do":"expression","text":"2 *","time":1})", R"({"error":{"message":)"},
    };
    auto driver = new_driver();
    ASSERT_TRUE(driver);
    for (const auto& [line, answer] : session) {
        // Compares only as much as the row spells out, so rows can stop before long tables or
        // messages. An answer shorter than the expected text still fails.
        EXPECT_EQ(answer_line(*driver, line).substr(0, answer.size()), answer) << line;
    }
}

}  // namespace
}  // namespace stage::driver
