// The work that both the GPU and the processor can do. Inputs have been checked and planned before.
#pragma once

#include <array>

#include "stage-core/optics.h"
#include "stage-gpu/canvas/canvas.h"
#include "stage-gpu/canvas/fill.h"
#include "stage-gpu/passes/matte.h"

namespace stage {

// The parameters of the canvas shader.
struct CanvasParams {
    float axes[4] = {};
    float offset[2] = {};
    float opacity = 0;
    uint32_t mode = 0;
    uint32_t encoding = 0;
    float nx = 0, ny = 0;
    float first = 0;
    uint32_t origin[2] = {};
    uint32_t seed = 0;
    uint32_t preserve = 0;
    uint32_t frame[2] = {};
    float strength = 0;
    uint32_t corner = 0;  // this canvas's place on the one that noise is counted on; 16 bits each
    float bg[4] = {};
};
static_assert(sizeof(CanvasParams) == 96);

// How to convert texels to the working space: a case of the `fetch` function in the shaders.
uint32_t texel_encoding(PixelRepresentation representation, bool gamma);

struct CanvasRect {
    uint32_t x = 0, y = 0, width = 0, height = 0;
    bool operator==(const CanvasRect&) const = default;
};

struct CanvasDraw {
    Picture picture;
    CanvasParams params;
    CanvasRect scissor;
    bool all_modes = false;  // not just plain source-over
    bool moved_only = false;
};

struct CanvasPlan {
    uint32_t width = 0, height = 0;
    std::array<float, 4> background{};  // premultiplied, in the working space, and exact in half floats
    std::vector<CanvasDraw> draws;
};

// The parameters of the fill shader, and the stops.
struct FillPlan {
    uint32_t width = 0, height = 0;
    struct Params {
        float origin[2], axis[2];
        float kind, light, gamma, pad;
    } params;
    struct Stop {
        float color[4];
        float offset, pad[3];
    };
    std::vector<Stop> stops;
};

struct EncodeParams {
    float premul = 0, dither = 0;
    uint32_t seed = 0, gamma = 0;
};

// A layer placed on the canvas as a plane in space: the parameters of the shader, and the pixels that it can
// touch.
struct PlanePlan {
    uint32_t width = 0, height = 0;
    CanvasRect touched;
    struct Params {
        float rows[3][4] = {};
        float edges[6][4] = {};
        uint32_t count = 0, encoding = 0, taps = 0, pad = 0;
    } params;
};

struct OpticsPlan {
    OpticsSettings settings;  // within their range
    uint64_t frame = 0;
    bool final_quality = true;
};

struct CanvasExecutor {
    using Made = Result<Picture, GpuResourceError>;
    Made (*canvas)(const Compositor&, const CanvasPlan&);
    Made (*fill)(const Compositor&, const FillPlan&);
    Made (*mattes)(const Compositor&, const Picture& source, std::span<const TrackMatte>);
    Made (*encode)(const Compositor&, const Picture& source, const EncodeParams&);
    Made (*adjust)(const Compositor&, const Picture& original, const Picture& processed, const Picture& layer,
                   float opacity);
    Made (*project)(const Compositor&, const Picture& layer, const PlanePlan&);
    Made (*finish)(const Compositor&, const Picture& source, const OpticsPlan&);
    Made (*average)(const Compositor&, std::span<const Picture> samples);
};
extern const CanvasExecutor canvas_on_gpu, canvas_on_cpu;

// These have files of their own.
CanvasExecutor::Made project_on_gpu(const Compositor&, const Picture& layer, const PlanePlan&);
CanvasExecutor::Made finish_on_gpu(const Compositor&, const Picture& source, const OpticsPlan&);
CanvasExecutor::Made finish_on_cpu(const Compositor&, const Picture& source, const OpticsPlan&);
CanvasExecutor::Made average_on_gpu(const Compositor&, std::span<const Picture> samples);
CanvasExecutor::Made average_on_cpu(const Compositor&, std::span<const Picture> samples);

}  // namespace stage
