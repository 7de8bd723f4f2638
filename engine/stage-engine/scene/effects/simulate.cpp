/*
 * Turns a particle part into an effect node that holds the particles to draw. The part is read at
 * the current time, and a simulation kept in the layer's cache is advanced to the matching step.
 * The resulting frame is scaled to the canvas and stored in a ParticlePass, with the picture of
 * another layer if the part names one. A change of the part or of the layer's size restarts the
 * simulation, and the last node is returned again while it still fits.
 */
#include "stage-engine/scene/effects/simulate.h"

#include "base/message.h"
#include "stage-core/limits.h"
#include "stage-engine/scene/evaluate.h"
#include "stage-engine/support/support.h"
#include "stage-sim/setup/build.h"
#include "stage-sim/step.h"

namespace stage {

namespace {

Result<ParticlesConfig, EngineError> particles_at(const PartNode& part, FrameSize size, double time) {
    const SimContext context = {.view = {},
                                .picture = cpu_colour_source_unsupported,
                                .width = size.width,
                                .height = size.height,
                                .time = time};
    std::optional<SimConfig> config = TRY(build_sim_config(context, part));
    if (auto* particles = config ? std::get_if<ParticlesConfig>(&*config) : nullptr)
        return std::move(*particles);
    return invalid(fill("아직 지원하지 않음. 시뮬레이션 {}", part.kind));
}

bool has_keys(const CheckedPartTree& tree) {
    return !tree.channels.empty() || std::ranges::any_of(tree.children, has_keys);
}

// The configuration at each step. A part without keys has the same one throughout.
ConfigAt config_of(const CheckedPartTree& tree, FrameSize size, const ParticlesConfig& now) {
    using Config = Result<SharedSimConfig, std::string>;
    // Without keys, the settings are copied into the function. With keys, it refers to `tree` and
    // must not be called once the layer's parts are gone.
    if (!has_keys(tree)) return checked_config_at([config = now.system](double) -> Config { return config; });
    return checked_config_at([&tree, size](double time) -> Config {
        const auto text = [](const EngineError& error) { return fail(fmt_engine_error(error)); };
        const Result<PartNode, EngineError> part = evaluate_part_tree(tree, time);
        if (!part) return text(part.error());
        const Result<ParticlesConfig, EngineError> config = particles_at(*part, size, time);
        if (!config) return text(config.error());
        return config->system;
    });
}

KeptSimulation& find_simulation(const LayerScope& scope, const CheckedLayer& layer, const Part& part,
                                FrameSize size) {
    // A new entry has key 0 and is always filled. A change replaces the whole entry: key 3 becomes
    // 4, the state is emptied and `step` loses its value, so the old node can't pass for a current
    // one. The document's part is compared, not the node evaluated at this time, since an animated
    // value would otherwise restart the simulation.
    KeptSimulation& kept = scope.document.caches.layers[layer.layer->id].simulations[part.id];
    if (kept.key != 0 && kept.size == size && kept.part == part) return kept;
    return kept = {.part = part, .size = size, .key = kept.key + 1, .state = {}, .step = {}, .node = {}};
}

Result<std::vector<EffectInput>, EngineError> read_texture(const LayerScope& scope, const CheckedLayer& owner,
                                                           const std::optional<std::string>& layer) {
    // Without a layer there are no inputs, but a named layer that has no picture still gives an
    // input with nothing in it.
    if (!layer || layer->empty()) return std::vector<EffectInput>();
    if (*layer == owner.layer->id)
        return invalid(fill("효과 {}의 입력 칸 '{}'이 비었거나 중복 또는 자기 참조다", *layer, "texture"));
    auto picture = TRY(evaluate_effect_input(scope, *layer));
    return std::vector{EffectInput{"texture", std::move(picture)}};
}

void shrink(ParticleFrame& frame, double by) {
    for (ParticleSample& sample : frame.samples) {
        sample.position = sample.position * (1 / by);
        sample.velocity = sample.velocity * (1 / by);
        sample.size /= by;
    }
}

}  // namespace

Result<std::shared_ptr<const EffectNode>, EngineError> build_particle_node(const LayerScope& scope,
                                                                           const CheckedLayer& layer,
                                                                           const PartNode& part,
                                                                           FrameSize size) {
    // They move in the layer's own pixels. On a layer that no picture could hold, they are drawn smaller and
    // then enlarged.
    const uint32_t texel = (std::max(size.width, size.height) + max_texture_side - 1) / max_texture_side;
    // Rounded up, so that the canvas covers the layer. With a limit of 1000, a layer of 2500 x 900
    // gets a texel of 3 and a canvas of 834 x 300.
    const FrameSize canvas = {(size.width + texel - 1) / texel, (size.height + texel - 1) / texel};
    const double time = scope.moment.local;
    ParticlesConfig now = TRY(particles_at(part, size, time));
    const uint32_t step = TRY(sim_step_at(time));
    // Simulations are never children of other parts.
    const std::vector<CheckedPartTree>& trees = layer.parts.at(PartList::Effects).trees;
    const auto tree = std::ranges::find(trees, part.id, [](const CheckedPartTree& t) { return t.part->id; });
    KeptSimulation& kept = find_simulation(scope, layer, *tree->part, size);
    // Another layer's picture can change between two moments of the same step, so a node that
    // reads one is rebuilt. If the steps are equal, the entry has been filled before and has a
    // node.
    const bool same_step = kept.step == step && !now.look_layer;
    if (same_step && std::get<ParticlePass>(kept.node->kind).mercury == now.mercury) return kept.node;

    ParticleFrame frame = TRY(step_particle_system(kept.state, kept.key, step, config_of(*tree, size, now)));
    // Flattening comes before shrinking and so works in the layer's own pixels.
    if (now.mercury) flatten_mercury(frame);
    if (texel > 1) shrink(frame, texel);
    std::vector<EffectInput> inputs = TRY(read_texture(scope, layer, now.look_layer));
    ParticlePass pass = {.width = canvas.width,
                         .height = canvas.height,
                         .texel = texel,
                         .frame = std::make_shared<const ParticleFrame>(std::move(frame)),
                         .mercury = now.mercury,
                         .inputs = std::move(inputs)};
    // Set after everything that can fail, so that `step` and `node` belong together even after an
    // error.
    kept.step = step;
    return kept.node = std::make_shared<const EffectNode>(EffectNode{std::move(pass)});
}

}  // namespace stage
