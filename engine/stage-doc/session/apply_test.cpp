/*
 * Runs batches of commands, written as JSON, against a small document and compares the document,
 * the error or the report that results. The fixture builds the document through the same parser
 * and apply_request that the tests use, so each test starts at revision 1 with one undo step.
 * Tests that loop over a table undo each successful batch before the next case, while refused
 * batches need no undo because they must leave the session as it was. Results are mostly flattened
 * to short texts, which lets one table hold many cases.
 */
#include "stage-doc/session/apply.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/message.h"
#include "stage-doc/command/read.h"
#include "stage-doc/records/schema.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

// Two scenes, two artboards, and a layer of every type that edits treat differently.
constexpr const char* document = R"(
{"op":"add_font","family":"Sans","path":"sans.otf"},
{"op":"add_font","family":"Serif","path":"serif.otf"},
{"op":"add_media","id":"clip","kind":"video","path":"clip.mp4"},
{"op":"add_scene","id":"one","name":"One","at":0,"duration":4,"placement":"strict","new_artboard_id":"main"},
{"op":"add_scene","id":"two","name":"Two","at":4,"duration":4,"placement":"strict","new_artboard_id":"side"},
{"op":"add_layer","id":"group","artboard":"main","name":"g","kind":{"type":"group"},"range":{"start":0,"end":4}},
{"op":"add_layer","id":"box","artboard":"main","name":"b","kind":{"type":"shape","shape":"rect"},"parent":"group",
 "range":{"start":0,"end":4}},
{"op":"add_layer","id":"title","artboard":"main","name":"t","kind":{"type":"text"},"range":{"start":0,"end":4},
 "props":{"text":{"text":"abcd"},"text.box":{"text":"fixed"},"text.width":300,"text.height":99}},
{"op":"add_layer","id":"film","artboard":"main","name":"f","kind":{"type":"media","media":"clip"},
 "range":{"start":0,"end":4}},
{"op":"add_layer","id":"inner","artboard":"main","name":"i","kind":{"type":"artboard","artboard":"side"},
 "range":{"start":0,"end":4}},
{"op":"add_layer","id":"far","artboard":"side","name":"s","kind":{"type":"solid"},"range":{"start":0,"end":4}},
{"op":"add_part","id":"shapes","layer":"box","list":"shapes","kind":"shape_group"},
{"op":"add_part","id":"curve","layer":"box","list":"shapes","kind":"shape_bezier","parent":"shapes"},
{"op":"add_part","id":"blur","layer":"box","list":"effects","kind":"gaussian_blur"},
{"op":"set_channel","path":{"target":"box","prop":"opacity"},"keys":[
 {"time":0,"value":0,"interp":{"type":"linear"}},{"time":2,"value":1,"interp":{"type":"linear"}}]},
{"op":"annotate","change":{"marker":{"id":"note","owner":"box","time":1,"duration":2,"label":"n","color":"#112233"}}})";

// GoogleTest constructs this fixture anew for each test, so sessions aren't shared between tests.
// Within one test the session is shared by all cases, and a case that isn't undone changes the
// start of the next one.
class Edits : public testing::Test {
  protected:
    // The project needs its size and the part kinds before any command can run. The whole document
    // is then applied as a single batch, which is why later checks count revisions and undo steps
    // from 1.
    Edits() {
        Project project;
        project.width = 640;
        project.height = 480;
        session = *new_edit_session(project, **part_kind_registry());
        EXPECT_EQ(apply(document), "");
    }

    // Wraps the commands, separated by commas, into a request. The second argument goes behind the
    // command list as further members of the request, so it must begin with a comma, as in
    // ,"snap":false.
    Result<EditOutcome, BatchError> run(std::string_view commands, const char* around = "") {
        // Only an adjacent pair of braces is a place to fill, so the other braces of the JSON
        // stand as they are. Inserted text isn't filled again, which lets commands contain {}
        // themselves.
        std::string text = fill(R"({"commands":[{}]{}})", commands, around);
        auto request = parse_command_request(text);
        // The fatal ASSERT macros need a function that returns void, so a text that doesn't parse
        // is only recorded here and the run goes on.
        EXPECT_TRUE(request) << text << "\n" << (request ? "" : fmt_load_error(request.error()));
        // If parsing failed, an empty request takes its place. It has no commands, so it is
        // refused and the document stays unchanged.
        return apply_request(session, request.value_or(Request()));
    }
    // Returns the error of a refused batch, or an empty text if it succeeds.
    std::string apply(std::string_view commands, const char* around = "") {
        // Keeps only the message. Tests that need the index of the failed command, the label, the
        // revision or the curve reports call run instead.
        auto outcome = run(commands, around);
        return outcome ? "" : fmt_edit_error(outcome.error().error);
    }

    // The complete written document, used to show that refused batches left no trace.
    std::string text() const { return *write_document_text(session.document()); }
    // Searches all artboards, so an ID is enough even for a copy on a new artboard.
    const DocLayer& layer(std::string_view id) const {
        const DocLayer* found = find_doc_layer(session.document().artboards, id);
        EXPECT_TRUE(found) << id;
        // The function returns a reference and can't stop the test, so an unknown ID is recorded
        // as a failure and answered with an empty layer that outlives the call.
        static const DocLayer none;
        return found ? *found : none;
    }
    // Lists the scenes in stored order as "one 0-4 two 4-8 ". Each entry ends with a space, so
    // expected texts do too.
    std::string scenes() const {
        std::string text;
        for (const DocScene& scene : session.document().scenes) {
            text += fill("{} {}-{} ", scene.id, scene.range.start, scene.range.end);
        }
        return text;
    }
    // Lists the layer IDs of one artboard in stored order. The artboard is given by its index: 0
    // is main, 1 is side, and an artboard added later follows them.
    std::string layers(size_t artboard = 0) const {
        std::string text;
        for (const LayerPtr& layer : session.document().artboards[artboard].layers) text += layer->id + " ";
        return text;
    }
    template <class T>
    std::string json(const T& value) const {
        JsonWriter out;
        write_json(out, value);
        return out.take();
    }

    EditSession session;
};

// A batch that must fail, with the code and the full message of its error. Where there are several
// commands, the earlier ones succeed and prepare the state in which the last one is refused.
struct Refused {
    const char* code;
    const char* message;
    const char* commands;
};

// Goes through the kinds of errors. Automatic IDs in the messages show that refused batches use up
// no numbers: two separate cases that add a layer without an ID both report layer-1.
TEST_F(Edits, RefuseWithTheirReason) {
    // Some limits follow from the document. Artboard main has five layers, so index 5 would append
    // and 6 is refused; the title has four characters, so a range up to 5 is too long. Times are
    // snapped before they are compared: at 30 frames a second 1.01 is frame 30.3, which becomes 1
    // second, so the range from 1 to 1.01 is empty and two keys at these times collide.
    const Refused cases[] = {
        {"not_found", "nope: 없는 대상이다", R"({"op":"remove_layer","layer":"nope"})"},
        {"not_found", "note: 없는 대상이다", R"({"op":"set_layer","layer":"note","name":"x"})"},
        {"wrong_target", "one: 레이어이(가) 아니다", R"({"op":"remove_layer","layer":"one"})"},
        {"wrong_target", "one: 그림판이(가) 아니다", R"({"op":"remove_artboard","artboard":"one"})"},
        {"wrong_target", "blur: 자식을 가질 수 있는 부품이(가) 아니다",
         R"({"op":"move_part","part":"curve","parent":"blur"})"},
        {"wrong_target", "title: 도형 레이어이(가) 아니다",
         R"({"op":"set_shape","layer":"title","shape":"rect"})"},
        {"not_found", "nope: 없는 대상이다", R"({"op":"set_layer_media","layer":"title","media":"nope"})"},
        {"wrong_target", "title: 그림판 레이어이(가) 아니다",
         R"({"op":"set_layer_artboard","layer":"title","artboard":"nope"})"},
        {"id_taken", "box: 이미 쓰는 ID다", R"({"op":"add_media","id":"box","kind":"image","path":"a.png"})"},
        {"id_taken", "note: 이미 쓰는 ID다",
         R"({"op":"add_artboard","id":"note","name":"n","width":1,"height":1})"},
        {"id_taken", "box: 이미 쓰는 ID다",
         R"({"op":"annotate","change":{"marker":{"id":"box","time":1,"label":"n","color":"#112233"}}})"},
        {"reserved_id",
         "media-3: 자동 ID 모양(scene-, board-, layer-, media-, part- 뒤에 숫자)은 직접 정할 수 없다",
         R"({"op":"add_media","id":"media-3","kind":"image","path":"a.png"})"},
        {"no_such_prop", "box: shape 레이어에는 nope 속성이 없다",
         R"({"op":"set_prop","path":{"target":"box","prop":"nope"},"value":1})"},
        {"no_such_prop", "title: 글자 범위 레이어에는 nope 속성이 없다",
         R"({"op":"set_key","path":{"target":"title","prop":"nope","sub":["chars",0,2]},"time":0,"value":1})"},
        {"no_such_part_prop", "blur: gaussian_blur 부품에는 nope 속성이 없다",
         R"({"op":"set_prop","path":{"target":"blur","prop":"nope"},"value":1})"},
        {"unknown_kind", "nope: 종류 표에 없는 부품 종류다",
         R"({"op":"add_part","layer":"box","list":"effects","kind":"nope"})"},
        {"bad_value", "far: opacity: 2은(는) 범위 0~1를 벗어난다",
         R"({"op":"set_prop","path":{"target":"far","prop":"opacity"},"value":2})"},
        {"bad_value", "project: width은(는) 1~16384이어야 한다: 0", R"({"op":"set_project","width":0})"},
        {"bad_time", "add_layer: 시각 -1초는 0~86400초 안의 유한한 수여야 한다",
         R"({"op":"add_layer","artboard":"main","name":"","kind":{"type":"solid"},"range":{"start":-1,"end":2}})"},
        {"bad_range", "set_layer_range: 구간 1~1초의 길이가 0보다 커야 한다(프레임에 맞춘 뒤)",
         R"({"op":"set_layer_range","layer":"box","range":{"start":1,"end":1.01}})"},
        {"bad_keys", "box.opacity: 키 1: 앞 키보다 뒤에 있어야 한다(이 키 1초, 앞 키 1초)",
         R"({"op":"set_channel","path":{"target":"box","prop":"opacity"},"keys":[
             {"time":1,"value":0,"interp":{"type":"hold"}},{"time":1.01,"value":1,"interp":{"type":"hold"}}]})"},
        {"cycle", "group: 부모 순환이다: group → box → group",
         R"({"op":"set_parent","layer":"group","parent":"box"})"},
        {"cycle", "box: 마스크 순환이다: box → film → box",
         R"({"op":"set_mask","layer":"film","mask":{"layer":"box"}},{"op":"set_mask","layer":"box","mask":{"layer":"film"}})"},
        {"cycle", "layer-1: 그림판 순환이다: side → main → side",
         R"({"op":"add_layer","artboard":"side","name":"","kind":{"type":"artboard","artboard":"main"},
             "range":{"start":0,"end":1}})"},
        {"cycle", "shapes: 부품 부모 순환이다: shapes → group-2 → shapes",
         R"({"op":"add_part","id":"group-2","layer":"box","list":"shapes","kind":"shape_group","parent":"shapes"},
            {"op":"move_part","part":"shapes","parent":"group-2"})"},
        {"overlap", "장면 scene-1: 장면 one과(와) 가운데(2초)에는 밀어 넣을 수 없다. 장면 경계에 넣는다",
         R"({"op":"add_scene","name":"","at":2,"duration":1,"placement":"push"})"},
        {"in_use", "side: two, inner이(가) 쓰고 있어 지울 수 없다",
         R"({"op":"remove_artboard","artboard":"side"})"},
        {"in_use", "clip: film이(가) 쓰고 있어 지울 수 없다", R"({"op":"remove_media","media":"clip"})"},
        {"in_use", "side: box이(가) 쓰고 있어 지울 수 없다",
         R"({"op":"remove_scene","scene":"two"},{"op":"remove_layer","layer":"inner"},
            {"op":"add_part","layer":"box","list":"shapes","kind":"shape_fill","id":"fill"},
            {"op":"add_part","layer":"box","list":"shapes","kind":"shape_pattern","parent":"fill",
             "props":{"image":{"text":"side"}}},
            {"op":"remove_artboard","artboard":"side"})"},
        {"in_use", "Sans: title이(가) 쓰고 있어 지울 수 없다", R"({"op":"remove_font","family":"Sans"})"},
        {"in_use", "box: 마스크로 쓰는 레이어 film이(가) 쓰고 있어 지울 수 없다",
         R"({"op":"set_mask","layer":"film","mask":{"layer":"box"}},{"op":"remove_layer","layer":"box"})"},
        {"no_key", "box.opacity: 1.01초에 키가 없다",
         R"({"op":"remove_key","path":{"target":"box","prop":"opacity"},"time":1.01})"},
        {"key_exists", "box.opacity: 2초에 이미 키가 있다",
         R"({"op":"move_key","path":{"target":"box","prop":"opacity"},"time":0,"to":2})"},
        {"keyed",
         "box.opacity: 키가 있는 속성이라 고정 값이 쓰이지 않는다. set_key로 바꾸거나 clear_channel로 키를 "
         "먼저 지운다",
         R"({"op":"set_prop","path":{"target":"box","prop":"opacity"},"value":1})"},
        {"retired_id",
         "film: 이 세션에서 지운 media 레이어의 ID라 shape 레이어에 다시 쓰지 않는다. 다른 ID를 쓴다",
         R"({"op":"remove_layer","layer":"film"},{"op":"add_layer","id":"film","artboard":"main","name":"",
             "kind":{"type":"shape","shape":"rect"},"range":{"start":0,"end":1}})"},
        {"invalid", "group: 자식 레이어가 있다(box). with_children을 참으로 하거나 자식을 먼저 옮긴다",
         R"({"op":"remove_layer","layer":"group"})"},
        {"invalid", "layer-1: index 6가 범위 0~5을 벗어난다",
         R"({"op":"add_layer","artboard":"main","name":"","kind":{"type":"solid"},"range":{"start":0,"end":1},"index":6})"},
        {"invalid", "far: 부모 box가 다른 그림판에 있다. 부모는 같은 그림판의 레이어여야 한다",
         R"({"op":"set_parent","layer":"far","parent":"box"})"},
        {"invalid", "film: gaussian_blur 부품은 shapes 목록에 넣지 않는다. effects 가운데 하나에 넣는다",
         R"({"op":"add_part","layer":"film","list":"shapes","kind":"gaussian_blur"})"},
        {"invalid", "film: shape_group 부품은 media 레이어에 붙지 않는다. shape 레이어에만 붙는다",
         R"({"op":"add_part","layer":"film","list":"shapes","kind":"shape_group"})"},
        {"invalid", "title: 글자 범위 0..5: 글이 4글자라 범위를 벗어난다",
         R"({"op":"set_key","path":{"target":"title","prop":"opacity","sub":["chars",0,5]},"time":0,"value":1})"},
        {"invalid", "box: time.speed: 키를 놓을 수 없는 속성이다. set_prop을 쓴다",
         R"({"op":"set_key","path":{"target":"box","prop":"time.speed"},"time":0,"value":1})"},
        {"invalid", "box: 경로 속성이 필요하다",
         R"({"op":"edit_vertex","path":{"target":"box","prop":"opacity"},"edit":["remove",0]})"},
        {"invalid", "layers: 서로 다른 레이어가 둘 이상 필요하다",
         R"({"op":"align_layers","layers":["box","box"],"axis":"x","mode":"min"})"},
        {"invalid", "one: 분할은 at 없이 strict로 지정하세요",
         R"({"op":"duplicate_scene","scene":"one","split_at":1,"placement":"push"})"},
        {"invalid", "annotations: 삭제할 마커가 없습니다", R"({"op":"annotate","change":{"remove":"nope"}})"},
        {"check",
         "명령을 적용한 뒤 문서 검사에서 오류가 났다: [오류] nope overlay: 프로젝트 레이어 그림판이 없다",
         R"({"op":"set_project","overlay":"nope"})"},
    };
    // Taken once before the loop, because no case may change the document.
    const std::string before = text();
    for (const auto& [code, message, commands] : cases) {
        auto outcome = run(commands);
        // Stops the whole test if a batch is accepted. There would be no error to read, and the
        // following cases would run on a changed document.
        ASSERT_FALSE(outcome) << commands;
        EXPECT_EQ(fmt_edit_error(outcome.error().error), message) << commands;
        EXPECT_EQ(edit_error_code(outcome.error().error), code) << commands;
    }
    // These three checks cover all cases together: the same document, still at the revision of the
    // setup batch, and no undo step added by a refused one.
    EXPECT_EQ(text(), before);
    EXPECT_EQ(session.revision, 1u);
    EXPECT_EQ(session.undo.size(), 1u);
}

// A batch, or the varying piece of one, that must succeed, and the text that its test then gathers
// from the session.
struct Done {
    const char* commands;
    const char* seen;
};

// Covers how the placement modes treat neighbors. Starting from one 0-4 and two 4-8, push moves
// later scenes, overwrite trims or removes what it covers, and strict is used where the scene fits
// without changing others.
TEST_F(Edits, PutScenesWhereTheyFit) {
    // Inserting 1 second at 4 with push moves two to 5-9. With overwrite, a scene at 3-4 shortens
    // one to 0-3, and a scene at 0-4 removes it. The start 8.01 snaps to 8. Removing a scene
    // leaves its gap unless close_gap is set.
    const Done cases[] = {
        {R"({"op":"add_scene","id":"new","name":"","at":4,"duration":1,"placement":"push"})",
         "one 0-4 new 4-5 two 5-9 "},
        {R"({"op":"add_scene","id":"new","name":"","at":3,"duration":1,"placement":"overwrite"})",
         "one 0-3 new 3-4 two 4-8 "},
        {R"({"op":"add_scene","id":"new","name":"","at":0,"duration":4,"placement":"overwrite"})",
         "new 0-4 two 4-8 "},
        {R"({"op":"add_scene","id":"new","name":"","at":8.01,"duration":1,"placement":"strict"})",
         "one 0-4 two 4-8 new 8-9 "},
        {R"({"op":"duplicate_scene","scene":"one","id":"new","placement":"push"})",
         "one 0-4 new 4-8 two 8-12 "},
        {R"({"op":"duplicate_scene","scene":"one","id":"new","split_at":1,"placement":"strict"})",
         "one 0-1 new 1-4 two 4-8 "},
        {R"({"op":"move_scene","scene":"one","to":8,"placement":"strict"})", "two 4-8 one 8-12 "},
        {R"({"op":"resize_scene","scene":"one","duration":2,"placement":"push"})", "one 0-2 two 2-6 "},
        {R"({"op":"resize_scene","scene":"two","duration":9,"placement":"strict"})", "one 0-4 two 4-13 "},
        {R"({"op":"remove_scene","scene":"one","close_gap":true})", "two 0-4 "},
        {R"({"op":"remove_scene","scene":"one"})", "two 4-8 "},
    };
    for (const auto& [commands, seen] : cases) {
        EXPECT_EQ(apply(commands), "");
        EXPECT_EQ(scenes(), seen) << commands;
        // Returns to the two scenes of the setup. Without it the IDs and times of the next case
        // would collide with this one, so a failed undo ends the test.
        ASSERT_TRUE(session_undo(session));
    }
}

// With ripple on, pushing 2 seconds in at 4 moves the free marker from 5 to 7. The last marker is
// already at 86400, the largest time allowed, and stays there instead of making the batch fail.
// The marker owned by box keeps its time.
TEST_F(Edits, MoveFreeMarkersWithTheScenes) {
    EXPECT_EQ(apply(R"({"op":"annotate","change":{"ripple":true}},
        {"op":"annotate","change":{"marker":{"id":"free","time":5,"duration":1,"label":"n","color":"#112233"}}},
        {"op":"annotate","change":{"marker":{"id":"last","time":86400,"label":"n","color":"#112233"}}},
        {"op":"add_scene","name":"","at":4,"duration":2,"placement":"push"})"),
              "");
    const std::vector<Marker>& markers = session.document().annotations.markers;
    EXPECT_EQ(markers[0].time, 1);  // the layer's marker
    EXPECT_EQ(markers[1].time, 7);
    EXPECT_EQ(markers[2].time, 86400);
}

// Splits scene one at 2 seconds and gives the second half its own copy of the artboard. Everything
// in the copy that refers to a layer must point to the copied layer, not to the one it came from.
TEST_F(Edits, SplitAWholeScene) {
    EXPECT_EQ(apply(R"({"op":"set_mask","layer":"film","mask":{"layer":"box"}},
        {"op":"duplicate_scene","scene":"one","id":"rest","split_at":2,"placement":"strict","copy_artboard":true})"),
              "");
    const Project& project = session.document();
    // The new half stands directly behind the first, before scene two. Its source_in of 2 makes it
    // continue at the point where the first half stops.
    const DocScene& rest = project.scenes[1];
    EXPECT_EQ(rest.source_in, 2);
    const DocArtboard& copy = project.artboards.back();
    EXPECT_EQ(rest.artboard, copy.id);
    EXPECT_EQ(copy.name, "One 사본");
    // Numbers go to the artboard first, then to the layers, the marker across the split, and the parts.
    EXPECT_EQ(copy.id, "board-1");
    // Index 2 is the copy, behind main and side. All automatic IDs draw on one counter regardless
    // of their prefix: the artboard took 1, so the five layers take 2 to 6 in the order group,
    // box, title, film, inner.
    EXPECT_EQ(layers(2), "layer-2 layer-3 layer-4 layer-5 layer-6 ");
    // The copies of film and box are layer-5 and layer-3, so the mask was redirected within the
    // copy.
    EXPECT_EQ(layer("layer-5").mask->layer, "layer-3");
    const std::vector<Marker>& markers = project.annotations.markers;
    // The marker of box ran from 1 to 3 and crosses the split at 2. The first piece keeps 1
    // second, and the second starts at 2 and belongs to the copy of box.
    ASSERT_EQ(markers.size(), 2u);
    EXPECT_EQ(markers[0].duration, 1);
    EXPECT_EQ(markers[1].id, "marker-7");
    EXPECT_EQ(markers[1].owner, "layer-3");
    EXPECT_EQ(markers[1].time, 2);
    // The three parts of box take the numbers 8 to 10, after marker-7, and the nested curve gets
    // the last one.
    EXPECT_EQ(layer("layer-3").parts.at(PartList::Shapes)[0].children[0].id, "part-10");
}

// Duplicating a group also copies its children. The given ID goes to the group only, the child
// gets an automatic one, and both stand behind the originals.
TEST_F(Edits, CopyAndMoveLayers) {
    // The index for reordering counts the list without the moved layer: once group is taken out,
    // four layers remain, so index 4 is the end. The child box isn't carried along.
    const Done cases[] = {
        {R"({"op":"duplicate_layer","layer":"group","id":"copy"})",
         "group box copy layer-1 title film inner "},
        {R"({"op":"reorder_layer","layer":"group","index":4})", "box title film inner group "},
        {R"({"op":"remove_layer","layer":"group","with_children":true})", "title film inner "},
        {R"({"op":"add_layer","id":"new","artboard":"main","name":"","kind":{"type":"solid"},
             "range":{"start":0,"end":1},"index":0})",
         "new group box title film inner "},
    };
    for (const auto& [commands, seen] : cases) {
        EXPECT_EQ(apply(commands), "");
        EXPECT_EQ(layers(), seen) << commands;
        ASSERT_TRUE(session_undo(session));
    }
    EXPECT_EQ(apply(R"({"op":"duplicate_layer","layer":"group","id":"copy2"})"), "");
    // The copied child is at place 3, behind group, box and copy2. Its parent has to be the new
    // group, or the copy would still hang on the old one.
    EXPECT_EQ(session.document().artboards[0].layers[3]->parent, "copy2");
}

// After a split, the second half must show the frame where the first one stops, so its source
// start is moved by the time played so far.
TEST_F(Edits, LetTheSecondHalfOfAClipGoOn) {
    // One second passes before the split. At media speed 2 from source 1, the rest starts at 1 + 1
    // * 2 = 3. With time.speed 3 the start is 3, and time.source_in is changed instead of the
    // media one. With a loop from 0 to 2, those 3 seconds wrap around to 1.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"media.speed":2,"media.source_in":1})", R"({"media.source_in":3.0,"media.speed":2.0})"},
        {R"({})", R"({"media.source_in":1.0})"},
        {R"({"time.speed":3})", R"({"time.source_in":3.0,"time.speed":3.0})"},
        {R"({"time.speed":3,"time.loop_start":0,"time.loop_end":2})",
         R"({"time.loop_end":2.0,"time.loop_start":0.0,"time.source_in":1.0,"time.speed":3.0})"},
    };
    for (const auto& [props, halved] : cases) {
        EXPECT_EQ(
            apply(
                fill(R"({"op":"add_layer","id":"half","artboard":"main","name":"","range":{"start":1,"end":4},
                                 "kind":{"type":"media","media":"clip"},"props":{}},
                                {"op":"duplicate_layer","layer":"half","id":"rest","split_at":2})",
                     props)),
            "");
        // The split time is on the timeline, not relative to the layer: the range 1-4 split at 2
        // gives 1-2 and 2-4.
        EXPECT_EQ(layer("half").range, (TimeRange{1, 2}));
        EXPECT_EQ(layer("rest").range, (TimeRange{2, 4}));
        EXPECT_EQ(json(layer("rest").props), halved);
        ASSERT_TRUE(session_undo(session));
    }
}

// Changing a text moves its style ranges along with the characters they cover. The title starts as
// "abcd" in every case.
TEST_F(Edits, KeepStylesOnTheirCharacters) {
    struct Case {
        const char* styles;
        const char* text;
        const char* kept;
    };
    // In "aXbcd" the X stands before the range 1-3, which shifts to 2-4. In "aXYd" the covered
    // letters are replaced and the range stays. Text added at the very start or end joins the
    // style there, so 0-1 becomes 0-2 and 3-4 becomes 3-5. Ranges left without characters
    // disappear.
    const Case cases[] = {
        {"1,3", "aXbcd", "2-4 "}, {"0,4", "ab", "0-2 "},   {"0,1 2,3", "aXcd", "0-1 2-3 "},
        {"1,3", "", ""},          {"1,3", "aXYd", "1-3 "}, {"0,1", "Xabcd", "0-2 "},
        {"3,4", "abcdX", "3-5 "}, {"0,2", "abcd", "0-2 "},
    };
    for (const auto& [styles, text, kept] : cases) {
        std::string list;
        // Each entry takes three characters and a separating space, so both ends must be single
        // digits. The last entry has no space, and the minimum keeps the removal within the rest
        // of the text.
        for (std::string_view rest = styles; !rest.empty();
             rest.remove_prefix(std::min<size_t>(rest.size(), 4))) {
            // The font size depends on the length of the list so far, which gives each range a
            // different value: the first gets 20, and a second one gets 64 because the first entry
            // is 44 characters long.
            list += fill(R"({}{"start":{},"end":{},"props":{"font.size":{}}})", list.empty() ? "" : ",",
                         rest.substr(0, 1), rest.substr(2, 1), 20 + list.size());
        }
        // Styles and text go in one batch, so the text command must already work on the styles set
        // just before it, and one undo reverts both.
        EXPECT_EQ(apply(fill(R"({"op":"set_text_styles","layer":"title","styles":[{}]},
            {"op":"set_prop","path":{"target":"title","prop":"text"},"value":{"text":"{}"}})",
                             list, text)),
                  "");
        std::string seen;
        for (const TextStyleRange& style : layer("title").text_styles)
            seen += fill("{}-{} ", style.start, style.end);
        EXPECT_EQ(seen, kept) << styles << " " << text;
        ASSERT_TRUE(session_undo(session));
    }
}

// The channel is linear from 0 at 0 seconds to 1 at 2 seconds. Inserting a key between two others
// splits that curve, and the report tells whether its shape survived and by how much it is off at
// most.
TEST_F(Edits, ReportWhatBecomesOfACurve) {
    auto reports = [&](const char* commands) {
        auto outcome = run(commands);
        EXPECT_TRUE(outcome) << commands;
        std::string text;
        for (const CurveReport& curve : outcome->curves) {
            text += fill("{} {} {} {}{}", curve.inserted ? "insert" : "remove", curve.prop, curve.time,
                         curve.kept ? "kept" : "changed",
                         curve.max_error ? fill(" by {}", *curve.max_error) : "");
        }
        EXPECT_TRUE(session_undo(session));
        return text;
    };
    // A key set at 1 without a value takes 0.5 from the curve and keeps it. The value 0.75 is off
    // by 0.25. No report comes from a key at 3, beyond the last one, from 0.01, which snaps to the
    // existing key at 0, or from removing the last key.
    const Done cases[] = {
        {R"({"op":"set_key","path":{"target":"box","prop":"opacity"},"time":1})", "insert opacity 1 kept"},
        {R"({"op":"set_key","path":{"target":"box","prop":"opacity"},"time":1,"tangent":"mirrored"})",
         "insert opacity 1 kept"},
        {R"({"op":"set_key","path":{"target":"box","prop":"opacity"},"time":1,"value":0.75})",
         "insert opacity 1 changed by 0.25"},
        {R"({"op":"set_key","path":{"target":"box","prop":"opacity"},"time":3,"value":0.75})", ""},
        {R"({"op":"set_key","path":{"target":"box","prop":"opacity"},"time":0.01,"value":0.5})", ""},
        {R"({"op":"remove_key","path":{"target":"box","prop":"opacity"},"time":2})", ""},
    };
    for (const auto& [commands, seen] : cases) EXPECT_EQ(reports(commands), seen) << commands;
}

// Covers commands that replace or move several keys of a channel at once, again starting from the
// keys 0:0 and 2:1.
TEST_F(Edits, ChangeWholeChannels) {
    constexpr const char* path = R"("path":{"target":"box","prop":"opacity"})";
    // Pasting shifts the keys so that the first lands on the given time: 5 and 6 become 1 and 2,
    // and the old key at 2 is replaced. Importing drops all old keys. CSV columns are found by
    // header name, so their order, spaces, quotes and blank rows don't matter. A moved key is
    // sorted in again.
    const Done cases[] = {
        {R"({"op":"paste_keys",{},"at":1,"keys":[{"time":5,"value":0.5,"interp":{"type":"hold"}},
             {"time":6,"value":0.25,"interp":{"type":"hold"}}]})",
         "0:0 1:0.5 2:0.25 "},
        {R"({"op":"import_keys",{},"format":"csv","data":"\ufeff value ,time\r\n\"0.5\", 0\n\n1,1\n"})",
         "0:0.5 1:1 "},
        {R"({"op":"import_keys",{},"format":"json","data":"[[0,1],{\"value\":0.5,\"time\":1}]"})",
         "0:1 1:0.5 "},
        {R"({"op":"set_channel",{},"keys":[]})", ""},
        {R"({"op":"clear_channel",{}})", ""},
        {R"({"op":"move_key",{},"time":0,"to":3})", "2:1 3:0 "},
    };
    for (const auto& [commands, seen] : cases) {
        EXPECT_EQ(apply(fill(commands, path)), "");
        std::string keys;
        // An emptied channel may be absent, so both an absent and an empty one give an empty text.
        if (const Channel* channel = layer("box").channels.get("opacity")) {
            for (const Key& key : channel->keys)
                keys += fill("{}:{} ", key.time, std::get<double>(key.value));
        }
        EXPECT_EQ(keys, seen) << commands;
        ASSERT_TRUE(session_undo(session));
    }
}

// Properties under transform_3d exist only once the layer has that record, so the same command is
// refused first and accepted after set_layer has added it.
TEST_F(Edits, ChangeThePlaceOfALayerInSpace) {
    // The places are the operation, the name below transform_3d, and further members that begin
    // with a comma.
    constexpr const char* edits = R"({"op":"{}","path":{"target":"box","prop":"transform_3d.{}"}{}})";
    const std::string put = fill(edits, "set_prop", "position.z", R"(,"value":5)");
    EXPECT_EQ(apply(put), "box: shape 레이어에는 transform_3d.position.z 속성이 없다");  // no layer has it
    EXPECT_EQ(apply(R"({"op":"set_layer","layer":"box","transform_3d":{}})"), "");
    EXPECT_EQ(apply(put), "");
    EXPECT_EQ(apply(fill(edits, "set_key", "rotation.y", R"(,"time":1,"value":60)")), "");
    // Fixed values stand directly in the record and keyed ones under channels. A key set without
    // an interp becomes linear.
    EXPECT_EQ(
        json(*layer("box").transform_3d),
        R"({"channels":{"rotation.y":{"keys":[{"time":1.0,"value":60.0,"interp":{"type":"linear"}}]}},"position.z":5.0})");
    EXPECT_EQ(apply(fill(edits, "clear_channel", "rotation.y", "")), "");
    EXPECT_EQ(apply(fill(edits, "reset_prop", "position.z", "")), "");
    // Removing the last value and channel empties the record but doesn't remove it from the layer.
    EXPECT_EQ(json(*layer("box").transform_3d), "{}");
}

// Each table is refused with a message that locates the problem, preceded by the layer it was
// meant for.
TEST_F(Edits, RefuseTablesThatAreNone) {
    // The CSV messages count the header as record 0 and bytes from 0, so with the 11 bytes of
    // "time,value\n" the first data row is record 1 at byte 11. The message about times counts
    // data rows from 1. A row only 0.0000005 seconds after the previous one is refused as well.
    const std::pair<const char*, const char*> cases[] = {
        {R"("csv","data":"")", "키로 만들 행이 없다"},
        {R"("csv","data":"time,value\n")", "키로 만들 행이 없다"},
        {R"("csv","data":"time,value\n0,1\n0.0000005,2")",
         "데이터 2번째 행의 시간 순서 또는 값이 잘못되었다"},
        {R"("csv","data":"time,value\n0,1,2")",
         "CSV error: record 1 (line: 2, byte: 11): found record with 3 fields, but the previous record has 2 "
         "fields"},
        {R"("csv","data":"time,note\n0,1")",
         "CSV deserialize error: record 1 (line: 2, byte: 10): unknown field `note`, expected `time` or "
         "`value`"},
        {R"("csv","data":"time\n0")",
         "CSV deserialize error: record 1 (line: 2, byte: 5): missing field `value`"},
        {R"("json","data":"[[0]]")",
         "invalid length 1, expected struct Row with 2 elements at line 1 column 4"},
        {R"("json","data":"{}")", "invalid type: map, expected a sequence at line 1 column 1"},
    };
    for (const auto& [data, message] : cases) {
        std::string command =
            fill(R"({"op":"import_keys","path":{"target":"box","prop":"opacity"},"format":{}})", data);
        EXPECT_EQ(apply(command), fill("box: {}", message)) << data;
    }
}

// The path has three points on a straight line at x 0, 3 and 6. It is set once before the loop, so
// each undo returns to it and not to the setup document.
TEST_F(Edits, ChangeVerticesOfPaths) {
    EXPECT_EQ(
        apply(R"({"op":"set_prop","path":{"target":"curve","prop":"path"},"value":{"closed":false,"points":[
        [[0,0],[0,0],[0,0]],[[3,0],[0,0],[0,0]],[[6,0],[0,0],[0,0]]]}})"),
        "");
    // Bending pulls the middle of the first segment from 1.5,0 to 1.5,3. The handles are offsets
    // from their points, so the control points are 0,0 then 1,4 then 2,4 then 3,0, and at t 0.5
    // they give y = (3 * 4 + 3 * 4) / 8 = 3.
    const Done cases[] = {
        {R"({"type":"insert","index":0,"t":0.5})", "0,0 1.5,0 3,0 6,0 "},
        {R"({"type":"remove","index":1})", "0,0 6,0 "},
        {R"({"type":"move","index":2,"pos":[7,8]})", "0,0 3,0 7,8 "},
        {R"({"type":"bend","index":0,"t":0.5,"pos":[1.5,3]})", "0,0>1,4 3,0<-1,4 6,0 "},
    };
    for (const auto& [edit, seen] : cases) {
        EXPECT_EQ(
            apply(fill(R"({"op":"edit_vertex","path":{"target":"curve","prop":"path"},"edit":{}})", edit)),
            "");
        const Part* curve = find_part(session.document().artboards, "curve");
        std::string points;
        for (const PathPoint& point : std::get<PathValue>(*curve->props.get("path")).points) {
            points += fill("{},{}", point.pos.x, point.pos.y);
            // Handles are printed only if they aren't zero, the incoming one behind < and the
            // outgoing one behind >.
            if (point.handle_in != Point()) points += fill("<{},{}", point.handle_in.x, point.handle_in.y);
            if (point.handle_out != Point()) points += fill(">{},{}", point.handle_out.x, point.handle_out.y);
            points += " ";
        }
        EXPECT_EQ(points, seen) << edit;
        ASSERT_TRUE(session_undo(session));
    }
    auto refused = [&](const char* edit) {
        return apply(fill(R"({"op":"edit_vertex","path":{"target":"curve","prop":"path"},"edit":{}})", edit));
    };
    // An open path of three points has only the segments 0 and 1. The parameter must lie strictly
    // inside the segment, so 1 is refused, since that is the next point itself.
    EXPECT_EQ(refused(R"(["insert",2,0.5])"), "curve: 도형 입력 오류: 경로 구간 번호");
    EXPECT_EQ(refused(R"(["insert",0,1])"), "curve: 도형 입력 오류: 구간 내부의 매개변수가 필요하다");
    EXPECT_EQ(refused(R"(["move",3,[0,0]])"), "curve: 없는 정점 번호");
    EXPECT_EQ(refused(R"(["move",0,[2e9,0]])"), "curve: 정점 좌표가 범위를 벗어난다");
}

// Three layers stand at 0 and inner at 90. The center is the middle between the extremes, 45, not
// the mean of 22.5, and distributing spaces the four layers evenly by 90 / 3 = 30.
TEST_F(Edits, BringLayersIntoLine) {
    const Done cases[] = {{"min", "0 0 0 0 "},
                          {"center", "45 45 45 45 "},
                          {"max", "90 90 90 90 "},
                          {"distribute", "0 30 60 90 "}};
    for (const auto& [mode, seen] : cases) {
        EXPECT_EQ(apply(fill(R"({"op":"set_prop","path":{"target":"inner","prop":"position.x"},"value":90},
            {"op":"align_layers","layers":["group","title","film","inner"],"axis":"x","mode":"{}"})",
                             mode)),
                  "");
        std::string positions;
        for (const char* id : {"group", "title", "film", "inner"}) {
            const PropValue* x = layer(id).props.get("position.x");
            // A layer whose position was not written has no such property, which counts as 0.
            positions += fill("{} ", x ? std::get<double>(*x) : 0.0);
        }
        EXPECT_EQ(positions, seen);
        ASSERT_TRUE(session_undo(session));
    }
}

TEST_F(Edits, MoveParts) {
    // Prints a part list as nested text, such as "shapes(curve())", so that order and depth are
    // compared together. A list that the layer no longer has gives an empty text.
    auto ids = [&](PartList list) {
        std::string text;
        // The lambda receives itself as an argument in order to recurse, and its return type is
        // written out because it can't be deduced while the body already calls it.
        auto add = [&](auto& self, const std::vector<Part>& parts) -> void {
            for (const Part& part : parts) {
                text += part.id + "(";
                self(self, part.children);
                text += ")";
            }
        };
        auto parts = layer("box").parts.find(list);
        if (parts != layer("box").parts.end()) add(add, parts->second);
        return text;
    };
    // A null parent moves a part to the top of the list. As with layers, a copy's given ID goes to
    // the outer part and its child gets an automatic one.
    const Done cases[] = {
        {R"({"op":"move_part","part":"curve","parent":null,"index":0})", "curve()shapes()"},
        {R"({"op":"duplicate_part","part":"shapes","id":"copy"})", "shapes(curve())copy(part-1())"},
        {R"({"op":"remove_part","part":"curve"})", "shapes()"},
        {R"({"op":"add_part","id":"new","layer":"box","list":"shapes","kind":"shape_group","parent":"shapes","index":0})",
         "shapes(new()curve())"},
        {R"({"op":"remove_part","part":"shapes","with_children":true})", ""},
    };
    for (const auto& [commands, seen] : cases) {
        EXPECT_EQ(apply(commands), "");
        EXPECT_EQ(ids(PartList::Shapes), seen) << commands;
        ASSERT_TRUE(session_undo(session));
    }
}

// Covers what surrounds a batch: its label, the revision, the undo steps, and the index of the
// command that failed.
TEST_F(Edits, MakeOneStepOfABatch) {
    const char* rename = R"({"op":"set_layer","layer":"box","name":"new"})";
    auto outcome = run(std::string(rename) + "," + rename + "," + rename);
    ASSERT_TRUE(outcome);
    // Without a label, the batch is named after its first command and the number of the others.
    EXPECT_EQ(outcome->label, "set_layer 외 2개");
    EXPECT_EQ(outcome->revision, 2u);
    EXPECT_EQ(session.undo.size(), 2u);

    // An empty label changes nothing.
    outcome = run(rename, R"(,"label":"")");
    // An empty label that is given is kept, since only an absent one is replaced by the command
    // name. The layer already has the name "new", so nothing changes and the revision stays at 2.
    EXPECT_EQ(outcome->label, "");
    EXPECT_EQ(outcome->revision, 2u);

    auto failed = run(std::string(rename) + R"(,{"op":"remove_layer","layer":"nope"})");
    // The index counts from 0, so the second command is 1. A stale revision is noticed before any
    // command runs and has no index.
    EXPECT_EQ(failed.error().index, 1u);
    auto stale = run(rename, R"(,"base_revision":1)");
    EXPECT_EQ(fmt_edit_error(stale.error().error), "개정 1을(를) 보고 만든 명령인데 문서는 이미 개정 2이다");
    EXPECT_EQ(stale.error().index, std::nullopt);
    EXPECT_EQ(apply(""), "명령이 하나도 없다");
}

// Both ends of a loop must exist together, with the end after the start. Neighboring commands for
// the loop of one layer are checked only after the last of them, which lets a batch set or remove
// both ends.
TEST_F(Edits, MakeAndRemoveLoops) {
    const auto end = [](const char* op, const char* which, const char* value) {
        return fill(R"({"op":"{}","path":{"target":"box","prop":"time.loop_{}"}{}})", op, which, value);
    };
    const std::string start = end("set_prop", "start", R"(,"value":1)");
    const std::string loop = start + "," + end("set_prop", "end", R"(,"value":2)");
    EXPECT_THAT(apply(start), ::testing::HasSubstr("반복 시작과 끝을 함께 적고"));
    // Delaying the check doesn't drop it: a loop from 1 to 1 is still refused after its second
    // command.
    EXPECT_THAT(apply(start + "," + end("set_prop", "end", R"(,"value":1)")),
                ::testing::HasSubstr("반복 시작과 끝을"));
    EXPECT_EQ(apply(loop), "");
    // Works on the loop that was just made. The refused removal of one end leaves the loop whole,
    // so the next batch can remove both ends.
    EXPECT_THAT(apply(end("reset_prop", "end", "")), ::testing::HasSubstr("반복 시작과 끝을 함께 적고"));
    EXPECT_EQ(apply(end("reset_prop", "start", "") + "," + end("reset_prop", "end", "")), "");
}

TEST_F(Edits, SnapTimesToFrames) {
    const char* move = R"({"op":"set_layer_range","layer":"box","range":{"start":0.05,"end":4.05}})";
    EXPECT_EQ(apply(move), "");
    // At 30 frames a second, 0.05 is frame 1.5 and 4.05 is frame 121.5. Both halves round up, to 2
    // and 122.
    EXPECT_EQ(layer("box").range, (TimeRange{2.0 / 30, 122.0 / 30}));
    // The marker of box moves with the start of its layer, by 2 / 30 from 1. The sum isn't exact
    // in floating point, so the check allows a small difference.
    EXPECT_NEAR(session.document().annotations.markers[0].time, 1 + 2.0 / 30, 1e-9);
    EXPECT_EQ(apply(move, R"(,"snap":false)"), "");
    EXPECT_EQ(layer("box").range.start, 0.05);
}

// A lock on a group also holds for its child layers and their parts. The message names the refused
// target first and then the layer that carries the lock.
TEST_F(Edits, KeepLockedLayersAsTheyAre) {
    EXPECT_EQ(apply(R"({"op":"set_locked","layer":"group","locked":true})"), "");
    // The film isn't locked itself, but it can't be put under the locked box. The value 1 doesn't
    // suit a path, yet the lock is what gets reported, so it is checked first.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"op":"set_layer","layer":"box","name":"x"})", "box"},
        {R"({"op":"set_part","part":"blur","enabled":false})", "blur"},
        {R"({"op":"set_prop","path":{"target":"curve","prop":"path"},"value":1})", "curve"},
        {R"({"op":"set_parent","layer":"film","parent":"box"})", "box"},
    };
    for (const auto& [commands, target] : cases) {
        EXPECT_EQ(apply(commands), fill("{}: 잠긴 레이어라 고칠 수 없다(잠근 레이어: group)", target));
    }
    // Each command sees the effect of those before it in the batch, so unlocking first makes the
    // rename possible.
    EXPECT_EQ(
        apply(
            R"({"op":"set_locked","layer":"group","locked":false},{"op":"set_layer","layer":"box","name":"x"})"),
        "");
    // The group is unlocked by now, and box gets a lock of its own. Removing the group with its
    // children must still stop at the locked child.
    EXPECT_EQ(apply(R"({"op":"set_locked","layer":"box","locked":true},)"
                    R"({"op":"remove_layer","layer":"group","with_children":true})"),
              "box: 잠긴 레이어라 고칠 수 없다(잠근 레이어: box)");
}

}  // namespace
}  // namespace stage
