// Tests complete calls from pages and agents.
#include <gmock/gmock.h>

#include <fstream>
#include <future>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "files/test_folder.h"
#include "files/wav.h"
#include "platform/none/none.h"
#include "stage-media/still/encode.h"
#include "stage-text/testing.h"
#include "stage_mcp/catalogue.h"
#include "stage_mcp/step_names.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/check.h"
#include "stage_mcp/tools/check_fixes.h"
#include "stage_mcp/tools/import_batch.h"
#include "stage_mcp/tools/read.h"
#include "stage_mcp/tools/snapshot.h"
#include "stage_session/recovery.h"
#include "stage_session/reply.h"
#include "stage_session/sample.h"

namespace app {
namespace {

using namespace stage;
namespace fs = std::filesystem;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

// A small region is enlarged and a large one shrunk, with its proportions kept: 400 by 300 grows
// by half to 600 by 450, and 3200 by 800 is halved to 1600 by 400. A region gets no size when it
// is narrower than one unit, starts left of zero or is 40000 wide.
TEST(EditorSnapshot, HasABoundedSize) {
    EXPECT_EQ(snapshot_size({0, 0, 400, 300}), (FrameSize{600, 450}));
    EXPECT_EQ(snapshot_size({10, 20, 3200, 800}), (FrameSize{1600, 400}));
    EXPECT_EQ(snapshot_size({0, 0, 0.5, 10}), std::nullopt);
    EXPECT_EQ(snapshot_size({-1, 0, 10, 10}), std::nullopt);
    EXPECT_EQ(snapshot_size({0, 0, 40000, 10}), std::nullopt);
}

// Googletest builds a new fixture for each test, so every test starts with an empty film at
// revision 0 and with no events. The tools work on files below the folder that InFolder provides,
// so tests can also put files there by hand.
class Tools : public InFolder {
  protected:
    // The session is kept in the fixture and isn't handed to the app's state. Tests that go
    // through call_stage_tool have to add it themselves, because that road looks it up there. The
    // listener must be in place before the first edit, or that edit's event would be missing from
    // the list.
    Tools() {
        session = *StageSession::create(folder / "stage-projects");
        app.state.manage(std::make_shared<ToolTable>(stage_document_tools()));
        app.events.listen("stage://changed", [this](const std::string& json) { events.push_back(json); });
    }

    // Success and failure come back as the same type: a refusal becomes its JSON, which has an
    // "error" member. This lets a test pass any reply to error() without first asking which it
    // was. The arguments must be valid JSON, since the result of parsing is used unchecked.
    JsonValue call(std::string_view name, std::string_view args) {
        auto reply = dispatch_stage_document_tool(app, *session, name, *parse_json(args));
        return reply ? *std::move(reply) : JsonValue(std::move(reply).error().json);
    }
    // Uses the current revision.
    JsonValue change(std::string_view name, std::string args = "{}") {
        // The revision goes in right after the opening brace, so the arguments must begin with
        // one. At revision 0, {"index":1} becomes {"base_revision":0,"index":1}. An empty object
        // gets no comma, but it is recognised only when written exactly as "{}".
        args.insert(1, R"("base_revision":)" + std::to_string(session->snapshot()->revision) +
                           (args == "{}" ? "" : ","));
        // The revision was read before this call, and nothing holds the film still in between.
        // With several threads another edit can get in first, and the reply is then a
        // stale_revision error.
        return call(name, args);
    }
    // An empty result means that there is no error or that the error lacks this member. Comparing
    // "message" or "code" with "" is therefore the test for success. Strings come back without
    // quotes and other values as JSON text, so a number 0 reads as "0".
    static std::string error(const JsonValue& reply, std::string_view member = "message") {
        const JsonValue* error = reply.find("error");
        const JsonValue* found = error ? error->find(member) : nullptr;
        if (!found) return "";
        return found->get<std::string>() ? *found->get<std::string>() : json_text(*found);
    }

    App app;
    std::shared_ptr<StageSession> session;
    std::vector<std::string> events;
};

// These are whole arguments without a revision. They begin with a brace, so change() can insert
// one, and a test that wants a fixed revision can cut the brace off and write its own beginning.
constexpr std::string_view board =
    R"({"command":{"op":"add_artboard","id":"b","name":"판","width":10,"height":10}})";
// The layer refers to artboard "b", so the board command must have been applied first.
constexpr std::string_view solid =
    R"({"command":{"op":"add_layer","id":"l","artboard":"b","name":"면","kind":{"type":"solid"},"range":{"start":0,"end":1}}})";

TEST_F(Tools, RefuseWhatTheyCantRead) {
    // Where a call has several faults, the expected message also fixes which one is reported.
    // Unknown names come before wrong types, and of "b" and "Z" it is "Z" that is named, although
    // it is written second. A missing base_revision comes even before an unknown name. For offsets
    // 5.0 is refused, as it isn't written as an integer.
    const struct {
        std::string_view name, args, message;
    } cases[] = {
        {"stage_read", "[]", "인수는 객체여야 합니다."},
        {"stage_nothing", "{}", "알 수 없는 문서 도구입니다. tools/list에서 stage_ 도구를 확인하세요."},
        {"stage_frame", "{}", "알 수 없는 문서 도구입니다. tools/list에서 stage_ 도구를 확인하세요."},
        {"stage_read", R"({"b":1,"Z":1})", "모르는 입력 칸입니다: Z"},
        {"stage_get", R"({"x":1,"include_keys":1})", "모르는 입력 칸입니다: x"},
        {"stage_get", R"({"id":5,"include_keys":"yes"})", "include_keys는 true 또는 false입니다."},
        {"stage_get", R"({"id":5})", "id 문자열이 필요합니다."},
        {"stage_get", R"({"id":"Ab"})", "ID에 쓸 수 없는 글자가 있다: Ab"},
        {"stage_get", R"({"id":"ab"})", "ab: 없는 대상입니다."},
        {"stage_list", R"({"offset":-1})", "offset에는 0 이상의 정수를 적으세요."},
        {"stage_list", R"({"offset":5.0})", "offset에는 0 이상의 정수를 적으세요."},
        {"stage_summary", R"({"limit":101})", "limit은 1~100입니다."},
        {"stage_summary", R"({"limit":null})", "limit에는 0 이상의 정수를 적으세요."},
        {"stage_open", R"({"x":1})", "base_revision에 현재 개정 번호를 적으세요."},
        {"stage_open", R"({"base_revision":0,"x":1})", "모르는 입력 칸입니다: x"},
        {"stage_open", R"({"base_revision":0})", "열 파일의 path가 필요합니다."},
        {"stage_open", R"({"base_revision":0,"path":1})", "path는 파일 이름입니다."},
        {"stage_open", R"({"base_revision":0,"path":"a","discard":1})", "discard는 true 또는 false입니다."},
        {"stage_open", R"({"base_revision":0,"path":"a.stage.json"})", "프로젝트 파일이 없습니다."},
        {"stage_open", R"({"base_revision":0,"path":"../a.stage.json"})",
         "프로젝트 폴더 바로 아래 일반 파일만 사용할 수 있습니다."},
        {"stage_save", R"({"base_revision":0})", "아직 저장한 적 없는 문서입니다."},
        {"stage_apply", R"({"base_revision":0,"command":{},"commands":[]})",
         "여러 명령은 stage_batch를 쓰세요."},
        {"stage_apply", R"({"base_revision":0})", "command가 필요합니다."},
        {"stage_undo", R"({"base_revision":0})", "되돌릴 작업이 없다"},
        {"stage_undo", R"({"base_revision":1})", "개정 1을(를) 보고 만든 명령인데 문서는 이미 개정 0이다"},
        {"stage_seek_history", R"({"index":1})", "개정 번호가 필요합니다."},
        {"stage_seek_history", R"({"base_revision":0,"x":1})", "내역 번호가 필요합니다."},
        {"stage_seek_history", R"({"base_revision":0,"index":7})", "다시 할 작업이 없다"},
    };
    // The cases share one session. They write revision 0 into their arguments, which works only
    // because none of the earlier calls changes the film.
    for (const auto& c : cases) EXPECT_EQ(error(call(c.name, c.args)), c.message) << c.name << c.args;
    // A refused call must not announce a change to the pages.
    EXPECT_THAT(events, IsEmpty());
}

TEST_F(Tools, LimitTheirBatches) {
    // Builds a batch of the given length from one harmless command, so that the count is the only
    // thing that can be refused.
    auto batch = [](size_t count) {
        std::string commands;
        for (size_t i = 0; i < count; ++i) {
            commands += (i ? "," : "") + std::string(R"({"op":"set_project","width":20})");
        }
        return R"({"commands":[)" + commands + "]}";
    };
    // Both limits are tested on the last accepted count and the first refused one. The second
    // accepted batch sets a width that the film already has, which isn't an error either.
    EXPECT_EQ(error(change("stage_batch", batch(128)), "code"), "");
    EXPECT_EQ(error(change("stage_batch", batch(129))), "한 묶음에는 최대 128개까지 보낼 수 있습니다.");
    EXPECT_EQ(error(change("stage_cursor_batch", batch(1026)), "code"), "");
    EXPECT_EQ(error(change("stage_cursor_batch", batch(1027))),
              "한 묶음에는 최대 1026개까지 보낼 수 있습니다.");
}

TEST_F(Tools, SayWhereACommandIsWrong) {
    const std::string command = R"({"op":"set_project","width":"x"})";
    const JsonValue one = change("stage_apply", R"({"command":)" + command + "}");
    // The path to the wrong value is given separately in "at" and also begins the message. The
    // parser's line position is left out of both the message and the error's members.
    EXPECT_EQ(error(one, "at"), "command.width");
    EXPECT_THAT(error(one), ::testing::StartsWith("command.width: "));
    EXPECT_THAT(error(one), ::testing::Not(HasSubstr(" at line ")));
    EXPECT_EQ(error(one, "line"), "");
    // In a batch the path starts with the command's place, counted from zero.
    EXPECT_EQ(error(change("stage_batch", R"({"commands":[)" + command + "]}"), "at"), "commands[0].width");

    // The first two commands are valid and the third names a scene that doesn't exist. The error
    // gives the index 2.
    const JsonValue third = change("stage_batch", R"({"commands":[{"op":"set_project","width":30},
        {"op":"set_project","height":30},{"op":"remove_scene","scene":"gone"}]})");
    EXPECT_EQ(*third.find("index"), JsonValue(2));
    EXPECT_EQ(error(third, "code"), "not_found");
    // A batch is applied as a whole or not at all: the width is still the default 1920, not the 30
    // that the first command asked for.
    EXPECT_EQ(session->snapshot()->document().width, 1920u);
}

TEST_F(Tools, OneOfTwoRequestsOnARevisionWins) {
    // The revision is written by hand here, because both calls must claim to have seen revision 0.
    // change() would give the second one the new revision and it would succeed.
    const std::string args = R"({"base_revision":0,)" + std::string(board.substr(1));
    const JsonValue first = call("stage_apply", args);
    EXPECT_EQ(*first.find("revision"), JsonValue(1));
    EXPECT_EQ(*first.find("dirty"), JsonValue(true));
    // The film has no file yet, so the path is present but null.
    EXPECT_EQ(*first.find("path"), JsonValue());
    const JsonValue second = call("stage_apply", args);
    EXPECT_EQ(error(second, "code"), "stale_revision");
    // The two numbers are joined as text: expected 0 and actual 1 give "01".
    EXPECT_EQ(error(second, "expected") + error(second, "actual"), "01");
    // Exactly one event came, from the call that won, and its JSON is the same as the reply to
    // that call.
    EXPECT_THAT(events, ElementsAre(json_text(first)));
    // An edit that changes nothing isn't announced.
    change("stage_apply", R"({"command":{"op":"set_project","width":1920}})");
    EXPECT_EQ(events.size(), 1u);
}

TEST_F(Tools, TellPagesWhichLayersHaveChanged) {
    change("stage_apply", std::string(board));
    change("stage_apply", std::string(solid));
    // The part "p" is needed by the second case below. The width of the film and the layer's name
    // play no part in setting it up, so its error is checked at once instead of failing later in a
    // confusing way.
    EXPECT_EQ(error(change("stage_apply", R"({"command":{"op":"add_part","id":"p","layer":"l",
        "list":"effects","kind":"gaussian_blur"}})")),
              "");
    // Events name layers when the edits only set values on layers or on their parts; a part is
    // reported as the layer that holds it. Once a batch also changes the project, or an edit
    // duplicates a layer, the list stays empty.
    const struct {
        std::string_view commands, layers;
    } cases[] = {
        {R"({"op":"set_prop","path":{"target":"l","prop":"opacity"},"value":0.5})", "l"},
        {R"({"op":"set_part","part":"p","enabled":false})", "l"},
        {R"({"op":"set_layer","layer":"l","name":"a"},{"op":"set_project","width":20})", ""},
        {R"({"op":"duplicate_layer","layer":"l"})", ""},
    };
    for (const auto& [commands, layers] : cases) {
        // The single {} between the square brackets is the place that fill() replaces, so a case
        // may hold one command or several separated by commas.
        const JsonValue reply = change("stage_batch", fill(R"({"commands":[{}]})", commands));
        EXPECT_EQ(error(reply), "");
        // The list of layers is for the event alone. The caller's reply doesn't carry it.
        EXPECT_FALSE(reply.find("layers"));
        const JsonValue event = parse_json(events.back()).value();
        // The ids are joined into one string, so that a missing list and an empty one both compare
        // equal to "".
        std::string told;
        for (const JsonValue& layer : list_at(event, {"layers"})) told += text_at(layer, {"id"});
        EXPECT_EQ(told, layers) << commands;
    }
    change("stage_undo");
    EXPECT_FALSE(parse_json(events.back())->find("layers"));  // the history has changed too
}

TEST_F(Tools, RequestsTakeTurns) {
    std::vector<std::future<bool>> requests;
    for (int i = 0; i < 8; ++i) {
        // The launch policy forces a thread for each request. With the default policy the calls
        // could be put off until get() and run one after another, and nothing would compete.
        requests.push_back(std::async(std::launch::async, [&] {
            bool won = false;
            // Repeats until each thread has changed the film once.
            while (!won)
                won = error(change("stage_apply",
                                   R"({"command":{"op":"add_artboard","name":"","width":1,"height":1}})"))
                          .empty();
            return won;
        }));
    }
    // Waits for every thread before the film and the events are looked at.
    for (auto& request : requests) request.get();
    EXPECT_EQ(session->snapshot()->document().artboards.size(), 8u);
    // The listener adds to a plain vector without a lock. The test therefore relies on the session
    // to announce changes one at a time, and a lost or doubled event would show in this count.
    ASSERT_EQ(events.size(), 8u);
    for (size_t i = 0; i < events.size(); ++i) {
        // The events must arrive in the order of their revisions, 1 to 8, so announcing has to be
        // part of the same turn as the edit.
        EXPECT_EQ(*parse_json(events[i])->find("revision"), JsonValue(i + 1));
    }
}

TEST_F(Tools, SaveOpenAndBeginFilms) {
    change("stage_apply", std::string(board));
    // Beginning a new film would lose the artboard, so it is refused until the film is saved or
    // discarded.
    EXPECT_EQ(error(change("stage_new"), "code"), "unsaved");
    const JsonValue saved = change("stage_save", R"({"path":"a.stage.json"})");
    const fs::path file = folder / "stage-projects/a.stage.json";
    EXPECT_EQ(*saved.find("path"), JsonValue(file.native()));
    EXPECT_EQ(*saved.find("label"), JsonValue("저장"));
    // Saving isn't an edit: the revision stays at 1 and only "dirty" changes.
    EXPECT_EQ(*saved.find("revision"), JsonValue(1));
    EXPECT_EQ(*saved.find("dirty"), JsonValue(false));

    // Revisions go on counting across films. A request made for the old film can then not match
    // the new one by chance.
    EXPECT_EQ(*change("stage_new").find("revision"), JsonValue(2));
    change("stage_apply", std::string(board));
    // The new film has no file of its own, so naming one that exists must not overwrite it. The
    // refusal leaves the film unsaved, which the next call depends on.
    const JsonValue taken = change("stage_save", R"({"path":"a.stage.json"})");
    EXPECT_EQ(error(taken), "File exists (os error 17)");
    EXPECT_EQ(error(change("stage_open", R"({"path":"a.stage.json"})"), "code"), "unsaved");
    const JsonValue opened = change("stage_open", R"({"path":"a.stage.json","discard":true})");
    // The new film was revision 2 and its artboard 3, so opening makes 4. The refused save and the
    // refused open used no number.
    EXPECT_EQ(*opened.find("revision"), JsonValue(4));
    EXPECT_EQ(*opened.find("label"), JsonValue("프로젝트 열기"));
    // Opening another film starts a new history, so nothing from the film before it can be undone.
    EXPECT_EQ(error(change("stage_undo"), "code"), "nothing_to_undo");

    // If another program changed the file, it is kept and loaded as another step.
    std::string text = *read_file(file);
    text.replace(text.find("1920"), 4, "1280");
    // The temporary stream is closed at the end of the statement, so the whole text is on disk
    // before the next call reads it.
    std::ofstream(file) << text;
    EXPECT_EQ(error(change("stage_save"), "code"), "file_changed");
    // No "discard" is needed, since the film itself has no unsaved edits. Loading the changed text
    // is a step of its own and makes revision 5.
    EXPECT_EQ(*change("stage_open", R"({"path":"a.stage.json"})").find("revision"), JsonValue(5));
    EXPECT_EQ(session->snapshot()->document().width, 1280u);
    EXPECT_FALSE(session->snapshot()->dirty);
    // The file is the same as what is loaded, so opening it again makes no new revision.
    EXPECT_EQ(*change("stage_open", R"({"path":"a.stage.json"})").find("revision"), JsonValue(5));
    // Undoing the reload brings back the width 1920, while the file still says 1280. The film is
    // therefore unsaved again.
    EXPECT_EQ(*change("stage_undo").find("dirty"), JsonValue(true));

    fs::remove(file);
    // With the file gone there is nothing to protect from overwriting, so saving without a path
    // writes it again and says so in the label.
    EXPECT_EQ(*change("stage_save").find("label"), JsonValue("삭제된 프로젝트 파일을 다시 저장"));
    EXPECT_TRUE(fs::exists(file));
}

TEST_F(Tools, TellTheHistory) {
    change("stage_batch", R"({"label":"하나","commands":[{"op":"set_project","width":20}]})");
    change("stage_batch", R"({"label":"둘","commands":[{"op":"set_project","width":30}]})");
    change("stage_undo");
    const JsonValue read = call("stage_read", "{}");
    // The index is the number of steps in force, so after one undo it is 1 while both labels
    // remain. The steps were made at revisions 1 and 2. The undo makes a revision too, but no
    // entry.
    EXPECT_EQ(json_text(*read.find("history")), R"({"index":1,"labels":["하나","둘"],"made":[1,2]})");
    EXPECT_EQ(*read.find("undo"), JsonValue("하나"));
    EXPECT_EQ(*read.find("redo"), JsonValue("둘"));
    // Index 0 is the state before the first step. It counts as unchanged, although the revision
    // has gone on.
    EXPECT_EQ(*change("stage_seek_history", R"({"index":0})").find("dirty"), JsonValue(false));
    // The reply names the move itself, not the step that was reached.
    EXPECT_EQ(*change("stage_seek_history", R"({"index":2})").find("label"), JsonValue("편집 내역 이동"));
    EXPECT_EQ(session->snapshot()->document().width, 30u);
}

TEST_F(Tools, SummariseAPageAtATime) {
    // Values that are missing are written as null, not left out, so that a reader finds the same
    // members in an empty film as in a full one.
    EXPECT_EQ(
        json_text(call("stage_summary", "{}")),
        R"({"artboards":[],"dirty":false,"duration":0.0,"fps":{"den":1,"num":30},"height":1080,)"
        R"("marker_count":0,"next_offset":null,"overlay":null,"path":null,"redo":null,"revision":0,)"
        R"("scene_count":0,"scenes":[],"soundtrack":null,"tag_count":0,"total":0,"undo":null,"width":1920})");
    std::string commands =
        R"({"op":"add_scene","id":"s","name":"장면","at":0,"duration":2,"placement":"push","new_artboard_id":"b"})";
    std::string long_name;
    // The letter takes three bytes in UTF-8, so the name has 70 letters in 210 bytes. A limit
    // counted in bytes would cut it in a different place from one counted in letters.
    for (int i = 0; i < 70; ++i) long_name += "가";
    for (const std::string id : {"l1", "l2", "l3"}) {
        commands += R"(,{"op":"add_layer","id":")" + id + R"(","artboard":"b","name":")" + long_name +
                    R"(","kind":{"type":"solid"},"range":{"start":0,"end":2}})";
    }
    ASSERT_EQ(error(change("stage_batch", R"({"commands":[)" + commands + "]}")), "");
    // Paging runs through one flat list of five items: the scene, its artboard and three layers.
    // Offset 3 comes after the scene, the artboard and "l1", so the page holds just "l2" and the
    // next one starts at 4.
    const JsonValue page = call("stage_summary", R"({"offset":3,"limit":1})");
    EXPECT_EQ(*page.find("total"), JsonValue(5));
    EXPECT_EQ(*page.find("next_offset"), JsonValue(4));
    EXPECT_EQ(*page.find("duration"), JsonValue(2.0));
    // The artboard is repeated around the layer to show where it belongs, and layer_offset 1 is
    // the layer's place inside it. The name is cut after 64 letters, which is 64 * 3 bytes here.
    EXPECT_EQ(
        json_text(*page.find("artboards")),
        R"([{"id":"b","kind":"artboard","layer_offset":1,"layers":[{"id":"l2","kind":"solid","name":")" +
            long_name.substr(0, 64 * 3) + R"("}],"name":"장면"}])");
    const JsonValue layer = call("stage_get", R"({"id":"l2"})");
    // The cut is made for the summary only. Reading the layer itself gives the whole name.
    EXPECT_EQ(*layer.find("item")->find("name"), JsonValue(long_name));
    EXPECT_EQ(*layer.find("artboard"), JsonValue("b"));
    EXPECT_EQ(*call("stage_get", R"({"id":"s"})").find("kind"), JsonValue("scene"));
}

TEST_F(Tools, TheFirstTextBringsItsFont) {
    // The extra text goes inside the add_layer command, after its props, so it must begin with a
    // comma or be empty.
    const auto text = [&](std::string more) {
        return change("stage_batch", R"({"commands":[{"op":"add_layer","artboard":"b","name":"a",
            "kind":{"type":"text"},"range":{"start":0,"end":2},"props":{"text":{"text":"글"}})" +
                                         more + "}]}");
    };
    change("stage_apply", R"({"command":{"op":"add_scene","id":"s","name":"장면","at":0,"duration":2,
        "placement":"push","new_artboard_id":"b"}})");
    // The id "b" already belongs to the artboard, so the layer is refused. The index is that of
    // the caller's own command, 0, whatever else the text brings with it.
    EXPECT_EQ(*text(R"(,"id":"b")").find("index"), JsonValue(0));
    ASSERT_EQ(error(text("")), "");
    const auto fonts = session->snapshot()->document().fonts;
    // One font, although the refused attempt above was a text too: a refused edit must not leave
    // its font behind.
    ASSERT_EQ(fonts.size(), 1u);
    EXPECT_EQ(fonts[0].path, "fonts/PretendardVariable.ttf");
    EXPECT_EQ(error(text("")), "");
    // The second text finds the font in the film and doesn't add it again.
    EXPECT_EQ(session->snapshot()->document().fonts.size(), 1u);
}

TEST_F(Tools, ReadTheKeysOfAChannel) {
    // The keys lie at 0, 1 and 86400 seconds, the last being the latest time allowed. The spacing
    // lets the cases below tell an included end from an excluded one.
    const auto make = R"({"commands":[{"op":"add_scene","id":"s","name":"장면","at":0,"duration":2,
        "placement":"push","new_artboard_id":"b"},
        {"op":"add_layer","id":"l","artboard":"b","name":"a","kind":{"type":"shape","shape":"rect"},
         "range":{"start":0,"end":2}},
        {"op":"set_channel","path":{"target":"l","prop":"opacity"},"keys":[
         {"time":0,"value":0,"interp":{"type":"linear"}},
         {"time":1,"value":1,"interp":{"type":"bezier","x1":0.1,"y1":0,"x2":0.5,"y2":1}},
         {"time":86400,"value":0,"interp":{"type":"hold"}}]}]})";
    ASSERT_EQ(error(change("stage_batch", make)), "");
    // The start of a range is included and the end isn't: "end":86400 leaves the last key out. The
    // total counts the keys in the range before paging, and the next offset counts inside it too,
    // so "start":1 with "limit":1 gives key 1, total 2 and next offset 1. A channel of some
    // letters isn't the same as the one of the whole layer.
    const struct {
        std::string more, result;  // the keys' times, total and next offset; or the error's message
        std::string path = R"(["l","opacity"])";
    } cases[] = {
        {"", "0 1 86400 3 null"},
        {R"(,"end":86400)", "0 1 2 null"},
        {R"(,"start":1,"limit":1)", "1 2 1"},
        {R"(,"start":86400)", "86400 1 null"},
        {R"(,"offset":9)", "3 null"},
        {R"(,"start":2,"end":2)", "end는 start보다 커야 합니다."},
        {R"(,"end":90000)", "시각은 0~86400초입니다."},
        {"", "해당 주소에 키 채널이 없습니다.", R"({"target":"l","prop":"rotation"})"},
        {"", "해당 주소에 키 채널이 없습니다.",
         R"({"target":"l","prop":"opacity","sub":{"type":"chars","start":0,"end":1}})"},
        {"", "ID에 쓸 수 없는 글자가 있다: L", R"({"target":"L","prop":"opacity"})"},
    };
    for (const auto& c : cases) {
        const JsonValue reply = call("stage_keys", R"({"path":)" + c.path + c.more + "}");
        // A refused call has no "keys" and a successful one has no error, so both outcomes fit in
        // one string.
        std::string result = error(reply);
        if (const JsonValue* keys = reply.find("keys")) {
            for (const JsonValue& key : *keys->get<JsonValue::Array>()) {
                // The times in this test are whole seconds, so cutting them to int loses nothing.
                result += std::to_string(int(*key.find("time")->number())) + " ";
            }
            result += json_text(*reply.find("total")) + " " + json_text(*reply.find("next_offset"));
        }
        EXPECT_EQ(result, c.result) << c.path << c.more;
    }
    // Numbers come back as decimals, even those sent as 0 or 1.
    const JsonValue reply = call("stage_keys", R"({"path":["l","opacity"],"offset":1,"limit":1})");
    EXPECT_EQ(json_text(*reply.find("keys")),
              R"([{"interp":{"type":"bezier","x1":0.1,"x2":0.5,"y1":0.0,"y2":1.0},"time":1.0,"value":1.0}])");
    // The short address, a list of target and property, comes back written out in full.
    EXPECT_EQ(json_text(*reply.find("path_address")), R"({"prop":"opacity","target":"l"})");

    const SnapshotPtr snapshot = session->snapshot();
    // The keys run in a straight line from 0 at 0 seconds to 1 at 1 second, so halfway the opacity
    // is 0.5. The second argument is the revision the caller has seen.
    EXPECT_EQ(json_text(*sample_target(*snapshot, 1, "l", 0.5)), R"({"opacity":0.5})");
    // A target that doesn't exist gives an empty object, not an error.
    EXPECT_EQ(json_text(*sample_target(*snapshot, 1, "gone", 0.5)), "{}");
    EXPECT_EQ(sample_target(*snapshot, 0, "l", 0.5).error(), "문서가 변경되었습니다");
    // Both the revision and the id are wrong here, and the id is reported first.
    EXPECT_EQ(sample_target(*snapshot, 0, "", 0.5).error(), "ID가 비어 있다");
}

TEST_F(Tools, ExplainPropertiesAndCommands) {
    // A single table takes offset 0 with limit 100 but refuses other paging, since paging belongs
    // to the list of parts. A part_kind without a kind is looked up as a part, yet together with
    // another kind it is refused.
    const struct {
        std::string_view name, args, message;
    } cases[] = {
        {"stage_props", R"({"kind":"shape","offset":0,"limit":100})", ""},
        {"stage_props", R"({"kind":"shape","offset":1})",
         "단일 속성 표는 kind만 지정하세요. offset과 limit은 부품 목록 전용입니다."},
        {"stage_props", R"({"kind":"shape","limit":0})",
         "단일 속성 표는 kind만 지정하세요. offset과 limit은 부품 목록 전용입니다."},
        {"stage_props", R"({"kind":"bogus"})",
         "정의표의 이름은 artboard, chars, cloud, group, media, parts, shape, solid, text, "
         "text_styles입니다."},
        {"stage_props", R"({"kind":5})", "kind는 표의 이름입니다."},
        {"stage_props", R"({"kind":"shape","part_kind":"blur"})",
         "part_kind는 kind가 parts일 때만 사용하세요."},
        {"stage_props", R"({"part_kind":"bogus"})",
         "stage_props의 kind를 parts로 지정해 등록된 부품 이름을 확인하세요."},
        {"stage_props", R"({"kind":"parts","limit":101})", "limit은 1~100입니다."},
        {"stage_help", R"({"op":"nope"})", "stage_help를 인수 없이 불러 op 목록을 확인하세요."},
        {"stage_help", R"({"op":5})", "stage_help를 인수 없이 불러 op 목록을 확인하세요."},
    };
    for (const auto& c : cases) EXPECT_EQ(error(call(c.name, c.args)), c.message) << c.args;

    const JsonValue op = call("stage_help", R"({"op":"set_prop"})");
    EXPECT_EQ(op.find("parts"), nullptr);
    EXPECT_EQ(op.find("commands")->get<JsonValue::Array>()->size(), 1u);
    const JsonValue parts = call("stage_props", R"({"kind":"parts","offset":1,"limit":2})");
    EXPECT_EQ(parts.find("parts")->get<JsonValue::Array>()->size(), 2u);
    // Starting at 1 and taking two parts leaves 3 as the next offset.
    EXPECT_EQ(*parts.find("next_offset"), JsonValue(3));
    // An offset past the end is an empty last page, not an error.
    EXPECT_EQ(*call("stage_props", R"({"kind":"parts","offset":9999})").find("next_offset"), JsonValue());
    const JsonValue all = call("stage_help", "{}");
    // The full help must fit into one reply, so new commands or longer descriptions can make this
    // fail.
    EXPECT_LE(json_text(all).size(), max_reply_bytes);
    // The help carries the first parts of the list, starting at 0. Its next offset therefore
    // equals the number of parts it holds, and stage_props can go on from there.
    EXPECT_EQ(*all.find("next_offset"), JsonValue(all.find("parts")->get<JsonValue::Array>()->size()));
}

TEST_F(Tools, ShortenWhatAgentsGet) {
    // The two rows stand for the two ways of handling a long result. An edit has already been
    // made, so its reply is shortened and still reports success. A list can be asked for again in
    // smaller pages, so it fails with an error.
    const ToolRow edit = {.after = AfterEdit::Check},
                  list = {.too_long = TooLong::NextPage, .cuts_labels = true};
    // As JSON this string gets two quotes, which puts it two bytes over the limit.
    const std::string long_text(max_reply_bytes, 'x');
    // The list of changes is replaced by its length. The members "dirty" and "path" weren't in the
    // reply, so they come out as null.
    EXPECT_EQ(
        *stage_reply_text(edit, JsonValue::Object{{"changes", JsonValue::Array{long_text}}, {"revision", 3}}),
        R"({"change_count":1,"dirty":null,"hint":"적용했습니다. stage_summary 후 레이어 ID로 stage_get을 )"
        R"(호출하세요.","path":null,"revision":3,"truncated":true})");
    EXPECT_EQ(stage_reply_text(list, JsonValue(long_text)).error().detail("message"),
              "결과가 65536바이트를 초과했습니다.");
    // With two letters fewer, the quotes bring it to exactly the limit, which is still accepted.
    EXPECT_EQ(stage_reply_text(list, JsonValue(long_text.substr(2)))->size(), max_reply_bytes);
    // The label is cut to 128 letters before the size is judged, so this reply passes. The other
    // 11 bytes are {"undo":""}.
    EXPECT_EQ(stage_reply_text(list, JsonValue::Object{{"undo", long_text}})->size(), 128 + 11u);

    std::string korean;
    // 30000 letters of three bytes each make 90000 bytes, well above the limit for a reply.
    for (int i = 0; i < 30000; ++i) korean += "가";
    ToolError error = tool_error("check", korean, "hint", {{"issues", 1}});
    error.json["index"] = 2;
    // The message is cut at 3072 bytes, which is 1024 whole letters, so no letter is split. The
    // code, the hint and the index stay, because an agent needs them to mend its call. The extra
    // detail "issues" is dropped.
    EXPECT_EQ(stage_error_reply_text(error), R"({"error":{"code":"check","message":")" +
                                                 korean.substr(0, 3072) +
                                                 R"("},"hint":"hint","index":2,"truncated":true})");
}

TEST_F(Tools, LoseNothingWhenTheProgramIsKilled) {
    // Plays the start of the program after a kill: the kept film is made into a project file, and
    // then a page asks whether something was recovered.
    const auto next_start = [&] {
        EXPECT_TRUE(recover_unsaved_film(session->projects()));
        return json_text(call("stage_recovery", "{}"));
    };
    change("stage_apply", std::string(board));
    ASSERT_TRUE(keep_unsaved_film(*session->snapshot()));
    EXPECT_EQ(next_start(), "null");  // a film that has only begun isn't offered
    change("stage_apply", std::string(solid));
    ASSERT_TRUE(keep_unsaved_film(*session->snapshot()));
    // The kept film isn't among the projects until the next start turns it into one.
    EXPECT_EQ(call("stage_list", "{}").find("files")->get<JsonValue::Array>()->size(), 0u);
    // The film never had a file, so "of" is null and the copy gets a general name.
    EXPECT_EQ(next_start(), R"({"of":null,"path":"새 영상 복구.stage.json"})");
    // The recovery is reported once. A further start finds nothing left to offer.
    EXPECT_EQ(next_start(), "null");

    // The copy waits until there is room for it. If people couldn't be told about it, it isn't made a second
    // time.
    ASSERT_TRUE(keep_unsaved_film(*session->snapshot()));
    // The note about a recovery lies beside the projects folder, not in it, so the two can be
    // blocked separately below.
    const fs::path projects = session->projects(), note = projects.parent_path() / "stage-recovery.json";
    fs::rename(projects, folder / "away");
    // A plain file in place of the folder makes it impossible to write the copy.
    ASSERT_TRUE(write_file(projects, ""));
    EXPECT_FALSE(recover_unsaved_film(projects));
    fs::remove(projects);
    fs::rename(folder / "away", projects);
    // A folder with the note's name makes it impossible to write the note, though the copy itself
    // can be made.
    fs::create_directory(note);
    EXPECT_FALSE(recover_unsaved_film(projects));
    fs::remove(note);
    // The copy was already made in the attempt above, so this start succeeds without making
    // another and has nothing to report.
    EXPECT_EQ(next_start(), "null");
    // The first name was taken by the earlier recovery, so this copy has a number.
    EXPECT_TRUE(fs::exists(projects / "새 영상 복구 2.stage.json"));

    ASSERT_TRUE(keep_unsaved_film(*session->snapshot()));
    change("stage_save", R"({"path":"a.stage.json"})");
    // Once the film is saved, keeping it again must take back the copy kept before the save.
    // Otherwise the next start would offer changes that are already in the file.
    ASSERT_TRUE(keep_unsaved_film(*session->snapshot()));
    EXPECT_EQ(next_start(), "null");
    // A recovered copy is an ordinary project and opens like one. The film was just saved, so no
    // "discard" is needed.
    EXPECT_EQ(error(change("stage_open", R"({"path":"새 영상 복구.stage.json"})"), "code"), "");
}

TEST_F(Tools, KeepUnsavedChangesWhenTheProgramEnds) {
    // With nothing unsaved this succeeds without making a copy.
    ASSERT_TRUE(save_recovery_copy(*session));
    EXPECT_EQ(call("stage_recovery", "{}"), JsonValue());
    change("stage_apply", std::string(board));
    change("stage_apply", std::string(solid));
    ASSERT_TRUE(save_recovery_copy(*session));
    EXPECT_EQ(json_text(call("stage_recovery", "{}")), R"({"of":null,"path":"새 영상 복구.stage.json"})");
    // Asking takes the message away, so people are told once.
    EXPECT_EQ(call("stage_recovery", "{}"), JsonValue());

    change("stage_save", R"({"path":"a.stage.json"})");
    for (const std::string copy : {"a 복구", "a 복구 2", "a 복구 3"}) {
        // The revision grows with every pass, so the width is a new one each time. Setting the
        // same width again wouldn't be a change, and there would be nothing to copy.
        const std::string width = std::to_string(100 + session->snapshot()->revision);
        EXPECT_EQ(error(change("stage_apply", R"({"command":{"op":"set_project","width":)" + width + "}}")),
                  "");
        ASSERT_TRUE(save_recovery_copy(*session));
        // The quote before the name makes sure that it is the whole file name and not the end of a
        // longer one.
        EXPECT_THAT(json_text(call("stage_recovery", "{}")), HasSubstr('"' + copy + ".stage.json"));
        // A copy of a copy gets the next number.
        change("stage_open", R"({"discard":true,"path":")" + copy + R"(.stage.json"})");
    }
    // The five are the copy of the new film, "a" and the three copies of it.
    EXPECT_EQ(call("stage_list", "{}").find("files")->get<JsonValue::Array>()->size(), 5u);
}

TEST_F(Tools, ImportFiles) {
    // This platform has no windows. Questions to people are answered from the test, one answer for
    // each question.
    const std::shared_ptr<Platform> platform = create_plain_platform();
    app.state.manage(platform);
    const fs::path projects = folder / "stage-projects", outside = folder / "outside";
    fs::create_directories(projects / "fonts");
    fs::create_directories(outside);
    const auto bytes = stage::testing::font_bytes(stage::testing::font_tables());
    const std::string_view font(reinterpret_cast<const char*>(bytes->data()), bytes->size());
    std::ofstream(projects / "fonts/a.ttf") << font;
    std::ofstream(outside / "Own.TTF") << font;
    // The right extension with four bytes of content: the contents have to be looked at, not only
    // the name.
    std::ofstream(outside / "bad.ttf") << "wOFF";
    std::ofstream(outside / "notes.txt") << "x";

    const std::string choice = "path 또는 pick=true 중 하나만 지정하세요. name은 pick에만 씁니다.";
    // "chosen" is the file a person picks. Where it is empty no answer is prepared, which for a
    // pick means that it was cancelled.
    const struct {
        std::string args, chosen, message;
    } cases[] = {
        {R"({"path":"fonts/a.ttf","pick":true})", "", choice},
        {R"({"family":"A"})", "", choice},
        {R"({"path":"fonts/a.ttf","name":"b.ttf"})", "", choice},
        {R"({"path":"fonts/a.ttf"})", "", "글꼴 이름 family를 지정하세요."},
        {R"({"path":"fonts/a.ttf","id":"a"})", "", "family는 글꼴에, id는 그림·영상·소리에만 씁니다."},
        {R"({"path":"fonts/a.txt"})", "", "stage_assets에서 지원하는 원본을 고르세요."},
        {R"({"path":"fonts/gone.ttf"})", "", "No such file or directory (os error 2)"},
        {R"({"pick":true})", "", "파일 선택이 취소되었습니다."},
        {R"({"pick":true})", "notes.txt", "지원하는 글꼴·그림·영상·소리 확장자를 선택하세요."},
        {R"({"pick":true,"name":"own.ttf"})", "Own.TTF", "원본의 확장자를 유지하세요."},
        {R"({"pick":true,"name":"../a.TTF"})", "Own.TTF", "프로젝트 폴더의 일반 파일·폴더만 허용합니다."},
        {R"({"pick":true,"family":"A"})", "bad.ttf", "bad.ttf: 원본 형식이나 트랙을 확인할 수 없습니다."},
        {R"({"pick":true})", "Own.TTF", "글꼴 이름 family를 지정하세요."},
    };
    for (const auto& c : cases) {
        // An answer is prepared only for cases that get as far as asking. One left unused would be
        // taken by a later case.
        if (!c.chosen.empty()) platform->answer_next_question({outside / c.chosen});
        EXPECT_EQ(error(change("stage_import", c.args)), c.message) << c.args << c.chosen;
    }
    const JsonValue registered = change("stage_import", R"({"path":"fonts/a.ttf","family":"A"})");
    // The file already lies in the project folder, so it is registered where it is and not copied.
    EXPECT_EQ(json_text(*registered.find("asset")),
              R"({"copied":false,"kind":"font","path":"fonts/a.ttf","registered":true})");
    EXPECT_EQ(*registered.find("label"), JsonValue("글꼴 더하기"));  // people read it in the history

    // The extension must be kept to the letter: Own.TTF may become b.TTF, while own.ttf was
    // refused above.
    const std::string pick = R"({"pick":true,"family":"B","name":"b.TTF"})";
    platform->answer_next_question({outside / "Own.TTF"});
    EXPECT_EQ(*change("stage_import", pick).find("asset")->find("copied"), JsonValue(true));
    EXPECT_EQ(session->snapshot()->document().fonts.size(), 2u);
    platform->answer_next_question({outside / "Own.TTF"});
    // The name b.TTF is taken by the first copy, which must not be overwritten.
    EXPECT_EQ(error(change("stage_import", pick), "code"), "copy_failed");
    // If the edit is refused, the file is removed.
    platform->answer_next_question({outside / "Own.TTF"});
    EXPECT_NE(error(change("stage_import", R"({"pick":true,"family":"","name":"c.TTF"})")), "");

    const JsonValue assets = call("stage_assets", R"({"folder":"assets"})");
    EXPECT_EQ(
        json_text(*assets.find("files")),
        fill(R"([{"duration":null,"kind":"font","path":"assets/b.TTF","size_bytes":{}}])", font.size()));
    // Only b.TTF is there, so c.TTF was removed when its empty family name was refused.
    EXPECT_EQ(std::distance(fs::directory_iterator(projects / "assets"), fs::directory_iterator()), 1);
    // A null folder isn't treated as one that was left out.
    EXPECT_EQ(error(call("stage_assets", R"({"folder":null})"), "code"), "unsafe_path");
}

// Something that can't be drawn would later stop the whole film.
TEST_F(Tools, ImportOnlyWhatFilmsCanUse) {
    const fs::path projects = folder / "stage-projects";
    fs::create_directories(projects / "assets");
    stage::testing::Bytes collection;
    // The head of a font collection: the tag, the version, the number of fonts and one offset for
    // each. The offsets are 0 for now, since the places of the fonts aren't known yet.
    collection.text("ttcf").u32({0x10000, 2, 0, 0});
    for (size_t i = 0; i < 2; ++i) {
        // Must be read before the font is appended, as it is the place where the font will begin.
        const size_t start = collection.data.size();
        // Writes the offset with the highest byte first. The table of offsets begins at byte 12,
        // after three fields of four bytes. The first font starts at 20, right behind the head, so
        // its offset becomes 0, 0, 0, 20.
        for (size_t byte = 0; byte < 4; ++byte)
            collection.data[12 + 4 * i + byte] = uint8_t(start >> (24 - 8 * byte));
        stage::testing::append_face(collection,
                                    stage::testing::font_tables({.family = i ? "Noto KR" : "Noto JP"}));
    }
    std::ofstream(projects / "assets/all.ttc", std::ios::binary)
        .write(reinterpret_cast<const char*>(collection.data.data()),
               std::streamsize(collection.data.size()));
    EXPECT_EQ(error(change("stage_import", R"({"path":"assets/all.ttc","family":"all"})")), "");
    // The second font is taken, not the first, and the film uses the family name found in the file
    // in place of the "all" that was sent.
    EXPECT_EQ(session->snapshot()->document().fonts[0].family, "Noto KR");

    const auto picture = stage::encode_png({2, 2}, std::vector<uint8_t>(16, 255));
    std::string large = *picture;
    // A PNG holds its width in bytes 16 to 19 and its height in 20 to 23, highest byte first.
    // Setting the third byte of each adds 0x40 * 256 = 16384 to the 2 that is there. The checksum
    // no longer matches, yet the size is what gets reported.
    large[18] = '\x40', large[22] = '\x40';  // 16386 pixels on each side
    std::ofstream(projects / "assets/whole.png") << *picture;
    // The closing chunk of a PNG takes 12 bytes, so cutting 30 also removes the end of the pixel
    // data.
    std::ofstream(projects / "assets/half.png") << picture->substr(0, picture->size() - 30);
    std::ofstream(projects / "assets/large.png") << large;
    const std::string samples(96000, 'x');
    // The head announces 192000 bytes of sound, and half of them follow.
    std::ofstream(projects / "assets/cut.wav") << wav_head(48000, 1, 2 * 96000) << samples;
    std::ofstream(projects / "assets/slow.wav") << wav_head(1, 1, 96000) << samples;
    const std::pair<const char*, const char*> cases[] = {
        {"whole.png", ""},
        {"half.png", "그림이 손상되었거나 끝까지 저장되지 않았습니다."},
        {"large.png", "그림이 너무 큽니다. 6,700만 화소까지, 한 변은 16,384화소까지 쓸 수 있습니다."},
        {"cut.wav", ""},  // plays up to there
        {"slow.wav", "원본 형식이나 트랙을 확인할 수 없습니다."}};
    for (const auto& [name, message] : cases) {
        const std::string said = error(change("stage_import", fill(R"({"path":"assets/{}"})", name)));
        // An empty message in the table means that the import succeeds. Otherwise the path stands
        // before the reason.
        EXPECT_EQ(said, *message ? fill("assets/{}: {}", name, message) : "");
    }
}

// Builds the body of an import: the manifest's length, the manifest and the files.
std::string batch_body(std::string manifest, const std::string& files) {
    const auto length = uint32_t(manifest.size());
    std::string body;
    // Writes the length with the lowest byte first. The multiplication comes before the shift, so
    // the steps are 0, 8, 16 and 24 bits, and the conversion keeps the low byte: a length of 300
    // gives 44, 1, 0, 0.
    for (int i = 0; i < 4; ++i) body += char(length >> 8 * i);
    return body + manifest + files;
}

TEST_F(Tools, ImportManyFilesInOneStep) {
    const fs::path assets = folder / "stage-projects/assets";
    // Calls the import directly, not through the tool table, and turns a refusal into JSON as
    // call() does.
    auto send = [&](const std::string& body) {
        auto reply = import_batch(app, *session, body);
        return reply ? *std::move(reply) : JsonValue(std::move(reply).error().json);
    };
    // The revision is read when the manifest is built, so one built before another edit would be
    // out of date. Extra members go in after the files and must start with a comma.
    auto manifest = [&](const std::string& files, const std::string& more = "") {
        return R"({"base_revision":)" + std::to_string(session->snapshot()->revision) + R"(,"files":[)" +
               files + "]" + more + "}";
    };
    const std::string a = R"({"path":"assets/a.bmp","size":3})", b = R"({"path":"assets/b.bmp","size":3})";
    std::string many, commands;
    // One file more than allowed. They have size 0, so the body needs no contents and the count is
    // what fails.
    for (int i = 0; i < 257; ++i) many += (i ? "," : "") + std::string(R"({"path":"assets/a.bmp","size":0})");
    // The commands are plain numbers and wouldn't be accepted as edits. The count must therefore
    // be checked before they are read.
    for (int i = 0; i < 16385; ++i) commands += i ? ",1" : "1";
    // The body is checked from the front: the length, the manifest, then the files against the
    // bytes that remain. A file of size 3 fails with two bytes, and with four it leaves one over.
    // A length that contains zero bytes needs its size given, or the string would end at the first
    // of them.
    const struct {
        std::string body, message;
    } cases[] = {
        {"abc", "본문 앞 4바이트에 manifest 길이(u32 LE)가 필요합니다."},
        {"\xff\xff\xff\xff", "manifest는 67108864바이트까지입니다."},
        {std::string("\1\0\0\0", 4), "manifest 길이가 본문보다 깁니다."},
        {batch_body("{}", ""),
         "manifest를 읽지 못했습니다: missing field `base_revision` at line 1 column 2"},
        {batch_body(manifest(a), "BM"), "assets/a.bmp: size가 남은 본문보다 큽니다."},
        {batch_body(manifest(a), "BM12"), "본문 끝에 manifest.files에 없는 바이트가 남았습니다."},
        {batch_body(manifest(many), ""), "파일은 한 번에 256개까지입니다."},
        {batch_body(manifest("", R"(,"commands":[)" + commands + "]"), ""),
         "명령은 한 번에 16384개까지입니다."},
        {batch_body(R"({"base_revision":9,"files":[]})", ""),
         "개정 9을(를) 보고 만든 명령인데 문서는 이미 개정 0이다"},
        {batch_body(manifest(a + "," + a), "BM1BM2"),
         "assets/a.bmp: 같은 경로에 다른 내용을 두 번 보냈습니다."},
    };
    for (const auto& c : cases) EXPECT_EQ(error(send(c.body)), c.message);

    const std::string add =
        R"(,"label":"디자인","commands":[{"op":"add_media","id":"m","kind":"image","path":"assets/a.bmp"}])";
    // The same path twice is accepted when the contents are equal, and the reply lists it once.
    const JsonValue made = send(batch_body(manifest(a + "," + a, add), "BM1BM1"));
    EXPECT_EQ(error(made), "");
    EXPECT_EQ(*made.find("label"), JsonValue("디자인"));
    EXPECT_EQ(json_text(*made.find("files")),
              R"([{"bytes":3,"created":true,"kind":"image","path":"assets/a.bmp","sha256":")" +
                  digest_hex(sha256("BM1")) + R"("}])");
    // Without edits, only files are imported. Existing ones are kept.
    const JsonValue again = send(batch_body(manifest(a), "BM1"));
    EXPECT_EQ(*again.find("label"), JsonValue("파일 가져오기"));
    EXPECT_EQ(*again.find("files")->get<JsonValue::Array>()->front().find("created"), JsonValue(false));
    EXPECT_EQ(error(send(batch_body(manifest(b + "," + a), "BM1BM2"))),
              "assets/a.bmp에 내용이 다른 파일이 이미 있습니다.");
    // More edits than a tool accepts can be sent without files.
    std::string steps;
    // 1100 is more than the 1026 that the largest tool batch accepts.
    for (int i = 0; i < 1100; ++i)
        steps += (i ? "," : "") + std::string(R"({"op":"set_project","width":20})");
    EXPECT_EQ(error(send(batch_body(manifest("", R"(,"commands":[)" + steps + "]"), ""))), "");
    EXPECT_EQ(session->snapshot()->document().width, 20u);
    // One undo takes back all 1100 edits, because an import is a single step.
    change("stage_undo", "{}");
    EXPECT_EQ(session->snapshot()->document().width, 1920u);
    // The ID exists already, so the edit is refused and its file is removed.
    EXPECT_EQ(error(send(batch_body(manifest(b, add), "BM1")), "code"), "id_taken");
    // Just a.bmp is left. This covers b.bmp from both refused imports above: the one that met
    // different contents and the one whose id was taken.
    EXPECT_EQ(std::distance(fs::directory_iterator(assets), fs::directory_iterator()), 1);
    // With the file gone from the disk, the refusal below can come only from the film, which still
    // uses assets/a.bmp. The two paths differ in nothing but the case of a letter.
    fs::remove(assets / "a.bmp");
    EXPECT_EQ(error(send(batch_body(manifest(R"({"path":"assets/A.bmp","size":3})"), "BM1")), "code"),
              "path_in_use");
}

TEST_F(Tools, ComposeAndCheckFilms) {
    const std::string scenes = R"("scenes":[{"name":"하나","duration":2,"layers":[
        {"id":"t","kind":"text","text":"안녕","x":0,"y":0,"color":"#ffffff"}]}])";
    EXPECT_EQ(error(call("stage_compose", R"({"base_revision":1,)" + scenes + "}"), "code"),
              "stale_revision");
    EXPECT_EQ(error(change("stage_compose", R"({"scenes":[]})")), "장면이 한 개 이상 필요합니다.");
    const JsonValue made = change("stage_compose", "{" + scenes + "}");
    ASSERT_EQ(error(made), "");
    EXPECT_EQ(*made.find("label"), JsonValue("모션 장면 만들기"));
    // What the tool makes from a short description must pass the film's own check.
    EXPECT_EQ(json_text(*call("stage_check", "{}").find("issues")), "[]");
    const std::string text = json_text(made);
    // An edit's reply for agents gives the number of changes in place of the list, and adds the
    // result of a check, so that no second call is needed to learn whether the film is sound.
    EXPECT_EQ(
        stage_edit_reply_text(app, *session, text, true),
        R"({"applied":true,"change_count":)" +
            std::to_string(made.find("changes")->get<JsonValue::Array>()->size()) +
            R"(,"check":{"errors":0,"issues":[],"warnings":0},"duration":2.0,"revision":1,"scene_count":1})");

    // A missing file is reported once, and errors come first.
    fs::remove(folder / "stage-projects/fonts/PretendardVariable.ttf");
    // Together with the font removed above, three files are now missing, each used in a different
    // way.
    change("stage_batch", R"({"commands":[{"op":"add_media","id":"m","kind":"image","path":"assets/gone.png"},
        {"op":"set_project","soundtrack":"assets/gone.wav"}]})");
    const JsonValue check = call("stage_check", "{}");
    std::vector<std::string> findings;
    for (const JsonValue& issue : *check.find("issues")->get<JsonValue::Array>()) {
        const JsonValue* code = issue.find("code");
        // Joins the source, the severity, the code and the last command of the example. Findings
        // without a code are known by their message instead.
        findings.push_back(json_text(*issue.find("source")) + json_text(*issue.find("severity")) +
                           (code ? json_text(*code) : json_text(*issue.find("message"))) +
                           json_text(*issue.find("example")->get<JsonValue::Array>()->back().find("op")));
    }
    EXPECT_THAT(
        findings,
        ElementsAre(R"("asset""error""file""set_media_path")", R"("asset""error""file""remove_font")",
                    R"("asset""error""file""set_project")", ::testing::StartsWith(R"("document""warning")")));
    EXPECT_EQ(*check.find("errors"), JsonValue(3));
    EXPECT_EQ(*check.find("warnings"), JsonValue(1));
    // The film has changed since.
    EXPECT_EQ(stage_edit_reply_text(app, *session, text, false), text);
}

TEST_F(Tools, AnswerAgentsInTexts) {
    // Uses the entry for agents, which returns text and takes the context of the conversation.
    // Failures are marked with a word in front, so that they can't be mistaken for replies.
    auto ask = [&](std::string_view name, std::string_view args, std::string_view context = "null") {
        const ToolOutcome outcome = call_stage_tool(app, name, *parse_json(args), *parse_json(context));
        return outcome ? std::get<std::string>(outcome->front()) : "failed " + outcome.error();
    };
    // The session isn't in the app's state yet, so even reading is refused.
    EXPECT_THAT(ask("stage_read", "{}"), HasSubstr("준비되지 않았습니다."));
    app.state.manage(session);
    const std::string args = R"({"base_revision":0,"command":{"op":"set_project","width":30}})";
    const std::string_view reading = R"({"read_only":true})";
    EXPECT_THAT(ask("stage_apply", args, reading), HasSubstr("읽기 전용 대화에서는 편집할 수 없습니다."));
    // The same context that refuses edits still lets the film be read.
    EXPECT_THAT(ask("stage_summary", "{}", reading), HasSubstr(R"("revision":0)"));
    EXPECT_THAT(ask("stage_apply", args), HasSubstr(R"("check":{"errors":0,"issues":[],"warnings":0})"));
    // The first call moved the film to revision 1, so the same arguments are now out of date.
    EXPECT_THAT(ask("stage_apply", args),
                HasSubstr("failed {\"error\":{\"actual\":1,\"code\":\"stale_revision\""));
    // The table knows this tool, but it isn't offered to agents and is answered like a name that
    // doesn't exist.
    EXPECT_THAT(ask("stage_cursor_batch", args), HasSubstr("알 수 없는 문서 도구입니다."));
    EXPECT_THAT(ask("stage_frame", R"({"quality":"draft","time":-1})"), HasSubstr("quality는 preview 또는"));
    // A missing time, one past 86400, one written as text and an unknown member beside a valid
    // time get the same advice.
    for (std::string_view wrong :
         {"{}", R"({"time":86400.5})", R"({"time":"1"})", R"({"time":1,"scale":1})"}) {
        EXPECT_THAT(ask("stage_frame", wrong), HasSubstr("time에 프로젝트 시각을")) << wrong;
    }
}

TEST_F(Tools, ListMarksFiveAtATime) {
    // The tag is added first but listed last, after the six markers. That makes seven items.
    std::string commands = R"({"op":"annotate","change":{"tag":{"kind":"scenes","colors":["#ef6969"]}}})";
    for (std::string id : {"a", "b", "c", "d", "e", "f"}) {
        commands += R"(,{"op":"annotate","change":{"marker":{"id":")" + id +
                    R"(","time":1,"label":"a","color":"#ef6969"}}})";
    }
    ASSERT_EQ(error(change("stage_batch", R"({"commands":[)" + commands + "]}")), "");
    // Without a limit a page has five items. The second page holds the last marker and the tag,
    // shown here as "-", and ends the list with null.
    const struct {
        std::string args, items;
        JsonValue next;
    } pages[] = {{"{}", "abcde", 5},
                 {R"({"offset":5})", "f-", {}},
                 {R"({"limit":2})", "ab", 2},
                 {R"({"offset":7})", "", {}}};
    for (const auto& page : pages) {
        const JsonValue reply = call("stage_annotations", page.args);
        std::string items;
        for (const JsonValue& item : *reply.find("items")->get<JsonValue::Array>()) {
            const JsonValue* marker = item.find("marker");
            items += marker ? *marker->find("id")->get<std::string>() : "-";
        }
        EXPECT_EQ(items, page.items) << page.args;
        EXPECT_EQ(*reply.find("next_offset"), page.next);
        EXPECT_EQ(*reply.find("total"), JsonValue(7));
    }
}

// Agents send the example of a finding as it stands.
TEST_F(Tools, MendMisplacedParts) {
    app.state.manage(session);
    // Goes through the agents' entry, since that reply contains the check. If the edit itself
    // fails, the result is null and the search for issues below stops the test.
    const auto check = [&](const std::string& commands) {
        const JsonValue args =
            *parse_json(R"({"base_revision":)" + std::to_string(session->snapshot()->revision) +
                        R"(,"commands":)" + commands + "}");
        const ToolOutcome outcome = call_stage_tool(app, "stage_batch", args, {});
        return outcome ? *parse_json(std::get<std::string>(outcome->front()))->find("check") : JsonValue();
    };
    check(R"([{"op":"add_scene","name":"s","at":0,"duration":1,"placement":"push","new_artboard_id":"b"},
        {"op":"add_layer","id":"box","artboard":"b","name":"box","kind":{"type":"shape","shape":"rect"},"range":{"start":0,"end":1}},
        {"op":"add_part","id":"s","layer":"box","list":"shapes","kind":"shape"}])");
    // Each part is of a kind that the edit accepts but that doesn't work where it is put, so the
    // fault shows in the check and not as an error.
    for (std::string_view part : {R"("id":"p","list":"shapes","kind":"shape_fill")",
                                  R"("id":"q","list":"shapes","kind":"shape_solid","parent":"s")",
                                  R"("id":"r","list":"masks","kind":"mask_feather_point")"}) {
        const JsonValue found = check(R"([{"op":"add_part","layer":"box",)" + std::string(part) + "}]");
        ASSERT_TRUE(found.find("issues")) << part;
        // The id is the one letter at position 6, after "id":" in the text of the part, so ids
        // here must stay one letter long and come first.
        const std::string mend = R"([{"op":"remove_part","part":")" + std::string(part.substr(6, 1)) + "\"}]";
        for (const JsonValue& issue : *found.find("issues")->get<JsonValue::Array>())
            EXPECT_EQ(json_text(*issue.find("example")), mend);
        // Sending the example unchanged leaves no findings. It also clears the film for the next
        // part.
        EXPECT_EQ(json_text(check(mend)), R"({"errors":0,"issues":[],"warnings":0})");
    }
}

TEST_F(Tools, TeachAgents) {
    const JsonValue contents = call("stage_guide", "{}");
    std::string titles;
    // Each example in the guides must work. They build on the first one.
    for (const JsonValue& topic : *contents.find("topics")->get<JsonValue::Array>()) {
        titles += *topic.find("title")->get<std::string>() + ", ";
        const JsonValue guide = call("stage_guide", R"({"topic":)" + json_text(*topic.find("topic")) + "}");
        const JsonValue* example = guide.find("example");
        if (!example) continue;
        EXPECT_EQ(
            error(change("stage_batch", R"({"commands":)" + json_text(*example->find("commands")) + "}")), "")
            << titles;
        const JsonValue check = call("stage_check", "{}");
        EXPECT_EQ(*check.find("errors"), JsonValue(0)) << titles << json_text(check);
        // The first example stays as the ground for the others, and each later one is taken back
        // so that they don't disturb one another.
        if (session->snapshot()->undo_count > 1) change("stage_undo");
    }
    EXPECT_EQ(titles,
              "프로젝트와 엔진, 드로잉과 경로 마스크, 애니메이션과 키프레임, 장면과 타임라인, 재질 노드와 "
              "분기 합성, "
              "사용자 셰이더 작성, 효과와 합성, HTML 컴포넌트와 무대, ");

    const JsonValue shader = call("stage_guide", R"({"topic":"shader"})");
    EXPECT_EQ(*shader.find("part")->find("kind"), JsonValue("material_shader"));
    EXPECT_EQ(*shader.find("max_loop_steps"), JsonValue(1024));
    const JsonValue& wave = shader.find("example")->find("commands")->get<JsonValue::Array>()->at(1);
    // The size in bytes is fixed, so any change to the shader's text, even in its spaces, must be
    // made here too.
    EXPECT_EQ(wave.find("props")->find("wgsl")->find("text")->get<std::string>()->size(), 737u);
    const JsonValue effects = call("stage_guide", R"({"topic":"effects","part_kind":"mosaic"})");
    EXPECT_EQ(effects.find("catalog"), nullptr);
    EXPECT_EQ(*effects.find("part")->find("kind"), JsonValue("mosaic"));
    EXPECT_GT(call("stage_guide", R"({"topic":"effects"})").find("catalog")->get<JsonValue::Array>()->size(),
              50u);
    // Asked for a part without a topic, the guide answers with that part alone.
    EXPECT_EQ(call("stage_guide", R"({"part_kind":"mosaic"})").get<JsonValue::Object>()->size(), 1u);

    const std::string topic_error = "stage_guide({})의 목차에서 topic을 선택하세요.";
    // Both the topic and the part are unknown, and the topic is reported first.
    EXPECT_EQ(error(call("stage_guide", R"({"topic":"Engine","part_kind":"x"})")), topic_error);
    EXPECT_EQ(error(call("stage_guide", R"({"part_kind":5})")), "part_kind는 문자열입니다.");
    EXPECT_EQ(error(call("stage_guide", R"({"part_kind":"x"})")),
              "등록되지 않은 부품입니다. stage_props의 kind를 parts로 지정해 확인하세요.");
}

TEST(Fixes, NamePropertiesAsCommandsDo) {
    DocLayer layer;
    layer.id = "a";
    // The layer stores the name without the group it belongs to, while a command needs the full
    // one.
    layer.transform_3d = Transform3D{{{"rotation.y", 5.0}}, {}};
    DocArtboard board;
    board.layers.push_back(std::make_shared<const DocLayer>(layer));
    Project project;
    project.artboards.push_back(board);
    const auto example = [&](std::optional<std::string> prop) {
        // An issue without a property gives no commands, as there is nothing that could be set.
        return json_text(fix_of_issue({Severity::Error, "a", std::move(prop), "x"}, project).commands);
    };
    EXPECT_THAT(example("rotation.y"), ::testing::HasSubstr(R"("prop":"transform_3d.rotation.y")"));
    EXPECT_THAT(example("opacity"), ::testing::HasSubstr(R"("prop":"opacity")"));
    EXPECT_EQ(example({}), "[]");
}

TEST(Steps, EachCommandHasAName) {
    for (const JsonValue& op : operation_names()) {
        // The command has no members besides its name, so naming a step must also cope with
        // missing ones.
        const JsonValue command = JsonValue::Object{{"op", op}};
        EXPECT_NE(step_name({command}), "") << json_text(op);
    }
    const JsonValue faded = *parse_json(R"({"op":"set_key","path":{"target":"a","prop":"opacity"}})");
    // The step is named after its first command, and the rest are only counted: two commands give
    // one name and "1 more".
    EXPECT_EQ(step_name({faded, faded}), "불투명도 키 넣기 외 1개");
}

TEST(Catalogue, ListsEveryToolAsItsRowReadsIt) {
    const JsonValue::Array tools = stage_tool_catalog();
    EXPECT_EQ(*tools.front().find("name"), JsonValue("stage_render"));
    EXPECT_EQ(*tools.back().find("name"), JsonValue("stage_frame"));
    EXPECT_EQ(stage_tool_catalog(true).size(), tools.size() - 3);
    const ToolTable table(stage_document_tools());
    size_t known = 0;
    for (const JsonValue& tool : tools) {
        const JsonValue& schema = *tool.find("inputSchema");
        // The catalogue tells agents what a tool takes and the row decides what is accepted. A
        // name in just one of them would be advertised and refused, or accepted without being
        // known.
        const auto& properties = *schema.find("properties")->get<JsonValue::Object>();
        for (const JsonValue& name : *schema.find("required")->get<JsonValue::Array>()) {
            EXPECT_TRUE(properties.contains(*name.get<std::string>())) << json_text(tool);
        }
        const ToolRow* row = table.find(*tool.find("name")->get<std::string>(), Road::Agent);
        known += row != nullptr;
        if (!row || !row->checks_keys) continue;
        // Equal numbers together with no unknown name mean that both sides hold the same names.
        EXPECT_EQ(row->keys.size(), properties.size()) << row->name;
        EXPECT_TRUE(check_tool_arg_keys(properties, row->keys)) << row->name;
    }
    EXPECT_EQ(known, tools.size() - 3);  // the other three are for exports
    const auto reading = std::ranges::find(
        tools, "stage_read", [](const JsonValue& tool) { return *tool.find("name")->get<std::string>(); });
    EXPECT_EQ(json_text(*reading->find("inputSchema")),
              R"({"additionalProperties":false,"properties":{},"required":[],"type":"object"})");
    // The highest time is the same one that stage_frame enforces, where 86400.5 is refused.
    const JsonValue& time = *tools.back().find("inputSchema")->find("properties")->find("time");
    EXPECT_EQ(json_text(time), R"({"maximum":86400.0,"minimum":0,"type":"number"})");
    // Has to be raised by hand with every new command.
    EXPECT_EQ(operation_names().size(), 49u);
}

TEST(Keys, AreCounted) {
    // Covers the three cases: a list becomes its length at any depth, an empty one becomes 0, and
    // "keys" that isn't a list is removed without a count.
    JsonValue value = *parse_json(R"({"keys":[1,2,3],"props":{"x":{"keys":[]},"y":{"keys":1}}})");
    json_strip_keys_to_count(value);
    EXPECT_EQ(json_text(value), R"({"key_count":3,"props":{"x":{"key_count":0},"y":{}}})");
}

}  // namespace
}  // namespace app
