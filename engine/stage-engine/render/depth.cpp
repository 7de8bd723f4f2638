/*
 * Draws each plane alone into one layer of a texture array, then lets a compute shader sort the
 * planes at every pixel and blend them from back to front. A plane's index links its picture to
 * its depth equation, so both must be stored at the same position. The limits are checked before
 * any texture is created. The pipeline is made on first use and kept in the renderer.
 */
#include "stage-engine/render/depth.h"

#include <algorithm>
#include <cmath>

#include "stage-engine/render/state.h"

namespace stage {
namespace {

// The shader repeats this number in its arrays of 32 and in the 33 equations, the last of which is
// at index 32. They have to change together.
constexpr size_t max_planes = 32;
// At 1920 × 1080, a layer has 2,073,600 texels, so eight fit: seven planes and the result.
constexpr uint64_t max_texels = 16'777'216;  // for all planes and the result
// Keeps depths finite in 32-bit floats: even at a coordinate of 8 million, a product stays near
// 8e24.
constexpr float max_coefficient = 1e18f;

// An insertion sort puts the farthest plane first. It moves only planes with a strictly greater
// depth, so equal ones keep their order and the later one is drawn on top: depths 2, 1, 2 give the
// order 1, 0, 2. The blending expects colours that are already multiplied by their alpha.
constexpr std::string_view compose_shader = R"wgsl(
@group(0) @binding(0) var planes: texture_2d_array<f32>;
@group(0) @binding(1) var<uniform> equations: array<vec4f, 33>;  // the last one holds their number
@group(0) @binding(2) var result: texture_storage_2d<rgba16float, write>;

@compute @workgroup_size(8, 8)
fn compose(@builtin(global_invocation_id) id: vec3u) {
    let p = id.xy;
    if (any(p >= textureDimensions(planes))) { return; }
    let at = vec3f(vec2f(p) + 0.5, 1.0);
    let count = u32(equations[32].x);
    var depths: array<f32, 32>;
    var order: array<u32, 32>;
    for (var i = 0u; i < count; i++) {
        let z = dot(equations[i].xyz, at);
        var k = i;
        for (; k > 0u && depths[k - 1u] > z; k--) {
            depths[k] = depths[k - 1u];
            order[k] = order[k - 1u];
        }
        depths[k] = z;
        order[k] = i;
    }
    var color = vec4f();
    for (var i = 0u; i < count; i++) {
        let plane = textureLoad(planes, p, order[i], 0);
        color = plane + color * (1.0 - plane.a);
    }
    textureStore(result, p, color);
}
)wgsl";

// Is copied to the GPU byte for byte, so it must match the shader's array of 33 vectors with four
// floats each. The count takes up the last of them.
struct Equations {
    float planes[max_planes][4] = {};
    float count[4] = {};
};

Result<void, EngineError> check_planes(const StageGpu& gpu, const FrameSpec& frame,
                                       std::span<const DepthPlane> planes) {
    const auto usable = [](const DepthPlane& plane) {
        // NaN fails this comparison too, so it needs no test of its own.
        return std::ranges::all_of(std::array{plane.a, plane.b, plane.c},
                                   [](float v) { return std::abs(v) <= max_coefficient; });
    };
    // The first factor is widened so that the product doesn't wrap at 32 bits.
    const uint64_t texels = uint64_t(frame.width) * frame.height * (planes.size() + 1);
    if (frame.width > 0 && frame.height > 0 && !planes.empty() && planes.size() <= max_planes &&
        std::max(frame.width, frame.height) <= gpu.limits.maxTextureDimension2D && texels <= max_texels &&
        std::ranges::all_of(planes, usable))
        return {};
    return invalid("깊이 합성 범위 또는 평면 수 한도 초과");
}

Result<StageTexture, GpuResourceError> create_layers(StageGpu& gpu, uint32_t width, uint32_t height,
                                                     uint32_t count) {
    // With a single layer, the view would be of a different type.
    const uint32_t layers = std::max(count, 2u);
    const WGPUTextureDescriptor descriptor{
        .label = "projected layers",
        .usage = WGPUTextureUsage_CopyDst | WGPUTextureUsage_TextureBinding,
        .size = {width, height, layers},
        .format = WGPUTextureFormat_RGBA16Float};
    GpuScope scope(gpu);
    auto made = std::make_shared<GpuTexture>();
    made->texture = GpuHandle(wgpuDeviceCreateTexture(gpu.device, &descriptor));
    // Without a descriptor, the view takes its type from the texture, and the shader needs an
    // array. For a single plane, the added second layer is never read, since the shader stops at
    // the count.
    made->view = GpuHandle(wgpuTextureCreateView(made->texture, nullptr));
    if (auto fault = scope.close()) return fail(gpu_scope_error(descriptor.label.data, *fault));
    made->width = width;
    made->height = height;
    made->layers = layers;
    return made;
}

Result<GpuHandle<WGPUComputePipeline>, GpuResourceError> create_pipeline(StageGpu& gpu) {
    WGPUShaderSource source{.code = compose_shader};
    const WGPULabelled label{&source.chain, "plane depth"};
    GpuScope scope(gpu);
    GpuHandle module(wgpuDeviceCreateShaderModule(gpu.device, &label));
    // No layout is given, so it is derived from the shader. This is why compose() asks the
    // pipeline for it.
    const WGPUComputePipelineDescriptor descriptor{
        .label = "plane depth", .module = module, .entryPoint = "compose"};
    GpuHandle made(wgpuDeviceCreateComputePipeline(gpu.device, &descriptor));
    if (auto fault = scope.close()) return fail(gpu_scope_error("plane depth", *fault));
    return made;
}

Result<StageTexture, GpuResourceError> compose(StageGpu& gpu, WGPUComputePipeline pipeline,
                                               const StageTexture& layers, const Equations& equations) {
    const StageTexture result =
        TRY(create_stage_texture(gpu, "depth composition", layers->width, layers->height,
                                 WGPUTextureFormat_RGBA16Float, WGPUTextureUsage_StorageBinding));
    GpuCommands commands(gpu);
    GpuHandle layout(wgpuComputePipelineGetBindGroupLayout(pipeline, 0));
    const auto parameters = TRY(commands.parameters(bytes_of(equations)));
    // The order must follow the binding numbers 0, 1 and 2 in the shader.
    const GpuBinding bindings[] = {layers, parameters, result};
    GpuHandle group = TRY(create_bind_group(commands, layout, bindings));
    const WGPUComputePassDescriptor descriptor{.label = "plane depth"};
    GpuHandle pass(wgpuCommandEncoderBeginComputePass(commands.encoder, &descriptor));
    wgpuComputePassEncoderSetPipeline(pass, pipeline);
    wgpuComputePassEncoderSetBindGroup(pass, 0, group, 0, nullptr);
    // Rounds up to whole groups of 8 × 8. A width of 100 takes 13 groups, which reach to 104, and
    // the shader returns early for the pixels outside.
    wgpuComputePassEncoderDispatchWorkgroups(pass, (layers->width + 7) / 8, (layers->height + 7) / 8, 1);
    wgpuComputePassEncoderEnd(pass);
    TRY(commands.submit());
    return result;
}

}  // namespace

Result<Picture, EngineError> compose_planes_by_depth(FrameRenderer& renderer, const FrameSpec& frame,
                                                     std::span<const DepthPlane> planes) {
    StageGpu& gpu = *renderer.gpu;
    TRY(check_planes(gpu, frame, planes));
    // Each plane needs a transparent ground, or it would hide the planes behind it even where it
    // is empty. The optics are cleared so that they don't act on every plane separately.
    FrameSpec alone = frame;
    alone.transparent = true;
    alone.optics = {};

    const StageTexture layers = TRY(create_layers(gpu, frame.width, frame.height, uint32_t(planes.size())));
    Equations equations;
    equations.count[0] = float(planes.size());
    for (uint32_t i = 0; i < planes.size(); ++i) {
        const DepthPlane& plane = planes[i];
        const Picture drawn = TRY(render_scene_frame(renderer, TRY(make_scene(alone, {plane.layer}))));
        GpuCommands commands(gpu);
        commands.copy(TRY(drawn.texture(gpu)), {}, layers, {0, 0, i}, frame.width, frame.height);
        TRY(commands.submit());
        // The fourth number stays 0, as the shader reads only three.
        std::ranges::copy(std::array{plane.a, plane.b, plane.c}, equations.planes[i]);
    }
    if (!renderer.depth_order) renderer.depth_order = TRY(create_pipeline(gpu));
    return Picture(TRY(compose(gpu, renderer.depth_order, layers, equations)), renderer.compositor.working());
}

}  // namespace stage
