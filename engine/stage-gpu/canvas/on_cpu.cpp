// Combines layers on the processor: loops on all cores, several pixels at a time.
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <mutex>

#include "base/parallel.h"
#include "base/simd.h"
#include "stage-gpu/canvas/executor.h"

namespace stage {
namespace {

// One channel of an 8-bit picture in the working space, from 0 to 65535. Colours are stored as square roots,
// since dark ones need finer steps; alpha isn't. Takes half the memory of floats and is finer than half
// floats.
struct Packed {
    // A colour of 0.25 has the root 0.5 and is stored as about 32768; an alpha of 0.25 is stored
    // as about 16384.
    uint16_t bits;
};

// A view of a layer for the loops. It owns nothing: whoever fills it in must keep the pixels and
// the converted rows alive while the loops run.
struct SourceTexels {
    const uint8_t* pixels = nullptr;
    uint32_t width = 0, height = 0;
    // With 0, the texels are used as they are and nothing is converted.
    uint32_t encoding = 0;
    // 4 for 8-bit pictures, which is how decode_source recognises them, and 8 for half floats.
    uint32_t texel_size = 8;  // bytes
    // Some of the rows, converted to the working space: `packed` for 8-bit pictures, `floats` for others.
    const Packed* packed = nullptr;
    const float* floats = nullptr;
    // Both ends are included. The converted memory begins with `first_row`, so a row y is found at
    // y - first_row.
    int first_row = 0, last_row = 0;

    // The 64-bit y keeps the product from overflowing. There is no bounds check, so the position
    // must lie within the picture.
    const uint8_t* pixel(int64_t x, int64_t y) const { return pixels + (y * width + x) * texel_size; }
};

struct CanvasLoopDraw {
    CanvasParams params;
    CanvasRect scissor;
    SourceTexels source;
    bool all_modes, moved_only;
    bool whole_pixels = false;         // moved by whole pixels and nothing else
    int64_t shift_x = 0, shift_y = 0;  // if so, from canvas to layer
};

struct CanvasLoop {
    // Memory for row `first`, not for row 0. This lets a band be drawn into a small buffer as well
    // as into a whole picture.
    uint16_t* pixels;
    uint32_t width;
    uint32_t first;  // the row that `pixels` begins with
    std::span<const CanvasLoopDraw> draws;
};

// Rounds to the nearest half float. Values from 65520 up become infinity.
uint16_t half_bits(float value) {
    return std::bit_cast<uint16_t>(_Float16(value));
}

// The 256 values of an opaque channel in the working space, which may be linear.
const float* byte_values(bool linear) {
    // Filled on the first call. The language makes other threads wait until that is done, and
    // after it the tables are just read.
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

// The loops, compiled for one instruction set.
struct CanvasLoops {
    void (*draw_rows)(const CanvasLoop&, uint32_t begin, uint32_t end);
    void (*decode_packed)(const SourceTexels&, uint32_t x, uint32_t y, uint32_t count, Packed* to);
    void (*decode_floats)(const SourceTexels&, uint32_t x, uint32_t y, uint32_t count, float* to);
    void (*fill_row)(const FillPlan&, uint16_t* to, uint32_t y);
    // `to` may be the same row as `source`, which multiply_mattes uses to apply several mattes.
    void (*matte_row)(uint16_t* to, const uint16_t* source, const uint16_t* matte, uint32_t count, MatteMode);
    // `to` must hold the original row on entry, as it is changed in place.
    void (*adjust_row)(uint16_t* to, const uint16_t* processed, const uint16_t* layer, uint32_t count,
                       float opacity);
    void (*encode_row)(uint8_t* to, const uint16_t* source, uint32_t count, uint32_t y, const EncodeParams&);
    // The row must have been cleared to zero before.
    void (*project_row)(const SourceTexels&, const PlanePlan&, uint32_t y, uint16_t* row);
};

#define SIMD_FILE "stage-gpu/canvas/all.inc"
#include "base/simd_sets.inc"

const CanvasLoops& loops() {
    return SIMD_CHOOSE(loops);
}

using Made = CanvasExecutor::Made;

// How many rows a thread draws at a time: few enough that all their layers stay in its caches.
constexpr uint32_t band = 8;
// What a canvas that isn't drawn yet may hold in converted texels, beyond those that pictures
// keep. A 2048×2048 layer of half floats, converted in full, takes 16 bytes per texel and just
// reaches it.
constexpr size_t max_decoded_bytes = 64 << 20;

// A thread may be given a long range, which is cut into bands here; the last may be shorter. A
// range of 30 rows becomes three bands of 8 and one of 6.
void each_band(uint32_t height, const std::function<void(uint32_t begin, uint32_t end)>& body) {
    parallel_ranges(height, band, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; y += band) body(uint32_t(y), uint32_t(std::min(y + band, end)));
    });
}

// A pixel is four half floats, or 8 bytes. The cast comes first so that the product is worked out
// in size_t.
std::shared_ptr<uint8_t> working_memory(const Compositor& compositor, uint32_t width, uint32_t height) {
    return create_pixel_memory(*compositor.gpu, size_t(width) * height * 8);
}

void find_shift(const CanvasDraw& draw, CanvasLoopDraw& to) {
    const float* offset = draw.params.offset;
    // From 2^24 on, floats can't hold fractions, so the test for whole numbers would mean nothing.
    // The bound also keeps the conversion to integers in range, and NaN fails it.
    constexpr float far = 1 << 24;
    to.whole_pixels = draw.moved_only && std::abs(offset[0]) < far && std::abs(offset[1]) < far &&
                      offset[0] == std::floor(offset[0]) && offset[1] == std::floor(offset[1]);
    if (!to.whole_pixels) return;
    to.shift_x = int64_t(offset[0]);
    to.shift_y = int64_t(offset[1]);
}

// Rounding can make the touched area one pixel wider than the layer, so it is cut to the layer.
CanvasRect within_layer(const CanvasLoopDraw& draw) {
    const CanvasRect& s = draw.scissor;
    // The layer covers the canvas from -shift to layer - shift. With a shift of -10 and a layer of
    // 100, an area that begins at 9 and is 102 wide is cut to 10 and 100. If nothing overlaps, the
    // size is 0.
    auto cut = [](uint32_t begin, uint32_t size, int64_t shift, uint32_t layer) {
        int64_t low = std::max<int64_t>(begin, -shift), high = std::min<int64_t>(begin + size, layer - shift);
        return std::pair(uint32_t(low), uint32_t(std::max<int64_t>(high - low, 0)));
    };
    auto [x, width] = cut(s.x, s.width, draw.shift_x, draw.source.width);
    auto [y, height] = cut(s.y, s.height, draw.shift_y, draw.source.height);
    return {x, y, width, height};
}

// The rows of the layer that filtering may read.
std::pair<int, int> rows_read(const CanvasDraw& draw) {
    const float* axes = draw.params.axes;
    const CanvasRect& s = draw.scissor;
    // The row in the layer is a linear function of the canvas position, so its extremes over the
    // area lie at the corners.
    double low = INFINITY, high = -INFINITY;
    for (double x : {double(s.x), double(s.x) + s.width})
        for (double y : {double(s.y), double(s.y) + s.height}) {
            double at = axes[1] * x + axes[3] * y + draw.params.offset[1];
            low = std::min(low, at);
            high = std::max(high, at);
        }
    const double last = draw.picture.height() - 1;
    // Two more rows on both sides are for the filter: 10.3 to 20.6 becomes 8 to 22. Clamping comes
    // before the conversion to int, so far-off positions can't overflow, and at least one row is
    // left.
    return {int(std::clamp(low - 2, 0.0, last)), int(std::clamp(high + 2, 0.0, last))};
}

// Converts rows of a picture to the working space.
template <class Channel>
PixelBytes decode_rows(const Compositor& compositor, const SourceTexels& source, uint32_t first,
                       uint32_t count,
                       void (*decode)(const SourceTexels&, uint32_t, uint32_t, uint32_t, Channel*)) {
    const size_t row = size_t(source.width) * 4;
    auto memory = create_pixel_memory(*compositor.gpu, row * count * sizeof(Channel));
    auto* to = reinterpret_cast<Channel*>(memory.get());
    parallel_ranges(count, band, [&](size_t begin, size_t end) {
        // Rows are counted from `first` in the source but from 0 in the result.
        for (size_t y = begin; y < end; ++y)
            decode(source, 0, uint32_t(first + y), source.width, to + y * row);
    });
    return memory;
}

// Converts texels to the working space for draws that read between them: `rows` of them, or none. 8-bit
// pictures that are drawn often are converted once and kept. Others are converted for each draw, since
// filtering reads each texel several times.
struct DecodedSource {
    // Owns the memory that `packed` or `floats` points into, so it must outlive the SourceTexels.
    PixelBytes held;
    size_t bytes = 0;  // not kept by a picture
};
DecodedSource decode_source(const Compositor& compositor, const Picture& picture, SourceTexels& source,
                            std::optional<std::pair<int, int>> rows) {
    const bool bytes = source.texel_size == 4;
    DecodedSource decoded;
    // The picture may return nothing, if it doesn't keep a converted copy. A kept copy has all
    // rows, since later draws may need others.
    if (bytes)
        decoded.held = picture.decoded(*compositor.gpu, compositor.gamma, [&] {
            return decode_rows(compositor, source, 0, source.height, loops().decode_packed);
        });
    if (decoded.held) {
        source.last_row = int(source.height) - 1;
    } else if (rows) {
        std::tie(source.first_row, source.last_row) = *rows;
        const uint32_t first = source.first_row, count = source.last_row + 1 - first;
        decoded.held = bytes ? decode_rows(compositor, source, first, count, loops().decode_packed)
                             : decode_rows(compositor, source, first, count, loops().decode_floats);
        // Four channels of 2 bytes when packed, or of 4 bytes as floats. Kept copies aren't
        // counted.
        decoded.bytes = size_t(source.width) * count * (bytes ? 8 : 16);
    }
    // If nothing was converted, the pointer is null and just the raw pixels are left to read.
    if (bytes)
        source.packed = reinterpret_cast<const Packed*>(decoded.held.get());
    else
        source.floats = reinterpret_cast<const float*>(decoded.held.get());
    return decoded;
}

// Copies what is filled already, which doubles it each time.
void fill_pixels(uint8_t* to, size_t bytes, uint64_t pixel) {
    std::memcpy(to, &pixel, sizeof pixel);
    // Three pixels take 24 bytes: 8 are copied to make 16, then the last 8. No copy is longer than
    // what is filled, so source and target don't overlap. There must be room for at least one
    // pixel.
    for (size_t done = sizeof pixel; done < bytes; done *= 2)
        std::memcpy(to + done, to, std::min(done, bytes - done));
}

// Everything needed to draw rows of a canvas.
struct CanvasWork {
    Compositor compositor;
    uint32_t width, height;
    uint64_t background;  // one pixel
    PixelBytes base;      // replaces the background, if any
    const CanvasLoops* loops;
    // These point into the memory in `held`, so both live in the same object.
    std::vector<CanvasLoopDraw> draws{};
    std::vector<PixelBytes> held{};
    size_t decoded = 0;  // bytes not kept by a picture
    // Pictures that don't exist yet, with their index in `draws`. Whoever draws the first row makes them.
    std::vector<std::pair<size_t, CanvasDraw>> late{};
    std::once_flag prepared{};

    Result<void, GpuResourceError> add(const CanvasDraw& draw) {
        const Picture& picture = draw.picture;
        CanvasLoopDraw to{draw.params, draw.scissor, {}, draw.all_modes, draw.moved_only};
        to.source = {nullptr, picture.width(), picture.height(), draw.params.encoding,
                     bytes_per_pixel(picture.representation())};
        find_shift(draw, to);
        if (picture.waits()) {
            // The index is the place that push_back below gives this draw, so nothing else may be
            // added in between.
            late.push_back({draws.size(), draw});
            // Converting doubles the size, from 4 to 8 bytes or from 8 to 16. The pixels aren't
            // there yet, so the whole picture is counted as an upper bound.
            decoded += 2 * picture.bytes();
        } else {
            read(TRY(picture.pixels(*compositor.gpu)), draw, to);
        }
        const BlendMode mode = BlendMode(draw.params.mode);
        // Stencil modes also act on canvas pixels outside the layer, so their area must stay
        // uncut.
        if (to.whole_pixels && !is_stencil(mode)) to.scissor = within_layer(to);
        draws.push_back(to);
        return {};
    }

    void read(PixelBytes pixels, const CanvasDraw& draw, CanvasLoopDraw& to) {
        to.source.pixels = pixels.get();
        held.push_back(std::move(pixels));
        if (draw.params.encoding == 0) return;
        // Whole-pixel moves don't read between texels. Moved draws that need all modes do without
        // converted rows too, but still use a copy that the picture keeps.
        const bool filtered = !to.whole_pixels && !(draw.moved_only && draw.all_modes);
        DecodedSource source = decode_source(compositor, draw.picture, to.source,
                                             filtered ? std::optional(rows_read(draw)) : std::nullopt);
        decoded += source.bytes;
        held.push_back(std::move(source.held));
    }

    void read_late() {
        for (const auto& [at, draw] : late) read(*draw.picture.pixels(*compositor.gpu), draw, draws[at]);
        // `held` has the pixels now, so the pictures can go.
        late.clear();
    }

    // `to` is the memory for row `begin`, not for row 0.
    void draw_rows(uint32_t begin, uint32_t end, uint8_t* to) {
        // Rows may be asked for by several threads. The others wait here until the late pictures
        // are read; from then on `draws` doesn't change and can be shared without a lock.
        std::call_once(prepared, [&] { read_late(); });
        for (uint32_t y = begin; y < end; y += band) {
            const uint32_t rows = std::min(band, end - y);
            const size_t bytes = size_t(rows) * width * 8;
            if (base)
                std::memcpy(to, base.get() + size_t(y) * width * 8, bytes);
            else
                fill_pixels(to, bytes, background);
            loops->draw_rows({reinterpret_cast<uint16_t*>(to), width, y, draws}, y, y + rows);
            to += bytes;
        }
    }
};

// Draws nothing yet, in most cases: it gathers the draws and returns a picture that makes its rows
// when they are needed.
Made draw_canvas(const Compositor& compositor, const CanvasPlan& plan) {
    uint64_t background = 0;
    // Packs four half floats into one 64-bit pixel, with the first channel in the lowest bits, so
    // that fill_pixels can copy it whole.
    for (int i = 0; i < 4; ++i) background |= uint64_t(half_bits(plan.background[i])) << (i * 16);
    const auto start = [&](PixelBytes base) {
        return std::make_shared<CanvasWork>(compositor, plan.width, plan.height, background, std::move(base),
                                            &loops());
    };
    const auto picture_of = [&](std::shared_ptr<CanvasWork> work) {
        // The copy of the shared pointer keeps the work, and with it all texels, alive as long as
        // the picture can ask for rows.
        const auto rows = [work](uint32_t begin, uint32_t end, uint8_t* to) {
            work->draw_rows(begin, end, to);
        };
        return Picture(PictureRows(rows), plan.width, plan.height, compositor.working());
    };
    auto work = start(nullptr);
    for (const CanvasDraw& draw : plan.draws) {
        // Such a draw isn't blended. Its pixels are taken as the base that the others are drawn
        // on.
        if (draw.params.first == 2) {
            work->base = TRY(draw.picture.pixels(*compositor.gpu));
            continue;
        }
        // Draws what has been gathered so far and goes on with the result as the base, so that the
        // converted texels can be freed. The order of the draws is kept. The check comes before
        // adding, so a single large layer may go over the limit.
        if (work->decoded > max_decoded_bytes) work = start(TRY(picture_of(work).pixels(*compositor.gpu)));
        TRY(work->add(draw));
    }
    return picture_of(work);
}

Made draw_fill(const Compositor& compositor, const FillPlan& plan) {
    auto memory = working_memory(compositor, plan.width, plan.height);
    auto* pixels = reinterpret_cast<uint16_t*>(memory.get());
    const size_t row = size_t(plan.width) * 4;
    const bool solid = plan.params.kind == 0;
    // All rows of a solid fill are alike, so row 0 is made before the threads start and the others
    // copy it.
    if (solid) loops().fill_row(plan, pixels, 0);
    each_band(plan.height, [&](uint32_t begin, uint32_t end) {
        // `solid` counts as 1 and skips row 0, which would otherwise be copied onto itself while
        // other threads read it.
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
    // All pixels are fetched before the loops, since an error can't be returned from inside them.
    for (const TrackMatte& matte : mattes) covers.push_back(TRY(matte.picture.pixels(gpu)));
    auto memory = working_memory(compositor, source.width(), source.height());
    auto row_of = [width = source.width()](const uint8_t* pixels, uint32_t y) {
        return reinterpret_cast<const uint16_t*>(pixels + size_t(y) * width * 8);
    };
    each_band(source.height(), [&](uint32_t begin, uint32_t end) {
        for (uint32_t y = begin; y < end; ++y) {
            auto* to = const_cast<uint16_t*>(row_of(memory.get(), y));
            // The first matte reads the source and writes `to`; the later ones multiply `to` in
            // place. The first also fills the new memory, so there must be at least one matte.
            for (size_t i = 0; i < mattes.size(); ++i)
                loops().matte_row(to, i == 0 ? row_of(from.get(), y) : to, row_of(covers[i].get(), y),
                                  source.width(), mattes[i].mode);
        }
    });
    return Picture(std::move(memory), source.width(), source.height(), source.representation());
}

Made adjust(const Compositor& compositor, const Picture& original, const Picture& processed,
            const Picture& layer, float opacity) {
    StageGpu& gpu = *compositor.gpu;
    const PixelBytes from = TRY(original.pixels(gpu)), changed = TRY(processed.pixels(gpu)),
                     cover = TRY(layer.pixels(gpu));
    auto memory = working_memory(compositor, original.width(), original.height());
    const size_t row = size_t(original.width()) * 8;
    each_band(original.height(), [&](uint32_t begin, uint32_t end) {
        // `at` is a byte offset that serves all pictures, so they must have the same size and 8
        // bytes per pixel.
        for (size_t at = begin * row; at < end * row; at += row) {
            std::memcpy(memory.get() + at, from.get() + at, row);
            const auto texels = [at](const PixelBytes& p) {
                return reinterpret_cast<const uint16_t*>(p.get() + at);
            };
            loops().adjust_row(reinterpret_cast<uint16_t*>(memory.get() + at), texels(changed), texels(cover),
                               original.width(), opacity);
        }
    });
    return Picture(std::move(memory), original.width(), original.height(), original.representation());
}

Made project(const Compositor& compositor, const Picture& layer, const PlanePlan& plan) {
    const PixelBytes pixels = TRY(layer.pixels(*compositor.gpu));
    SourceTexels source{pixels.get(), layer.width(), layer.height(), plan.params.encoding,
                        bytes_per_pixel(layer.representation())};
    // Declared out here because `source` points into it until the last row is done.
    DecodedSource decoded;
    if (source.encoding != 0)
        decoded = decode_source(compositor, layer, source, std::pair(0, int(layer.height()) - 1));
    auto memory = working_memory(compositor, plan.width, plan.height);
    const size_t row = size_t(plan.width) * 4;
    each_band(plan.height, [&](uint32_t begin, uint32_t end) {
        auto* to = reinterpret_cast<uint16_t*>(memory.get()) + begin * row;
        // Pixels that the plane doesn't touch stay transparent.
        std::memset(to, 0, (end - begin) * row * 2);
        // The subtraction is unsigned, so one comparison checks both ends: if the touched rows
        // begin at 5, row 3 gives 4294967294 and is skipped.
        for (uint32_t y = begin; y < end; ++y, to += row)
            if (y - plan.touched.y < plan.touched.height) loops().project_row(source, plan, y, to);
    });
    return Picture(std::move(memory), plan.width, plan.height, compositor.working());
}

// Done only when somebody needs it. If nobody has looked at the canvas yet, it is encoded while it is drawn
// and never leaves the processor's caches.
Made encode(const Compositor& compositor, const Picture& source, const EncodeParams& params) {
    const size_t width = source.width();
    // Null if the source can't draw its rows here; then its finished pixels are read instead.
    const PictureRows draw = source.rows_here();
    const PixelBytes from = draw ? nullptr : TRY(source.pixels(*compositor.gpu));
    const auto rows = [=, &loops = loops()](uint32_t begin, uint32_t end, uint8_t* to) {
        // An empty range is passed on too, since CanvasWork::draw_rows reads its late pictures
        // even then.
        if (begin == end && draw) draw(begin, end, to);
        // Room for one row of half floats, made anew in each call so that threads don't share it.
        // It isn't cleared, as the source writes the whole row.
        const auto drawn = std::make_unique_for_overwrite<uint8_t[]>(draw ? width * 8 : 0);
        for (uint32_t y = begin; y < end; ++y, to += width * 4) {
            if (draw) draw(y, y + 1, drawn.get());
            const uint8_t* pixels = draw ? drawn.get() : from.get() + y * width * 8;
            loops.encode_row(to, reinterpret_cast<const uint16_t*>(pixels), uint32_t(width), y, params);
        }
    };
    return Picture(PictureRows(rows), source.width(), source.height(),
                   params.premul > 0 ? PixelRepresentation::SrgbPremul8 : PixelRepresentation::SrgbStraight8);
}

}  // namespace

// The entries are matched to the members of CanvasExecutor by position, so both orders must change
// together.
const CanvasExecutor canvas_on_cpu{draw_canvas, draw_fill, multiply_mattes, encode,
                                   adjust,      project,   finish_on_cpu,   average_on_cpu};

}  // namespace stage
