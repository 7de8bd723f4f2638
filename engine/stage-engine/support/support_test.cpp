// Tests valid documents that can't be drawn: each must be refused before anybody waits for a frame.
#include "stage-engine/support/support.h"

#include <gtest/gtest.h>

#include "stage-doc/check/test_project.h"
#include "stage-engine/document/checked.h"
#include "stage-engine/support/edit_issues.h"

namespace stage {
namespace {

// Has a layer "top" above another one, and an artboard "inner" with a layer "in".
Project small_project(const std::function<void(Project&)>& change) {
    // Without fonts and media, no issue about their files can get into the expected texts. The
    // change is applied last, so it can refer to all three layers and both artboards.
    Project project = test_project();
    project.fonts.clear();
    project.media.clear();
    project.artboards = {test_artboard("board", {test_layer("below"), test_layer("top")}),
                         test_artboard("inner", {test_layer("in")})};
    change(project);
    return project;
}

// Returns one line for each issue, or an empty text if everything can be drawn. Comparing the
// whole text also fixes the number and order of the issues.
std::string findings(const Project& project) {
    const DocVersion version(project, build_doc_index(project, test_registry()));
    std::string text;
    for (const Issue& issue : list_unsupported_features(version, "/")) text += fmt_issue(issue) + "\n";
    return text;
}

// Returns only what find_edit_issues() reports for going from one project to the other. Both start
// from the same small project, so `after` has to repeat whatever should remain from `before`.
std::string findings_of_edit(const std::function<void(Project&)>& before,
                             const std::function<void(Project&)>& after) {
    const Project from = small_project(before), to = small_project(after);
    const DocVersion first(from, build_doc_index(from, test_registry()));
    const DocVersion second(to, build_doc_index(to, test_registry()));
    std::string text;
    for (const Issue& issue : find_edit_issues(first, second, [](const Project&) { return nullptr; }))
        text += fmt_issue(issue) + "\n";
    return text;
}

using Change = std::function<void(DocLayer&)>;
// Copies its arguments into the returned function, which is called long after they are gone.
auto on(std::string layer, Change change) {
    return [=](Project& project) { edit_layer(project, layer, change); };
}
auto with_shapes(std::vector<Part> parts) {
    return on("top", [=](DocLayer& l) { l.parts[PartList::Shapes] = parts; });
}
// "top" shows the inner artboard at the canvas's resolution.
auto expanded(Change change) {
    // The given change applies to "in", the layer inside the expanded artboard, and not to "top",
    // which shows it.
    return [=](Project& project) {
        edit_layer(project, "top", [](DocLayer& l) {
            l.kind = layer_kind::Artboard{"inner"};
            l.continuous_raster = true;
        });
        edit_layer(project, "in", change);
    };
}

const Part glass = test_part("glass", "liquid_glass"), blur = test_part("blur", "gaussian_blur");

// Runs each case twice: as a complete document, where the exact text must match, and as an edit of
// a project without problems. For the edit, only whether there are issues is compared, so its
// wording may differ.
TEST(Support, RefusesWhatNoFrameCouldShow) {
    const std::string in_space = "[오류] top: 아직 지원하지 않음. 3D 평면과 뒤 그림 효과 또는 조정의 조합\n";
    const std::string in_expanded =
        "[오류] top: 아직 지원하지 않음. 펼친 그림판 안의 뒤 그림 연산·매트·투영\n";
    const auto in_3d = [](DocLayer& l) { l.transform_3d = Transform3D(); };
    const auto adjusts_in_3d = [](DocLayer& l) { l.transform_3d = Transform3D(), l.adjustment = true; };
    const std::pair<std::function<void(Project&)>, std::string> cases[] = {
        {on("top", in_3d), ""},
        {on("top", adjusts_in_3d), in_space},
        {on("top",
            [&](DocLayer& l) {
                in_3d(l);
                l.parts[PartList::Effects] = {blur, glass};
            }),
         in_space},
        {on("top",
            [&](DocLayer& l) {
                // The same glass as in the case before, but this time after a glow with an output
                // route, which makes the combination acceptable.
                in_3d(l);
                l.parts[PartList::Effects] = {test_part("end", "glow", {{"output_route", "here"}}), glass};
            }),
         ""},
        // Nobody sees it unless it cuts another layer.
        {on("top", [&](DocLayer& l) { adjusts_in_3d(l), l.visible = false; }), ""},
        {[&](Project& project) {
             // "top" is still hidden, but "below" is now cut by it, so its combination matters
             // again. The issue names "top", where the combination is, and not the layer that uses
             // it.
             edit_layer(project, "top", [&](DocLayer& l) { adjusts_in_3d(l), l.visible = false; });
             edit_layer(project, "below", [](DocLayer& l) { l.mask = Mask{"top", MatteMode::Alpha}; });
         },
         in_space},
        {on("in", adjusts_in_3d), ""},
        {on("top", [](DocLayer& l) { l.adjustment = true, l.blend = BlendMode::Screen; }),
         "[오류] top: 추가 세기는 Normal에서 0~1이며 조정 레이어는 기본 블렌드만 지원한다\n"},
        {on("top", [&](DocLayer& l) { in_3d(l), l.continuous_raster = true; }),
         "[오류] top: 아직 지원하지 않음. 연속 래스터화는 로컬 마스크·효과·투영이 없는 벡터와 그림판에만 "
         "지정할 수 있다\n"},
        {expanded([&](DocLayer& l) { l.parts[PartList::Effects] = {blur}; }), ""},
        {expanded([&](DocLayer& l) { l.parts[PartList::Effects] = {glass}; }), in_expanded},
        {expanded(in_3d), in_expanded},
        // Anything that exists only when a frame is drawn is assumed to be fine.
        {with_shapes({test_part("curve", "shape_expression")}),
         "[오류] top: 도형 부품 오류: curve (shape_expression): 그룹이나 루트에 직접 둘 수 없다\n"},
        {with_shapes({test_part("s", "shape", {}, {test_part("curve", "shape_expression")})}), ""},
        {with_shapes({test_part("cloud", "cloud_3d", {}, {test_part("r", "shape_rect")})}),
         "[오류] top: shape_rect은 구름 생성기가 아니다\n"},
        {with_shapes(
             {test_part("cloud", "cloud_3d", {}, {test_part("s", "cloud_surface", {{"x", "sin("}})})}),
         "[오류] top: 식에는 숫자, u v t, 사칙연산, sin cos tan만 쓸 수 있다\n"},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(findings(small_project(cases[i].first)), cases[i].second) << "case " << i;
        // Starts from the unchanged project, so whatever is wrong afterwards must come from the
        // edit.
        const bool accepted = findings_of_edit([](Project&) {}, cases[i].first).empty();
        EXPECT_EQ(accepted, cases[i].second.empty()) << "case " << i;
    }
}

// Covers edits that add, keep, mend or spread a problem. Only new problems may be reported,
// otherwise a broken document couldn't be edited at all.
TEST(Support, TellsWhatAnEditBreaks) {
    const auto in_3d = on("top", [](DocLayer& l) { l.transform_3d = Transform3D(); });
    const auto adjusts_in_3d =
        on("top", [](DocLayer& l) { l.transform_3d = Transform3D(), l.adjustment = true; });
    const auto moves = on("top", [](DocLayer& l) { l.props["position.x"] = 7.0; });
    // Applies the changes in the given order. This is how the later state keeps what the earlier
    // one had.
    const auto both = [](auto first, auto second) {
        return [=](Project& project) { first(project), second(project); };
    };
    EXPECT_NE(findings_of_edit(in_3d, adjusts_in_3d), "");
    // A document that is already broken can still be edited, and mended step by step.
    EXPECT_EQ(findings_of_edit(adjusts_in_3d, both(adjusts_in_3d, moves)), "");
    // Removes the adjustment and keeps the 3D transform, which is fine on its own.
    EXPECT_EQ(findings_of_edit(adjusts_in_3d, in_3d), "");
    // "top" was broken before and stays so, but "below" now has the same problem for the first
    // time. An old issue must not hide the new one.
    EXPECT_NE(findings_of_edit(adjusts_in_3d, both(adjusts_in_3d, on("below",
                                                                     [](DocLayer& l) {
                                                                         l.transform_3d = Transform3D(),
                                                                         l.adjustment = true;
                                                                     }))),
              "");
    // Some problems only turn out when the layer is drawn.
    const auto wide = on("top", [](DocLayer& l) { l.props["size.width"] = 1e6; });
    // A width of a million passes as a value, and only turns out to be too large once the drawn
    // area is known.
    EXPECT_NE(findings_of_edit([](Project&) {}, wide), "");
    // The path is open, with just two points. A stroke can be centred on it, but placing the
    // stroke inside is refused. The last two checks differ in nothing but `align`.
    const PathValue line = {.closed = false, .points = {{{0, 0}, {}, {}}, {{9, 9}, {}, {}}}};
    const auto drawn = [&](std::string align) {
        return with_shapes({test_part("s", "shape", {},
                                      {test_part("line", "shape_bezier", {{"path", line}}),
                                       test_part("stroke", "shape_stroke", {{"align", align}})})});
    };
    EXPECT_EQ(findings_of_edit([](Project&) {}, drawn("center")), "");
    EXPECT_NE(findings_of_edit(drawn("center"), drawn("inside")), "");
    // The edit concerns a layer, and its use by another one is the problem.
    const auto cut = on("top", [](DocLayer& l) { l.mask = Mask{"below", MatteMode::Alpha}; });
    // "top" is cut by "below", which becomes a group here. With `isolate` the group can serve as a
    // mask, without it it can't.
    const auto group = [](bool isolate) {
        return on("below", [=](DocLayer& l) { l.kind = layer_kind::Group(), l.isolate = isolate; });
    };
    // Nothing differs between the two states, so there is nothing to report.
    EXPECT_EQ(findings_of_edit(both(cut, group(true)), both(cut, group(true))), "");
    // The edit changes only the group, yet the mask of "top" stops working. Checking just the
    // edited layer would miss this.
    EXPECT_NE(findings_of_edit(both(cut, group(true)), both(cut, group(false))), "");
}

// The look has no layer in the first case, and the issue names the part "look" instead of the
// layer "top". In the second case it refers to "below", which is in the same artboard and isn't a
// group, so it is accepted.
TEST(Support, MissesThePictureOfParticles) {
    const auto with_look = [](PropMap props) {
        return findings(small_project(on("top", [=](DocLayer& l) {
            l.parts[PartList::Effects] = {
                test_part("sim", "sim_particles", {},
                          {test_part("point", "sim_point"), test_part("look", "sim_layer", props)})};
        })));
    };
    EXPECT_EQ(with_look({}), "[오류] look: 입자 조각을 읽을 텍스처가 없다\n");
    EXPECT_EQ(with_look({{"layer", "below"}}), "");
}

// The combination exists only from second 1 to 2. The document as a whole must therefore be
// accepted, while a request for certain times depends on whether they overlap with that range.
TEST(Support, LetsOtherFramesBeDrawn) {
    const Project project = small_project(on("top", [](DocLayer& l) {
        l.transform_3d = Transform3D();
        l.adjustment = true;
        l.range = {1, 2};
    }));
    EXPECT_TRUE(check_engine_document(project, "/"));
    const DocVersion version(project, build_doc_index(project, test_registry()));
    // Ends exactly when the layer begins. Touching at 1 doesn't count as an overlap.
    EXPECT_TRUE(check_shown_combinations(version, {0, 1}));
    // Overlaps from 1 to 1.5, which is enough to be refused.
    EXPECT_FALSE(check_shown_combinations(version, {0.5, 1.5}));
}

// Each of 30 artboards shows the next one twice, in the given way.
Project doubling_project(
    const std::function<void(Project&, size_t artboard, const std::string& next)>& show) {
    // Builds a chain of 31 artboards: "board" and then "a1" to "a30". Each has one plain layer
    // besides what `show` adds, and the last one shows nothing.
    Project project = small_project([](Project&) {});
    project.artboards = {test_artboard("board", {test_layer("first")})};
    for (size_t i = 1; i <= 30; ++i) {
        const std::string name = "a" + std::to_string(i);
        // Called before the next artboard exists, so `show` can only refer to it by name. The
        // index is that of the last artboard so far: 0 is "board", 1 is "a1".
        show(project, i - 1, name);
        project.artboards.push_back(test_artboard(name, {test_layer("in-" + name)}));
    }
    return project;
}

// Tests two ways for the work to explode: an artboard within itself, and a number of layers that
// doubles at each step. These checks must come to an end themselves, without following each path
// through the artboards.
TEST(Support, RefusesWhatNeverEnds) {
    const std::string too_deep = "아직 지원하지 않음. 그림판 중첩은 64단계까지 가능하다\n";
    EXPECT_EQ(findings(small_project([](Project& project) {
                  // "board" shows "inner", and "inner" shows itself. Each round reaches it one
                  // level deeper than before, so the walk goes on until level 65 exceeds the limit
                  // of 64. It then stops with this single issue, and the layers aren't counted.
                  add_layer(project, test_layer("to", layer_kind::Artboard{"inner"}));
                  add_layer(project, test_layer("back", layer_kind::Artboard{"inner"}), 1);
              })),
              "[오류] inner: " + too_deep);

    // Artboards shown several times at the same moment are drawn once.
    const auto shown = [](const std::string& id, const std::string& artboard) {
        return test_layer(id, layer_kind::Artboard{artboard});
    };
    // Both layers show the next artboard with the same time, so it is counted once. That makes 3
    // layers for each of the first 30 artboards and 1 for the last, 91 in all, although there are
    // 2^30 paths to the last one.
    EXPECT_EQ(findings(doubling_project([&](Project& project, size_t artboard, const std::string& next) {
                  add_layer(project, shown("x-" + next, next), artboard);
                  add_layer(project, shown("y-" + next, next), artboard);
              })),
              "");
    EXPECT_EQ(findings(doubling_project([&](Project& project, size_t artboard, const std::string& next) {
                  DocLayer later = shown("y-" + next, next);
                  // The delays are 1, 0.5, 0.25 and so on. No sum of some of them equals the sum
                  // of others, and doubles hold these sums exactly, so no two paths reach an
                  // artboard with the same delay and nothing can be shared. With 3 layers in each
                  // copy, the first 19 levels already give 3 * (2^19 - 1) = 1572861 layers, which
                  // is over the limit.
                  later.range.start = 1.0 / double(uint64_t(1) << artboard);
                  add_layer(project, shown("x-" + next, next), artboard);
                  add_layer(project, later, artboard);
              })),
              "[오류] board: 아직 지원하지 않음. 한 프레임의 레이어는 1000000개까지 가능하다\n");
}

}  // namespace
}  // namespace stage
