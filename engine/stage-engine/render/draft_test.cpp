// Tests drafts: small frames for which effects work on small pictures too.
#include "stage-doc/check/test_project.h"
#include "stage-engine/render/test_frames.h"
#include "stage-engine/scene/build.h"

namespace stage {
namespace {

// A coloured bar of 60 × 90 with a single effect. Only its horizontal position varies, so two bars
// can stand side by side.
DocLayer bar(std::string id, double x, Part effect) {
    DocLayer layer = test_layer(std::move(id));
    layer.props = {{"size.width", 60.0},
                   {"size.height", 90.0},
                   {"position.x", x},
                   {"position.y", 60.0},
                   {"fill.color", Rgba{1, 0.8f, 0.2f, 1}}};
    layer.parts[PartList::Effects] = {std::move(effect)};
    return layer;
}

// A blur of the wrong size would show at every edge.
TEST(Draft, LooksLikeTheFrame) {
    // This adjustment layer is enlarged to the size of the frame, so its blur acts on the whole
    // picture behind it.
    DocLayer all = bar("all", 0, test_part("all-blur", "gaussian_blur", {{"blurriness", 16.0}}));
    all.props["position.y"] = 0.0;
    all.props["size.width"] = all.props["size.height"] = 200.0;
    all.adjustment = true;
    Project project;
    project.width = project.height = 200;
    project.background = {0.1f, 0.2f, 0.4f, 1};
    // Dithering would add differences that have nothing to do with the size of the effects.
    project.optics.dither = false;
    project.next_id = 1;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 5}, .artboard = "board"}};
    // Distance and softness are both lengths, so a draft has to shrink them together with the
    // picture.
    const Part shadow = test_part("shadow", "drop_shadow", {{"distance", 20.0}, {"softness", 12.0}});
    const Part blur = test_part("blur", "gaussian_blur", {{"blurriness", 24.0}});
    // The two rounds take different paths. A normal layer's picture is reduced before its effects
    // run, while an adjustment layer reads a canvas that is already small.
    for (const bool adjusted : {false, true}) {
        std::vector<DocLayer> layers = {bar("a", 20, shadow), bar("b", 110, blur)};
        if (adjusted) layers.push_back(all);
        project.artboards = {test_artboard("board", layers)};
        project.artboards[0].width = project.artboards[0].height = 200;
        // The artboards change in each round, so the document has to be prepared again.
        PreparedDocument document = prepare(project, {}).value();
        const auto renderer = create_frame_renderer(test_gpu());
        const auto draw = [&](double scale) {
            return render_and_read_frame(*renderer, build_frame_scene(document, 0, scale).value()).value();
        };
        // One renderer draws both sizes in turn, so anything it keeps from the full frame must not
        // disturb the draft.
        const RenderedFrame frame = draw(1), draft = draw(0.5);
        ASSERT_EQ(draft.width, 100u);
        for (uint32_t y = 0; y < 100; ++y)
            for (uint32_t x = 0; x < 100; ++x)
                for (int c = 0; c < 3; ++c) {
                    // Reads one channel of the full frame, in the square of 2 × 2 pixels that the
                    // draft's pixel stands for. Draft pixel (10, 5) belongs to the pixels from
                    // (20, 10) to (21, 11).
                    const auto at = [&](uint32_t dx, uint32_t dy) {
                        return frame.pixels.get()[((2 * y + dy) * 200 + 2 * x + dx) * 4 + c];
                    };
                    // The division rounds down and so loses less than 1, which the tolerance of 3
                    // allows for.
                    const int mean = (at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1)) / 4;
                    ASSERT_NEAR(draft.pixels.get()[(y * 100 + x) * 4 + c], mean, 3)
                        << x << ", " << y << (adjusted ? ", adjusted" : "");
                }
    }
}

}  // namespace
}  // namespace stage
