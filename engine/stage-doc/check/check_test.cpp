// Faulty documents, each with all the messages of the check in order.
#include "stage-doc/check/check.h"

#include <cmath>

#include "stage-doc/check/test_cases.h"

namespace stage {
namespace {

// NaN fails every comparison with a limit, while infinity passes a lower limit and fails an upper
// one.
constexpr double nan = NAN, infinity = INFINITY;

// The faults are set in another order than they are reported in: the messages follow the calls in
// check_document, with annotations and camera before the settings.
TEST(Check, ProjectSettings) {
    // The first case changes nothing and expects nothing. It shows that the common test project
    // has no issues of its own, which would otherwise turn up in the other cases too.
    expect_issues(std::vector<CheckCase>{
        {"nothing", [](Project&) {}, {}},
        {"largest size", [](Project& p) { p.width = 16384, p.next_id = 1'000'000'000'000'000; }, {}},
        {"everything, in order",
         [](Project& p) {
             // One below the lowest number allowed. The case before this one takes the highest.
             p.next_id = 0;
             // Three components are within 0 to 1 and just the last is not, but the message shows
             // the whole colour.
             p.background = {1, 0.5, 0, 2};
             // 17 samples are one more than allowed. A single message is expected for the optics.
             p.optics = {.shutter_samples = 17, .bloom = 5};
             // The height is one above its range and the width below is one under it. The width is
             // reported first, although it is set later.
             p.height = 16385;
             p.width = 0;
             p.format = 1;
             // A camera of this type has no target. The Camera test gives the same property to a
             // TwoNode camera, where it is accepted.
             p.camera = {.type = CameraType::OneNode, .props = {{"target.x", 1.0}}, .channels = {}};
             // An empty name isn't a title, so the bins are refused.
             p.annotations.bins.folders = {""};
         },
         {"[오류] annotations: 미디어 폴더 또는 색상 정보가 잘못되었습니다",
          "[오류] camera target.x: 카메라에는 이 속성이 없다",
          "[오류] format: 형식 버전이 1인데 2이어야 한다", "[오류] width: 0은(는) 1~16384이어야 한다",
          "[오류] height: 16385은(는) 1~16384이어야 한다",
          "[오류] optics: shutter_samples는 0~16이어야 한다: 17",
          "[오류] next_id: next_id 0은(는) 1~1000000000000000이어야 한다",
          "[오류] background: 색의 각 성분은 0~1의 유한한 수여야 한다: Rgba { r: 1.0, g: 0.5, b: 0.0, a: 2.0 "
          "}"}},
        {"optics out of range",
         [](Project& p) { p.optics.bloom_radius = 0.2f; },
         {"[오류] optics: bloom_radius이(가) 범위를 벗어난다: 0.2"}},
        {"optics that are no number",
         [](Project& p) { p.optics.grain = nan; },
         {"[오류] optics: grain이(가) 범위를 벗어난다: NaN"}},
    });
}

TEST(Check, Ids) {
    expect_issues(std::vector<CheckCase>{
        {"a third use names the second",
         [](Project& p) {
             // The media takes the ID of an existing layer, which makes the first clash.
             p.media[0].id = "rect";
             // The clip has to follow the renamed media. Otherwise it would point to an ID that no
             // media has any more.
             edit_layer(p, "clip", [](DocLayer& l) { l.kind = layer_kind::Media{"rect"}; });
             // The third use is a part. It is reported against the layer, the use just before it,
             // and not against the media.
             edit_layer(p, "group", [](DocLayer& l) {
                 l.parts[PartList::Effects] = {test_part("rect", "gaussian_blur")};
             });
         },
         {"[오류] rect: ID가 겹친다(미디어와 레이어). ID는 문서 전체에서 하나뿐이어야 한다",
          "[오류] rect: ID가 겹친다(레이어와 부품). ID는 문서 전체에서 하나뿐이어야 한다"}},
        {"an automatic number that will be given again",
         [](Project& p) {
             // With 7 as the next number, layer-7 would clash with an ID still to be given out, so
             // it is refused and 8 is suggested. The number 6 is already behind, and "layers-8"
             // doesn't have the form of an automatic ID.
             p.next_id = 7;
             add_layer(p, test_layer("layer-7"));
             add_layer(p, test_layer("layer-6"));
             add_layer(p, test_layer("layers-8"));
         },
         {"[오류] layer-7 next_id: 자동 ID 번호 7이(가) next_id 7 이상이다. next_id를 8 이상으로 올린다"}},
        {"a number beyond all",
         [](Project& p) { add_layer(p, test_layer("layer-99999999999999999999")); },
         {"[오류] layer-99999999999999999999: 자동 ID 모양인데 번호가 너무 크다. 자동 ID 모양이 아닌 이름을 "
          "쓴다"}},
    });
}

TEST(Check, Files) {
    // Makes a change that sets the path of the first media. It copies the text, since it runs
    // after this call has returned.
    auto path = [](std::string text) { return [=](Project& p) { p.media[0].path = text; }; };
    // The first media has the ID "video", so each path fault is expected under that name.
    auto fault = [](std::string message) { return std::vector{"[오류] video path: " + message}; };
    const std::string separator = "경로 구분자는 /만 쓴다", no_name = "경로에 빈 이름이 있다(// 이나 끝의 /)",
                      absolute = "절대 경로는 쓰지 않는다. 프로젝트 파일이 있는 폴더 기준의 상대 경로를 쓴다",
                      letter = "윈도우에서 쓸 수 없는 글자(< > : \" | ? * 와 제어 문자)가 있다",
                      ending = "윈도우에서는 점이나 빈칸으로 끝나는 이름을 쓸 수 없다",
                      device = "윈도우가 장치 이름으로 쓰는 이름(CON, PRN, AUX, NUL, COM1~9, LPT1~9)이다";
    // The first three cases must pass: "." and ".." are allowed as names, "com10" is too long for
    // a device and "com0" has a digit below 1. "x:y" counts as a path with a drive, because that
    // test comes before the one for forbidden letters. The bytes c2 85 are one control character
    // beyond ASCII, so they show that the text is decoded and not tested byte by byte.
    expect_issues(std::vector<CheckCase>{
        {"outside the folder", path("../shared/./a.png"), {}},
        {"one letter", path("a"), {}},
        {"no device", path("com10.txt/console/com0"), {}},
        {"empty", path(""), fault("경로가 비어 있다")},
        {"backslash", path("media\\a.png"), fault(separator)},
        {"drive", path("x:y"), fault(absolute)},
        {"root", path("/x"), fault(absolute)},
        {"no name between", path("a//b"), fault(no_name)},
        {"no name at the end", path("a/"), fault(no_name)},
        {"letter", path("a/b?c"), fault(letter)},
        {"control character", path("a/b\xc2\x85"), fault(letter)},
        {"dot at the end", path("a./b"), fault(ending)},
        {"device", path("b/Com1"), fault(device)},
        {"device before a dot", path("lpt9 .png"), fault(device)},
        {"soundtrack outside the folder",
         [](Project& p) { p.soundtrack = "../a.wav"; },
         {"[오류] soundtrack: 프로젝트 폴더 안의 소리 파일을 지정하세요"}},
        {"fonts, then cases of letters, once",
         [](Project& p) {
             // The second "Sans" and the empty family give one message each. Of the paths, "ä.ttf"
             // meets "Ä.ttf" and ends the search, so "A.ttf", which differs from "a.ttf" in case
             // alone, isn't reported.
             p.fonts = {{"Sans", "a.ttf"}, {"Sans", "Ä.ttf"}, {"", "ä.ttf"}, {"B", "A.ttf"}};
         },
         {"[오류] fonts: 글꼴 이름이 겹친다: Sans", "[오류] fonts: 글꼴 이름(family)이 비어 있다",
          "[오류] path: 대소문자만 다른 경로 둘이 있다: \"Ä.ttf\", \"ä.ttf\". 맥과 윈도우에서는 같은 "
          "파일이다"}},
    });
}

TEST(Check, Scenes) {
    // Makes scenes from their start and end; their IDs are a, b and so on.
    auto scenes = [](std::vector<TimeRange> ranges) {
        // Captures the ranges by value, as the change is run later by expect_issues.
        return [=](Project& p) {
            // Without the project's own scenes, the messages depend on the given ranges alone.
            p.scenes.clear();
            for (TimeRange range : ranges) {
                // The size is read before the scene is added, so the first one gets "a". All of
                // them show "board", which keeps that artboard in use and avoids a warning about
                // it.
                p.scenes.push_back({.id = std::string(1, char('a' + p.scenes.size())),
                                    .name = "",
                                    .range = range,
                                    .artboard = "board"});
            }
        };
    };
    // The expected numbers follow from 30 frames a second with ends rounded up. An end at 1.02
    // seconds is 30.6 frames and becomes 31, so the scene shares frame 30 with one that starts at
    // 1 second, whereas an end at exactly 1 second shares none. From 0.01 to 0.02 seconds is 0.3
    // to 0.6 frames, with no whole frame between. In the case of three scenes, c is compared with
    // a, which lasts until frame 300, and not with its neighbour b, which ends at 60.
    expect_issues(std::vector<CheckCase>{
        {"neighbours", scenes({{0, 1}, {1, 2}}), {}},
        {"one frame in common",
         scenes({{0, 1.02}, {1, 2}}),
         {"[오류] b range: 앞 장면 a과(와) 겹친다(프레임 0..31와 30..60)"}},
        {"against the one that reaches furthest",
         scenes({{0, 10}, {1, 2}, {5, 6}}),
         {"[오류] b range: 앞 장면 a과(와) 겹친다(프레임 0..300와 30..60)",
          "[오류] c range: 앞 장면 a과(와) 겹친다(프레임 0..300와 150..180)"}},
        {"order",
         scenes({{5, 6}, {1, 2}}),
         {"[오류] b range: 장면은 시작 시각 순서로 적는다. 앞 장면 a보다 이르다"}},
        {"no frame is only a warning",
         scenes({{0.01, 0.02}}),
         {"[경고] a range: 그리는 프레임이 하나도 없는 장면이다"}},
        {"no time", scenes({{0, nan}}), {"[오류] a range: 구간 0~NaN초가 0~86400초를 벗어난다"}},
        {"endless",
         scenes({{0, infinity}}),
         {"[오류] a source_in: 장면의 그림판 시각이 0~86400초를 벗어난다",
          "[오류] a range: 구간 0~inf초가 0~86400초를 벗어난다"}},
        {"no artboard",
         [](Project& p) { p.scenes[0].artboard = "none"; },
         {"[오류] scene artboard: 없는 그림판을 가리킨다: none",
          "[경고] board: 어느 장면이나 레이어도 쓰지 않는 그림판이다"}},
    });
}

TEST(Check, Use) {
    auto board = [](std::string id) { return test_artboard(std::move(id), {}); };
    // Makes a layer whose shape takes its picture from the given ID, to show that a property of a
    // part counts as a use.
    auto shape = [](std::string image) {
        DocLayer layer = test_layer("brush");
        layer.parts[PartList::Shapes] = {test_part("part", "shape_pattern", {{"image", image}})};
        return layer;
    };
    // The first case sets the overlay inside the argument and reads the name back from it, so the
    // overlay and the new artboard have the same ID.
    expect_issues(std::vector<CheckCase>{
        {"an overlay is used", [=](Project& p) { p.artboards.push_back(board(*(p.overlay = "over"))); }, {}},
        {"an overlay that isn't there",
         [](Project& p) { p.overlay = "over"; },
         {"[오류] over overlay: 프로젝트 레이어 그림판이 없다"}},
        {"an overlay under a scene",
         [](Project& p) { p.overlay = "board"; },
         {"[오류] board overlay: 프로젝트 레이어 그림판을 장면이나 중첩 레이어에서 다시 쓸 수 없다"}},
        {"what nothing shows",
         [=](Project& p) {
             // Nothing refers to this artboard or to the image below, so each gets a warning.
             p.artboards.push_back(board("alone"));
             p.media.push_back({"unused", MediaKind::Image, "a.png"});
             p.media.push_back({"song", MediaKind::Audio, "a.wav"});
             // The soundtrack has the same path as the media "song", which counts as a use, so no
             // warning is expected for it.
             p.soundtrack = "a.wav";
         },
         {"[경고] alone: 어느 장면이나 레이어도 쓰지 않는 그림판이다",
          "[경고] unused: 어느 레이어도 쓰지 않는 미디어다"}},
        {"pictures of parts are used",
         [=](Project& p) {
             // The artboard isn't in a scene or a nested layer. Without the brush layer it would
             // get the same warning as "alone" above.
             p.artboards.push_back(board("brushes"));
             add_layer(p, shape("brushes"));
         },
         {}},
    });
}

TEST(Check, Annotations) {
    // The time and duration add up to 86400, exactly the end of the longest document, so one more
    // second is too much. Mixed case in the colour and empty notes and keywords are fine.
    const Marker good = {"m", {}, 86000, 400, "가", "#aBc123", "", ""};
    // Each case starts from a fresh copy of the good marker and spoils one thing, so the expected
    // message has one possible cause.
    auto marker = [=](std::function<void(Marker&)> change) {
        return [=](Project& p) { change(p.annotations.markers.emplace_back(good)); };
    };
    auto tag = [](Tag tag) { return [=](Project& p) { p.annotations.tags = {tag}; }; };
    const std::vector<std::string> bad_marker = {
        "[오류] annotations: 마커 ID, 시각, 길이, 색상 또는 메모가 올바르지 않습니다"};
    const std::vector<std::string> bad_tag = {"[오류] annotations: 분류 색상 또는 대상이 잘못되었습니다"};
    // Repeats a text. The letter used in the cases takes three bytes in UTF-8, so 160 of them are
    // 480 bytes, and the case passes just because the limit counts characters.
    auto repeated = [](std::string_view text, size_t count) {
        std::string out;
        while (count-- > 0) out += text;
        return out;
    };
    std::vector<std::string> colors;
    // The numbers run from 10 to 26, always two digits, so each colour has seven characters and no
    // two are equal. The count is then the one thing wrong with the list.
    for (int i = 0; i < 17; ++i) colors.push_back("#0000" + std::to_string(10 + i));
    // Leaves out the last colour, which gives the most that a flag may have.
    const std::vector<std::string> sixteen(colors.begin(), colors.end() - 1);
    expect_issues(std::vector<CheckCase>{
        {"until the end", marker([](Marker&) {}), {}},
        {"160 characters", marker([=](Marker& m) { m.label = repeated("한", 160); }), {}},
        {"161 characters", marker([=](Marker& m) { m.label = repeated("한", 161); }), bad_marker},
        {"beyond the end", marker([](Marker& m) { m.duration = 401; }), bad_marker},
        {"short colour", marker([](Marker& m) { m.color = "#FFF"; }), bad_marker},
        {"blanks only", marker([](Marker& m) { m.label = " \t"; }), bad_marker},
        {"owner", marker([](Marker& m) { m.owner = "scene"; }), {}},
        {"media can't own",
         marker([](Marker& m) { m.owner = "video"; }),
         {"[오류] annotations: 마커의 장면 또는 레이어가 없습니다"}},
        {"clip", tag({TagKind::Clip, "rect", {"#000000"}}), {}},
        {"two colours", tag({TagKind::Clip, "rect", {"#000000", "#000001"}}), bad_tag},
        {"scenes with a target", tag({TagKind::Scenes, "scene", {"#000000"}}), bad_tag},
        {"sixteen flags", tag({TagKind::Flag, "video", sixteen}), {}},
        {"seventeen flags", tag({TagKind::Flag, "video", colors}), bad_tag},
        {"the same twice",
         [](Project& p) {
             // The 2 is a count here, since it can't be a Tag: the list gets two equal tags. Each
             // would be fine alone, but a target may have one tag of a kind.
             p.annotations.tags = {2, Tag{TagKind::Track, "rect", {"#000000"}}};
         },
         bad_tag},
        {"a file in no folder",
         [](Project& p) { p.annotations.bins.files["video"] = "a"; },
         {"[오류] annotations: 미디어 폴더 또는 색상 정보가 잘못되었습니다"}},
    });
}

TEST(Check, Camera) {
    // The default type is the one without a target or an anchor, so a case that needs them has to
    // ask for TwoNode.
    auto camera = [](PropMap props, ChannelMap channels = {}, CameraType type = CameraType::OneNode) {
        return [=](Project& p) { p.camera = {type, props, channels}; };
    };
    const std::string far = "[오류] camera.props.far: far는 near보다 커야 한다";
    // One key is enough to make a property animated.
    const Channel keyed = {{Key{.time = 0, .value = 1.0}}};
    // An absent near counts as 0.01, so a far of 0.005 is refused even though it stands alone. In
    // the last case zoom has a fixed value and a key, which hides the value; blur has a channel
    // without keys, which gets its own warning.
    expect_issues(std::vector<CheckCase>{
        {"target", camera({{"target.x", 1.0}}, {}, CameraType::TwoNode), {}},
        {"no anchor", camera({{"anchor.x", 1.0}}), {"[오류] camera anchor.x: 카메라에는 이 속성이 없다"}},
        {"far at near", camera({{"far", 10.0}, {"near", 10.0}}), {far}},
        {"far against the usual near", camera({{"far", 0.005}}), {far}},
        {"keyed near", camera({{"far", 1.0}}, {{"near", keyed}}), {}},
        {"hidden value, empty channel",
         camera({{"blur", 0.0}, {"zoom", 5.0}}, {{"zoom", keyed}, {"blur", {}}}),
         {"[경고] camera zoom: zoom: 키가 있어 고정 값이 쓰이지 않는다",
          "[경고] camera blur: 키: 키가 없는 채널이다"}},
    });
}

TEST(Check, Keys) {
    auto keys = [](std::vector<Key> keys) {
        // The keys go to the opacity of "rect", whose values must lie within 0 to 1.
        return layer("rect", [=](DocLayer& l) { l.channels["opacity"].keys = keys; });
    };
    // Both ends of the time range are allowed, and a negative zero counts as the start. In the
    // last case the second key is too early and also of the wrong kind, but just the order is
    // reported.
    expect_issues(std::vector<CheckCase>{
        {"from the first moment to the last", keys({{-0.0, 1.0}, {86400, 0.5}}), {}},
        {"before, behind, wrong",
         keys({{-1, 1.0}, {1, 7.0}, {86400.5, 1.0}}),
         {"[오류] rect opacity: 키: 키 0의 시각 -1초가 0~86400초를 벗어난다",
          "[오류] rect opacity: 키: 키 1: opacity: 7은(는) 범위 0~1를 벗어난다",
          "[오류] rect opacity: 키: 키 2의 시각 86400.5초가 0~86400초를 벗어난다"}},
        {"out of order, of another kind",
         keys({{2, 1.0}, {1, true}}),
         {"[오류] rect opacity: 키: 키 1: 앞 키보다 뒤에 있어야 한다(이 키 1초, 앞 키 2초)"}},
    });
}

}  // namespace
}  // namespace stage
