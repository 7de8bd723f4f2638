// Runs a layer's effects. Each reads the result of the one before, unless names connect it to another.
#include <algorithm>
#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "stage-engine/render/stages.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/effects/particle_pass.h"
#include "stage-engine/scene/stages.h"
#include "stage-fx/run.h"
#include "stage-fx/shared/backdrop.h"

namespace stage {
namespace {

// The name under which effects can refer to the layer's picture as it was before the first effect.
constexpr std::string_view source_name = "source";

// Runs the effects of one layer in order. The result of the latest one is in current_, and results
// that are read by name wait in outputs_ until their last reader has come. The counts are never
// reset, so an object is good for one run. It holds references to most of its arguments, which
// must outlive it.
class EffectGraph {
  public:
    EffectGraph(FrameRenderer& renderer, EffectRuntime& runtime, const LayerCanvas& canvas,
                const Stages& stages, const EffectRegions& regions, const Affine& to_canvas,
                const Picture& below, Point texel, double scale)
        : renderer_(renderer),
          runtime_(runtime),
          canvas_(canvas),
          stages_(stages),
          regions_(regions),
          to_canvas_(to_canvas),
          below_(below),
          texel_(texel),
          scale_(scale) {}

    Result<EffectTexture, EngineError> run(EffectTexture picture) {
        const FrameSpec& frame = renderer_.frame;
        // A time set by the stages takes precedence over the time of the frame.
        context_ = {.frame = uint64_t(frame.frame),
                    .time = stages_.effect_time.value_or(time_of_frame(frame.fps, frame.frame)),
                    .scale = float(scale_),
                    .may_wait = true};
        if (!std::isfinite(context_.time)) return invalid("효과 시각이 유한하지 않다");
        // All reads are counted before the first effect runs. Only then can keep() tell which
        // results are needed later, and output() which reader is the last. A node that reads the
        // same name twice counts twice.
        for (const auto& node : stages_.effects)
            for (const std::string_view name : {input_keys(*node).input_a, input_keys(*node).input_b})
                if (!name.empty()) ++readers_[name];
        current_ = std::move(picture);
        // Holding the original costs memory, so this is done only if an effect asks for it.
        if (std::ranges::any_of(stages_.effects, [](const auto& node) { return keeps_original(*node); }))
            original_ = current_;
        keep(source_name);
        for (size_t i = 0; i < stages_.effects.size(); ++i) {
            const EffectNode& node = *stages_.effects[i];
            // The regions are matched by position, so there must be one entry for each effect,
            // including disabled ones.
            context_.region = regions_.outputs[i];
            current_ = TRY(run_node(node));
            // A disabled node is kept under its name too, with its input as the result, so nodes
            // connected to it still work.
            keep(input_keys(node).node_key);
        }
        return current_;
    }

    // Whether the whole result was drawn, though only a part was asked for.
    bool whole() const { return whole_; }

  private:
    Result<EffectTexture, EngineError> run_node(const EffectNode& node) {
        const EffectKeys keys = input_keys(node);
        const EffectTexture input = keys.input_a.empty() ? current_ : TRY(output(keys.input_a));
        // The input is fetched first, because a disabled node passes on the picture it is
        // connected to, not always the one before it.
        if (!is_enabled(node)) return input;
        EffectInputs inputs;
        if (!keys.input_b.empty()) {
            // It replaces the picture behind the layer.
            inputs.backdrop = TRY(output(keys.input_b));
            inputs.pictures.push_back({"graph_b", *inputs.backdrop});
        }
        if (keeps_original(node)) inputs.pictures.push_back({std::string(source_name), original_});
        // Particles don't receive the input, so what they draw takes the place of the picture so
        // far.
        return match(
            node.kind, [&](const EffectPass& pass) { return run_effect(pass, input, inputs); },
            [&](const SurfacePass& pass) { return run_surface(pass, input); },
            [&](const ParticlePass& pass) { return run_particles(pass); });
    }

    // Keeps the picture under this name if a later effect reads it.
    void keep(std::string_view name) {
        if (readers_.contains(name)) outputs_[name] = current_;
    }

    // The last reader of a picture takes it over, since large layers have large pictures.
    Result<EffectTexture, EngineError> output(std::string_view name) {
        // With two readers, the first gets a copy and lowers the count to 1. The second lowers it
        // to 0 and takes the entry out of the map.
        if (auto found = outputs_.find(name); found != outputs_.end())
            return --readers_[name] > 0 ? found->second : std::move(outputs_.extract(found).mapped());
        // The name may belong to a node that hasn't run yet, or to the very node that asks. This
        // gives a different message from an unknown name, and it means that nodes can't form a
        // loop.
        for (const auto& node : stages_.effects)
            if (input_keys(*node).node_key == name)
                return invalid(fill("이전 노드에서 {} 출력을 찾지 못했습니다.", name));
        return invalid(fill("등록되지 않은 입력 {}", name));
    }

    // Fetches what lies behind the given region, which is in the texels of the layer's picture.
    // to_canvas_ leads from there to the canvas.
    Result<EffectTexture, EngineError> behind(const PixelRect& region) const {
        if (!below_) return invalid("조정할 뒤 그림이 없다");
        return TRY(capture_backdrop(runtime_, below_, region, to_canvas_));
    }

    Result<EffectTexture, EngineError> run_effect(const EffectPass& pass, const EffectTexture& input,
                                                  EffectInputs& inputs) {
        const PlannedEffect effect = TRY(plan_effect(
            runtime_, input, {pass.node.id, pass.node.kind, pass.node.props}, context_, pass.grid));
        if (effect.plan.pass_through) return input;
        // Once one effect has drawn only a part, the final result counts as partial, whatever the
        // later ones do.
        whole_ &= effect.whole;
        // A picture connected by name takes precedence, and then nothing is captured.
        if (effect.plan.backdrop && !inputs.backdrop) inputs.backdrop = TRY(behind(*effect.plan.backdrop));
        return TRY(run_planned_effect(runtime_, effect, inputs));
    }

    Result<EffectTexture, EngineError> run_surface(const SurfacePass& pass,
                                                   const EffectTexture& input) const {
        std::optional<EffectTexture> backdrop;
        if (wants_backdrop(pass.filter)) backdrop = TRY(behind(input.rect()));
        return TRY(run_surface_filter(runtime_, pass.filter, input, backdrop, context_));
    }

    Result<EffectTexture, EngineError> run_particles(const ParticlePass& pass) {
        Picture texture;
        // If several inputs have a layer, the last one counts. Without any, the texture stays
        // empty.
        for (const EffectInput& input : pass.inputs)
            if (input.layer) texture = TRY(draw_alone(*input.layer));
        const Picture drawn =
            TRY(run_particle_pass(*TRY(cloud_renderer(renderer_)), renderer_.compositor, pass, texture));
        // The particles have their own texel size. With 2 for them and 1 for the layer, each of
        // their texels is enlarged to 2 × 2. If the sizes agree, the picture is used as it is,
        // without resampling.
        const Affine to_texels = Affine::scale(pass.texel / texel_.x, pass.texel / texel_.y);
        if (to_texels == Affine()) return EffectTexture{drawn};
        const PixelRect all = in_texels({0, 0, pass.width * pass.texel, pass.height * pass.texel}, texel_);
        // Only the region that was asked for is resampled, or everything if there is none.
        const LayerCanvas part{.area = irect_intersection(all, context_.region.value_or(all))};
        if (part.area.empty()) return EffectTexture{drawn};
        whole_ &= part.area == all;
        return EffectTexture{TRY(place_texture_on_canvas(renderer_, part, {drawn}, to_texels)), part.area.x,
                             part.area.y};
    }

    // Draws only the other layer's own picture, without its masks and effects.
    Result<Picture, EngineError> draw_alone(const SceneLayer& layer) const {
        // Only the content is taken over, so the layer's own opacity, blending and transform have
        // no effect here. The loop then unwraps stages that are nested in each other.
        SceneLayer alone{.content = layer.content};
        while (const auto* staged = std::get_if<StagedContent>(&alone.content->kind))
            alone.content = staged->inner;
        LayerCache cache;
        const PixelRect whole = whole_area(measure_layer_node(alone));
        const double texel = texel_for(whole);
        alone.transform = Affine::scale(1 / texel, 1 / texel);
        // The greater depth marks this as a nested canvas, so that it isn't mistaken for the
        // frame's own.
        const LayerCanvas canvas{.area = in_texels(whole, {texel, texel}), .depth = canvas_.depth + 1};
        return render_layer_group(renderer_, canvas, {alone}, cache);
    }

    FrameRenderer& renderer_;
    EffectRuntime& runtime_;
    const LayerCanvas& canvas_;
    const Stages& stages_;
    const EffectRegions& regions_;
    // Leads from the texels of the effects' pictures to the pixels of canvas_.
    const Affine to_canvas_;
    const Picture& below_;
    const Point texel_;
    const double scale_;
    EffectContext context_;
    EffectTexture original_, current_;
    std::map<std::string_view, EffectTexture> outputs_;
    // How many reads of each name are still to come.
    std::map<std::string_view, size_t> readers_;
    bool whole_ = true;
};

// Particles and surface filters work in the layer's own pixels.
bool fits_drafts(const Stages& stages) {
    return !stages.plane && std::ranges::all_of(stages.effects, [](const auto& node) {
        return std::holds_alternative<EffectPass>(node->kind);
    });
}

// Reduces the layer for a draft, so that its texels are as large as the draft's pixels.
Result<DrawnLayer, EngineError> reduce(FrameRenderer& renderer, const DrawnLayer& drawn) {
    const auto side = [&](uint32_t side) {
        // A thin layer keeps at least one pixel, since a texture can't be empty.
        return uint32_t(std::max(std::round(side * renderer.frame.scale), 1.0));
    };
    const uint32_t width = drawn.picture.width(), height = drawn.picture.height();
    const FrameSize small{side(width), side(height)};
    // Is derived from the rounded size, so that the small picture still spans the whole layer. A
    // width of 101 at half scale becomes 51, with texels about 1.98 wide instead of 2.
    const Point texel{double(width) / small.width, double(height) / small.height};
    const LayerCanvas canvas{.area = whole_area(small)};
    return DrawnLayer{.picture = TRY(place_texture_on_canvas(renderer, canvas, drawn,
                                                             Affine::scale(1 / texel.x, 1 / texel.y))),
                      .texel = texel};
}

}  // namespace

Result<DrawnLayer, EngineError> run_effect_stages(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                  const SceneLayer& layer, const DrawnLayer& whole,
                                                  const Picture& below, const EffectRegions& regions) {
    const Stages& stages = stages_of(*layer.content);
    if (stages.effects.size() > max_layer_effects) return invalid("한 레이어의 효과 수 한도를 넘었다");
    // Moves the canvas's own corner to the origin.
    const Affine corner = Affine::translate({-double(canvas.area.x), -double(canvas.area.y)});
    const double draft = renderer.frame.scale;
    // If only part of a layer fits into a texture, it isn't reduced.
    const bool reduces = draft < 1 && !stages.adjustment && whole.x == 0 && whole.y == 0 && !whole.coarse &&
                         fits_drafts(stages);
    const DrawnLayer drawn = reduces ? TRY(reduce(renderer, whole)) : whole;
    // The frame's own canvas has been reduced already.
    const double scale =
        reduces || (stages.adjustment && canvas.depth == 0) ? draft : 1 / std::max(drawn.texel.x, 1.0);
    // The regions arrive in layer pixels, but the effects work in texels. A copy is converted,
    // because the original is still needed for the result.
    EffectRegions parts = regions;
    for (std::optional<PixelRect>& output : parts.outputs)
        if (output) output = in_texels(*output, drawn.texel);
    // An adjustment layer's picture is already in canvas pixels and is only shifted. For others,
    // the product is applied from right to left: texels to layer pixels, then to the canvas, then
    // to its corner.
    const Affine to_canvas =
        stages.adjustment ? corner : corner * layer.transform * Affine::scale(drawn.texel.x, drawn.texel.y);
    EffectGraph graph(renderer, *TRY(effect_runtime(renderer)), canvas, stages, parts, to_canvas, below,
                      drawn.texel, scale);
    const EffectTexture result = TRY(graph.run({drawn.picture, drawn.x, drawn.y}));
    if (result.picture.representation() != renderer.compositor.working())
        return invalid("효과가 작업 형식이 아닌 텍스처를 반환했다");
    // If everything was drawn, no visible part is noted. Otherwise the result holds only for the
    // part that was seen.
    return DrawnLayer{
        result.picture, result.x,    result.y, stages.adjustment, graph.whole() ? std::nullopt : regions.seen,
        drawn.texel,    drawn.coarse};
}

}  // namespace stage
