/*
 * Checks layer stages by drawing small scenes and looking at the returned pixels. One test samples
 * both sides of the edges of a projected plane and expects an error once an effect changes the
 * picture's size. The other draws the same soft masks with two kinds of compositor and compares
 * the bytes.
 */
#include "stage-engine/scene/stages.h"

#include "stage-engine/render/preview.h"
#include "stage-engine/render/state.h"
#include "stage-engine/render/test_frames.h"

namespace stage {
namespace {

// The matrix takes (u, v, 1) and is followed by a division by its third result. The corner (8, 0)
// gives (10, 2, 2) and so lands at (5, 1), as its point says.
TEST(Stages, DrawsPlanesWithAProjectionOfTheirOwn) {
    const auto renderer = create_frame_renderer(test_gpu());
    // The right side of the content is twice as far away as the left side.
    LayerPlane plane{
        .projection = {.points = {{0, 0, 1, 1, 1}, {8, 0, 5, 1, 2}, {8, 8, 5, 5, 2}, {0, 8, 1, 9, 1}},
                       .matrix = {{{1.125, 0, 1}, {0.125, 1, 1}, {0.125, 0, 1}}}},
        .view = {}};
    // Returns one character per sample, `r` for painted and `.` for black, or the text of the
    // error.
    const auto shown = [&](std::vector<std::shared_ptr<const EffectNode>> effects) -> std::string {
        SceneLayer layer = wrap_layer_content({PaintContent{8, 8, SolidFill{{1, 0, 0, 1}}}});
        layer.transform = Affine::scale(2, 2);
        Stages stages;
        stages.effects = std::move(effects);
        stages.plane = std::make_shared<const LayerPlane>(plane);
        const auto staged = attach_layer_stages(layer, stages);
        const FrameSpec frame{.width = 20, .height = 20};
        const auto drawn = render_and_read_frame(*renderer, make_scene(frame, {*staged}).value());
        if (!drawn) return fmt_engine_error(drawn.error());
        std::string text;
        for (const auto& [x, y] : {std::pair{1, 8}, {2, 3}, {2, 16}, {9, 3}, {9, 9}, {9, 11}, {10, 5}})
            text += pixel_text(*drawn, x, y) == "000000" ? '.' : 'r';
        return text;
    };
    // The transform doubles the plane, so it spans x from 2 to 10, and its lower edge rises from
    // 18 to 10. At pixel (9, 9) the edge is at 10.5, so that one is painted and (9, 11) isn't.
    EXPECT_EQ(shown({}), ".rrrr..");
    // The blur makes the picture larger than the 8×8 content, and this plane has no view to
    // project it anew.
    const auto blur = build_effect_part_node("gaussian_blur", {{"blurriness", PropValue(2.0)}});
    EXPECT_EQ(shown({*blur}), "크기가 바뀐 효과 결과를 투영하려면 원래 카메라와 평면 설정이 필요하다");
}

// Draws on the processor, and with passes on the GPU.
TEST(Stages, SoftensMasksAlike) {
    // A new renderer for each drawing, so that no kept picture from the other compositor is
    // returned.
    const auto drawn = [](bool on_cpu, double across, double down, bool inverted) {
        const auto renderer = create_frame_renderer(test_gpu());
        renderer->compositor = create_compositor(*test_gpu(), on_cpu);
        PathMask mask;
        mask.path.move_to({-5, 10});
        for (const Point corner : {Point{70, 4}, {60, 50}, {12, 44}}) mask.path.line_to(corner);
        mask.path.close();
        mask.feather_x = across, mask.feather_y = down, mask.inverted = inverted, mask.mode = 0;
        Stages stages;
        stages.masks = std::make_shared<const MaskSet>(MaskSet{{}, {}, {mask}});
        const SceneLayer layer = wrap_layer_content({PaintContent{90, 61, SolidFill{{1, 1, 1, 1}}}});
        const SceneLayer staged = attach_layer_stages(layer, stages).value();
        const FrameSpec frame{.width = 90, .height = 61};
        return render_and_read_frame(*renderer, make_scene(frame, {staged}).value()).value();
    };
    // Covers hard edges, a feather on one axis with inversion, different feathers, and feathers so
    // wide that the vertical blur reaches past all 61 rows.
    for (const auto& [across, down, inverted] :
         {std::tuple{0.0, 0.0, false}, {9.0, 0.0, true}, {12.0, 5.0, false}, {60.0, 150.0, false}}) {
        const RenderedFrame a = drawn(true, across, down, inverted), b = drawn(false, across, down, inverted);
        int largest = 0;
        for (size_t i = 0; i < a.bytes(); ++i)
            largest = std::max(largest, std::abs(a.pixels.get()[i] - b.pixels.get()[i]));
        EXPECT_LE(largest, 2) << across << ' ' << down;
    }
}

}  // namespace
}  // namespace stage
