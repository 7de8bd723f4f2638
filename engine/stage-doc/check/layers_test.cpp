// Tests the rules for layers and their contents.
#include <cmath>

#include "stage-doc/check/references.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/check/test_cases.h"

namespace stage {
namespace {

// Counts down its own copy of `count`; 0 gives an empty text.
std::string repeated(std::string_view text, size_t count) {
    std::string out;
    while (count-- > 0) out += text;
    return out;
}

TEST(CheckLayers, OwnFields) {
    // Captures by value because the edit runs after this function has returned.
    auto range = [](double start, double end) {
        return layer("rect", [=](DocLayer& l) { l.range = {start, end}; });
    };
    auto links = [](std::vector<MotionLink> links) {
        return layer("rect", [=](DocLayer& l) { l.motion_links = links; });
    };
    // A good link, from which the bad ones are made by changing one thing at a time.
    const MotionLink link = {"group", {}, "end", "끝", 1, {}};
    // Same source, scene and event as `link`, so the pair is a duplicate in spite of the other
    // time.
    MotionLink later = link;
    later.time = 2;
    std::vector<MotionLink> many(129, link);
    // The index becomes the event name, "0" to "128". Without that the copies would be duplicates,
    // and the case of 129 links would fail for the wrong reason.
    for (MotionLink& each : many) each.event = std::to_string(&each - many.data());
    // One text serves for too many links and for duplicates, since check_motion_links reports all
    // its faults as one error.
    const std::vector<std::string> bad_links = {
        "[오류] rect motion_links: 연결 대상, 이벤트 이름, 시각 또는 위치가 잘못되었거나 중복된다"};
    const MetaOrigin origin = {"design", "doc", "node", {}};
    // Each case has a name, an edit of the project and the issues expected from it, in order. The
    // ranges try both edges: 0 to 86400 passes even with a negative zero, while half a second more
    // fails. A length of 0.0000005 seconds already counts as none.
    expect_issues(std::vector<CheckCase>{
        {"the whole time", range(-0.0, 86400), {}},
        {"too long", range(0, 86400.5), {"[오류] rect range: 구간 0~86400.5초가 0~86400초를 벗어난다"}},
        {"too short",
         range(5, 5.0000005),
         {"[오류] rect range: 구간 5~5.0000005초의 길이가 0보다 커야 한다"}},
        {"an artboard's size",
         [](Project& p) { p.artboards[0].width = 0; },
         {"[오류] board width: 0은(는) 1~16384이어야 한다"}},
        {"no media, no artboard",
         [](Project& p) {
             // The two edits give two issues with different props, which shows that each kind of
             // layer is checked against its own list.
             edit_layer(p, "rect", [](DocLayer& l) { l.kind = layer_kind::Media{"a"}; });
             edit_layer(p, "group", [](DocLayer& l) { l.kind = layer_kind::Artboard{"video"}; });
         },
         {"[오류] rect kind.media: 없는 미디어를 가리킨다: a",
          "[오류] group kind.artboard: 없는 그림판을 가리킨다: video"}},
        {"3D transform",
         layer("rect",
               [](DocLayer& l) {
                   // Only zoom is reported, so anchor.z shows that names from the camera's table
                   // are accepted.
                   l.transform_3d = {{{"zoom", 1.0}, {"anchor.z", 1.0}}, {}};
               }),
         {"[오류] rect zoom: 3D 변환에는 이 속성이 없다"}},
        {"flags",
         [](Project& p) {
             // Both flags are set on both layers, and each layer may have just one of them: a
             // group may be isolated, a text may be rasterized continuously. Hence one error for
             // each.
             edit_layer(p, "group", [](DocLayer& l) { l.isolate = l.continuous_raster = true; });
             edit_layer(p, "text", [](DocLayer& l) { l.isolate = l.continuous_raster = true; });
         },
         {"[오류] group continuous_raster: 연속 래스터화는 도형·글·그림판에만 쓴다",
          "[오류] text isolate: 격리는 그룹에만 쓴다"}},
        {"128 links", links({many.begin(), many.end() - 1}), {}},
        {"129 links", links(many), bad_links},
        {"links that differ only in time", links({link, later}), bad_links},
        {"the same origin twice",
         [=](Project& p) {
             // The rect stands before the text, so the rect keeps the origin and the text gets the
             // error.
             edit_layer(p, "rect", [=](DocLayer& l) { l.meta.origin = origin; });
             edit_layer(p, "text", [=](DocLayer& l) { l.meta.origin = origin; });
             // The same origin on a second artboard brings no error, because find_repeated_origins
             // looks at one artboard at a time.
             DocLayer other = test_layer("other");
             other.meta.origin = origin;
             // The assignment names the overlay and gives the artboard the same ID. An artboard
             // that nothing uses would add a warning to the expected issues.
             p.artboards.push_back(test_artboard(*(p.overlay = "over"), {other}));
         },
         {"[오류] text meta.origin: 같은 그림판에 meta.origin이 같은 레이어가 또 있다"}},
    });
}

TEST(CheckLayers, Meta) {
    const std::string bad_origin =
        "origin의 source(32바이트), doc·node(256바이트), part(64바이트)는 비지 않고 제어 문자가 없어야 한다";
    auto origin = [](std::string source, std::string node) {
        return LayerMeta{MetaOrigin{source, "doc", node, {}}, {}};
    };
    auto data = [](NameMap<std::string> data) { return LayerMeta{{}, std::move(data)}; };
    NameMap<std::string> full;
    // Fills the data to the last byte: 8 entries with a name of 3 bytes and a value of 4093 make 8
    // × 4096 = 32768. Counting from 10 to 17 keeps all the names equally long.
    for (int i = 10; i < 18; ++i) full["a" + std::to_string(i)] = std::string(4093, 'x');
    NameMap<std::string> over = full;
    // One byte too many, 32769. The value is empty, so the case also proves that names count
    // towards the total.
    over["b"] = "";
    NameMap<std::string> many;
    // The capital letter makes these names bad as well, yet the expected error is about the count.
    // So the number of entries has to be checked before their names.
    for (int i = 0; i < 65; ++i) many["A" + std::to_string(i)] = "";
    // An empty message means that the meta must pass. The no-break space U+00A0 is allowed in an
    // origin, while the tab and U+0085 are control characters. The sources of 32 and 33 bytes
    // stand on both sides of the limit.
    struct {
        LayerMeta meta;
        std::string message;
    } cases[] = {
        {origin(std::string(32, 'a'), "\u00a0"), ""},
        {origin(std::string(33, 'a'), "n"), bad_origin},
        {origin("", "n"), bad_origin},
        {origin("a", "a\tb"), bad_origin},
        {origin("a", "a\u0085"), bad_origin},
        {data({{"a.b-c_9", ""}}), ""},
        {data({{"A", ""}}), "data 이름 \"A\": 영문 소문자·숫자·_·-·. 1~64바이트"},
        {data({{"a", std::string(4097, 'x')}}), "data.a: 글은 4096바이트까지다"},
        {data(many), "data 칸은 64개까지다"},
        {data(full), ""},
        {data(over), "data 전체는 32768바이트까지다"},
    };
    for (const auto& [meta, message] : cases) {
        auto checked = check_layer_meta(meta);
        EXPECT_EQ(checked ? "" : checked.error(), message);
    }
}

TEST(CheckLayers, Clouds) {
    // Adds a layer of its own, with the right kind, so that the cloud's contents are the only
    // possible fault. The last two cases edit the rect instead, to set the kind and the contents
    // against each other.
    auto cloud = [](Cloud cloud) {
        return [=](Project& p) {
            DocLayer layer = test_layer("cloud", layer_kind::Cloud{});
            layer.cloud = cloud;
            add_layer(p, layer);
        };
    };
    auto generator = [](std::string name, std::optional<std::array<std::string, 3>> expressions = {}) {
        Cloud cloud;
        cloud.generator = {name, {}, {}, expressions};
        return cloud;
    };
    Cloud bad_point;
    // The first point is good and the second has a NaN coordinate, so the error must name
    // points[1], counted from 0.
    bad_point.points = {{}, {.position = {NAN, 0, 0}}};
    // Has two faults, of which only the falloff is expected. The check stops at the first, and the
    // falloff comes before the points.
    Cloud bad_both = bad_point;
    bad_both.falloff = 2;
    // A line with a single vertex, which is too few.
    Cloud short_line;
    short_line.lines = {{.vertices = {{}}}};
    // Expected in two opposite cases: a surface without formulas and another generator with them.
    const std::string expressions = "[오류] cloud cloud: surface에만 x,y,z 식 세 개를 적는다";
    // An empty cloud on a shape breaks two rules, since the layer is of the wrong kind and the
    // cloud has neither a generator nor points. A cloud layer without a cloud breaks just the
    // first.
    expect_issues(std::vector<CheckCase>{
        {"surface", cloud(generator("surface", {{"u", "v", "sin(t)"}})), {}},
        {"surface without formulas", cloud(generator("surface")), {expressions}},
        {"torus with formulas", cloud(generator("torus", {{"u", "v", "t"}})), {expressions}},
        {"unknown", cloud(generator("none")), {"[오류] cloud cloud.generator.name: 알 수 없는 생성기 none"}},
        {"point",
         cloud(bad_point),
         {"[오류] cloud cloud: points[1]의 좌표, 크기, 밝기 또는 색이 잘못되었다"}},
        {"only the first fault", cloud(bad_both), {"[오류] cloud cloud: falloff는 0~1이어야 한다"}},
        {"line", cloud(short_line), {"[오류] cloud cloud: lines[0]의 정점, 너비 또는 색이 잘못되었다"}},
        {"on a shape",
         layer("rect", [](DocLayer& l) { l.cloud.emplace(); }),
         {"[오류] rect cloud: 구름 레이어에만 cloud가 필요하다",
          "[오류] rect cloud: 생성기 또는 점·선 중 한 쪽만 적는다"}},
        {"missing",
         layer("rect", [](DocLayer& l) { l.kind = layer_kind::Cloud{}; }),
         {"[오류] rect cloud: 구름 레이어에만 cloud가 필요하다"}},
    });
}

TEST(CheckLayers, Effects) {
    auto effects = [](std::vector<PropMap> props) {
        return layer("rect", [=](DocLayer& l) {
            for (const PropMap& each : props) {
                // The ID follows from the number of effects so far: the first is "a", the second
                // "b". The expected issues name the effects by these letters.
                std::string id(1, char('a' + l.parts[PartList::Effects].size()));
                l.parts[PartList::Effects].push_back(test_part(id, "backdrop_blur", each));
            }
        });
    };
    const std::string input = "앞에 있는 효과의 출력만 연결할 수 있습니다",
                      key = "유효하고 중복되지 않는 출력 이름을 입력하세요";
    // The names are "X", "x", "x" and "source". The first isn't a valid ID, the second is taken
    // up, the third repeats it and the fourth is there from the start, so a, c and d fail. For the
    // empty list, merely looking up the masks creates the entry that brings the warning.
    expect_issues(std::vector<CheckCase>{
        {"the one before", effects({{{"node_key", "x"}}, {{"input_a", "x"}, {"input_b", ":none"}}}), {}},
        {"the layer's own picture", effects({{{"input_a", "source"}}}), {}},
        {"the one behind",
         effects({{{"input_a", "x"}}, {{"node_key", "x"}}}),
         {"[오류] a input_a: " + input}},
        {"its own", effects({{{"input_b", "x"}, {"node_key", "x"}}}), {"[오류] a input_b: " + input}},
        {"bad and taken names",
         effects({{{"node_key", "X"}}, {{"node_key", "x"}}, {{"node_key", "x"}}, {{"node_key", "source"}}}),
         {"[오류] a node_key: " + key, "[오류] c node_key: " + key, "[오류] d node_key: " + key}},
        {"two routes",
         effects({{{"output_route", "off"}}, {{"output_route", ""}}, {{"output_route", "source"}}}),
         {"[오류] c output_route: 레이어 출력은 하나만 지정하세요"}},
        {"an empty list",
         layer("rect", [](DocLayer& l) { l.parts[PartList::Masks]; }),
         {"[경고] rect masks: 빈 부품 목록이다. 저장할 때 빠진다"}},
    });
}

TEST(CheckLayers, PartTrees) {
    // Nested groups, the outermost at level 1.
    auto chain = [](int levels) {
        return layer("rect", [=](DocLayer& l) {
            // Builds from the inside out: the deepest group comes first, and each turn wraps it in
            // a new group beside a rectangle. So p32 holds p33 and q32, which both stand at level
            // 33.
            Part part = test_part("p" + std::to_string(levels), "shape_group");
            for (int level = levels - 1; level > 0; --level) {
                part = test_part("p" + std::to_string(level), "shape_group", {},
                                 {part, test_part("q" + std::to_string(level), "shape_rect")});
            }
            l.parts[PartList::Shapes] = {part};
        });
    };
    auto parts = [](std::string id, PartList list, std::vector<Part> parts) {
        return layer(id, [=](DocLayer& l) { l.parts[list] = parts; });
    };
    // At 34 levels the two parts at level 33 are reported, but not p34 and q33 below them, so the
    // walk stops there. The other faults don't stop it: children of an unknown kind, or of a kind
    // that takes none, are still checked, and a wrong list doesn't hide a wrong layer.
    expect_issues(std::vector<CheckCase>{
        {"32 levels", chain(32), {}},
        {"34 levels",
         chain(34),
         {"[오류] p33 children: 부품 트리가 32단계보다 깊다",
          "[오류] q32 children: 부품 트리가 32단계보다 깊다"}},
        {"unknown, its child known",
         parts("rect", PartList::Shapes,
               {test_part("a", "none", {}, {test_part("b", "shape_rect", {{"x", 1.0}})})}),
         {"[오류] a kind: 종류 표에 없는 부품 종류다: none",
          "[오류] b x: shape_rect 부품에는 이 속성이 없다"}},
        {"in the wrong list, on the wrong layer",
         parts("clip", PartList::Effects, {test_part("a", "shape_rect")}),
         {"[오류] a kind: shape_rect 부품은 effects 목록에 넣지 않는다. shapes 가운데 하나에 넣는다",
          "[오류] a kind: shape_rect 부품은 media 레이어에 붙지 않는다. shape 레이어에만 붙는다"}},
        {"no children",
         parts("rect", PartList::Effects,
               {test_part("a", "gaussian_blur", {}, {test_part("b", "gaussian_blur", {{"x", 1.0}})})}),
         {"[오류] a children: gaussian_blur 부품은 자식을 가지지 않는다",
          "[오류] b x: gaussian_blur 부품에는 이 속성이 없다"}},
    });
}

TEST(CheckLayers, Properties) {
    // A channel with one key at time 0, enough to hide a fixed value.
    auto keyed = [](PropValue value) { return Channel{{Key{.time = 0, .value = value}}}; };
    expect_issues(std::vector<CheckCase>{
        {"hidden values, even bad ones; unknown names without that warning",
         layer("rect",
               [=](DocLayer& l) {
                   // Three names for three outcomes. The unknown one is reported once for its
                   // value and once for its channel. Opacity gets an error for its range and a
                   // warning that its keys hide it. The width gets no such warning, because its
                   // channel has no keys.
                   l.props = {{"none", 1.0}, {"opacity", 5.0}, {"size.width", 5.0}};
                   l.channels = {{"none", keyed(1.0)}, {"opacity", keyed(1.0)}, {"size.width", {}}};
               }),
         {"[오류] rect none: shape 레이어에는 이 속성이 없다",
          "[오류] rect opacity: opacity: 5은(는) 범위 0~1를 벗어난다",
          "[경고] rect opacity: opacity: 키가 있어 고정 값이 쓰이지 않는다",
          "[오류] rect none: shape 레이어에는 이 속성이 없다",
          "[경고] rect size.width: 키: 키가 없는 채널이다"}},
        {"two ways to set the time",
         layer("clip",
               [=](DocLayer& l) {
                   // Two older properties stand beside the new one, but check_time_props reports
                   // the mix once for the layer.
                   l.props = {{"media.source_in", 1.0}, {"media.speed", 1.0}, {"time.speed", 1.0}};
               }),
         {"[오류] clip time: time 속성과 기존 미디어 시간 속성을 함께 쓸 수 없다"}},
        {"a loop",
         layer("clip",
               [](DocLayer& l) {
                   l.props = {{"time.loop_start", 1.0}, {"time.loop_end", 2.0}};
               }),
         {}},
        {"a loop without length",
         layer("clip",
               [](DocLayer& l) {
                   // Equal ends must fail, because the start has to be strictly before the end.
                   l.props = {{"time.loop_start", 2.0}, {"time.loop_end", 2.0}};
               }),
         {"[오류] clip time.loop_end: 반복 시작과 끝을 함께 적고 시작이 끝보다 앞서야 한다"}},
        {"an ellipse's corners",
         layer("rect",
               [=](DocLayer& l) {
                   l.kind = layer_kind::Shape{ShapeKind::Ellipse};
                   // The radius has keys and no fixed value, so the case shows that a channel
                   // alone brings the warning.
                   l.channels = {{"corner.radius", keyed(1.0)}};
               }),
         {"[경고] rect corner.radius: 타원에는 모서리 반지름을 쓰지 않는다"}},
    });
}

TEST(CheckLayers, Texts) {
    const std::string prop = "offset.x";
    // Five characters at one moment, ten at another.
    auto ranges = [=](std::vector<std::pair<uint32_t, uint32_t>> ranges) {
        return layer("text", [=](DocLayer& l) {
            // The emoji is two code points, a hand and a skin tone, but one character. If the
            // check counted code points or bytes, the first text would be longer than 5 and the
            // cases below would come out differently.
            l.channels["text"].keys = {{.time = 0, .value = repeated("👍🏽", 5)},
                                       {.time = 1, .value = repeated("a", 10)}};
            // A fixed value beside keys for the same property would bring the warning about hidden
            // values.
            l.props.clear();
            for (auto [start, end] : ranges) {
                // Every range goes into a channel of its own for the same property; two ranges can
                // only overlap when the property is the same.
                l.char_channels.push_back({prop, start, end, {Key{.time = 0, .value = 1.0}}});
            }
        });
    };
    // The box is on by default because styles need one. The "no box" case passes other properties,
    // which replace this default.
    auto styled = [](std::vector<TextStyleRange> styles, PropMap props = {{"text.box", "auto"}}) {
        return layer("text", [=](DocLayer& l) {
            // Adds to the properties that the layer already has, unlike the ranges above, which
            // clear them.
            for (const auto& [name, value] : props) l.props[name] = value;
            l.text_styles = styles;
        });
    };
    // The common end of three messages. It starts with a space, since the subject is put in front
    // of it.
    const std::string box =
        " 쓰려면 text.box를 auto, auto_height, fixed 가운데 하나로 둔다(none은 지금 방식이라 이 "
        "칸을 쓰지 않는다)";
    // The end of a range is exclusive, so 0..2 and 2..4 are neighbours. Against texts of 5 and 10
    // characters, 0..5 fits both, 0..7 fits one and gets a warning, and 0..11 fits neither and
    // gets an error. Channels may come in any order, and an overlap is reported with the earlier
    // range first; styles must be in order of their start.
    expect_issues(std::vector<CheckCase>{
        {"always there", ranges({{0, 5}}), {}},
        {"there for a while",
         ranges({{0, 7}}),
         {"[경고] text offset.x: 글자 0..7: 가장 짧은 글이 5글자라 그 글이 보이는 동안 없는 글자의 키는 "
          "쓰이지 "
          "않는다"}},
        {"never there",
         ranges({{0, 11}}),
         {"[오류] text offset.x: 글자 0..11: 글이 10글자라 범위를 벗어난다"}},
        {"nothing", ranges({{3, 3}}), {"[오류] text offset.x: 글자 3..3: 범위의 끝이 시작보다 커야 한다"}},
        {"neighbours", ranges({{0, 2}, {2, 4}}), {}},
        {"overlap", ranges({{2, 4}, {0, 3}}), {"[오류] text offset.x: 글자 범위 0..3와 2..4가 겹친다"}},
        {"on a shape",
         layer("rect",
               [=](DocLayer& l) {
                   l.char_channels = {{"none", 0, 9, {}}};
               }),
         {"[오류] rect char_channels: 글자 범위 키는 글 레이어에만 쓴다",
          "[오류] rect none: 글자 0..9: 글자 범위에 키를 놓을 수 없는 속성이다"}},
        {"styles backwards",
         styled({{3, 5, {}}, {0, 3, {}}}),
         {"[오류] text text_styles: 글자 스타일 0..3: 범위는 시작 순서로 둔다(앞 범위 3..5)"}},
        {"styles on each other, too long, of no use",
         styled({{0, 4, {{"none", 1.0}}}, {3, 8, {{"font.family", "Serif"}}}}),
         {"[오류] text none: 글자 스타일 0..4: 글자 범위 스타일에 쓸 수 없는 속성이다",
          "[오류] text text_styles: 글자 스타일 0..4와 3..8가 겹친다",
          "[오류] text text_styles: 글자 스타일 3..8: 글이 5글자라 범위를 벗어난다",
          "[오류] text font.family: 글자 스타일 3..8: 글꼴 목록(fonts)에 없는 글꼴이다: Serif"}},
        {"no box",
         styled({{0, 1, {}}}, {{"font.italic", true}, {"text.max_lines", 2.0}}),
         {"[오류] text text_styles: 글자 범위 스타일을" + box,
          "[오류] text text.max_lines: text.max_lines을(를)" + box,
          "[오류] text font.italic: font.italic을(를)" + box}},
        {"a box without width",
         styled({}, {{"text.box", "fixed"}, {"text.width", 0.0}}),
         {"[오류] text text.width: text.box가 fixed이면 text.width(상자 폭)가 0보다 커야 한다"}},
        {"unknown font",
         layer("text", [](DocLayer& l) { l.props["font.family"] = "Serif"; }),
         {"[오류] text font.family: 글꼴 목록(fonts)에 없는 글꼴이다: Serif"}},
        {"no fonts",
         [](Project& p) { p.fonts.clear(); },
         {"[오류] text font.family: 글꼴 목록(fonts)이 비어 있다. add_font로 글꼴을 먼저 넣는다"}},
    });
}

// "a>b": a's parent is b; "a/b": its mask; "a+b": its clip.
auto references(std::vector<std::string> pairs) {
    return [=](Project& p) {
        for (char id = 'a'; id <= 'e'; ++id) add_layer(p, test_layer(std::string(1, id)));
        // Puts "far" on another artboard, so that a reference to it finds a layer that exists but
        // may not be used.
        p.artboards.push_back(test_artboard(*(p.overlay = "over"), {test_layer("far")}));
        for (const std::string& pair : pairs) {
            edit_layer(p, pair.substr(0, 1), [&](DocLayer& l) {
                // The first letter is the layer to edit, the second the kind of reference, and the
                // rest the other layer's ID, which may be longer, as in "a>far". A second clip is
                // added to the first, while a second parent or mask replaces it.
                std::string other = pair.substr(2);
                if (pair[1] == '>') l.parent = other;
                if (pair[1] == '/') l.mask = Mask{other, {}};
                if (pair[1] == '+') l.clips.push_back({other, false});
            });
        }
    };
}

TEST(CheckLayers, References) {
    // The issue is expected on the first layer in `ids`, so their order matters.
    auto mixed = [](std::string ids) {
        return "[오류] " + ids.substr(0, 1) + " mask: 부모와 마스크가 섞인 순환이다: " + ids +
               ". 클립을 포함한 레이어 참조는 순환할 수 없다";
    };
    // In "parents", c hangs from the ring without being part of it and gets no error. In "mixed,
    // before all layers", the cycles at b and d come ahead of the error for a, although a is the
    // first layer. Where a mixed cycle runs through a pure one, the pure one alone is reported.
    expect_issues(std::vector<CheckCase>{
        {"a tree", references({"a>b", "b>c", "a/c", "d+a", "d+b"}), {}},
        {"parents",
         references({"a>b", "b>a", "c>a"}),
         {"[오류] a parent: 부모 순환이다: a → b → a", "[오류] b parent: 부모 순환이다: b → a → b"}},
        {"its own parent", references({"a>a"}), {"[오류] a parent: 부모 순환이다: a → a"}},
        {"masks",
         references({"a/b", "b/a"}),
         {"[오류] a mask: 마스크 순환이다: a → b → a", "[오류] b mask: 마스크 순환이다: b → a → b"}},
        {"its own mask", references({"a/a"}), {"[오류] a mask: 자기 자신을 마스크로 쓸 수 없다"}},
        {"its own clip",
         references({"a+a"}),
         {"[오류] a clips: 클립은 같은 그림판의 다른 레이어여야 한다 (a)"}},
        {"mixed, before all layers",
         references({"c/b", "b>c", "d+e", "e+d", "a>none"}),
         {mixed("b, c"), mixed("d, e"), "[오류] a parent: 없는 부모를 가리킨다: none"}},
        {"mixed around a pure one",
         references({"a>b", "b>a", "b/c", "c>a"}),
         {"[오류] a parent: 부모 순환이다: a → b → a", "[오류] b parent: 부모 순환이다: b → a → b"}},
        {"on another artboard",
         references({"a>far", "b/far", "c/none", "d+far"}),
         {"[오류] a parent: 부모 far가 다른 그림판에 있다. 부모는 같은 그림판의 레이어여야 한다",
          "[오류] b mask: 마스크 far가 다른 그림판에 있다. 마스크는 같은 그림판의 레이어여야 한다",
          "[오류] c mask: 마스크 none가 없는 레이어다",
          "[오류] d clips: 클립은 같은 그림판의 다른 레이어여야 한다 (far)"}},
    });
}

TEST(CheckLayers, ALongRingStaysCheap) {
    Project project = test_project();
    constexpr int count = 20000;
    std::vector<LayerPtr> layers;
    for (int i = 0; i < count; ++i) {
        DocLayer layer = test_layer("l" + std::to_string(i));
        // Each layer's parent is the next one, and the remainder makes the last point back to l0,
        // which closes the ring.
        layer.parent = "l" + std::to_string((i + 1) % count);
        layers.push_back(std::make_shared<const DocLayer>(std::move(layer)));
    }
    project.artboards[0].layers = layers;
    // Drops the warnings, so that the count below is that of the errors.
    Issues issues = collect_check_errors(check_document(project, test_registry()));
    // Every layer is on the ring and gets its own error. The assertion stops the test here if the
    // list is empty, before issues[0] is read.
    ASSERT_EQ(issues.size(), size_t(count));
    // If every message listed the whole ring, there would be 20000 × 20000 = 400 million names.
    EXPECT_LT(issues[0].message.size(), 1000u);
    EXPECT_TRUE(issues[0].message.starts_with("부모 순환이다: l0 → l1 → l2"));
    // The chain is cut after 64 names, l0 to l63.
    EXPECT_TRUE(issues[0].message.ends_with("l63 → …"));
}

TEST(CheckLayers, ArtboardsInArtboards) {
    // Lists each artboard with the ones that its layers show, in order.
    auto boards = [](std::vector<std::pair<std::string, std::vector<std::string>>> boards) {
        std::vector<DocArtboard> out;
        for (const auto& [id, shown] : boards) {
            out.push_back(test_artboard(id, {}));
            for (const std::string& each : shown) {
                // The layer's ID joins the two artboards' names, such as "a-b", so it differs for
                // each pair.
                DocLayer layer = test_layer(id + "-" + each, layer_kind::Artboard{each});
                out.back().layers.push_back(std::make_shared<const DocLayer>(layer));
            }
        }
        return out;
    };
    // The last one shown is followed first, and no way is taken twice.
    const auto artboards = boards(
        {{"a", {"b", "c"}}, {"b", {"d"}}, {"c", {"b", "d"}}, {"d", {"a"}}, {"e", {"e"}}, {"f", {"none"}}});
    using Chain = std::optional<std::vector<std::string>>;
    // From a the way goes to c, the last one shown, then to d, the last one that c shows, and back
    // to a. The shorter-looking start through b isn't tried.
    EXPECT_EQ(find_layer_reference_cycle(artboards, "a", "a"), Chain({"a", "c", "d", "a"}));
    // The start and the goal may differ; the chain then runs from the one to the other, both
    // included.
    EXPECT_EQ(find_layer_reference_cycle(artboards, "d", "c"), Chain({"d", "a", "c"}));
    EXPECT_EQ(find_layer_reference_cycle(artboards, "e", "e"), Chain({"e", "e"}));
    // The artboard that f shows doesn't exist, which ends the search without a cycle. An unknown
    // start gives nothing either.
    EXPECT_EQ(find_layer_reference_cycle(artboards, "f", "f"), Chain());
    EXPECT_EQ(find_layer_reference_cycle(artboards, "none", "a"), Chain());

    // Here c leads into the ring but nothing leads back to it, so it gets no cycle error. It gets
    // the warning instead, because no layer shows it, while a and b are shown by each other.
    expect_issues(std::vector<CheckCase>{
        {"two that show each other",
         [=](Project& p) {
             for (DocArtboard& artboard : boards({{"a", {"b"}}, {"b", {"a"}}, {"c", {"a"}}})) {
                 p.artboards.push_back(std::move(artboard));
             }
         },
         {"[오류] a layers: 그림판 순환이다: a → b → a", "[오류] b layers: 그림판 순환이다: b → a → b",
          "[경고] c: 어느 장면이나 레이어도 쓰지 않는 그림판이다"}},
    });
}

}  // namespace
}  // namespace stage
