// Renders small documents and checks a few places in each frame.
#include <unistd.h>

#include <fstream>

#include "base/message.h"
#include "stage-doc/check/test_project.h"
#include "stage-engine/render/state.h"
#include "stage-engine/render/test_frames.h"

// Not declared in the GPU library's own header.
extern "C" void wgpuDeviceForceLoss(WGPUDevice, WGPUDeviceLostReason, WGPUStringView message);

namespace stage {
namespace {

constexpr Rgba white{1, 1, 1, 1}, red{1, 0, 0, 1}, black{0, 0, 0, 1};

using Change = std::function<void(DocLayer&)>;

// A rectangle over `width` columns from x on, as high as the frame.
DocLayer bar(std::string id, double x, double width, Rgba color, const Change& change = {}) {
    DocLayer layer = test_layer(std::move(id), layer_kind::Solid{});
    layer.props = {{"position.x", x}, {"size.width", width}, {"size.height", 100.0}, {"fill.color", color}};
    // Runs last, so a change can replace the properties set above.
    if (change) change(layer);
    return layer;
}
// For mattes that should take effect only through the layers they cut.
Change hidden() {
    return [](DocLayer& l) { l.visible = false; };
}
// The matte is found by its id, so each case that uses this needs a layer called "matte".
Change cut(MatteMode mode) {
    return [mode](DocLayer& l) { l.mask = Mask{"matte", mode}; };
}
// The name is copied into the function, which is called after the argument is gone.
Change inside(std::string parent) {
    return [=](DocLayer& l) { l.parent = parent; };
}
// Replaces the layer's effects with a single one, whose id is derived from the layer's, such as
// "a-effect". As an adjustment it works on what lies below the layer instead of on the layer
// itself.
Change with_effect(std::string kind, PropMap props, bool adjustment) {
    return [=](DocLayer& l) {
        l.adjustment = adjustment;
        l.parts[PartList::Effects] = {test_part(l.id + "-effect", kind, props)};
    };
}
// An isolated group is put together first and then faded as one. Otherwise each child is faded by
// itself, and the white bar shines through the black one above it.
DocLayer group(double opacity, bool isolate, double x = 0) {
    DocLayer layer = test_layer("group", layer_kind::Group{});
    layer.isolate = isolate;
    layer.props = {{"opacity", opacity}, {"position.x", x}};
    return layer;
}

Project document(const std::vector<DocLayer>& layers, Rgba background = {0.25f, 0.25f, 0.25f, 1}) {
    Project project;
    project.width = project.height = 100;
    project.background = background;
    project.optics.dither = false;
    project.next_id = 1;
    project.scenes = {{.id = "scene", .name = "", .range = {1, 5}, .artboard = "board"}};
    project.artboards = {test_artboard("board", layers)};
    return project;
}

// The colours at one quarter and three quarters of the width.
std::string colors(const Project& project, int64_t frame = 30) {
    // All documents share a renderer, which must not show anything of the one before.
    static const auto renderer = create_frame_renderer(test_gpu());
    // A function of its own, so that TRY has something to return from. The pixels outlive the
    // document that they were drawn from.
    const auto drawn = [&]() -> Result<RenderedFrame, EngineError> {
        PreparedDocument document = TRY(prepare(project, "."));
        return render_frame_pixels(*renderer, document, frame, true);
    }();
    // A failure is returned as text, so it shows up in the comparison, and a test can also expect
    // a certain error.
    if (!drawn) return fmt_engine_error(drawn.error());
    return pixel_text(*drawn, 25, 50) + " " + pixel_text(*drawn, 75, 50);
}

TEST(Frame, ShowsWhatTheDocumentSays) {
    // A closed path around the left half of the frame.
    const PathValue left = {true,
                            {{{0, 0}, {}, {}}, {{50, 0}, {}, {}}, {{50, 100}, {}, {}}, {{0, 100}, {}, {}}}};
    const auto masked = [&](bool inverted) {
        return [=](DocLayer& l) {
            l.parts[PartList::Masks] = {
                test_part("mask", "path_mask", {{"path", left}, {"inverted", inverted}})};
        };
    };
    const auto blended = [](BlendMode mode) { return [=](DocLayer& l) { l.blend = mode; }; };
    // The encoded value of half the light: 0.7354 stands for 0.5 in linear light and reads back as
    // bc. As a luma matte it therefore has the same effect as an opacity of 0.5.
    const Rgba half_light{0.7354f, 0.7354f, 0.7354f, 1};
    const DocLayer matte = bar("matte", 0, 50, half_light, hidden());
    // Not there yet in the frame that is drawn. A missing matte counts as empty: the layer it cuts
    // disappears, or is shown whole if the matte is inverted.
    const DocLayer late = bar("matte", 0, 50, white, [](DocLayer& l) { l.range = {5, 10}; });
    // Layers are listed from bottom to top, with the expected colours at the left and the right.
    // Mixing happens in linear light, where the background's 0.25 is 0.051. White at half opacity
    // gives (1 + 0.051) / 2 = 0.525, which reads back as c0; black at half opacity gives 0.025,
    // which is 2c.
    const std::tuple<std::string_view, std::vector<DocLayer>, std::string> cases[] = {
        {"plain", {bar("a", 0, 50, red)}, "ff0000 404040"},
        {"half there",
         {bar("a", 0, 50, white, [](DocLayer& l) { l.props["opacity"] = 0.5; })},
         "c0c0c0 404040"},
        {"multiplied",
         {bar("a", 0, 100, red), bar("b", 0, 50, half_light, blended(BlendMode::Multiply))},
         "bc0000 ff0000"},
        {"alpha", {matte, bar("a", 0, 100, white, cut(MatteMode::Alpha))}, "ffffff 404040"},
        {"not alpha", {matte, bar("a", 0, 100, white, cut(MatteMode::AlphaInverted))}, "404040 ffffff"},
        {"luma", {matte, bar("a", 0, 100, white, cut(MatteMode::Luma))}, "c0c0c0 404040"},
        {"not luma", {matte, bar("a", 0, 100, white, cut(MatteMode::LumaInverted))}, "c0c0c0 ffffff"},
        {"no matte", {late, bar("a", 0, 100, white, cut(MatteMode::Alpha))}, "404040 404040"},
        {"outside no matte", {late, bar("a", 0, 100, white, cut(MatteMode::AlphaInverted))}, "ffffff ffffff"},
        {"path", {bar("a", 0, 100, white, masked(false))}, "ffffff 404040"},
        {"around a path", {bar("a", 0, 100, white, masked(true))}, "404040 ffffff"},
        {"grey below",
         {bar("a", 0, 100, red),
          bar("b", 0, 50, white, with_effect("image_adjust", {{"saturation", -1.0}}, true))},
         "7f7f7f ff0000"},
        {"softened by what lies around",
         {bar("a", 0, 25, red),
          bar("b", 20, 10, white, with_effect("gaussian_blur", {{"blurriness", 20.0}}, true))},
         "bb2e2e 404040"},
        {"stencil",
         {bar("a", 0, 100, red), bar("b", 0, 50, white, blended(BlendMode::StencilAlpha))},
         "ff0000 404040"},
        {"group as one",
         {group(0.5, true), bar("a", 0, 100, white, inside("group")),
          bar("b", 0, 50, black, inside("group"))},
         "2c2c2c c0c0c0"},
        {"group one by one",
         {group(0.5, false), bar("a", 0, 100, white, inside("group")),
          bar("b", 0, 50, black, inside("group"))},
         "8a8a8a c0c0c0"},
        {"a shadow leaves its group",
         {group(1, true),
          bar("a", 0, 50, white,
              [&](DocLayer& l) {
                  // The shadow falls 40 columns to the right and covers columns 40 to 90. Column
                  // 75 sees it beyond the bar, which is the group's only content and ends at 50.
                  l.parent = "group";
                  with_effect("drop_shadow", {{"distance", 40.0}, {"direction", 90.0}}, false)(l);
              })},
         "ffffff 2c2c2c"},
        {"a shadow leaves the corner of a group that was moved",
         {group(1, true, 60),
          bar("a", 0, 50, white,
              [&](DocLayer& l) {
                  // The group's offset puts the bar at column 60 and its shadow at 20 to 70.
                  // Column 25 thus lies to the left of the group's own corner, where the shadow
                  // must not be cut off.
                  l.parent = "group";
                  with_effect("drop_shadow", {{"distance", 40.0}, {"direction", -90.0}}, false)(l);
              })},
         "2c2c2c ffffff"},
    };
    for (const auto& [name, layers, expected] : cases)
        EXPECT_TRUE(alike(colors(document(layers)), expected)) << name << ": " << colors(document(layers));
}

// Sharp corners become round, however far the mask grows.
TEST(Frame, MasksGrowAndShrinkByTheSameDistanceEverywhere) {
    const auto square = [](double from, double to) {
        return PathValue{
            true, {{{from, from}, {}, {}}, {{to, from}, {}, {}}, {{to, to}, {}, {}}, {{from, to}, {}, {}}}};
    };
    const auto renderer = create_frame_renderer(test_gpu());
    // Gives one letter for each of four places: "o" where the mask is fully open, "-" elsewhere.
    // Pixels on the edge that are only partly covered count as closed.
    const auto shown = [&](const PathValue& path, double expansion) {
        const Project project = document({bar("a", 0, 100, white, [&](DocLayer& layer) {
            layer.parts[PartList::Masks] = {
                test_part("mask", "path_mask", {{"path", path}, {"expansion", expansion}})};
        })});
        PreparedDocument prepared = prepare(project, ".").value();
        const RenderedFrame frame = render_frame_pixels(*renderer, prepared, 30, true).value();
        std::string seen;
        for (const auto& [x, y] : {std::pair(88, 50), {77, 77}, {89, 66}, {93, 50}})
            seen += pixel_text(frame, x, y) == "ffffff" ? "o" : "-";
        return seen;
    };
    // Grown by 40, the small square reaches column 91 in the middle rows, and its corners turn
    // into arcs of radius 40 around (51, 51). The place at (77, 77) is about 37 away and inside,
    // the one at (89, 66) about 41 away and outside, though a sharp corner would have held it.
    EXPECT_EQ(shown(square(49, 51), 40), "oo--");
    // Shrunk by 8.5, the square ends at 91.5 and its corners stay sharp, so (89, 66) is inside
    // this time.
    EXPECT_EQ(shown(square(0, 100), -8.5), "ooo-");
    // Shrinking by more than half the width leaves nothing.
    EXPECT_EQ(shown(square(0, 100), -60), "----");
}

// At half its width the inner bar would reach from column -25 to 125 and cover both places that
// are checked. The right one shows the background only if the inner artboard cuts it off, with
// continuous rasterisation as well as without.
TEST(Frame, CutsArtboardsAtTheirBorders) {
    for (const bool continuous : {false, true}) {
        DocLayer shown = test_layer("shown", layer_kind::Artboard{"inner"});
        shown.continuous_raster = continuous;
        shown.props = {{"scale.x", 0.5}};
        Project project = document({shown});
        project.artboards.push_back(test_artboard("inner", {bar("wide", -50, 300, red)}));
        EXPECT_TRUE(alike(colors(project), "ff0000 404040")) << continuous << colors(project);
    }
}

TEST(Frame, ShowsEnlargedShapesWithSharpEdges) {
    // Enlarged 20 times, the ellipse is 50 by 100 and spans columns 28 to 78. Column 75 is just
    // inside its edge: if the shape were drawn small and then enlarged, the soft edge would mix in
    // some background there.
    DocLayer dot = test_layer("dot", layer_kind::Shape{ShapeKind::Ellipse});
    dot.props = {{"size.width", 2.5}, {"size.height", 5.0}, {"position.x", 28.0},
                 {"scale.x", 20.0},   {"scale.y", 20.0},    {"fill.color", red}};
    const std::string seen = colors(document({dot}));
    EXPECT_TRUE(alike(seen, "404040 ff0000")) << seen;

    // The painter draws neither pictures of any size nor blurs of any width.
    DocLayer wide = test_layer("wide", layer_kind::Shape{ShapeKind::Rect});
    // This comes to 120000 by 6000 pixels, of which the frame shows a small part. It has to be
    // plain red everywhere.
    wide.props = {{"size.width", 2000.0}, {"size.height", 100.0}, {"position.x", -50.0},
                  {"scale.x", 60.0},      {"scale.y", 60.0},      {"fill.color", red}};
    EXPECT_EQ(colors(document({wide})), "ff0000 ff0000");
    // The same with a rectangle and a feathered fill as parts of the shape. Enlarged 60 times, a
    // sigma of 20 comes to 1200 pixels.
    wide.parts[PartList::Shapes] = {
        test_part("shape", "shape", {},
                  {test_part("rect", "shape_rect", {{"width", 500.0}, {"height", 500.0}}),
                   test_part("fill", "shape_fill", {{"color", red}},
                             {test_part("soft", "shape_feather", {{"sigma", 20.0}})})})};
    EXPECT_EQ(colors(document({wide})), "ff0000 ff0000");
}

// For example a news ticker or the credits of a film.
TEST(Frame, ShowsAPartOfWhatNoTextureHolds) {
    DocLayer line = test_layer("line", layer_kind::Shape{ShapeKind::Rect});
    // From -39950 the line reaches column 50, so its right end is in the middle of the frame.
    line.props = {
        {"size.width", 40000.0}, {"size.height", 100.0}, {"position.x", -39950.0}, {"fill.color", red}};
    const std::string seen = colors(document({line}));
    EXPECT_TRUE(alike(seen, "ff0000 404040")) << seen;
    // Effects on such a layer must also make do with the visible part. The shadow has no distance
    // and the blur is narrow, so the colours far from the edge stay the same.
    line.parts[PartList::Effects] = {test_part("shadow", "drop_shadow", {{"distance", 0.0}}),
                                     test_part("soft", "gaussian_blur", {{"blurriness", 2.0}})};
    const std::string with_effects = colors(document({line}));
    EXPECT_TRUE(alike(with_effects, "ff0000 404040")) << with_effects;
}

// Effects are drawn only where they are visible. A larger canvas shows more of them, and there must be no
// seam where the smaller one ended, even if the layer has moved since.
TEST(Frame, ShowsWhatALargerCanvasShows) {
    constexpr uint32_t size = 100, border = 200;
    // Draws the layer on a canvas with `border` additional pixels on each side and returns the
    // colours of the 100 by 100 pixels in its middle. The layer's positions are moved by the
    // border too, so the middle should look the same for any border.
    const auto draw = [](uint32_t border) {
        DocLayer wide = bar("wide", 0, 700, {0.2f, 0.5f, 0.9f, 1});
        wide.props["size.height"] = 600.0;
        wide.props["position.y"] = border - 250.0;
        wide.props["rotation"] = 20.0;
        wide.props["scale.x"] = 0.8;
        // The layer moves 720 columns in a second, so each of the frames below shows another part
        // of it.
        wide.channels["position.x"] = {{{.time = 0, .value = border - 600.0, .interp = interp::Linear{}},
                                        {.time = 1, .value = border + 120.0, .interp = interp::Linear{}}}};
        wide.parts[PartList::Effects] = {
            test_part("dots", "noise", {{"size_x", 9.0}, {"size_y", 5.0}, {"density", 0.5}}),
            test_part("soft", "gaussian_blur", {{"blurriness", 6.0}}),
            test_part("shadow", "drop_shadow", {{"distance", 30.0}, {"softness", 9.0}})};
        Project project = document({wide});
        project.width = project.height = project.artboards[0].width = project.artboards[0].height =
            size + 2 * border;
        PreparedDocument document = prepare(project, ".").value();
        // One renderer draws all four frames, so that drawings kept from an earlier position can
        // be reused, and a seam from them would show.
        const auto renderer = create_frame_renderer(test_gpu());
        std::vector<std::string> pixels;
        // These lie 0, 0.4, 0.7 and 0.97 seconds into the scene, with the layer at about -600,
        // -312, -96 and 96 from the middle part's left edge.
        for (const int64_t frame : {30, 42, 51, 59}) {
            const RenderedFrame drawn = render_frame_pixels(*renderer, document, frame, true).value();
            // Every third pixel in both directions, which makes 34 by 34 colours for each frame.
            for (uint32_t y = 0; y < size; y += 3)
                for (uint32_t x = 0; x < size; x += 3)
                    pixels.push_back(pixel_text(drawn, border + x, border + y));
        }
        return pixels;
    };
    const std::vector<std::string> small = draw(0), large = draw(border);
    // Finds the first place that differs. Its index divided by 1156 tells which of the four frames
    // it belongs to.
    const auto [a, b] = std::ranges::mismatch(small, large, alike);
    EXPECT_TRUE(a == small.end()) << a - small.begin() << ": " << *a << " " << *b;
    // Two empty pictures would match as well, so this makes sure that the effects can be seen at
    // all.
    EXPECT_GT(std::set(small.begin(), small.end()).size(), 30u);
}

// Half opaque white over black is 0.5 in the working space. In linear light that reads back as bc,
// and in gamma space it stays 80.
TEST(Frame, WorksInTheSpaceOfTheDocument) {
    Project project =
        document({bar("a", 0, 50, white, [](DocLayer& l) { l.props["opacity"] = 0.5; })}, black);
    EXPECT_TRUE(alike(colors(project), "bcbcbc 000000")) << colors(project);
    project.working_space = WorkingSpace::Gamma;
    EXPECT_TRUE(alike(colors(project), "808080 000000")) << colors(project);

    // Whatever is behind particles stays visible.
    project = document({bar("a", 0, 50, white, with_effect("sim_particles", {}, false))});
    project.working_space = WorkingSpace::Gamma;
    // The effect puts particles in place of the bar, so no white is expected at either place, just
    // the background.
    EXPECT_EQ(colors(project), "404040 404040");
}

// A bar jumps from left to right while the shutter is open; the scene's end limits how far.
TEST(Frame, BlursWhatMoves) {
    // At 360 degrees the shutter stays open for the whole frame of 1/30 second, and the bar jumps
    // after half of it. Each side is then white in half of the samples, which is 0.5 in linear
    // light and reads back as bc, with two samples as well as with four.
    DocLayer bar_layer = bar("a", 0, 50, white);
    bar_layer.channels["position.x"] = {{{.time = 0, .value = 0.0, .interp = interp::Hold{}},
                                         {.time = 1 / 60.0, .value = 50.0, .interp = interp::Hold{}}}};
    Project project = document({bar_layer}, black);
    project.optics.shutter_angle = 360;
    for (const uint8_t samples : {2, 4}) {
        project.optics.shutter_samples = samples;
        EXPECT_TRUE(alike(colors(project), "bcbcbc bcbcbc")) << int(samples) << colors(project);
    }
    // The scene now ends at the moment of the jump. Samples must not look beyond it, so the bar is
    // seen only on the left.
    project.scenes[0].range = {1, 1 + 1 / 60.0};
    EXPECT_TRUE(alike(colors(project), "ffffff 000000")) << colors(project);
}

TEST(Frame, ShowsTheBackgroundBetweenScenes) {
    Project project = document({bar("a", 0, 100, red)});
    // Frame 0 lies before the scene, which begins at 1 second.
    EXPECT_TRUE(alike(colors(project, 0), "404040 404040")) << colors(project, 0);
    // The scene ends at 5 seconds, and the end itself does not belong to it. Frame 150 is thus the
    // first one outside, and the text is the renderer's error message.
    EXPECT_EQ(colors(project, 150), "150번 프레임은 프로젝트 구간 밖이다");
}

// The memory that this process really occupies, in bytes. Linux reports it as the second number in
// statm, counted in pages.
size_t memory_in_use() {
    std::ifstream pages("/proc/self/statm");
    size_t all = 0, resident = 0;
    pages >> all >> resident;
    return resident * size_t(sysconf(_SC_PAGESIZE));
}

// Nothing waits for what is drawn outside the canvas, and yet the device must release it.
TEST(Frame, KeepsNothingOfOldFrames) {
    // The bar covers columns -500 to -100, all of it outside the frame. Its height changes
    // steadily, so no drawing fits the next frame.
    DocLayer layer = bar("a", -500, 400, red, with_effect("mosaic", {{"block_size", 9.0}}, false));
    layer.channels["size.height"] = {{{.time = 0, .value = 400.0, .interp = interp::Linear{}},
                                      {.time = 4, .value = 300.0, .interp = interp::Linear{}}}};
    PreparedDocument prepared = prepare(document({layer}), ".").value();
    const auto renderer = create_frame_renderer(test_gpu());
    size_t before = 0;
    for (int64_t frame = 30; frame < 130; ++frame) {
        ASSERT_TRUE(render_frame_pixels(*renderer, prepared, frame, true));
        // Measured after 20 frames, when the buffers and drawings that are kept on purpose already
        // exist.
        if (frame == 50) before = memory_in_use();
    }
    // One picture of 400 by 350 pixels kept from each of the remaining 79 frames would take about
    // 44 MB at four bytes per pixel, more than the 30 MiB allowed here.
    EXPECT_LT(memory_in_use(), before + (30 << 20));
}

// Grain differs from frame to frame, but the layers below it are drawn only once.
TEST(Frame, DrawsWhatStaysOnceBelowGrain) {
    Project project = document({bar("a", 0, 60, {0.5f, 0.5f, 0.5f, 1})});
    project.optics.grain = 1;
    PreparedDocument prepared = prepare(project, ".").value();
    const auto renderer = create_frame_renderer(test_gpu());
    const auto first = render_frame_pixels(*renderer, prepared, 30, true).value();
    const auto second = render_frame_pixels(*renderer, prepared, 31, true).value();
    // The grain must differ although the document stays the same.
    EXPECT_NE(std::memcmp(first.pixels.get(), second.pixels.get(), first.bytes()), 0);
    // The second frame meets the same picture again, so draw_scene draws it and keeps it. Once
    // drawn, it no longer offers rows to be computed.
    EXPECT_FALSE(renderer->drawn.rows_here());
}

// Both frames come from the same renderer and differ in their optics only. begin_frame has to drop
// the finished picture, or the second frame would get the encoded bytes of the first.
TEST(Frame, DithersWhatStaysOnceThatIsAsked) {
    Project project = document({});
    const auto renderer = create_frame_renderer(test_gpu());
    const auto draw = [&](bool dither) {
        project.optics.dither = dither;
        PreparedDocument prepared = prepare(project, ".").value();
        return render_frame_pixels(*renderer, prepared, 30, true).value();
    };
    const auto plain = draw(false), dithered = draw(true);
    EXPECT_NE(std::memcmp(plain.pixels.get(), dithered.pixels.get(), plain.bytes()), 0);
}

// Only the frame being drawn is lost. A new device continues with the same document.
TEST(Frame, SurvivesALostDevice) {
    const Project project =
        document({bar("a", 0, 100, red),
                  bar("b", 0, 50, white, with_effect("image_adjust", {{"saturation", -1.0}}, true))});
    PreparedDocument prepared = prepare(project, ".").value();
    // A device of its own, since the other tests share theirs and must not lose it.
    const SharedGpu gpu = create_stage_gpu().value();
    const auto lost = create_frame_renderer(gpu);
    ASSERT_TRUE(render_frame_pixels(*lost, prepared, 30, true));
    wgpuDeviceForceLoss(gpu->device, WGPUDeviceLostReason_Unknown, "gone");
    // A new renderer does not help while the device is gone, but the loss has to arrive as an
    // error.
    EXPECT_FALSE(render_frame_pixels(*create_frame_renderer(gpu), prepared, 30, true));

    // The document has already been drawn with the lost device. Whatever it keeps must therefore
    // work with another one too.
    const auto drawn = render_frame_pixels(*create_frame_renderer(test_gpu()), prepared, 30, true);
    ASSERT_TRUE(drawn) << fmt_engine_error(drawn.error());
    EXPECT_TRUE(alike(pixel_text(*drawn, 25, 50), "7f7f7f"));
}

}  // namespace
}  // namespace stage
