// Tests the edits that agents make to scenes.
#include <gmock/gmock.h>

#include "base/json/member.h"
#include "base/message.h"
#include "composition/ai_node.h"
#include "composition/clips.h"
#include "composition/locks.h"
#include "composition/module_check.h"
#include "composition/screens.h"
#include "composition/slots.h"
#include "composition/summary.h"
#include "composition/upsert.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

JsonValue json(std::string_view text) {
    return parse_json(text).value();
}
// Returns the blank scene with these clips.
EditorScene scene(std::string_view clips = "[]") {
    EditorScene made = {.composition = blank_composition()};
    (*made.composition.get<JsonValue::Object>())["tracks"] = json(clips);
    return made;
}
// Returns the ids in the order of the list, so that the tests also see where a clip was put.
std::vector<std::string> ids(const EditorScene& scene) {
    std::vector<std::string> found;
    for (const JsonValue& clip : list_at(scene.composition, {"tracks"}))
        found.emplace_back(text_at(clip, {"id"}));
    return found;
}
// Returns one member of the answer as JSON text. A failed edit gives its message instead, so a
// mismatch shows why it failed. The member must exist if the edit succeeds, since its pointer is
// followed unchecked.
std::string text(const EditAnswer& answer, std::string_view member) {
    return answer ? json_text(*answer->get(member)) : answer.error();
}

}  // namespace

TEST(ClipEdits, CopiesAndDeletes) {
    EditorScene open = scene(R"([{"id":"tr-5"},{"id":"a","label":"Hero","mine":1}])");
    // The time must wrap round to 5 here, which is the number of the clip that is already there.
    const auto copied = duplicate_clip(open, "a", (1 << 24) + 5);
    EXPECT_THAT(ids(open), ElementsAre("tr-5", "a", "tr-6"));  // the first name made from the time was taken
    EXPECT_EQ(text(copied, "duplicated_node"), R"x({"id":"tr-6","label":"Hero (Copy)","mine":1})x");
    EXPECT_EQ(open.view.selected_track_id, "tr-6");

    // The copy is selected by now. Deleting another clip leaves the selection alone, and only
    // deleting the copy itself clears it.
    ASSERT_TRUE(delete_clip(open, "a"));
    EXPECT_EQ(open.view.selected_track_id, "tr-6");
    ASSERT_TRUE(delete_clip(open, "tr-6"));
    EXPECT_EQ(open.view.selected_track_id, std::nullopt);
    EXPECT_EQ(delete_clip(open, "a").error(), "삭제할 노드 'a' 를 찾지 못했어요");
}

// The film and its sound share the link_id "1". The audio clip with the link_id "2" has to stay.
TEST(ClipEdits, TheSoundOfAFilmGoesWithItsPicture) {
    EditorScene open = scene(R"([{"id":"film","kind":"media","link_id":"1"},
        {"id":"sound","kind":"audio","link_id":"1"},{"id":"other","kind":"audio","link_id":"2"},
        {"id":"music","kind":"audio"},{"id":"photo","kind":"media"}])");
    EXPECT_EQ(text(delete_clip(open, "film"), "deleted_sound_ids"), R"(["sound"])");
    // `photo` and `music` both lack a link_id. Two missing ones must not count as the same link,
    // or the music would go with the photo.
    ASSERT_TRUE(delete_clip(open, "photo"));
    EXPECT_THAT(ids(open), ElementsAre("other", "music"));
}

TEST(ClipEdits, MergesKeysByFrameAndProperty) {
    const std::string_view clip =
        R"([{"id":"a","keyframes":[{"frame":30,"prop":"x","value":0.5,"bezier":[0,0,1,1]},{"frame":10,"prop":"y"}]}])";
    EditorScene open = scene(clip);
    // "MERGE" is neither "replace" nor "clear", so the keys are merged. The given key for x at
    // frame 30 replaces the old one whole: its curve becomes the default one, not the old
    // [0,0,1,1]. Of the two keys for z at frame 10 the later one wins, and its empty curve is
    // kept.
    const auto merged = set_clip_keyframes(
        open, "a", "MERGE",
        *json(R"([{"frame":30,"prop":"x","value":1},{"frame":10,"prop":"z","value":2,"bezier":[]},
                  {"frame":10,"prop":"z","value":3,"bezier":[]}])")
             .get<JsonValue::Array>());
    // The keys come out sorted by frame, although the clip held frame 30 first. The untouched key
    // for y gets no value or curve added.
    EXPECT_EQ(text(merged, "keyframes"),
              R"([{"frame":10,"prop":"y"},{"bezier":[],"frame":10,"prop":"z","value":3.0},)"
              R"({"bezier":[0.16,1.0,0.3,1.0],"frame":30,"prop":"x","value":1.0}])");
    // Replacing stores the list as it is given, even an element that is no key. Clearing ignores
    // the list.
    EXPECT_EQ(text(set_clip_keyframes(open, "a", "replace", {5}), "keyframes"), "[5]");
    EXPECT_EQ(text(set_clip_keyframes(open, "a", "clear", {5}), "keyframe_count"), "0");
}

TEST(ClipEdits, WhatTwoChangedIsJoined) {
    const JsonValue before = json(R"({"label":"a","end":9,"old":1,"params":{"text":"","color":"red"}})"),
                    now = json(R"({"label":"a","end":20,"old":1,"params":{"text":"typed","color":"red"}})"),
                    after = json(R"({"label":"b","end":9,"new":2,"params":{"text":"","color":"blue"}})");
    // Only the edit changed `label`, `color`, `old` and `new`, and only the other side changed
    // `end` and `text`. Both changed `params`, so it has to be merged member by member; taking it
    // whole from either side would lose "typed" or "blue".
    EXPECT_EQ(join_members(now, before, after),
              json(R"({"label":"b","end":20,"new":2,"params":{"text":"typed","color":"blue"}})"));
}

TEST(ClipEdits, LocksHoldClipsAndWhatIsLinkedToThem) {
    // `sound` is locked and `film` is linked to it, so the lock holds both. `a` is free, and no
    // case below keeps it.
    const std::string_view before =
        R"([{"id":"film","link_id":"1","end_frame":9},{"id":"sound","link_id":"1","locked":true,"x":54.0},{"id":"a"}])";
    const struct {
        std::string_view after;
        bool may;
    } cases[] = {
        {R"([{"id":"film","link_id":"1","end_frame":9,"mine":1},{"id":"sound","link_id":"1","locked":true,"x":54}])",
         true},
        {R"([{"id":"film","link_id":"1","end_frame":9},{"id":"sound","link_id":"1","locked":true,"x":5}])",
         false},
        {R"([{"id":"film","link_id":"1","end_frame":8},{"id":"sound","link_id":"1","locked":true,"x":54}])",
         false},
        {R"([{"id":"sound","link_id":"1","locked":true,"x":54}])", false},
        {R"([{"id":"film","link_id":"1","end_frame":9}])", false},
        {R"([{"id":"sound","link_id":"1","locked":false,"x":5}])", true}};
    // A held clip may gain a member such as `mine`, and 54 is the same place as 54.0. Moving the
    // locked clip, shortening its linked film or removing either of them is refused. In the last
    // case the lock is opened in the same edit, which frees both clips.
    for (const auto& [after, may] : cases) {
        const auto checked = check_locks(scene(before).composition, scene(after).composition);
        // The message names the locked clip even if it is the film that was changed. `sound` has
        // no label, so its id is shown.
        EXPECT_EQ(checked ? "" : checked.error(),
                  may ? "" : "“sound” 클립이 잠겨 있습니다. 먼저 잠금을 푸세요")
            << after;
    }
}

TEST(ClipEdits, ASlotStaysInThePicture) {
    EditorScene open = scene();
    // The time 255 becomes the "ff" of the id.
    const auto made = add_wireframe_slot(
        open, json(R"({"start_frame":500,"end_frame":400,"x_pct":120,"w_pct":1,"slot_title":"T"})"), 255);
    EXPECT_EQ(text_at(*made, {"track", "id"}), "wf-slot-ff");
    // The given end of 400 lies before the start, so the slot gets 15 frames: 500 + 15 = 515.
    EXPECT_EQ(whole_at(*made, {"track", "end_frame"}), 515);
    // The x of 120 is brought down to 95 and the width of 1 up to 4. The y and the height weren't
    // given and keep the defaults of WireframeSlot.
    EXPECT_EQ(json_text(json_at(*made, {"track", "gizmo_bounds"})),
              R"({"hPct":36.0,"wPct":4.0,"xPct":95.0,"yPct":16.0})");
    // Adding 15 frames to the largest int64_t would overflow. The edit has to give an answer all
    // the same.
    EXPECT_TRUE(add_wireframe_slot(open, json(R"({"start_frame":9223372036854775807})"), 1));
}

TEST(ClipEdits, AModuleTakesThePlaceOfItsSlot) {
    EditorScene open = scene();  // 1080 x 1920
    const auto slot = add_wireframe_slot(
        open, json(R"({"slot_title":"Buy","x_pct":30,"y_pct":60,"w_pct":40,"h_pct":20})"), 1);
    const JsonValue::Array modules = {json(R"({"id":"button","kind":"ui-component"})")};
    // Settles the bounds first and then stores the clip, so that position and box agree. Returns
    // the stored clip, or the message as a JSON string if the edit was refused.
    const auto edit = [&](std::string_view args) {
        const JsonValue settled = settle_bounds(open.composition, json(args));
        const auto answer = upsert_clip(open, {.args = settled, .modules = modules});
        return answer ? json_at(*answer, {"node"}) : JsonValue(answer.error());
    };
    // The two are initialized in this order, so the slot has already been moved when the module
    // takes its place.
    const JsonValue moved = edit(R"({"track_id":"wf-slot-1","transform":{"x":54}})"),
                    button =
                        edit(R"({"track_id":"wf-slot-1","module_id":"button","params":{"label":"Now"}})");
    // The label of the slot survives because the edit gives none, but its params give way to those
    // of the button.
    EXPECT_EQ(text_at(button, {"label"}), "Buy");
    EXPECT_EQ(json_text(json_at(button, {"params"})), R"({"label":"Now"})");
    // The box began at 30 percent. Moving it by 54 of 1080 pixels adds 5, which makes 35.
    EXPECT_EQ(json_text(json_at(button, {"gizmo_bounds"})),
              R"({"hPct":20.0,"wPct":40.0,"xPct":35.0,"yPct":60.0})");
    // The position is the distance between the centres of box and picture. Across, 35 + 40 / 2 =
    // 55 percent is 5 beyond the middle, or 54 pixels. Down, 60 + 20 / 2 = 70 percent is 20 beyond
    // it, or 384 of 1920 pixels.
    EXPECT_EQ(json_text(json_at(button, {"transform"})),
              R"({"heightPct":20.0,"scaleX":1,"scaleY":1,"widthPct":40.0,"x":54.0,"y":384.0})");
    // An x of -54 puts the centre at 45 percent, so the left edge of the box, which is 40 wide, is
    // seen at 25.
    const JsonValue dragged = edit(R"({"track_id":"wf-slot-1","transform":{"x":-54}})");
    EXPECT_EQ(json_text(json_at(with_seen_bounds(open.composition, dragged), {"gizmo_bounds"})),
              R"({"hPct":20.0,"wPct":40.0,"xPct":25.0,"yPct":60.0})");
    // The transform of this clip has no position from which a box could be worked out. The clip
    // has to come back unchanged, with its bounds not even rounded.
    const JsonValue still = json(R"({"gizmo_bounds":{"xPct":1.2345},"transform":{"opacity":0.5}})");
    EXPECT_EQ(with_seen_bounds(open.composition, still), still);

    // Only the width of the box is given. The height becomes 100 and the left edge 0, so the
    // centre lies at 25 percent, and 25 percent of 1080 to the left of the middle is -270. The
    // given y of 7 wins over the one that the box would yield.
    const JsonValue other =
        edit(R"({"module_id":"button","gizmo_bounds":{"wPct":50},"transform":{"y":7,"rotation":9}})");
    EXPECT_EQ(json_text(json_at(other, {"transform"})),
              R"({"heightPct":100.0,"rotation":9,"scaleX":1,"scaleY":1,"widthPct":50.0,"x":-270.0,"y":7})");
}

TEST(Screens, TheFirstBeginsTheFilm) {
    EditorScene empty = scene("[]");
    // Without a list of screens there is no last one to follow, so the new screen starts at 0 and
    // its 90 frames become the length of the film.
    empty.composition.get<JsonValue::Object>()->erase("screens");
    const auto made = add_screen(empty, json(R"({"duration_frames":90})"), 7);
    EXPECT_EQ(whole_at(*made, {"screen", "start_frame"}), 0);
    EXPECT_EQ(whole_at(empty.composition, {"total_frames"}), 90);
}

TEST(Screens, ANewOneFollowsTheLast) {
    // All three clips end close to frame 540, where the new screen will begin. They differ in
    // layer and in how close they come.
    EditorScene open = scene(
        R"([{"id":"near","layer":0,"end_frame":536},{"id":"early","layer":0,"end_frame":534},{"id":"up","layer":1,"end_frame":540}])");
    (*open.composition.get<JsonValue::Object>())["fps"] = 30;
    // 90.5 isn't a whole number, so the screen gets 180 frames instead, from 540 to 720. At 30
    // frames per second that is 18 to 24 seconds, as the notes say.
    const auto made = add_screen(open, json(R"({"duration_frames":90.5})"), 7);
    EXPECT_EQ(text(made, "screen"),
              R"({"accent":"#71717a","end_frame":720,"id":"screen-7","layout_preset":"3d-showcase",)"
              R"("name":"Screen 02 · 3d-showcase","notes":"18.0s ~ 24.0s","role":"Wireframe Architecture",)"
              R"("start_frame":540,"transition_out":"match-cut-flip"})");
    EXPECT_THAT(ids(open), ElementsAre("near", "early", "up", "wf-7-0", "wf-7-1", "wf-7-2"));
    const JsonValue::Array& clips = list_at(open.composition, {"tracks"});
    // `near` is on layer 0 and ends 4 frames before the new screen, so it is stretched to cover
    // it. `early` falls 6 frames short and `up` is on another layer, so both keep their ends.
    EXPECT_EQ(whole_at(clips[0], {"end_frame"}), 720);
    EXPECT_EQ(whole_at(clips[1], {"end_frame"}), 534);
    EXPECT_EQ(whole_at(clips[2], {"end_frame"}), 540);
    EXPECT_EQ(text_at(clips[3], {"label"}), "[S2] Chapter Pill Header");

    // The same time again: screen-7 is taken, so this one becomes screen-8. The layout "custom"
    // brings no wireframe clips.
    EXPECT_EQ(text(add_screen(open, json(R"({"layout_preset":"custom"})"), 7), "created_wireframe_track_ids"),
              "[]");
    EXPECT_EQ(update_screen(open, "x", {}).error(), "화면 'x' 를 찾지 못했어요");
    // The start isn't given, so the stored 540 is checked against the new end.
    EXPECT_EQ(update_screen(open, "screen-7", json(R"({"end_frame":100})")).error(),
              "화면의 구간이 올바르지 않아요 (540~100)");
    // The three wireframe clips that came with the screen go with it.
    ASSERT_TRUE(delete_screen(open, "screen-7"));
    EXPECT_THAT(ids(open), ElementsAre("near", "early", "up"));
    // An unknown id is no error as long as more than one screen is left. Nothing is removed.
    EXPECT_TRUE(delete_screen(open, "screen-9"));
    EXPECT_EQ(list_at(open.composition, {"screens"}).size(), 2u);
    ASSERT_TRUE(delete_screen(open, "screen-8"));
    // With a single screen left, the rule that one must stay is checked before the id, so even an
    // unknown id gets this message.
    EXPECT_EQ(delete_screen(open, "x").error(), "최소 1개의 화면 Artboard는 유지해야 합니다");
}

TEST(SceneSummary, ListsWhatPlaysAndWhatIsNamed) {
    // The clips are incomplete or have members of wrong types, such as a number for `muted` and an
    // object for `keyframes`. The summary has to cope with them.
    EditorScene open = scene(
        R"([{"id":"hero-1","layer":2,"start_frame":270,"end_frame":540},{"id":"b","label":"Three.js Hero Rig","start_frame":265,"end_frame":300},
            {"id":"back","module_id":"HERO","layer":0,"muted":1,"keyframes":{}},{"id":"c","start_frame":0,"end_frame":120.0}])");
    (*open.composition.get<JsonValue::Object>())["screens"] =
        json(R"([{"id":"s","end_frame":270},{"id":"t"}])");
    const struct {
        SceneFilter filter;
        // Screen "s" covers the frames up to 270. `hero-1` starts at 270 and is left out, while
        // `b` overlaps by 5 frames. The end 120.0 of `c` isn't taken as 120, or `c` would be
        // listed too. Spaces round the id don't matter but case does: "S" names no screen, and
        // everything is listed. A query ignores case and finds ids, labels and module ids. If both
        // filters are given, both must match.
        std::vector<std::string> ids;
    } cases[] = {{{}, {"hero-1", "b", "back", "c"}},
                 {{.screen = " s "}, {"b", "back"}},
                 {{.screen = "S"}, {"hero-1", "b", "back", "c"}},
                 {{.query = " hErO"}, {"hero-1", "b", "back"}},
                 {{.screen = "s", .query = "rig"}, {"b"}}};
    for (const auto& [filter, wanted] : cases) {
        const JsonValue summary = scene_summary(open.composition, open.view, filter);
        std::vector<std::string> found;
        for (const JsonValue& row : list_at(summary, {"nodes"})) found.emplace_back(text_at(row, {"id"}));
        EXPECT_EQ(found, wanted);
        // The filter thins out the clips but not the screens.
        EXPECT_EQ(list_at(summary, {"screens"}).size(), 2);
    }
}

class Upsert : public testing::Test {
  protected:
    // Edits the scene of the test at the time 9, so a new clip is called tr-9. Without `elements`
    // the edit gets nullptr, which is not the same as "[]", a page that knows of no elements.
    EditAnswer put(std::string_view args, std::string_view elements = "") {
        const JsonValue given = json(args), told = elements.empty() ? JsonValue() : json(elements);
        return upsert_clip(open, {given, modules, elements.empty() ? nullptr : &told, 9});
    }
    // The schema declares `a` and `size`, `b` has only a default, and `hidden` is known only from
    // the code. The tests of ignored params depend on these differences.
    const JsonValue::Array modules =
        *json(R"([{"id":"m","kind":"camera","title":"Title","default_params":{"a":0,"b":2},
        "params_schema":[{"key":"a"},{"key":"size","field_type":"number"}],"code_js":"params.hidden"}])")
             .get<JsonValue::Array>();
    EditorScene open = scene();
};

TEST_F(Upsert, AddsAClipOfItsModule) {
    // What the edit leaves out is filled in: the label from the title of the module, the kind from
    // the module, and `b` from its defaults, while the given `a` wins over its default.
    EXPECT_EQ(text(put(R"({"module_id":"m","params":{"a":1}})"), "node"),
              R"({"end_frame":540,"force_wireframe":false,"gizmo_bounds":null,"id":"tr-9","keyframes":[],)"
              R"("kind":"camera","label":"Title","layer":90,"locked":false,"module_id":"m","muted":false,)"
              R"("params":{"a":1,"b":2},"solo":false,"start_frame":0,"transform":{}})");
    EXPECT_EQ(open.view.selected_track_id, "tr-9");
    EXPECT_EQ(put("{}").error(), "새 노드를 추가할 때는 module_id 가 필수입니다");
    EXPECT_THAT(put(R"({"track_id":"gone","label":"b"})").error(), HasSubstr("\n'gone' 클립은 없어요"));
    // The module is unknown, but that is allowed for media. The clip doesn't exist either, so it
    // is added under the given id without its spaces.
    EXPECT_TRUE(put(R"({"module_id":"x","kind":"media","track_id":" own "})"));
    EXPECT_THAT(ids(open), ElementsAre("tr-9", "own"));
    EXPECT_THAT(put(R"({"module_id":"x"})").error(), HasSubstr("없는 효과예요: x."));
    // An empty module_id counts as an unknown effect, not as a missing one, so the message differs
    // from that for "{}".
    EXPECT_THAT(put(R"({"module_id":""})").error(), HasSubstr("없는 효과예요: ."));
}

TEST_F(Upsert, StoresNothingThatWouldNotBeShown) {
    open = scene(R"([{"id":"a","module_id":"old","kind":"three-3d","start_frame":0,"end_frame":9}])");
    EXPECT_EQ(text(put(R"({"track_id":"a","label":"b"})"), "ok"),
              "true");  // its module may have been deleted
    // Keeping an unknown module is fine, but switching to one is refused.
    EXPECT_THAT(put(R"({"track_id":"a","module_id":"gone"})").error(), HasSubstr("없는 효과예요: gone."));
    EXPECT_EQ(text_at(*put(R"({"track_id":"a","module_id":"m"})"), {"node", "kind"}), "camera");
    // The module decides the kind, so the given one has no effect.
    EXPECT_EQ(text_at(*put(R"({"track_id":"a","kind":"ui-component"})"), {"node", "kind"}), "camera");
    // The clip has 9 frames. The key at 5 lies inside it and the one at 50 doesn't, so the warning
    // counts one key.
    EXPECT_THAT(text(put(R"({"track_id":"a","keyframes":[{"frame":5},{"frame":50}]})"), "warning"),
                HasSubstr("키 1개가"));
}

TEST_F(Upsert, PatchesWhatIsGiven) {
    open = scene(
        R"([{"id":"a","module_id":"m","muted":true,"layer":3,"params":{"a":0,"b":2},"transform":{"x":0,"y":5}}])");
    // The layer of 1.5 isn't whole, so 3 stays. `b` and `y` aren't mentioned and survive, because
    // params and transform are merged.
    EXPECT_EQ(
        text(put(R"({"track_id":" a ","muted":false,"layer":1.5,"params":{"a":1},"transform":{"x":10}})"),
             "node"),
        R"({"id":"a","layer":3,"module_id":"m","muted":false,"params":{"a":1,"b":2},"transform":{"x":10,"y":5}})");
    // Now the params are replaced, so `a` and `b` go. Both new ones are stored, but the warning
    // names only `wrong`, since the code of the module reads `hidden`.
    const auto warned = put(R"({"track_id":"a","replace_params":true,"params":{"hidden":1,"wrong":2}})");
    EXPECT_EQ(json_text(json_at(*warned, {"node", "params"})), R"({"hidden":1,"wrong":2})");
    EXPECT_THAT(text(warned, "warning"), HasSubstr(R"("ignored_params":["wrong"])"));
    EXPECT_THAT(text(warned, "warning"), HasSubstr(R"("valid_params":["a","size","b"])"));
}

// Otherwise agents report a value that the film never shows.
TEST_F(Upsert, TellsThatKeysHideAValue) {
    open = scene(
        R"([{"id":"a","module_id":"m","start_frame":0,"end_frame":9,"keyframes":[{"frame":1,"prop":"y","value":5}]}])");
    const std::string keys =
        R"("motion_channels":[{"key":"size","group":"g","points":[{"time":0,"value":1,"ease":"hold"}]}])";
    // The value and its keys come in one edit, which needs no warning.
    EXPECT_FALSE(put(fill(R"({"track_id":"a","params":{"size":2},{}})", keys))->get("warning"));
    // Only `size` has keys by now, so the warning leaves out `a`, although it is set too.
    EXPECT_THAT(text(put(R"({"track_id":"a","params":{"a":1,"size":3}})"), "warning"),
                HasSubstr(R"("hidden":"params 의 size:)"));
    // Plain keyframes hide a value as motion channels do: the clip has one for y and none for x.
    EXPECT_THAT(text(put(R"({"track_id":"a","transform":{"x":1,"y":2}})"), "warning"),
                HasSubstr(R"("hidden":"transform 의 y:)"));
    // A channel without points takes the keys of `size` away, so the next value is seen again.
    put(R"({"track_id":"a","motion_channels":[{"key":"size","group":"g","points":[]}]})");
    EXPECT_FALSE(put(R"({"track_id":"a","params":{"size":4}})")->get("warning"));
}

TEST(Upserting, ValuesFitTheirFields) {
    // The stored size of 9 is already beyond the maximum of 5 that the module declares.
    EditorScene open = scene(R"([{"id":"a","module_id":"m","params":{"size":9}}])");
    const JsonValue modules = json(
        R"([{"id":"m","params_schema":[{"key":"size","field_type":"number","min":0,"max":5},{"key":"on","field_type":"boolean"},{"key":"logo","field_type":"image"}]}])");
    const auto put = [&](std::string_view params) {
        const JsonValue args = JsonValue::Object{{"track_id", "a"}, {"params", json(params)}};
        const auto answer = upsert_clip(open, {args, *modules.get<JsonValue::Array>()});
        return answer ? json_text(json_at(*answer, {"node", "params"})) : answer.error();
    };
    // An unchanged value passes even if it is out of range, or no other param of such a clip could
    // be edited. The text "true" is turned into a boolean.
    EXPECT_EQ(put(R"({"size":9,"on":"true"})"),
              R"({"on":true,"size":9})");  // it has been beyond the range already
    // 8 is nearer to the range than 9, but it is a new value and therefore has to fit.
    EXPECT_EQ(put(R"({"size":8})"), "params.size 은(는) 단위 없는 숫자 0 ~ 5 로 적어 주세요 (지금: 8)");
    // An image is given by its id. A path is refused, and the message quotes it.
    EXPECT_THAT(put(R"({"logo":"m17_0"})"), HasSubstr(R"("logo":"m17_0")"));
    EXPECT_EQ(put(R"({"logo":"/a/logo.png"})"),
              "params.logo 은(는) manage_media 가 알려 준 그림의 id 로 적어 주세요 (지금: \"/a/logo.png\")");
}

TEST_F(Upsert, ValuesOfElementsAreThePagesBusiness) {
    open = scene(R"([{"id":"a","module_id":"m"},{"id":"shut","module_id":"m","locked":true}])");
    const auto refusal = [&](std::string_view args) {
        const auto checked = check_element_edit(open.composition, json(args));
        return checked ? "" : checked.error();
    };
    // The clip must exist, be unlocked and keep its module before its elements can be edited. The
    // last call keeps all three rules.
    EXPECT_EQ(refusal(R"({"track_id":"new"})"), "먼저 클립을 추가한 뒤 내부 요소를 조회해 주세요");
    EXPECT_EQ(refusal(R"({"track_id":"shut"})"), "잠긴 레이어는 편집할 수 없어요");
    EXPECT_EQ(refusal(R"({"track_id":"a","module_id":"n"})"), "모듈 변경 후 새 요소를 조회해 주세요");
    EXPECT_EQ(refusal(R"({"track_id":"a"})"), "");

    const std::string_view args =
        R"({"track_id":"a","params":{"el_d3__size":"12","el_x1__size":1},"motion_channels":[]})";
    // Both names end in "__size", but only the first has the form of an element's key.
    EXPECT_THAT(element_keys(json(args)), ElementsAre("el_d3__size"));
    // The page lists no elements, so the key can't belong to one. Once the page declares it as a
    // number, the text "12" is stored as 12.0.
    EXPECT_EQ(text(put(args, "[]"), ""), "현재 레이어에 el_d3__size 속성이 없어요");
    const auto stored = put(args, R"([{"key":"el_d3__size","field_type":"number"}])");
    ASSERT_TRUE(stored) << stored.error();
    EXPECT_EQ(json_text(json_at(*stored, {"node", "params", "el_d3__size"})), "12.0");
    // The mere presence of motion_channels is refused for a locked clip, even if it is null.
    EXPECT_EQ(text(put(R"({"track_id":"shut","motion_channels":null})"), ""),
              "잠긴 레이어의 모션은 바꿀 수 없어요");
}

TEST_F(Upsert, AWholeSceneKeepsTheSettingsThatItLacks) {
    const auto replace = [&](std::string_view args) { return replace_scene(open, json(args), modules); };
    EXPECT_EQ(replace("{}").error(), "composition JSON 객체가 필요합니다");
    // The composition may also come as JSON text. It is parsed here, since the complaint is about
    // the missing tracks and no longer about the composition.
    EXPECT_EQ(replace(R"({"composition":"{}"})").error(), "composition.tracks 배열이 필수입니다");
    ASSERT_TRUE(
        replace(R"({"composition":{"fps":30,"tracks":[{"module_id":"m"},{"kind":"media","params":null}]}})"));
    // The first clip gets its kind from the module. Missing params and null both become an empty
    // object.
    EXPECT_EQ(json_text(json_at(open.composition, {"tracks"})),
              R"([{"kind":"camera","module_id":"m","params":{}},{"kind":"media","params":{}}])");
    // The given fps is taken, and the width that wasn't given stays that of the old scene.
    EXPECT_EQ(whole_at(open.composition, {"fps"}), 30);
    EXPECT_EQ(whole_at(open.composition, {"width"}), 1080);
    // A ratio alone doesn't say how large the picture is, so it is refused without width and
    // height.
    EXPECT_THAT(replace(R"({"composition":{"aspect_ratio":"16:9","tracks":[]}})").error(),
                HasSubstr("width 와 height"));
    ASSERT_TRUE(replace(R"({"composition":{"width":1920,"height":1080,"tracks":[]}})"));
    EXPECT_EQ(json_at(open.composition, {"aspect_ratio"}), JsonValue());  // the page knows its name
}

TEST_F(Upsert, AWholeSceneUndoesNothingThatItsAuthorHasNotSeen) {
    // This edit carries the revision from before the title changed, so it has to be refused.
    const JsonValue::Object edit = {{"composition", with_revision(open.composition)}};
    (*open.composition.get<JsonValue::Object>())["title"] = "changed by the user";
    EXPECT_THAT(replace_scene(open, edit, modules).error(), HasSubstr("다시 읽고"));
    JsonValue next = with_revision(open.composition);
    // Sends `next` as it is at the time of the call. It is captured by reference, so a revision
    // that is set later counts.
    const auto replace = [&](std::string_view title) {
        (*next.get<JsonValue::Object>())["title"] = title;
        return replace_scene(open, JsonValue::Object{{"composition", next}}, modules);
    };
    const auto answer = replace("changed by its author");
    ASSERT_TRUE(answer);
    // The revision is only for the exchange with the agent and must not be stored in the scene.
    EXPECT_EQ(json_at(open.composition, {"revision"}), JsonValue());
    // The answer's revision allows the next edit without another look.
    EXPECT_FALSE(replace("changed again"));
    (*next.get<JsonValue::Object>())["revision"] = json_at(*answer, {"revision"});
    EXPECT_TRUE(replace("changed again"));
}

TEST_F(Upsert, AWholeSceneHasTheSameRulesAsItsClips) {
    open = scene(R"([{"id":"old","module_id":"deleted","kind":"three-3d","params":{"odd":1}}])");
    const auto replace = [&](std::string_view clips) {
        return replace_scene(open, json(fill(R"({"composition":{"tracks":[{}]}})", clips)), modules);
    };
    EXPECT_THAT(replace(R"({"id":"a","module_id":"gone"})").error(),
                HasSubstr("\"a\": 없는 효과예요: gone."));
    EXPECT_THAT(replace(R"({"id":"a","module_id":"m","params":{"size":"5px"}})").error(),
                HasSubstr("\"a\": params.size"));
    // The scene already has this clip with its deleted module, so it may be sent back as it was. A
    // new clip with an unknown module is refused above.
    EXPECT_EQ(
        text(replace(R"({"id":"old","module_id":"deleted","kind":"three-3d","params":{"odd":1}})"), "ok"),
        "true");
    // An unknown param is only a warning, unlike a value of the wrong type. The warning names the
    // clip, since a scene has many.
    EXPECT_THAT(text(replace(R"({"id":"a","module_id":"m","params":{"odd":1}})"), "warnings"),
                HasSubstr(R"("id":"a","ignored_params":["odd"])"));
}

TEST(ModuleCheck, WhatIsDeclaredMustReachTheCode) {
    const auto check = [](std::string_view curves, std::string_view members) {
        const auto checked =
            check_motion_channel_wiring(json(R"({"default_params":{"__mivexMotion":{"curves":)" +
                                             std::string(curves) + "}}," + std::string(members) + "}"));
        return checked ? "" : checked.error();
    };
    // The curves differ only in the second value: the first moves from 1 to 2, the second stays at
    // 1.
    const std::string_view moving = R"([{"id":"a","points":[{"value":1},{"value":2}]}])",
                           still = R"([{"id":"a","points":[{"value":1},{"value":1}]}])";
    EXPECT_EQ(check("5", R"("js":"a")"), "모션 채널을 찾을 수 없어요");
    EXPECT_EQ(check("[]", R"("js":"a")"), "편집할 속성을 params_schema와 motion_channels에 선언해 주세요");
    // The id of the curve has to appear in the code, and "b" doesn't contain "a".
    EXPECT_EQ(check(moving, R"("js":"b")"), "모션 속성 a를 실제 렌더링 코드에 연결해 주세요");
    EXPECT_EQ(check(moving, R"("js":"a","kind":"camera")"), "");
    // A curve that never changes is accepted for this kind but refused for a camera. HTML with
    // "enter=" is refused as well, although no kind is given.
    EXPECT_EQ(check(still, R"("js":"a","kind":"ui-component")"), "");
    EXPECT_THAT(check(still, R"("js":"a","kind":"camera")"), HasSubstr("코드 안에 고정하지 말고"));
    EXPECT_THAT(check(still, R"("html":"a enter=")"), HasSubstr("코드 안에 고정하지 말고"));
}

TEST(ModuleCheck, ProblemsAreToldByPaneAndLine) {
    const JsonValue reply = json(
        R"({"problems":[{"pane":"js","line":3,"message":"x"},{"pane":"css","message":"y","loop":true},{"message":"z"}]})");
    // Pane and line are each left out if the problem lacks them. Without panes, even a known one
    // isn't named.
    EXPECT_EQ(module_check_problems_text(reply, true)->text, "JS 칸 3번째 줄: x / CSS 칸: y / z");
    EXPECT_EQ(module_check_problems_text(reply, false)->text, "3번째 줄: x / y / z");
    // One problem with `loop` among the three is enough.
    EXPECT_TRUE(module_check_problems_text(reply, false)->has_endless_loop);
    // An empty list of problems gives no text at all, not an empty one.
    EXPECT_FALSE(module_check_problems_text(json(R"({"problems":[]})"), true));
}

TEST(AiNode, AWholeClipComesOutOfAnything) {
    // The clip that comes out if nothing usable is given.
    const std::string_view empty =
        R"({"end_frame":180,"force_wireframe":false,"gizmo_bounds":null,"id":"","keyframes":[],"kind":"","label":"",)"
        R"("layer":2,"module_id":"","muted":false,"params":{},"start_frame":0,"transform":null})";
    EXPECT_EQ(json_text(read_ai_node({})), empty);
    // Each member here is unusable: 3.0 isn't stored as a whole number, "240" and "true" are
    // texts, and params_json is cut off. They fall back to the defaults, and the empty
    // motion_channels are dropped.
    EXPECT_EQ(
        json_text(read_ai_node(json(
            R"({"layer":3.0,"end_frame":"240","muted":"true","params":"x","params_json":"{","motion_channels":[]})"))),
        empty);
    // A negative layer is allowed. params_json wins over `params` and needn't hold an object.
    const JsonValue read = read_ai_node(json(
        R"({"layer":-5,"params_json":" [1] ","params":{},"keyframes":[5,{"value":"5","bezier":[0.2,"x",0.8,1,1]}]})"));
    EXPECT_EQ(whole_at(read, {"layer"}), -5);
    EXPECT_EQ(json_text(json_at(read, {"params"})), "[1]");
    // The 5 that is no key becomes a key of defaults. In the second key the text "5" is read as a
    // number, and "x" is dropped from the curve, which leaves the four numbers it needs.
    EXPECT_EQ(json_text(json_at(read, {"keyframes"})),
              R"([{"bezier":[0.16,1.0,0.3,1.0],"frame":0,"prop":"","value":0.0},)"
              R"({"bezier":[0.2,0.8,1.0,1.0],"frame":0,"prop":"","value":5.0}])");
}

}  // namespace app
