// Turns a page's effects into effects of the engine.
#include <algorithm>
#include <numbers>

#include "design/preview/effects.h"
#include "stage-core/pixels.h"
#include "stage-engine/error.h"
#include "stage-engine/render/preview.h"

namespace app::preview {

using namespace stage;

namespace {

// Makes a string of a literal, so that a property is never built from a bare pointer.
std::string text(const char* value) {
    return value;
}

// Collects the nodes of one effect and stops at the first one that the engine refuses. Lengths are
// multiplied by scale_ to become pixels, while points go through the whole view. The effect and
// the view are only referenced, so both must outlive the builder. build moves the nodes out, which
// is why it needs an rvalue.
class NodeBuilder {
  public:
    NodeBuilder(const Effect& effect, const Affine& view)
        : effect_(effect), view_(view), scale_(view_scale(view)), gain_(effect.gain.value_or(1)) {}

    // The order of these calls is the order of the nodes, so moving one changes the result. The
    // effect's own opacity gets no node here.
    Drawn<std::vector<std::shared_ptr<const EffectNode>>> build() && {
        if (effect_.backdrop) TRY(add_backdrop(*effect_.backdrop));
        for (const Shadow& shadow : effect_.inner) TRY(add_inner(shadow));
        if (effect_.shadow) TRY(add_drop(*effect_.shadow));
        for (const Shadow& shadow : effect_.additional) TRY(add_drop(shadow));
        TRY(add_blur());
        for (const Grain& grain : effect_.noise) TRY(add_noise(grain));
        if (effect_.texture) TRY(add_texture(*effect_.texture));
        if (effect_.invert) add(InvertFilter{*effect_.invert});
        return std::move(nodes_);
    }

  private:
    void add(SurfaceFilter filter) {
        nodes_.push_back(std::make_shared<const EffectNode>(SurfacePass{filter}));
    }
    // Unlike the overload for filters, this one can fail: the engine builds the node from its kind
    // and props, and its error is passed on as text.
    Drawn<void> add(std::string_view kind, PropMap props, const std::optional<Affine>& grid = {}) {
        auto node = build_effect_part_node(kind, std::move(props), grid);
        if (!node) return refuse(fmt_engine_error(node.error()));
        nodes_.push_back(*std::move(node));
        return {};
    }

    void add_ends(PropMap& props, const Ramp& ramp) const {
        const Point start = view_ * ramp.start, end = view_ * ramp.end;
        props["start_x"] = start.x;
        props["start_y"] = start.y;
        props["end_x"] = end.x;
        props["end_y"] = end.y;
    }

    Drawn<void> add_backdrop(const Backdrop& backdrop) {
        // Glass has a filter of its own and returns early, so a ramp in the same backdrop has no
        // effect.
        if (const auto& glass = backdrop.glass) {
            // Degrees become a direction in pixels, where y points down, hence the minus before
            // the sine: 0 is to the right, and 90 gives 0, -1, which is up.
            const float angle = float(glass->angle * std::numbers::pi / 180);
            // A depth of 200 at a scale of 64 would be 12800 and is cut to 8192.
            add(GlassFilter{.radius = scale_ * backdrop.radius,
                            // The range that the engine accepts, whatever the zoom.
                            .depth = std::clamp(float(scale_ * glass->depth), 0.001f, 8192.0f),
                            .refraction = glass->refraction,
                            .dispersion = glass->dispersion,
                            .light = {std::cos(angle), -std::sin(angle)},
                            .intensity = glass->intensity,
                            .splay = glass->splay,
                            .gain = float(gain_)});
            return {};
        }
        PropMap props = {{"blurriness", scale_ * backdrop.radius},
                         {"kernel", text("triangle")},
                         {"edge", text("mirror")},
                         {"region", text("layer")},
                         {"composite", text("under")},
                         {"silhouette_gain", gain_}};
        // The ramp supplies the blur at its start; the backdrop's own radius stays in blurriness.
        if (backdrop.ramp) {
            props["progressive"] = true;
            props["start_blurriness"] = scale_ * backdrop.ramp->radius;
            add_ends(props, *backdrop.ramp);
        }
        return add("backdrop_blur", std::move(props));
    }

    PropMap shadow_props(const Shadow& shadow) const {
        // Turning the offset by the view also scales it, so the distance below isn't multiplied by
        // scale_ again. An offset of 0, 5 at a scale of 1 gives distance 5 and direction 180,
        // which is down; 3, 0 gives 90, to the right.
        const Point offset = view_.turn(shadow.offset);
        const Rgba& c = shadow.color;
        // Colours are linear here, but the props take them encoded as sRGB. Alpha travels apart,
        // as the opacity, so the colour itself is opaque.
        const auto encoded = [](float linear) { return float(linear_to_srgb(linear)); };
        return {{"color", Rgba{encoded(c.r), encoded(c.g), encoded(c.b), 1}},
                {"opacity", double(c.a)},
                {"distance", length(offset)},
                {"direction", std::atan2(offset.x, -offset.y) * 180 / std::numbers::pi},  // 0: upwards
                {"spread", scale_ * shadow.spread},
                {"kernel", text("triangle")},
                {"silhouette_gain", gain_}};
    }
    Drawn<void> add_inner(const Shadow& shadow) {
        PropMap props = shadow_props(shadow);
        // The same radius is called size for inner shadows and softness for drop shadows.
        props["size"] = scale_ * shadow.radius;
        props["blend_mode"] = shadow.blend.value_or("normal");
        props["composite"] = text("over");
        return add("inner_shadow", std::move(props));
    }
    Drawn<void> add_drop(const Shadow& shadow) {
        PropMap props = shadow_props(shadow);
        props["softness"] = scale_ * shadow.radius;
        props["show_behind"] = shadow.behind;
        props["source"] = text("original");
        if (shadow.blend) props["blend_mode"] = *shadow.blend;
        // A blend mode needs another kind of node. Without one, blend_mode isn't set at all,
        // whereas an inner shadow falls back to normal.
        return add(shadow.blend ? "blended_shadow" : "drop_shadow", std::move(props));
    }

    // With a ramp, the blur goes from the ramp's radius at its start to the effect's blur at its
    // end, so the node is needed even if blur is 0. Without a ramp, a blur of 0 adds no node.
    Drawn<void> add_blur() {
        if (effect_.ramp) {
            PropMap props = {{"start_radius", scale_ * effect_.ramp->radius},
                             {"end_radius", scale_ * effect_.blur}};
            add_ends(props, *effect_.ramp);
            return add("progressive_blur", std::move(props));
        }
        if (effect_.blur <= 0) return {};
        return add("gaussian_blur", {{"blurriness", scale_ * effect_.blur}, {"kernel", text("triangle")}});
    }

    // The grid on which noise and texture are drawn: it turns and moves with the item, and is scaled with it.
    std::optional<Affine> grid() const {
        if (!effect_.grid) return {};
        const Affine& g = *effect_.grid;
        // Takes the scale out of the axes again, because add_cells already puts it into the cell
        // size. At a zoom of 2, a plain grid keeps axes of length 1 and its cells get twice as
        // large; otherwise the zoom would count twice.
        const Point x = view_.turn({g.a, g.b}) * (1 / scale_), y = view_.turn({g.c, g.d}) * (1 / scale_);
        const Point origin = view_ * Point{g.e, g.f};
        return Affine{x.x, x.y, y.x, y.y, origin.x, origin.y};
    }
    void add_cells(PropMap& props, uint32_t seed, Point size) const {
        // Splits the 32 bits of the seed into the low 24 and the high 8: 0x12345678 becomes
        // 0x345678 and 0x12.
        props["seed"] = double(seed & 0xffffff);
        props["seed_high"] = double(seed >> 24);
        props["size_x"] = scale_ * size.x;
        props["size_y"] = scale_ * size.y;
    }
    Drawn<void> add_noise(const Grain& grain) {
        PropMap props = {{"noise_type", grain.kind},      {"blend_mode", grain.blend},
                         {"space", text("gamma")},        {"density", grain.density},
                         {"opacity", grain.opacity},      {"color", grain.color},
                         {"secondary_color", grain.other}};
        add_cells(props, grain.seed, grain.size);
        return add("noise", std::move(props), grid());
    }
    Drawn<void> add_texture(const Scatter& texture) {
        PropMap props = {
            {"clip_to_shape", texture.clip}, {"silhouette_gain", gain_}, {"radius", scale_ * texture.radius}};
        add_cells(props, texture.seed, texture.size);
        return add("texture", std::move(props), grid());
    }

    const Effect& effect_;
    const Affine& view_;
    const double scale_, gain_;
    std::vector<std::shared_ptr<const EffectNode>> nodes_;
};

}  // namespace

Drawn<std::vector<std::shared_ptr<const EffectNode>>> build_effect_nodes(const Effect& effect,
                                                                         const Affine& view) {
    return NodeBuilder(effect, view).build();
}

}  // namespace app::preview
