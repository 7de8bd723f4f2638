// Canvas work as loops on all cores, several pixels at a time.
#include <immintrin.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "base/parallel.h"
#include "stage-gpu/canvas/executor.h"

namespace stage {
namespace {

struct SourceTexels {
    const uint8_t* pixels = nullptr;
    uint32_t width = 0, height = 0;
    uint32_t encoding = 0;
    uint32_t texel = 8;              // bytes
    const float* decoded = nullptr;  // these rows in the working space: for filters
    int first_row = 0, last_row = 0;

    const uint8_t* pixel(int64_t x, int64_t y) const { return pixels + (y * width + x) * texel; }
};

struct CanvasLoopDraw {
    const CanvasParams* params;
    CanvasRect scissor;
    SourceTexels source;
    bool all_modes;
    bool whole_pixels = false;         // moved by them, and nothing else
    int64_t shift_x = 0, shift_y = 0;  // then: from canvas to layer
};

struct CanvasLoop {
    uint16_t* pixels;
    uint32_t width;
    std::span<const CanvasLoopDraw> draws;
};

uint16_t half_bits(float value) {
    return std::bit_cast<uint16_t>(_Float16(value));
}

// What the 256 values of an opaque channel are in the working space, with linear light or without.
const float* byte_values(bool linear) {
    static const auto tables = [] {
        std::array<std::array<float, 256>, 2> tables;
        for (int i = 0; i < 256; ++i) {
            tables[0][i] = i / 255.f;
            tables[1][i] = float(srgb_to_linear(i / 255.0));
        }
        return tables;
    }();
    return tables[linear].data();
}

// The loops of one instruction set.
struct CanvasLoops {
    void (*draw_rows)(const CanvasLoop&, uint32_t begin, uint32_t end);
    void (*decode_row)(const SourceTexels&, uint32_t y, float* to);
    void (*fill_row)(const FillPlan&, uint16_t* to, uint32_t y);
    void (*matte_row)(uint16_t* to, const uint16_t* source, const uint16_t* matte, uint32_t count, MatteMode);
    void (*encode_row)(uint8_t* to, const uint16_t* source, uint32_t count, uint32_t y, const EncodeParams&);
};

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wpsabi"  // vectors are passed only within this file
// Each of these files builds on those before it.
// clang-format off
#define LANES_WIDE 0
namespace any_processor {
#include "stage-gpu/canvas/lanes.inc"
#include "stage-gpu/canvas/blend.inc"
#include "stage-gpu/canvas/source.inc"
#include "stage-gpu/canvas/loops.inc"
}  // namespace any_processor
#undef LANES_WIDE

#ifdef __x86_64__
#pragma GCC push_options
#pragma GCC target("avx2,f16c")
#define LANES_WIDE 1
namespace avx2 {
#include "stage-gpu/canvas/lanes.inc"
#include "stage-gpu/canvas/blend.inc"
#include "stage-gpu/canvas/source.inc"
#include "stage-gpu/canvas/loops.inc"
}  // namespace avx2
#undef LANES_WIDE
#pragma GCC pop_options
#endif
#pragma GCC diagnostic pop
// clang-format on

const CanvasLoops& loops() {
#ifdef __x86_64__
    static const bool wide = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("f16c");
    if (wide && !canvas_narrow_loops) return avx2::loops;
#endif
    return any_processor::loops;
}

using Made = CanvasExecutor::Made;

// Rows that one thread works on before it takes the next: all layers of them stay in its caches.
constexpr uint32_t band = 8;

void each_band(uint32_t height, const std::function<void(uint32_t begin, uint32_t end)>& body) {
    parallel_ranges(height, band, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; y += band) body(uint32_t(y), uint32_t(std::min(y + band, end)));
    });
}

std::shared_ptr<uint8_t> working_memory(const Compositor& compositor, uint32_t width, uint32_t height) {
    return create_pixel_memory(*compositor.gpu, size_t(width) * height * 8);
}

void find_shift(const CanvasDraw& draw, CanvasLoopDraw& to) {
    const float* offset = draw.params.offset;
    constexpr float far = 1 << 24;
    to.whole_pixels = draw.moved_only && std::abs(offset[0]) < far && std::abs(offset[1]) < far &&
                      offset[0] == std::floor(offset[0]) && offset[1] == std::floor(offset[1]);
    if (!to.whole_pixels) return;
    to.shift_x = int64_t(offset[0]);
    to.shift_y = int64_t(offset[1]);
}

// Rounding can make the touched area one pixel wider than the layer.
CanvasRect within_layer(const CanvasLoopDraw& draw) {
    const CanvasRect& s = draw.scissor;
    auto cut = [](uint32_t begin, uint32_t size, int64_t shift, uint32_t layer) {
        int64_t low = std::max<int64_t>(begin, -shift), high = std::min<int64_t>(begin + size, layer - shift);
        return std::pair(uint32_t(low), uint32_t(std::max<int64_t>(high - low, 0)));
    };
    auto [x, width] = cut(s.x, s.width, draw.shift_x, draw.source.width);
    auto [y, height] = cut(s.y, s.height, draw.shift_y, draw.source.height);
    return {x, y, width, height};
}

// The rows of the layer that a filter can read.
std::pair<int, int> rows_read(const CanvasDraw& draw) {
    const float* axes = draw.params.axes;
    const CanvasRect& s = draw.scissor;
    double low = INFINITY, high = -INFINITY;
    for (double x : {double(s.x), double(s.x) + s.width})
        for (double y : {double(s.y), double(s.y) + s.height}) {
            double at = axes[1] * x + axes[3] * y + draw.params.offset[1];
            low = std::min(low, at);
            high = std::max(high, at);
        }
    const double last = draw.picture.height() - 1;
    return {int(std::clamp(low - 2, 0.0, last)), int(std::clamp(high + 2, 0.0, last))};
}

// Draws up to the point where their decoded pictures would need too much memory.
class DrawGroup {
  public:
    explicit DrawGroup(const Compositor& compositor) : compositor_(compositor) {}

    Result<void, GpuResourceError> add(const CanvasDraw& draw) {
        const Picture& picture = draw.picture;
        held_.push_back(TRY(picture.pixels(*compositor_.gpu)));
        CanvasLoopDraw to{&draw.params, draw.scissor, {}, draw.all_modes};
        to.source = {held_.back().get(), picture.width(), picture.height(), draw.params.encoding,
                     bytes_per_pixel(picture.representation())};
        const BlendMode mode = BlendMode(draw.params.mode);
        if (!draw.moved_only) decode(draw, to.source);
        find_shift(draw, to);
        if (to.whole_pixels && mode != BlendMode::StencilAlpha && mode != BlendMode::StencilLuma)
            to.scissor = within_layer(to);
        draws.push_back(to);
        return {};
    }
    bool full() const { return decoded_ > (64 << 20); }

    std::vector<CanvasLoopDraw> draws;

  private:
    void decode(const CanvasDraw& draw, SourceTexels& source) {
        std::tie(source.first_row, source.last_row) = rows_read(draw);
        const size_t row = size_t(source.width) * 4, rows = source.last_row - source.first_row + 1;
        auto memory = create_pixel_memory(*compositor_.gpu, row * rows * sizeof(float));
        float* to = reinterpret_cast<float*>(memory.get());
        parallel_ranges(rows, band, [&](size_t begin, size_t end) {
            for (size_t y = begin; y < end; ++y)
                loops().decode_row(source, uint32_t(source.first_row + y), to + y * row);
        });
        source.decoded = to;
        decoded_ += row * rows * sizeof(float);
        held_.push_back(std::move(memory));
    }

    const Compositor& compositor_;
    std::vector<PixelBytes> held_;
    size_t decoded_ = 0;
};

// What the canvas holds before the first layer.
void start_rows(const CanvasPlan& plan, const uint8_t* base, uint16_t* pixels, uint32_t begin, uint32_t end) {
    const size_t first = size_t(begin) * plan.width, count = size_t(end - begin) * plan.width;
    if (base) {
        std::memcpy(pixels + first * 4, base + first * 8, count * 8);
        return;
    }
    uint64_t pixel = 0;
    for (int i = 0; i < 4; ++i) pixel |= uint64_t(half_bits(plan.background[i])) << (i * 16);
    std::fill_n(reinterpret_cast<uint64_t*>(pixels) + first, count, pixel);
}

Made draw_canvas(const Compositor& compositor, const CanvasPlan& plan) {
    auto memory = working_memory(compositor, plan.width, plan.height);
    auto* pixels = reinterpret_cast<uint16_t*>(memory.get());
    std::span<const CanvasDraw> draws = plan.draws;
    PixelBytes base;
    if (!draws.empty() && draws.front().params.first == 2) {
        base = TRY(draws.front().picture.pixels(*compositor.gpu));
        draws = draws.subspan(1);
    }
    bool started = false;
    do {
        DrawGroup group(compositor);
        for (; !draws.empty() && !group.full(); draws = draws.subspan(1)) TRY(group.add(draws.front()));
        const CanvasLoop canvas{pixels, plan.width, group.draws};
        each_band(plan.height, [&](uint32_t begin, uint32_t end) {
            if (!started) start_rows(plan, base.get(), pixels, begin, end);
            loops().draw_rows(canvas, begin, end);
        });
        started = true;
    } while (!draws.empty());
    return Picture(std::move(memory), plan.width, plan.height, compositor.working());
}

Made draw_fill(const Compositor& compositor, const FillPlan& plan) {
    auto memory = working_memory(compositor, plan.width, plan.height);
    auto* pixels = reinterpret_cast<uint16_t*>(memory.get());
    const size_t row = size_t(plan.width) * 4;
    const bool solid = plan.params.kind == 0;
    if (solid) loops().fill_row(plan, pixels, 0);
    each_band(plan.height, [&](uint32_t begin, uint32_t end) {
        for (uint32_t y = std::max(begin, uint32_t(solid)); y < end; ++y) {
            if (solid)
                std::memcpy(pixels + y * row, pixels, row * 2);
            else
                loops().fill_row(plan, pixels + y * row, y);
        }
    });
    return Picture(std::move(memory), plan.width, plan.height, compositor.working());
}

Made multiply_mattes(const Compositor& compositor, const Picture& source,
                     std::span<const TrackMatte> mattes) {
    StageGpu& gpu = *compositor.gpu;
    PixelBytes from = TRY(source.pixels(gpu));
    std::vector<PixelBytes> covers;
    for (const TrackMatte& matte : mattes) covers.push_back(TRY(matte.picture.pixels(gpu)));
    auto memory = working_memory(compositor, source.width(), source.height());
    auto row_of = [width = source.width()](const uint8_t* pixels, uint32_t y) {
        return reinterpret_cast<const uint16_t*>(pixels + size_t(y) * width * 8);
    };
    each_band(source.height(), [&](uint32_t begin, uint32_t end) {
        for (uint32_t y = begin; y < end; ++y) {
            auto* to = const_cast<uint16_t*>(row_of(memory.get(), y));
            for (size_t i = 0; i < mattes.size(); ++i)
                loops().matte_row(to, i == 0 ? row_of(from.get(), y) : to, row_of(covers[i].get(), y),
                                  source.width(), mattes[i].mode);
        }
    });
    return Picture(std::move(memory), source.width(), source.height(), source.representation());
}

Made encode(const Compositor& compositor, const Picture& source, const EncodeParams& params) {
    PixelBytes from = TRY(source.pixels(*compositor.gpu));
    const size_t width = source.width();
    auto memory = create_pixel_memory(*compositor.gpu, width * source.height() * 4);
    each_band(source.height(), [&](uint32_t begin, uint32_t end) {
        for (uint32_t y = begin; y < end; ++y)
            loops().encode_row(memory.get() + y * width * 4,
                               reinterpret_cast<const uint16_t*>(from.get() + y * width * 8), uint32_t(width),
                               y, params);
    });
    return Picture(std::move(memory), source.width(), source.height(),
                   params.premul > 0 ? PixelRepresentation::SrgbPremul8 : PixelRepresentation::SrgbStraight8);
}

}  // namespace

bool canvas_narrow_loops = false;
const CanvasExecutor canvas_on_cpu{draw_canvas, draw_fill, multiply_mattes, encode};

}  // namespace stage
