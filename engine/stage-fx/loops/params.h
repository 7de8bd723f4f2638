// The parameters of passes that have a loop, as declared in their shaders.
#pragma once

#include <cstdint>

namespace stage {

// These types give the members the same offsets as in the shader.
struct alignas(8) Vec2 {
    float x = 0, y = 0;
};
struct alignas(16) Vec4 {
    float x = 0, y = 0, z = 0, w = 0;
};

// What is outside a picture. The numbers are the same as in the shaders.
enum class EdgeRule : uint32_t { Transparent, Clamp, Repeat, Mirror };

// Shared by the operations in shaders/ops.wgsl, each of which uses them in its own way.
struct OpsParams {
    EdgeRule edge = EdgeRule::Transparent;
    uint32_t axis = 0;
    int32_t radius = 0;
    uint32_t flag = 0;
    Vec4 a, b;
};

struct ConvolveParams {
    EdgeRule edge;
    uint32_t axis;
    int32_t radius;
};

struct ShadowParams {
    Vec4 color;
    Vec2 offset;
    uint32_t mode, only, knockout;
    float gain;
};

struct GlowParams {
    Vec4 color_a, color_b;
    float threshold, intensity;
    uint32_t by_alpha, two_colors, composite, screen;
};

struct OuterGlowParams {
    Vec4 color;
    float spread;
};

struct InnerStyleParams {
    Vec4 color;
    Vec2 offset;
    float choke;
    uint32_t mode, center, over;
    float gain;
};

struct MorphParams {
    float gain;
    uint32_t shrink;
    int32_t taps;
};
// How many texels each side of a block has that shares one bound of the silhouette.
constexpr int32_t morph_block = 8;

struct BackdropBlurParams {
    float tint;
    uint32_t under;
    float gain;
};

struct CrossBlurParams {
    uint32_t mode;  // 0: mean, 1: add, 2: screen
};

struct MixLevelsParams {
    Vec2 start, end;
    float start_size, end_size, low, high, above, up_to;
};

struct UnsharpMaskParams {
    float amount, threshold;
};

struct BevelParams {
    Vec4 light, highlight, shadow;
    float slope;
    uint32_t style;
};

struct ImageAdjustParams {
    uint32_t exposure, contrast, highlights, shadows;  // where their tables begin; 0: off
    Vec2 white;                                        // how much white moves in Lab
    float saturation;
};

struct LiquidGradientParams {
    Vec4 color_a, color_b, color_c, color_d, point_color;
    float pattern, gradient_x, gradient_y, gradient_zoom, gradient_angle, bend, ripple, frequency, phase,
        sheen, point_x, point_y, falloff, influence, gamma_space;
};

struct LineParams {
    Vec2 step;
    uint32_t taps;
};

struct AffineParams {
    Vec2 center;
    uint32_t taps;
};

struct LightRaysParams {
    Vec2 center;
    float step;  // between the taps of a pass
    uint32_t taps;
    Vec4 color;
    float threshold, intensity;
    uint32_t from_source, mode;
};

struct BilateralParams {
    int32_t taps;  // on each side
    float stride, max_unlike;
};

struct SharpenParams {
    float amount;
};

struct LightSweepParams {
    Vec2 center, normal;
    Vec4 color;
    float half, sweep, edge, thickness;
    uint32_t shape, reception;
};

struct NoiseParams {
    uint32_t seed, kind, limit, all;
    float multi_alpha;
    uint32_t mode;
    Vec4 color, second, grid_x, grid_y;
};

struct TextureParams {
    uint32_t seed, clip;
    float radius, gain;
    Vec4 axes, grid_x, grid_y;
};

struct MosaicParams {
    int32_t block_x, block_y;
    int32_t origin_x, origin_y;
};

struct WaveWarpParams {
    Vec2 axis;
    float amplitude, frequency, phase;
    uint32_t repeat_edge;
};

struct WaveRefractionParams {
    Vec2 center;
    float amplitude, frequency, phase, dispersion, radius, roughness;
    uint32_t repeat_edge;
    float aspect, falloff;
    uint32_t radial_mode;
    Vec4 highlight;
    float intensity;
};

}  // namespace stage
