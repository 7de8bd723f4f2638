// Tests the timeline's tools with a page, without one, and while the page changes the scene.
#include "editor_mcp/call.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/json/member.h"
#include "base/message.h"
#include "command/ask.h"
#include "command/page_requests.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/commands.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_projects/commands.h"
#include "editor_projects/projects.h"
#include "files/test_folder.h"
#include "stage_session/session.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

// Stands in for the page on both sides: push() reports what the page shows, answer() replies to
// what the tools ask of it, and `pushed` keeps what the tools send back. The data folder is the
// test's own, so stored films and versions start empty.
class Timeline : public InFolder {
  protected:
    Timeline() {
        set_app_data_dir(folder);
        // The reply is given right in the listener, so a tool that waits for the page gets its
        // answer.
        app.events.listen("editor-mcp://rpc", [this](const std::string& json) { answer(*parse_json(json)); });
        app.events.listen("editor-mcp://state-pushed",
                          [this](const std::string& json) { pushed.push_back(*parse_json(json)); });
    }

    // `clips` is the inside of a JSON array: clips joined by commas, or nothing for a film without
    // clips.
    static JsonValue scene(std::string_view title, std::string_view clips = "") {
        JsonValue made = blank_composition();
        auto& members = *made.get<JsonValue::Object>();
        members["title"] = title;
        members["tracks"] = *parse_json(fill("[{}]", clips));
        return made;
    }
    static std::string clip(std::string_view id) {
        // fill replaces only the "{}" pair, so the other braces of the JSON stay as they are.
        return fill(R"({"id":"{}","module_id":"m","kind":"media","layer":1,"start_frame":0,"end_frame":9})",
                    id);
    }
    // Goes through the command table with JSON text in both directions, as the page's own calls
    // do. A command without a result therefore answers "null".
    std::string ask(std::string name, const JsonValue::Object& args, std::span<const CommandRow> commands) {
        return ask_command(app, commands, std::move(name), json_text(args));
    }
    // Reports `project` as the open film with this scene. An edit made on it returns `number` to
    // the page.
    void push(std::string_view project, const JsonValue& composition, int number = 1) {
        const JsonValue::Object payload = {
            {"active_job_id", project}, {"composition", composition}, {"push", number}};
        EXPECT_EQ(ask("editor_mcp_sync_state", {{"payload", payload}}, editor_mcp_commands), "null");
    }
    void store(const std::string& project, const JsonValue& composition) {
        const auto stored = store_foundry_composition(project, composition);
        ASSERT_TRUE(stored) << stored.error();
    }
    // Gives an empty title if nothing is stored for the project.
    std::string stored_title(const std::string& project) {
        return std::string(
            text_at(load_foundry_composition(project).value().value_or(JsonValue()), {"title"}));
    }
    std::vector<std::string> versions(std::string_view project) {
        std::vector<std::string> labels;
        const JsonValue list =
            *parse_json(ask("editor_version_list", {{"id", project}}, editor_project_commands));
        for (const JsonValue& each : *list.get<JsonValue::Array>())
            labels.emplace_back(text_at(each, {"label"}));
        return labels;
    }

    // Returns the answer's text, or the error.
    std::string call(std::string_view tool, std::string_view args = "{}", std::string_view session = "null") {
        // No client is passed, so note_open_film does nothing here and tests may switch films
        // freely without a refusal.
        const auto reply = editor_mcp_call_tool(app, tool, *parse_json(args), *parse_json(session));
        if (!reply) return reply.error();
        // After a refusal `summary` still holds the text of the last call that succeeded.
        summary = reply->summary;
        // The last piece of content must be a text; std::get throws if it is a picture.
        return std::get<std::string>(reply->content.back());
    }

    // Plays the page: records requests in `asked` and answers them from `replies`.
    void answer(const JsonValue& request) {
        const std::string action(text_at(request, {"action"}));
        // Requests to sync are left out, so that asked.back() is what the tool itself asked for.
        if (action != "sync") asked.push_back(json_text(json_at(request, {"params"})));
        // An action without a prepared reply is answered with null and still counts as a success,
        // which is how a page that returns nothing is played.
        const JsonValue* reply = replies.get(action);
        ask("editor_mcp_rpc_reply",
            {{"reqId", *request.find("req_id")}, {"ok", true}, {"data", reply ? *reply : JsonValue()}},
            page_reply_commands);
    }

    App app;
    // The payloads of the scenes that edits sent to the page, oldest first.
    std::vector<JsonValue> pushed;
    // The `params` of each recorded request, as JSON text.
    std::vector<std::string> asked;
    // What the page answers, by action. An entry stays until a test replaces it.
    JsonValue::Object replies;
    std::string summary;
};

TEST_F(Timeline, AnEditIsStoredAndShown) {
    // The stored title differs from the page's, so that the check for "film" below can only pass
    // if the edit stored the page's scene.
    store("p", scene("old"));
    push("p", scene("film", clip("a")), 7);
    EXPECT_THAT(call("delete_node", R"({"track_id":"a","duplicate":true})"), HasSubstr("duplicated_node"));
    ASSERT_EQ(pushed.size(), 1);
    EXPECT_EQ(text_at(pushed[0], {"reason"}), "클립 복제");
    // The edit names the push that it was made on, here 7.
    EXPECT_EQ(whole_at(pushed[0], {"push"}), 7);
    EXPECT_EQ(list_at(pushed[0], {"composition", "tracks"}).size(), 2);
    // The copy comes second, after the clip it was made from, and becomes the selected one.
    EXPECT_EQ(text_at(pushed[0], {"selected_track_id"}),
              text_at(list_at(pushed[0], {"composition", "tracks"})[1], {"id"}));
    // The page keeps everything that the edit didn't change.
    EXPECT_EQ(json_at(pushed[0], {"changed"}), JsonValue(JsonValue::Array{"selected_track_id"}));
    EXPECT_EQ(stored_title("p"), "film");
    EXPECT_THAT(versions("p"), ElementsAre("AI 작업 전"));
    call("set_keyframes", R"({"track_id":"a"})");
    EXPECT_EQ(summary, "키프레임 설정 (a, 0개)");
    EXPECT_EQ(versions("p").size(), 1);  // a series of edits keeps only the version before it
    // Undo ends the series of edits, so the deletion that follows begins a new one and keeps a
    // second version.
    call("edit_history", R"({"action":"undo"})");
    call("delete_node", R"({"track_id":"a"})");
    EXPECT_EQ(versions("p").size(), 2);
}

TEST_F(Timeline, AnAgentNoticesThatAnotherFilmWasOpened) {
    // Hides the fixture's ask(). It passes a client name, without which no film is remembered, and
    // marks refusals so that they can't be mistaken for answers.
    const auto ask = [&](std::string_view tool, std::string_view args = "{}") {
        const auto reply = editor_mcp_call_tool(app, tool, *parse_json(args), {}, "agent");
        return reply ? std::get<std::string>(reply->content.back()) : "refused: " + reply.error();
    };
    const std::string_view add = R"({"slot_title":"t","x_pct":1,"y_pct":1,"w_pct":9,"h_pct":9})";
    const auto both = AllOf(HasSubstr("'Sea'(proj_2)"), HasSubstr("'Forest'(proj_1)"));
    // The first film that a client sees is only recorded, so the first edit passes.
    push("proj_1", scene("Forest"));
    EXPECT_THAT(ask("create_wireframe_slot", add), HasSubstr("wf-slot"));
    push("proj_2", scene("Sea"));
    // The refusal itself records proj_2 as seen. That is why the identical call on the next line
    // succeeds.
    EXPECT_THAT(ask("create_wireframe_slot", add), AllOf(StartsWith("refused"), both));
    EXPECT_THAT(ask("create_wireframe_slot", add), HasSubstr("wf-slot"));
    push("proj_1", scene("Forest"));
    // A reading tool runs and gets the note as its last piece of content. This counts as having
    // told the agent, so the edit after it isn't refused.
    EXPECT_THAT(ask("get_scene_info"), AllOf(Not(StartsWith("refused")), both));
    EXPECT_THAT(ask("create_wireframe_slot", add), HasSubstr("wf-slot"));
}

// No page has reported anything yet. In that state an edit may begin a film of its own, unlike in
// the next test, where the page has said that none is open.
TEST_F(Timeline, AnAgentNeedsNoPageToBegin) {
    EXPECT_FALSE(has_timeline_project(app));
    call("upsert_node", R"({"module_id":"media","kind":"media"})");
    EXPECT_TRUE(has_timeline_project(app));
}

TEST_F(Timeline, NothingIsEditedThatNoPageShows) {
    push("p", scene("film", clip("a")));
    // A null id without a composition means that no film is open, although one was pushed just
    // before.
    ask("editor_mcp_sync_state", {{"payload", JsonValue::Object{{"active_job_id", JsonValue()}}}},
        editor_mcp_commands);  // the user went to another page
    EXPECT_FALSE(has_timeline_project(app));
    // Covers adding, changing, reading, the history and a forwarded tool, since all of them must
    // notice that no film is shown.
    const std::pair<std::string_view, std::string_view> calls[] = {
        {"upsert_node", R"({"module_id":"media","kind":"media"})"},
        {"upsert_node", R"({"track_id":"a","layer":3})"},
        {"control_viewport", R"({"frame":3})"},
        {"get_scene_info", "{}"},
        {"look", "{}"},
        {"edit_history", "{}"},
        {"edit_timeline", R"({"action":"split"})"},
    };
    for (const auto& [tool, args] : calls) EXPECT_EQ(call(tool, args), no_cut_film) << tool;
    EXPECT_THAT(pushed, IsEmpty());
    // Showing the film again is enough to make the same edit work that was refused in the loop.
    push("p", scene("film", clip("a")));
    EXPECT_THAT(call("upsert_node", R"({"track_id":"a","layer":3})"), HasSubstr(R"("layer": 3)"));
}

TEST_F(Timeline, ARefusalTellsWhatIsAllowed) {
    ask("editor_mcp_register_builtins", {{"modules", *parse_json(R"([{"id":"m"}])")}}, editor_mcp_commands);
    push("p", scene("film", clip("a")));
    // The whole text is compared, because the list of allowed actions is what lets an agent
    // correct itself.
    EXPECT_EQ(call("manage_screens", R"({"action":"turn"})"),
              "알 수 없는 manage_screens action: turn\naction 에 쓸 수 있는 것: add · update · delete");
    // `opacity` exists only inside `transform`, so the refusal offers the full path first.
    EXPECT_THAT(call("upsert_node", R"({"track_id":"a","opacity":1})"),
                HasSubstr("쓸 수 있는 것: transform.opacity · "));
    // A track_id alone only says which clip is meant, and a call that changes nothing is refused
    // instead of reported as done.
    EXPECT_THAT(call("upsert_node", R"({"track_id":"a"})"), HasSubstr("바꿀 것이 없어요"));
    // Only the tool knows whether the clip is locked, which comes first.
    EXPECT_EQ(call("upsert_node", R"({"track_id":"a","motion_channels":{}})"),
              "motion_channels는 배열이어야 해요");
    EXPECT_THAT(pushed, IsEmpty());
}

TEST_F(Timeline, ARefusedEditChangesNothing) {
    push("p", scene("film", clip("a")));
    // Kept to show that the refused edit leaves the shared state as it was, along with the
    // selection and the page.
    const auto before = editor_mcp_state(app)->composition;
    EXPECT_EQ(call("upsert_node", R"({"track_id":"a","layer":10001})"),
              "\"a\" 의 layer 가 숫자가 아니에요. 아무것도 바꾸지 않았어요");
    EXPECT_EQ(editor_mcp_state(app)->composition, before);
    EXPECT_EQ(editor_mcp_state(app)->view.selected_track_id, std::nullopt);
    EXPECT_THAT(pushed, IsEmpty());
    EXPECT_EQ(call("delete_node", R"({"track_id":"a"})", R"({"read_only":true})"),
              "읽기 전용 대화에서는 편집할 수 없습니다.");
    // The name is looked up before the permission, so both sessions get the same answer.
    for (const char* session : {"{}", R"({"read_only":true})"})
        EXPECT_EQ(call("fly", "{}", session), "지원하지 않는 에디터 MCP 도구입니다: fly");
}

TEST(TimelineTools, EachIsDescribedAndHasCode) {
    std::vector<std::string_view> described;
    for (const ToolEntry& tool : timeline_tool_entries()) described.push_back(tool.name);
    // Order doesn't matter but the number does: a name that is missing on either side or listed
    // twice on one fails the test.
    EXPECT_THAT(editor_tool_names(), testing::UnorderedElementsAreArray(described));
}

TEST_F(Timeline, WhatIsLockedStaysUntilItIsUnlocked) {
    JsonValue shut = *parse_json(clip("a"));
    (*shut.get<JsonValue::Object>())["locked"] = true;
    push("p", scene("film", json_text(shut)));
    // The last edit doesn't name the clip. It would remove it by replacing the whole scene with an
    // empty one, and must be refused for the same reason.
    const std::pair<std::string_view, std::string_view> edits[] = {
        {"delete_node", R"({"track_id":"a"})"},
        {"upsert_node", R"({"track_id":"a","transform":{"x":5}})"},
        {"set_keyframes", R"({"track_id":"a","keyframes":[{"frame":0,"prop":"x","value":1}]})"},
        {"apply_scene_json", R"({"composition":{"tracks":[]}})"}};
    for (const auto& [tool, args] : edits)
        EXPECT_EQ(call(tool, args), "“a” 클립이 잠겨 있습니다. 먼저 잠금을 푸세요") << tool;
    // Unlocking is itself an edit of a locked clip, so it has to pass where the changes above
    // don't. The deletion after it shows that the lock is really gone.
    EXPECT_THAT(call("upsert_node", R"({"track_id":"a","locked":false})"), HasSubstr(R"("ok": true)"));
    EXPECT_THAT(call("delete_node", R"({"track_id":"a"})"), HasSubstr(R"("ok": true)"));
}

TEST_F(Timeline, ANewSizeAloneLeavesTheClipsWhereTheyWere) {
    push("p", scene("film", clip("a")));
    EXPECT_THAT(call("control_viewport", R"({"aspect_ratio":"9:16"})"), Not(HasSubstr("hint")));
    // The film is 9:16 by now, so this call really changes the shape, and the answer points to the
    // tool that makes versions.
    EXPECT_THAT(call("control_viewport", R"({"aspect_ratio":"1:1"})"), HasSubstr("make_versions"));
}

TEST_F(Timeline, WhatTheUserDoesMeanwhileStays) {
    push("p", scene("film", clip("a")));
    int runs = 0;
    // The commit may run this function more than once, each time on a fresh copy of the scene.
    // What a dropped run did to its copy is lost, so the function must build its change from
    // `open` alone.
    const auto edit = [&](EditorScene& open) -> EditAnswer {
        // The user adds clip b while the first run is under way, which makes that run out of date.
        if (++runs == 1) push("p", scene("film", clip("a") + "," + clip("b")));
        auto& clips = made_member<JsonValue::Array>(open.composition, "tracks");
        clips.push_back(*parse_json(clip("c")));
        return JsonValue::Object();
    };
    ASSERT_TRUE(commit_editor_composition(app, {"x"}, edit));
    EXPECT_EQ(runs, 2);
    // The second run started from a and b and added c. Two clips would mean that b was
    // overwritten, four that c was added twice.
    EXPECT_EQ(list_at(*editor_mcp_state(app)->composition, {"tracks"}).size(), 3);

    // Here the page changes the scene during each run, so no run can be stored. The commit gives
    // up with an error instead of trying forever or overwriting the page.
    const auto late = commit_editor_composition(app, {"x"}, [&](EditorScene&) -> EditAnswer {
        push("p", scene("film"));
        return JsonValue::Object();
    });
    EXPECT_EQ(late.error(), "조회 중 장면이 바뀌었어요. 다시 조회한 후 편집해 주세요");
}

TEST_F(Timeline, NoProjectGetsTheSceneOfAnother) {
    store("q", scene("stored", clip("b")));
    push("p", scene("film", clip("a")));
    // The page names q but sends no scene with it. The scene must then come from storage, not from
    // the copy of p that is still held.
    ask("editor_mcp_sync_state", {{"payload", JsonValue::Object{{"active_job_id", "q"}}}},
        editor_mcp_commands);
    EXPECT_THAT(call("get_scene_info"), HasSubstr(R"("title": "stored")"));
    // Plays a selection left over from p. It belongs to no screen of q, so it has to be reported
    // as null.
    editor_mcp_state(app)->view.active_screen_id = "of p";
    EXPECT_THAT(call("get_editor_status"), HasSubstr(R"("active_screen_id": null)"));
    // The new length applies before the position: with 60 frames the last one is 59, so 99 becomes
    // 59.
    EXPECT_THAT(call("control_viewport", R"({"total_frames":60,"frame":99})"),
                HasSubstr(R"("current_frame": 59)"));
    EXPECT_EQ(stored_title("q"), "stored");
    // p was only pushed, so nothing may have been stored under its name while q was being edited.
    EXPECT_EQ(load_foundry_composition("p").value(), std::nullopt);
}

TEST_F(Timeline, WhatThePageDidNotSaveIsSavedAtTheEnd) {
    store("p", scene("saved"));
    // Whichever copy is newer wins. The pause makes sure that the two times differ, so that the
    // push counts as later than the stored film.
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    push("p", scene("last"));
    save_editor_copy(app);
    EXPECT_EQ(stored_title("p"), "last");

    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    // Now the stored film is the newer one, so saving the editor's older copy must leave it alone.
    store("p", scene("by the page"));
    save_editor_copy(app);
    EXPECT_EQ(stored_title("p"), "by the page");
    // This project was never stored, as if it had been deleted while it was open. Saving at the
    // end must not bring it back.
    push("deleted", scene("gone"));
    save_editor_copy(app);
    EXPECT_EQ(load_foundry_composition("deleted").value(), std::nullopt);
}

TEST_F(Timeline, ThePageDoesWhatItsButtonsDo) {
    push("p", scene("Hello World!"));
    replies["editor_tool"] = "done";
    // The page's answer is returned as JSON, so a text arrives with its quotes.
    EXPECT_EQ(call("edit_timeline", R"({"action":"lanes"})"), "\"done\"");
    EXPECT_EQ(summary, "edit_timeline · lanes");
    // A single text isn't turned into a list: the call is refused before the page is asked.
    EXPECT_EQ(call("edit_timeline", R"({"action":"split","track_ids":"a"})"),
              "track_ids 은(는) 배열로 적어 주세요: [ … ] (지금: \"a\")");
    // Neither the call for lanes nor the refused split kept a version. The command below does,
    // before the page carries it out.
    EXPECT_THAT(versions("p"), IsEmpty());
    call("run_command", R"({"command":"split"})");
    EXPECT_EQ(versions("p").size(), 1);

    // Without a path, the file goes into the exports folder of the app's data and is named after
    // the film's title.
    call("render_video", R"({"action":"start"})");
    EXPECT_THAT(asked.back(), HasSubstr((folder / "exports/hello-world-").string()));
    const std::string taken = (folder / "a.mp4").string();
    std::ofstream(taken) << "film";
    // Traces the checks on the target: the path must be absolute, its ending must suit the format,
    // the format must be known, and an existing file is replaced only with `overwrite`.
    const struct {
        std::string args, answer;
    } cases[] = {
        {R"("path":"a.mp4")", "path 는 .mp4 로 끝나는 절대 경로여야 해요"},
        {R"("path":"/a.mp4","format":"audio")", "path 는 .m4a · .wav 로 끝나는 절대 경로여야 해요"},
        {R"("format":"mov")", "format 은 mp4 · gif · audio · html 중 하나예요: mov"},
        {fill(R"("path":"{}")", taken), "그 자리에 이미 파일이 있어요"},
        {fill(R"("path":"{}","overwrite":true)", taken), "done"},
    };
    for (const auto& [args, answer] : cases) {
        EXPECT_THAT(call("render_video", fill(R"({"action":"start",{}})", args)), HasSubstr(answer));
    }
    // The existing file ends in .mp4, which doesn't suit html. The refusal says `path` although
    // this tool calls it `output_path`.
    EXPECT_THAT(call("export_project", fill(R"({"format":"html","output_path":"{}"})", taken)),
                HasSubstr("path 는 .html"));

    // Exports of layered films are named like this by their tools.
    app.state.manage(*StageSession::create(folder / "stage-projects"));
    // The relative path is resolved against the folder of the layered films, while the absolute
    // one reaches the page unchanged.
    call("manage_media", R"({"action":"import","paths":["exports/a.mp4","/b.mp4"]})");
    EXPECT_THAT(asked.back(), HasSubstr(fill(R"("paths":["{}","/b.mp4"])",
                                             (folder / "stage-projects/exports/a.mp4").string())));

    // Many films go into one folder, so the page must know which names are taken.
    const std::filesystem::path films = folder / "films";
    std::filesystem::create_directory(films);
    std::ofstream(films / "b.mp4") << "film";
    call("make_versions", fill(R"({"action":"export","folder":"{}"})", films.string()));
    EXPECT_THAT(asked.back(), HasSubstr(R"("taken":["b.mp4"])"));
    EXPECT_THAT(call("make_versions", R"({"action":"export","folder":"films"})"),
                HasSubstr("folder 는 절대 경로여야 해요"));
}

TEST_F(Timeline, FavouritesComeFirst) {
    // The second "a" and the module with an empty id must both be dropped from the list.
    const JsonValue modules = *parse_json(
        R"([{"id":"a","title":"One"},{"id":"b","title":"Two","tags":["Card"],"visual_trigger":"days left","format":"html","html":"<b>"},{"id":"c"},{"id":"a"},{"id":""}])");
    ask("editor_mcp_register_builtins", {{"modules", modules}}, editor_mcp_commands);
    // An empty list must not wipe the modules registered just before, or the checks below would
    // find none.
    ask("editor_mcp_register_builtins", {{"modules", JsonValue::Array()}}, editor_mcp_commands);
    replies["shelf"] = *parse_json(R"({"fav":["c"],"recent":["x","b"]})");
    const auto listed = [&](std::string_view args) {
        const JsonValue reply = *parse_json(call("list_modules", args));
        std::string ids;
        for (const JsonValue& each : list_at(reply, {"modules"})) ids += text_at(each, {"id"});
        return ids;
    };
    // First the favourite c, then b, which was used recently, then the rest. The recent "x" is no
    // known module and is passed over.
    EXPECT_EQ(listed("{}"), "cba");
    // The search ignores case and outer spaces. The three queries match b by its title, a tag and
    // its visual_trigger.
    EXPECT_EQ(listed(R"({"query":" TWO"})"), "b");
    EXPECT_EQ(listed(R"({"query":"card"})"), "b");
    EXPECT_EQ(listed(R"({"query":"days"})"), "b");
    EXPECT_EQ(listed(R"({"only":"favorites"})"), "c");
    EXPECT_THAT(call("list_modules", R"({"module_id":"b"})"), HasSubstr(R"("html": "<b>")"));
    EXPECT_EQ(call("list_modules", R"({"module_id":"x"})"), "없는 모듈이에요: x");
    EXPECT_EQ(call("list_modules", R"({"set_favorite":"x"})"), "없는 효과예요: x");
    // Without `favorite` set to false, the same call would add the module to the favourites.
    call("list_modules", R"({"set_favorite":"a","favorite":false})");
    EXPECT_EQ(asked.back(), R"({"id":"a","kind":"effect","on":false})");
    EXPECT_EQ(summary, "즐겨찾기 빼기 (a)");
}

TEST_F(Timeline, ALongListOfModulesIsShort) {
    JsonValue::Array modules;
    // 26 modules with 4000 characters each make a list of more than 100,000 characters. The list
    // must therefore leave the schemas out and say so in a note, while a single module still comes
    // with its own.
    for (char id = 'a'; id <= 'z'; ++id)
        modules.push_back(
            JsonValue::Object{{"id", std::string(1, id)}, {"params_schema", std::string(4000, id)}});
    ask("editor_mcp_register_builtins", {{"modules", modules}}, editor_mcp_commands);
    EXPECT_THAT(call("list_modules"),
                testing::AllOf(HasSubstr(R"("note")"), testing::Not(HasSubstr("aaaa"))));
    EXPECT_THAT(call("list_modules", R"({"module_id":"a"})"), HasSubstr("aaaa"));
}

TEST_F(Timeline, PicturesAndElementsComeFromThePage) {
    push("p", scene("film", clip("a")));
    // No reply is prepared yet, so the page answers null and the tool has no picture to return.
    EXPECT_EQ(call("look"), "뷰포트 캡처 이미지 데이터가 비어 있어요");
    replies["look"] = *parse_json(R"({"image_base64":"","width":5})");
    // Asks for 20 frames; the page is asked for 8, the most that the tool passes on.
    EXPECT_THAT(call("look", R"({"mode":"frames","frame_count":20})"), HasSubstr(R"("image_width":5)"));
    EXPECT_THAT(asked.back(), HasSubstr(R"("frame_count":8,"frames":null,"max_size":1200)"));

    // Nothing is selected and no track_id is given, so there is no clip to describe.
    EXPECT_EQ(call("get_node_info"), "조회할 track_id 를 지정하거나 에디터에서 노드를 선택해 주세요");
    replies["element_layers"] = "rows";
    EXPECT_THAT(call("get_node_info", R"({"track_id":"a","layer_offset":0})"),
                HasSubstr(R"("layers": "rows")"));
    // The parameter belongs to an element inside the clip. The page's answer is no list of
    // elements here, so the edit is refused instead of storing a value that can't be checked.
    EXPECT_EQ(call("upsert_node", R"({"track_id":"a","params":{"el_d1__x":1}})"),
              "요소 속성을 읽지 못했어요");
}

TEST_F(Timeline, AModuleIsTriedBeforeItIsKept) {
    push("p", scene("film"));
    ask("editor_mcp_register_builtins", {{"modules", *parse_json(R"([{"id":"basic-text"}])")}},
        editor_mcp_commands);
    // The id is brought into its stored form before it is compared, so "Basic Text" meets the
    // built-in "basic-text".
    EXPECT_THAT(call("save_custom_module", R"({"id":"Basic Text"})"),
                HasSubstr("'basic-text' 는 내장 모듈이라"));
    EXPECT_THAT(call("save_custom_module", R"({"id":"mine"})"), HasSubstr("새 모듈은 params_schema와"));

    // The closing brace is left off, so that each call below can add its own members.
    const std::string module =
        R"({"id":"Mine","title":"T","params_schema":[{"key":"size","field_type":"number","default_value":5}],)"
        R"("motion_channels":[{"key":"size","group":"g","points":[{"time":0,"value":"1","ease":"linear"},)"
        R"({"time":1,"value":"2","ease":"linear"}]}],"code_js":"params.size + Date.now")";
    replies["check_module"] = *parse_json(R"({"problems":[{"message":"bad"}]})");
    EXPECT_THAT(call("save_custom_module", module + "}"), HasSubstr("저장하지 않았어요. bad — 고쳐서"));
    // The page tries the module under the id as it was sent; only the stored one becomes "mine".
    EXPECT_THAT(asked.back(), HasSubstr(R"("module_id":"Mine","params":{)"));
    // `force` keeps the module although the page found a problem. The advice about Date.now is
    // still given.
    const std::string placed =
        call("save_custom_module", module + R"(,"force":true,"attach_to_scene":true})");
    EXPECT_THAT(placed, HasSubstr("Date.now 대신"));
    EXPECT_EQ(text_at(pushed.back(), {"reason"}), "클립 추가");
    // The film had no clips, so the first one is the clip that was just placed.
    const JsonValue& clip = list_at(pushed.back(), {"composition", "tracks"})[0];
    EXPECT_EQ(text_at(clip, {"module_id"}), "mine");
    EXPECT_EQ(text_at(*parse_json(placed), {"track_id"}), text_at(clip, {"id"}));

    replies["check_module"] = JsonValue::Object();
    // Only the code is sent. The title and the motion, which is kept among the default parameters,
    // must survive from the module saved before.
    const JsonValue patched =
        *parse_json(call("save_custom_module", R"({"id":"mine","code_js":"params.size * 2"})"));
    EXPECT_EQ(json_at(patched, {"updated_existing"}), JsonValue(true));
    EXPECT_EQ(text_at(patched, {"module", "title"}), "T");
    EXPECT_NE(json_at(patched, {"module", "default_params", "__mivexMotion"}), JsonValue());
    // A loop without an end is the one problem here that `force` doesn't override.
    replies["check_module"] = *parse_json(R"({"problems":[{"message":"bad","loop":true}]})");
    EXPECT_THAT(call("save_custom_module", module + R"(,"force":true})"), HasSubstr("끝나지 않는 되풀이"));
    // The page's last reply still applies and holds one problem, which is the number in the
    // summary.
    call("check_module_code", R"({"code_js":"setTimeout"})");
    EXPECT_EQ(summary, "모듈 코드 검사 (틀린 곳 1개)");
}

}  // namespace
}  // namespace app
