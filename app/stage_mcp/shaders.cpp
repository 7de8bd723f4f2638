#include "stage_mcp/shaders.h"

#include "stage-engine/render/state.h"
#include "stage-fx/shared/materials.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

namespace {

constexpr std::string_view shader_kind = "material_shader", shader_code = "wgsl";

struct WrittenShader {
    std::string part;
    PropMap props;
};

void add_shaders(std::vector<WrittenShader>& shaders, const std::vector<Part>& parts) {
    for (const Part& part : parts) {
        if (!part.enabled) continue;
        if (part.kind == shader_kind && part.props.get(shader_code)) shaders.push_back({part.id, part.props});
        add_shaders(shaders, part.children);
    }
}

StageResult<Issues> compile(DrawingThreadState& state, const std::vector<WrittenShader>& shaders) {
    FrameRenderer& renderer = *TRY(side_renderer(state));
    const auto effects = effect_runtime(renderer);
    if (!effects) return fail(engine_error_record(effects.error()));
    Issues issues;
    for (const WrittenShader& shader : shaders) {
        const auto made = register_material(**effects, *find_effect_def(shader_kind), shader.props);
        if (made) continue;
        // After an empty line, the compiler only tells who has called it.
        std::string message = fmt_effect_error(made.error());
        message.resize(std::min(message.size(), message.find("\n\n")));
        issues.push_back({Severity::Error, shader.part, std::string(shader_code), std::move(message)});
    }
    return issues;
}

}  // namespace

Issues find_wrong_shaders(App& app, const Project& project) {
    std::vector<WrittenShader> shaders;
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) {
            for (const auto& [list, parts] : layer->parts) add_shaders(shaders, parts);
        }
    }
    const auto bridge = app.state.find<StageBridge>();
    if (shaders.empty() || !bridge) return {};
    // Without a working device no frame can be drawn at all, which isn't the shader's fault.
    return ask_stage<Issues>(*bridge, [shaders = std::move(shaders)](
                                          DrawingThreadState& state) { return compile(state, shaders); })
        .value_or(Issues());
}

}  // namespace app
