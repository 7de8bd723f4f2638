// Layers far larger than any texture. Whatever is done to them, the film goes on.
#include "stage-doc/check/test_project.h"
#include "stage-engine/render/state.h"
#include "stage-engine/render/test_frames.h"

namespace stage {
namespace {

// Opaque, so a pixel reads ff0000 wherever the layer alone is seen.
constexpr Rgba red{1, 0, 0, 1};
using Change = std::function<void(DocLayer&)>;

// The result has no position and no parent yet. Callers add those, and may still override the
// properties set here.
DocLayer rectangle(std::string id, LayerKind kind, double width, double height) {
    DocLayer layer = test_layer(std::move(id), std::move(kind));
    layer.props = {{"size.width", width}, {"size.height", height}, {"fill.color", red}};
    return layer;
}

// The path is a closed rectangle over the full height of 800, so only `width` decides what is cut
// off. An entry "path" in `more` is overwritten.
Part mask(double width, PropMap more = {}) {
    const PathValue path = {
        true, {{{0, 0}, {}, {}}, {{width, 0}, {}, {}}, {{width, 800}, {}, {}}, {{0, 800}, {}, {}}}};
    more["path"] = path;
    return test_part("mask", "path_mask", std::move(more));
}

// A layer named "large" of 10000 x 800 pixels or more, with what it consists of.
struct Content {
    // The tests also choose by this name: "group" is looked up exactly, and endings are compared.
    std::string_view name;
    std::vector<DocLayer> layers;
};
// Six ways to get the same red area from 0, 0 to at least 10000, 800. In each list the layer named
// "large" is the one that document() scales, moves and changes, so its name must stay.
std::vector<Content> contents() {
    DocLayer zoomed = rectangle("zoomed", layer_kind::Shape{ShapeKind::Rect}, 400, 32);
    // 400 * 25 = 10000 and 32 * 25 = 800, so the group gets its size only through its child's
    // transform.
    zoomed.props["scale.x"] = 25.0, zoomed.props["scale.y"] = 25.0;
    zoomed.parent = "large";
    DocLayer group = test_layer("large", layer_kind::Group{});
    group.isolate = true;
    // Copied after the parent was set, so it is a child of "large" too. It is 400 * 2500 = 1000000
    // pixels wide.
    DocLayer enormous = zoomed;
    enormous.props["scale.x"] = 2500.0;
    DocLayer filled = test_layer("large");
    // "wide" is the second artboard that document() adds. The pattern finds its image only there.
    Part fill =
        test_part("fill", "shape_fill", {}, {test_part("brush", "shape_pattern", {{"image", "wide"}})});
    // Centred at 5000, 400, the box starts at 0, 0 like the other contents, which the position in
    // document() relies on.
    filled.parts[PartList::Shapes] = {
        test_part("a", "shape", {},
                  {test_part("box", "shape_rect",
                             {{"width", 1e4}, {"height", 800.0}, {"center.x", 5000.0}, {"center.y", 400.0}}),
                   fill})};
    return {{"shape", {rectangle("large", layer_kind::Shape{ShapeKind::Rect}, 1e4, 800)}},
            {"colour", {rectangle("large", layer_kind::Solid{}, 1e4, 800)}},
            {"group", {group, zoomed}},
            {"enormous group", {group, enormous}},
            {"picture of a board", {filled}},
            {"board", {test_layer("large", layer_kind::Artboard{"wide"})}}};
}

struct Work {
    std::string_view name;
    Change change;
    // At one quarter and three quarters of the width, where the layer is seen in its own size.
    std::string colors = "ff0000 ff0000";
};
// Captures by value, as the change is applied long after the arguments are gone. It replaces the
// whole list of effects, so two of these can't be combined by both().
Change effect(std::string kind, PropMap props = {}) {
    return [=](DocLayer& l) { l.parts[PartList::Effects] = {test_part("effect", kind, props)}; };
}
// 5000 is half of the width. The mask's edge therefore lies in the middle of the frame at both
// scales, between the two pixels that are compared.
Change masked(PropMap more = {}) {
    return [=](DocLayer& l) { l.parts[PartList::Masks] = {mask(5000, more)}; };
}
std::vector<Work> works() {
    // Red on the left, and the background where the mask removes the layer: 0.25 * 255 is about
    // 64, or 40 in hexadecimal.
    const std::string half = "ff0000 404040";
    const auto both = [](Change first, Change second) { return [=](DocLayer& l) { first(l), second(l); }; };
    const auto in_space = [](DocLayer& l) { l.transform_3d = Transform3D{}; };
    // An adjustment layer doesn't show its own red, it only changes what is below. That is nothing
    // but the background here, so 404040 is expected on both sides.
    const auto as_adjustment = [](DocLayer& l) { l.adjustment = true; };
    return {
        {"nothing", [](DocLayer&) {}},
        {"mask", masked(), half},
        {"soft mask", masked({{"feather.x", 9.0}, {"feather.y", 9.0}, {"expansion", 3.0}}), half},
        {"inverted mask", masked({{"inverted", true}}), "404040 ff0000"},
        {"blur", effect("gaussian_blur", {{"blurriness", 20.0}})},
        {"shadow", effect("drop_shadow", {{"distance", 30.0}})},
        {"glow", effect("outer_glow")},
        {"mask and blur", both(masked(), effect("gaussian_blur", {{"blurriness", 5.0}})), half},
        {"space", in_space},
        {"mask in space", both(masked(), in_space), half},
        {"shadow in space", both(effect("drop_shadow"), in_space)},
        {"adjustment", both(effect("image_adjust"), as_adjustment), "404040 404040"},
        {"masked adjustment", both(effect("image_adjust"), both(masked(), as_adjustment)), "404040 404040"}};
}

// The layer's middle is in the middle of the frame.
Project document(const Content& content, const Work& work, double scale) {
    Project project;
    project.width = project.height = 100;
    // The 404040 of the expected colours.
    project.background = {0.25f, 0.25f, 0.25f, 1};
    project.optics.dither = false;
    project.next_id = 1;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 5}, .artboard = "board"}};
    project.artboards = {
        test_artboard("board", content.layers),
        test_artboard("wide", {rectangle("inner", layer_kind::Shape{ShapeKind::Rect}, 1e4, 800)})};
    // Exactly the size of the rectangle in it, so that the board is red from edge to edge.
    project.artboards[1].width = 10000, project.artboards[1].height = 800;
    // The work is applied first, so scale and position always win over what it sets.
    edit_layer(project, "large", [&](DocLayer& l) {
        work.change(l);
        l.props["scale.x"] = scale, l.props["scale.y"] = scale;
        // Puts the point 5000, 400 of the layer at 50, 50. At scale 1 the position is -4950, -350
        // and the frame shows the columns 4950 to 5050. At 0.01 it is 0, 46, and the layer is 100
        // x 8 pixels, just covering the frame's width.
        l.props["position.x"] = 50 - 5000 * scale, l.props["position.y"] = 50 - 400 * scale;
    });
    return project;
}

// Returns two colours of six digits with a space between them, or the error as text, so that a
// failure shows up in the message of the comparison.
std::string colors(FrameRenderer& renderer, const Project& project) {
    const auto drawn = [&]() -> Result<RenderedFrame, EngineError> {
        PreparedDocument prepared = TRY(prepare(project, "."));
        return render_frame_pixels(renderer, prepared, 30, true);
    }();
    if (!drawn) return fmt_engine_error(drawn.error());
    // Row 50 also hits the layer at scale 0.01, where it only covers the rows 46 to 54.
    return pixel_text(*drawn, 25, 50) + " " + pixel_text(*drawn, 75, 50);
}

TEST(Large, NothingStopsAFilm) {
    for (const bool on_cpu : {true, false}) {
        // One renderer draws all documents in turn, so whatever it keeps from one of them must not
        // show up in the next.
        const auto renderer = create_frame_renderer(test_gpu());
        renderer->compositor = create_compositor(*test_gpu(), on_cpu);
        for (const Content& content : contents())
            for (const Work& work : works())
                for (const double scale : {1.0, 0.01}) {
                    if (!on_cpu && content.name != "group") continue;  // the rest is drawn alike
                    // Matches both groups and both adjustments. With 6 contents, 13 works and 2
                    // scales, that leaves 148 frames on the CPU and 22 on the GPU.
                    if (content.name.ends_with("group") && work.name.ends_with("adjustment")) continue;
                    const std::string shown = colors(*renderer, document(content, work, scale));
                    EXPECT_TRUE(alike(shown, work.colors))
                        << content.name << ", " << work.name << ", " << scale << ": " << shown;
                }
    }
}

// Some need more of the layer than what is seen, or all of it.
TEST(Large, TakesEveryEffect) {
    const auto renderer = create_frame_renderer(test_gpu());
    const std::vector<Content> all = contents();
    // Points into `all`, which must outlive it. The name is compared as a whole, so "enormous
    // group" isn't found.
    const Content& group = *std::ranges::find(all, "group", &Content::name);
    const auto try_effect = [&](std::string_view kind, const EffectSettings& settings) {
        PropMap props;
        for (const auto& [name, value] : settings) props[name] = value;
        for (const double scale : {1.0, 0.01}) {
            const Project project = document(group, {kind, effect(std::string(kind), props)}, scale);
            const std::string shown = colors(*renderer, project);
            // Effects may change the colours as they like, so only the form is checked: 6 + 1 + 6
            // characters are two colours, while the text of an error would normally have another
            // length.
            EXPECT_EQ(shown.size(), 13u) << kind << ", " << scale << ": " << shown;
        }
    };
    // Takes the first preset of each effect, so every effect in the catalogue needs at least one.
    for (const EffectDef& effect : catalogue_effect_defs())
        try_effect(effect.kind, effect.presets.front().settings);
    for (const std::string_view kind : {"sim_particles", "sim_snow"}) try_effect(kind, {});
}

// A single particle in the middle of the layer.
TEST(Large, ParticlesHaveTheirOwnSize) {
    const auto renderer = create_frame_renderer(test_gpu());
    for (const double width : {1000.0, 10000.0}) {
        DocLayer layer = rectangle("large", layer_kind::Solid{}, width, 800);
        // Moves the layer's middle to 50, 50 for both widths: 500 - 450 and 5000 - 4950 across,
        // and 400 - 350 down.
        layer.props["position.x"] = 50 - width / 2, layer.props["position.y"] = -350.0;
        // With a rate of 0, the burst supplies the only particle, and with a speed of 0 it stays
        // where it started.
        layer.parts[PartList::Effects] = {test_part(
            "system", "sim_particles", {},
            {test_part("point", "sim_point",
                       {{"position.x", width / 2}, {"position.y", 400.0}, {"rate", 0.0}, {"speed", 0.0}}),
             test_part("burst", "sim_burst", {{"count", 1.0}}),
             test_part("stop", "sim_stop", {{"size", 40.0}, {"color", red}}),
             test_part("look", "sim_circle")})};
        // Supplies only the project around the layer. Its board is replaced before prepare() reads
        // it, so content, work and scale have no effect.
        Project project = document(contents().front(), works().front(), 1);
        project.artboards[0] = test_artboard("board", {layer});
        PreparedDocument prepared = prepare(project, ".").value();
        const RenderedFrame frame = render_frame_pixels(*renderer, prepared, 3, true).value();
        std::string shown;
        // A particle of 40 pixels covers 30 to 70. It must therefore miss 26 and 74, which it
        // wouldn't if it were enlarged along with the layer.
        for (const int x : {26, 50, 74}) shown += pixel_text(frame, x, 50) + " ";
        EXPECT_TRUE(alike(shown, "404040 ff0000 404040 ")) << width << ": " << shown;
    }
}

}  // namespace
}  // namespace stage
