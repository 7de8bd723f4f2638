// Tests which scenes small documents produce.
#include <gmock/gmock.h>

#include "base/match.h"
#include "base/message.h"
#include "stage-doc/check/test_project.h"
#include "stage-engine/prepared.h"
#include "stage-engine/scene/build.h"
#include "stage-engine/scene/drawing/composition.h"
#include "stage-engine/scene/drawing/drawing.h"
#include "stage-engine/scene/effects/effect_graph.h"

namespace stage {
namespace {

// ---- Scenes as text: one line per layer, with its contents indented

std::string list_text(std::initializer_list<double> numbers) {
    std::string text;
    // Rounds to two decimals, so that 8.333 is written as 8.33 and tiny errors of rotations don't
    // show up in the expected texts.
    for (double number : numbers)
        text += (text.empty() ? "" : " ") + sentence_number(std::round(number * 100) / 100);
    return text;
}

// Declared early because the three overloads call each other: layers describe their content, a
// content its stages, and stages their mattes, which are layers again.
std::string describe(std::span<const SceneLayer> layers, int indent = 0);

// The words for the stages begin with a space and end the line, since they are appended to the
// first line of the content. Mattes follow as indented lines of their own.
std::string describe(const Stages& stages, int indent) {
    std::string text;
    if (stages.continuous) text += " continuous";
    if (stages.adjustment) text += " adjustment";
    if (stages.masks) text += " masks";
    if (stages.plane) text += " plane";
    for (const auto& node : stages.effects)
        text += " " + match(
                          node->kind, [](const EffectPass& pass) { return pass.node.id; },
                          [](const SurfacePass&) { return std::string("surface"); },
                          [](const ParticlePass& pass) {
                              return fill("particles({})", pass.frame->samples.size());
                          });
    text += "\n";
    // A matte is described as a list of one layer, so it shows its transform and name like any
    // other.
    for (const LayerMatte& matte : stages.mattes)
        text += std::string(indent, ' ') + "cut by:\n" + describe(std::span(&matte.layer, 1), indent + 2);
    return text;
}

std::string describe(const LayerContent& content, int indent) {
    const FrameSize size = measure_layer_node(content);
    return match(
        content.kind,
        [&](const StagedContent& staged) {
            // The stages belong at the end of the content's first line, before the lines of its
            // children. "paint 100×100" with the stages " plane" gives "paint 100×100 plane". The
            // search always finds a line break, because each kind of content ends its first line
            // with one.
            std::string inner = describe(*staged.inner, indent);
            std::string stages = describe(staged.stages, indent + 2);
            const size_t line = inner.find('\n');
            return inner.substr(0, line) + stages + inner.substr(line + 1);
        },
        [&](const GroupContent& group) {
            return fill("group {}×{}\n", size.width, size.height) + describe(group.layers, indent + 2);
        },
        [&](const VectorContent& vector) {
            return fill("drawing {}×{} of {}\n", size.width, size.height, vector.items.size());
        },
        [&](const PaintContent&) { return fill("paint {}×{}\n", size.width, size.height); },
        [&](const CompositionContent&) { return fill("composition {}×{}\n", size.width, size.height); },
        [&](const CloudContent&) { return fill("cloud {}×{}\n", size.width, size.height); },
        [&](const PictureContent&) { return fill("picture {}×{}\n", size.width, size.height); });
}

// Writes only what differs from a plain layer, in a fixed order: ID, matrix in brackets, offset in
// parentheses, opacity, blend mode, content. A layer without pick information gets no ID.
std::string describe(std::span<const SceneLayer> layers, int indent) {
    std::string text;
    for (const SceneLayer& layer : layers) {
        const Affine& t = layer.transform;
        text += std::string(indent, ' ') + (layer.pick ? layer.pick->layer + " " : "");
        if (t.a != 1 || t.b != 0 || t.c != 0 || t.d != 1)
            text += "[" + list_text({t.a, t.b, t.c, t.d}) + "] ";
        if (t.e != 0 || t.f != 0) text += "(" + list_text({t.e, t.f}) + ") ";
        if (layer.opacity != 1) text += list_text({layer.opacity}) + " ";
        if (layer.blend != BlendMode::Normal) text += std::string(blend_mode_name(layer.blend)) + " ";
        text += describe(*layer.content, indent);
    }
    return text;
}

// ---- Documents

struct Document {
    // A project of 200×100 pixels with one scene from 0 to 10 seconds, which shows the artboard
    // "board" with the given layers.
    explicit Document(std::vector<DocLayer> layers) {
        project.width = 200, project.height = 100;
        project.background = {0, 0, 0, 1};
        project.next_id = 1;
        project.scenes = {{.id = "scene", .name = "", .range = {0, 10}, .artboard = "board"}};
        project.artboards = {test_artboard("board", layers)};
        // Widens the artboard to the project's width, as the layers are placed on this canvas.
        project.artboards[0].width = 200;
    }

    Result<std::vector<SceneLayer>, EngineError> layers(double time = 0) {
        // Prepares the project at the first call and keeps the result. Tests must therefore finish
        // changing `project` before they ask for layers, as later changes would not be seen.
        if (!prepared) {
            EngineCaches caches;
            CheckedDocumentPtr checked = TRY(check_engine_document(project, "."));
            prepared = TRY(prepare_engine_document(std::move(checked), caches));
        }
        const int64_t frame = frame_at(project.fps, time);
        const auto shown = TRY(find_scene_at_frame(*prepared->checked, frame));
        return evaluate_frame_samples(*prepared, shown ? &*shown : nullptr, nullptr, time);
    }
    // Errors become text as well, so a test can compare a refusal in the same way as a scene.
    std::string scene(double time = 0) {
        const auto built = layers(time);
        return built ? describe(*built) : fmt_engine_error(built.error());
    }

    Project project;
    std::optional<PreparedDocument> prepared;
};

// Works on a copy and returns it, so a changed layer can be written directly in a list of layers.
DocLayer with(DocLayer layer, const std::function<void(DocLayer&)>& change) {
    change(layer);
    return layer;
}
DocLayer solid(std::string id, PropMap props = {}) {
    return with(test_layer(std::move(id), layer_kind::Solid{}),
                [&](DocLayer& l) { l.props = std::move(props); });
}
DocLayer group(std::string id) {
    return test_layer(std::move(id), layer_kind::Group{});
}
// Names the parent by its ID only, so the group may also come later in the list.
DocLayer inside(std::string parent, DocLayer layer) {
    layer.parent = std::move(parent);
    return layer;
}
// Runs evenly from `from` at 0 seconds to `to` at 10 seconds. With 0 and 100, the value at 2
// seconds is 20.
Channel keys(double from, double to) {
    return {{{.time = 0, .value = from, .interp = interp::Linear{}}, {.time = 10, .value = to}}};
}

TEST(Scene, ShowsLayersAtTheirPlaces) {
    Document document({
        solid("back", {{"size.width", 200.0}}),
        with(solid("moved", {{"anchor.x", 50.0}, {"position.x", 60.0}, {"rotation", 90.0}, {"opacity", 0.5}}),
             [](DocLayer& l) { l.blend = BlendMode::Screen; }),
        with(test_layer("shape"),
             [](DocLayer& l) {
                 l.props = {{"stroke.width", 3.0}, {"size.width", 20.0}};
             }),
        with(solid("hidden"), [](DocLayer& l) { l.visible = false; }),
        with(solid("late"),
             [](DocLayer& l) {
                 l.range = {5, 10};
             }),
        solid("clear", {{"opacity", 0.0}}),
    });
    // "moved" is turned by 90 degrees, which takes its anchor (50, 0) to (0, 50). To bring that to
    // the position (60, 0), the offset must be (60, -50). The stroke of "shape" reaches 1.5 pixels
    // outwards, rounded up to 2 on each side, so 20×100 becomes 24×104 at (-2, -2). Layers that
    // are hidden, fully transparent or out of their time range are left out.
    EXPECT_EQ(document.scene(),
              "back paint 200×100\n"
              "moved [0 1 -1 0] (60 -50) 0.5 screen paint 100×100\n"
              "shape (-2 -2) drawing 24×104 of 2\n");
    // The start of a range belongs to it: "late" is shown from 5 seconds on.
    EXPECT_THAT(document.scene(5), testing::HasSubstr("late"));
}

// A group that only moves and fades passes both on to its layers and leaves no line of its own,
// while an isolated one becomes a content with its layers inside.
TEST(Scene, NestsGroupsThatNeedAPicture) {
    Document document({
        with(group("plain"),
             [](DocLayer& l) {
                 l.props = {{"position.x", 10.0}, {"opacity", 0.5}};
             }),
        inside("plain", solid("a", {{"position.y", 5.0}})),
        with(group("one"),
             [](DocLayer& l) {
                 l.isolate = true, l.props = {{"position.x", 7.0}};
             }),
        inside("one", solid("b", {{"position.x", 20.0}})),
        inside("one", group("inner")),
        inside("inner", solid("c", {{"position.x", 30.0}})),
        with(group("off"), [](DocLayer& l) { l.visible = false; }),
        inside("off", solid("d")),
    });
    // "a" gets the offset and opacity of "plain". The layers in "one" cover 20 to 130, so its
    // picture is 110 wide and starts at 7 + 20 = 27. Inside, everything moves back by 20, which
    // puts "b" at 0 and "c" at 10. "inner" disappears, since it does nothing, and hiding "off"
    // hides "d" as well.
    EXPECT_EQ(document.scene(),
              "a (10 5) 0.5 paint 100×100\n"
              "one (27 0) group 110×100\n"
              "  b paint 100×100\n"
              "  c (10 0) paint 100×100\n");
}

// A layer can cut another one without being visible itself, so "hole" appears as a matte but not
// in the list of layers.
TEST(Scene, CutsLayersByOthers) {
    Document document({
        with(solid("cut"),
             [](DocLayer& l) {
                 l.mask = Mask{"hole", MatteMode::LumaInverted};
                 l.clips = {{"gone", false}};
             }),
        with(solid("hole", {{"position.x", 3.0}}), [](DocLayer& l) { l.visible = false; }),
        with(solid("gone"),
             [](DocLayer& l) {
                 l.range = {5, 10};
             }),
    });
    // The mask comes before the clips. "gone" isn't shown at this moment, but its clip is not
    // dropped: an empty group of 1×1 takes its place.
    EXPECT_EQ(document.scene(),
              "cut paint 100×100\n"
              "  cut by:\n"
              "    hole (3 0) paint 100×100\n"
              "  cut by:\n"
              "    group 1×1\n");
}

TEST(Scene, ShowsArtboardsAtTheirOwnTime) {
    Document document({
        with(test_layer("slow", layer_kind::Artboard{"inner"}),
             [](DocLayer& l) {
                 l.range = {2, 10};
                 l.props = {{"time.source_in", 1.0}, {"time.speed", 0.5}};
             }),
    });
    DocLayer moving = solid("moving");
    moving.channels["position.x"] = keys(0, 100);
    document.project.artboards.push_back(test_artboard("inner", {moving}));
    // The layer starts at 2 seconds, so at 4 seconds the artboard's time is 1 + (4 - 2) · 0.5 = 2
    // seconds. There, "moving" has covered 2 / 10 of its 100 pixels.
    EXPECT_EQ(document.scene(4),
              "slow group 100×100\n"
              "  moving (20 0) paint 100×100\n");
}

// Blends two pictures of an artboard in slow motion.
TEST(Scene, BlendsFrames) {
    Document document({
        with(test_layer("slow", layer_kind::Artboard{"inner"}),
             [](DocLayer& l) {
                 l.props = {{"time.speed", 0.25}, {"time.frame_blending", true}};
             }),
    });
    DocLayer moving = solid("moving");
    moving.channels["position.x"] = keys(0, 300);
    document.project.artboards.push_back(test_artboard("inner", {moving}));
    // "moving" goes 300 pixels in 10 seconds, or 1 pixel in 1/30 second. A quarter of the speed
    // puts the artboard a quarter of the way between its first two frames, so they are added with
    // the weights 0.75 and 0.25.
    EXPECT_EQ(document.scene(1.0 / 30),
              "slow group 100×100\n"
              "  0.75 group 100×100\n"
              "    moving paint 100×100\n"
              "  0.25 add group 100×100\n"
              "    moving (1 0) paint 100×100\n");
    // Four frames at a quarter of the speed land exactly on the second frame, so nothing is
    // blended.
    EXPECT_EQ(document.scene(4.0 / 30),
              "slow group 100×100\n"
              "  moving (1 0) paint 100×100\n");
}

TEST(Scene, DrawsPartsAndCloudsBetweenThem) {
    // A filled square of 20×20 around (x, 0).
    const auto rect = [](std::string id, double x) {
        return test_part(
            id, "shape", {},
            {test_part(id + "r", "shape_rect", {{"center.x", x}, {"width", 20.0}, {"height", 20.0}}),
             test_part(id + "f", "shape_fill")});
    };
    // Places the cloud between the second and third squares. If it is disabled, the same parts
    // remain without it.
    const auto with_parts = [&](bool cloud, Point place = {}) {
        Part points = test_part("cloud", "cloud_3d", {}, {test_part("ball", "cloud_sphere")});
        points.enabled = cloud;
        return Document({with(test_layer("shape"), [&](DocLayer& l) {
            l.parts[PartList::Shapes] = {rect("a", 90), rect("b", 100), points, rect("c", -100)};
            l.props = {{"position.x", place.x}, {"position.y", place.y}};
        })});
    };
    // The squares reach from -110 to 110 and from -10 to 10. Without a cloud between them, they
    // stay together in a single drawing.
    EXPECT_EQ(with_parts(false).scene(), "shape (-110 -10) drawing 220×20 of 3\n");
    // The cloud splits the drawing in two, as its place in the order must be kept. It covers the
    // canvas from (0, 0) to (200, 100), so the group spans -110 to 200 and -10 to 100. The first
    // two squares begin at 80, which is 190 from the group's left edge.
    EXPECT_EQ(with_parts(true).scene(),
              "shape (-110 -10) group 310×110\n"
              "  (190 0) drawing 30×20 of 2\n"
              "  (110 10) cloud 200×100\n"
              "  drawing 20×20 of 1\n");
    // The cloud is drawn on the whole canvas, wherever the layer is.
    EXPECT_EQ(with_parts(true, {100, 50}).scene(),
              "shape (-10 0) group 220×100\n"
              "  (190 40) drawing 30×20 of 2\n"
              "  (10 0) cloud 200×100\n"
              "  (0 40) drawing 20×20 of 1\n");
}

// `value` goes from 0 to 1 along an open path, and stops just before 1 on a closed one.
TEST(Scene, ComputesPathsFromFormulas) {
    const auto points = [](const PropMap& path) {
        Document document({with(test_layer("shape"), [&](DocLayer& l) {
            l.parts[PartList::Shapes] = {
                test_part("s", "shape", {},
                          {test_part("path", "shape_expression", path), test_part("line", "shape_stroke")})};
        })});
        // Evaluated at 2 seconds, which is the `t` in the formulas below.
        const auto layers = document.layers(2);
        if (!layers) return fmt_engine_error(layers.error());
        const DrawList& items = std::get<VectorContent>((*layers)[0].content->kind).items;
        std::string text;
        for (const Point p : std::get<std::shared_ptr<const ShapeItem>>(items[0])->path.points)
            text += "(" + list_text({p.x, p.y}) + ")";
        return text;
    };
    EXPECT_EQ(points({{"samples", 2.0}}), "(0 0)(100 0)");
    // Four samples have the values 0, 0.25, 0.5 and 0.75, and the first point is repeated to close
    // the path. y is 2 · 3 = 6.
    EXPECT_EQ(points({{"samples", 4.0}, {"closed", true}, {"y", "t * 3"}}), "(0 6)(25 6)(50 6)(75 6)(0 6)");
    // A smooth path has two control points between neighboring samples. Those of the middle point
    // lie a sixth of the distance between its neighbors away: 100 / 6 = 16.67, so at 33.33 and
    // 66.67. At the ends it is a sixth of the only neighbor's distance, 50 / 6 = 8.33.
    EXPECT_EQ(points({{"samples", 3.0}, {"smooth", true}}),
              "(0 0)(8.33 0)(33.33 0)(50 0)(66.67 0)(91.67 0)(100 0)");
    EXPECT_EQ(points({{"x", "value * 1e9"}}), "도형 입력 오류: 식 경로 좌표 범위");
    // The second sample has the value 1 and divides by 0. Points are counted from 0 in the
    // message, so it is number 1.
    EXPECT_EQ(points({{"samples", 2.0}, {"x", "1 / (1 - value)"}}),
              "식 경로의 1번 점: 2초의 값이 유한한 수가 아니다");
}

// A shape filled with an artboard can only be drawn once the artboard is rendered, but has its size already.
TEST(Scene, ShowsArtboardsInShapes) {
    Part fill =
        test_part("fill", "shape_fill", {}, {test_part("image", "shape_pattern", {{"image", "inner"}})});
    Document document({with(test_layer("shape"), [&](DocLayer& l) {
        l.parts[PartList::Shapes] = {test_part("a", "shape", {}, {test_part("r", "shape_rect"), fill})};
    })});
    document.project.artboards.push_back(test_artboard("inner", {solid("red")}));
    EXPECT_EQ(document.scene(), "shape (-50 -50) composition 100×100\n");

    const auto layers = document.layers();
    const Composition& composition = *std::get<CompositionContent>((*layers)[0].content->kind).composition;
    // The artboard to be rendered is kept under its ID, as a group of its own layers.
    EXPECT_EQ(describe(std::get<GroupContent>(composition.artboards.at("inner")->kind).layers),
              "red paint 100×100\n");
    // Stands for the rendered artboard: 100×100 pixels of four bytes, all set to 255.
    const auto pixels = std::make_shared<const std::vector<uint8_t>>(100 * 100 * 4, 255);
    const auto items =
        compose_draw_list(composition, std::vector{RenderedArtboard{"inner", pixels, 100, 100}});
    ASSERT_TRUE(items) << fmt_engine_error(items.error());
    const auto& drawn = std::get<std::shared_ptr<const ShapeItem>>((*items)[0]);
    // Compares the pointers, so the brush must share the rendered pixels instead of copying them.
    EXPECT_EQ(std::get<ImageBrush>(drawn->brush).pixels, pixels);
    // The bounds are in pixels of the content. The layer's offset of (-50, -50), tested above,
    // puts them back around its origin.
    EXPECT_EQ(drawing_bounds(*items), (Box{{0, 0}, {100, 100}}));
}

TEST(Scene, GathersWhatIsDoneToALayer) {
    const PathValue triangle = {true, {{{0, 0}, {}, {}}, {{9, 0}, {}, {}}, {{0, 9}, {}, {}}}};
    Document document({
        with(solid("all"),
             [&](DocLayer& l) {
                 l.parts[PartList::Masks] = {test_part("mask", "path_mask", {{"path", triangle}})};
                 l.parts[PartList::Effects] = {test_part("blur", "gaussian_blur"),
                                               test_part("snow", "sim_snow")};
             }),
        with(solid("turned", {{"position.x", 50.0}, {"anchor.x", 50.0}}),
             [](DocLayer& l) {
                 l.transform_3d = Transform3D{{{"rotation.y", 60.0}}, {}};
             }),
        with(solid("edge"),
             [](DocLayer& l) {
                 l.transform_3d = Transform3D{{{"rotation.y", 90.0}}, {}};
             }),
        with(solid("adjust"), [](DocLayer& l) { l.adjustment = true; }),
    });
    // Masks and effects are listed with the content they apply to, and the adjustment layer keeps
    // its paint. "edge", which is turned by 90 degrees, is missing from the list.
    EXPECT_EQ(document.scene(1),
              "all paint 100×100 masks blur particles(240)\n"
              "turned (-50 -50) paint 100×100 plane\n"
              "adjust paint 100×100 adjustment\n");
}

// Whatever stays the same is the same object in every frame, so nobody has to draw it again.
TEST(Scene, KeepsWhatDoesNotChange) {
    const auto blurred = [](DocLayer layer) {
        layer.parts[PartList::Effects] = {test_part(layer.id + "-blur", "gaussian_blur")};
        return layer;
    };
    DocLayer moving = blurred(test_layer("moving")), growing = test_layer("growing");
    moving.channels["position.x"] = keys(0, 100);
    growing.channels["size.width"] = keys(10, 100);
    Document document({blurred(test_layer("still")), moving, inside("group", solid("inner")),
                       with(group("group"), [](DocLayer& l) { l.isolate = true; }),
                       test_layer("nested", layer_kind::Artboard{"inner-board"}), growing});
    document.project.artboards.push_back(test_artboard("inner-board", {solid("x"), test_layer("y")}));
    // Both lists come from the same prepared document, which is what allows their contents to be
    // the same objects.
    const auto first = document.layers(1), second = document.layers(2);
    ASSERT_TRUE(first && second) << document.scene(1);
    std::string same;
    for (size_t i = 0; i < first->size(); ++i)
        if ((*first)[i].content == (*second)[i].content) same += (*first)[i].pick->layer + " ";
    // "moving" only changes its transform, which is outside the content, so even its blurred
    // content stays. "growing" is missing because its width goes from 19 to 28 pixels, which needs
    // a new drawing. "inner" is part of the group's content.
    EXPECT_EQ(same, "still moving group nested ");
}

TEST(Scene, RefusesWhatCannotBeDrawn) {
    const auto refusal = [](DocLayer layer) { return Document({std::move(layer)}).scene(1); };
    EXPECT_EQ(refusal(with(test_layer("wide"),
                           [](DocLayer& l) {
                               l.props = {{"size.width", 70000.0}};
                           })),
              "아직 지원하지 않음. 그리기 영역이 너무 크다(70000×100)");
    EXPECT_EQ(refusal(with(solid("early"),
                           [](DocLayer& l) {
                               // One second after its start, a layer that runs backwards from 0
                               // would need the time -1 second.
                               l.props = {{"time.speed", -1.0}};
                           })),
              "원본 시각 -1초를 읽을 수 없다");
}

// ---- The graph of effects

// "E3<a" reads the result named "a", "E1=a" gives its result that name, and "E2!here" ends the graph.
PartNode effect(std::string_view text) {
    // The first two characters are the ID, and the rest is a series of signs, each followed by a
    // name.
    PartNode node = {.id = std::string(text.substr(0, 2)), .kind = "glow", .props = {}, .children = {}};
    for (std::string_view rest = text.substr(2); !rest.empty();) {
        // The search starts at 1 to skip the sign at the front, and the last name ends with the
        // text. In "<source+a" it finds the "+" at 7, so "source" becomes `input_a`, and "+a" is
        // left for the next round.
        const size_t end = std::min(rest.find_first_of("=<+!", 1), rest.size());
        const std::map<char, std::string> names = {
            {'=', "node_key"}, {'<', "input_a"}, {'+', "input_b"}, {'!', "output_route"}};
        node.props[names.at(rest[0])] = std::string(rest.substr(1, end - 1));
        rest.remove_prefix(end);
    }
    return node;
}

// An effect without a named input reads the one before it. The graph is followed backwards from
// the result, and what the result doesn't need is dropped. If a name is given twice, the later
// effect counts, but it may itself read the earlier one, as in the third case. An input of ":none"
// only matters if the result depends on it, so it empties the eighth case but not the ninth.
TEST(EffectGraph, KeepsWhatTheResultComesFrom) {
    const std::pair<std::vector<std::string_view>, std::string_view> cases[] = {
        {{"E1", "E2", "E3"}, "E1 E2 E3 "},
        {{"E1=a", "E2<source", "E3<a"}, "E1 E3 "},
        {{"E1=a", "E2=a", "E3<a"}, "E1 E2 E3 "},
        {{"E1=a", "E2<source=b", "E3<source+a"}, "E1 E3 "},
        {{"E1", "E2!here", "E3", "E4"}, "E1 E2 "},
        {{"E1", "E2!off", "E3!here"}, ""},
        {{"E1", "E2!source"}, ""},
        {{"E1", "E2<:none", "E3"}, ""},
        {{"E1=a", "E2<:none", "E3<a"}, "E1 E3 "},
    };
    for (const auto& [list, expected] : cases) {
        std::vector<PartNode> parts;
        for (std::string_view text : list) parts.push_back(effect(text));
        std::string kept;
        // The kept effects are expected in the order of the list, whatever order they are found
        // in.
        for (const PartNode* part : prune_effect_graph(parts)) kept += part->id + " ";
        // The last effect of the list is printed on failure, to help find the case.
        EXPECT_EQ(kept, expected) << list.back();
    }
}

}  // namespace
}  // namespace stage
