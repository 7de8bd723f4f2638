// Finishes pictures on the processor. Everything is drawn row by row once somebody needs the pixels, so a
// frame that is encoded while it is drawn never leaves the processor's caches.
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/finish/finish.h"

namespace stage {
namespace {

// The rows of a picture, which is either in memory already or drawn row by row.
struct SourceRows {
    PictureRows draw;
    PixelBytes pixels;
    size_t size;  // bytes

    // If the row has to be drawn, it goes to `room`.
    const uint16_t* row(uint32_t y, uint8_t* room) const {
        if (draw) draw(y, y + 1, room);
        return reinterpret_cast<const uint16_t*>(draw ? room : pixels.get() + y * size);
    }
    void prepare() const {
        if (draw) draw(0, 0, nullptr);
    }
};

Result<SourceRows, GpuResourceError> rows_of(StageGpu& gpu, const Picture& picture) {
    SourceRows rows{picture.rows_here(), nullptr, size_t(picture.width()) * 8};
    if (!rows.draw) rows.pixels = TRY(picture.pixels(gpu));
    return rows;
}

}  // namespace

CanvasExecutor::Made finish_on_cpu(const Compositor& compositor, const Picture& picture,
                                   const OpticsPlan& plan) {
    StageGpu& gpu = *compositor.gpu;
    HalfPixels pixels{nullptr, picture.width(), picture.height()};
    if (finish_params(plan.settings, plan.frame).looks_around())
        pixels.texels = reinterpret_cast<const uint16_t*>(TRY(picture.pixels(gpu)).get());
    const auto work = std::make_shared<const Finishing>(
        start_finishing(pixels, plan.settings, plan.frame, plan.final_quality));
    const SourceRows source = TRY(rows_of(gpu, picture));  // keeps the texels alive
    const auto rows = [=](uint32_t begin, uint32_t end, uint8_t* to) {
        if (begin == end) source.prepare();
        const auto room = std::make_unique_for_overwrite<uint8_t[]>(source.draw ? source.size : 0);
        for (uint32_t y = begin; y < end; ++y, to += source.size)
            finish_row(*work, source.row(y, room.get()), y, reinterpret_cast<uint16_t*>(to));
    };
    return Picture(PictureRows(rows), picture.width(), picture.height(), picture.representation());
}

CanvasExecutor::Made average_on_cpu(const Compositor& compositor, std::span<const Picture> samples) {
    std::vector<SourceRows> sources;
    for (const Picture& sample : samples) sources.push_back(TRY(rows_of(*compositor.gpu, sample)));
    const uint32_t width = samples.front().width();
    const auto rows = [sources = std::move(sources), width](uint32_t begin, uint32_t end, uint8_t* to) {
        const size_t size = size_t(width) * 8;
        if (begin == end)
            for (const SourceRows& source : sources) source.prepare();
        const auto room = std::make_unique_for_overwrite<uint8_t[]>(size);
        RowMean mean(width);
        for (uint32_t y = begin; y < end; ++y, to += size) {
            for (const SourceRows& source : sources) mean.add(source.row(y, room.get()));
            mean.take(reinterpret_cast<uint16_t*>(to));
        }
    };
    return Picture(PictureRows(rows), width, samples.front().height(), samples.front().representation());
}

}  // namespace stage
