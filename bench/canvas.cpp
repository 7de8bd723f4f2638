// link: stage-gpu
// Blends layers of 1920 x 1080 onto a canvas, with the processor's loops and with passes of the GPU. If the
// GPU is a software driver, the loops may take at most an eighth of its time for the normal blend mode.
#include "stage-gpu/canvas/canvas.h"
#include "best_time.h"
#include "stage-gpu/canvas/fill.h"
#include "stage-gpu/passes/encode.h"

using namespace stage;

namespace {

constexpr uint32_t width = 1920, height = 1080;

Picture make_picture(StageGpu& gpu, PixelRepresentation representation) {
    const size_t bytes = size_t(width) * height * bytes_per_pixel(representation);
    auto pixels = create_pixel_memory(gpu, bytes);
    // These bytes make half floats from about 0.5 to 0.9. As a picture of bytes, any values will do.
    for (size_t i = 0; i < bytes; ++i)
        pixels.get()[i] = i % 2 ? 0x38 + i % 4 : uint8_t(i * 2654435761u >> 24) & 0x3f;
    return Picture(pixels, width, height, representation);
}

// Returns the best time of several runs in milliseconds, since other work on the machine only adds time.
template <class Work>
double measure(StageGpu& gpu, Work&& work) {
    double best = 1e9;
    for (int i = 0; i < 12; ++i)
        keep_best(best, [&] {
            const auto made = work();
            if (made) made->draw(gpu);  // loops only draw when the pixels are needed
            gpu_finish(gpu, std::chrono::seconds(30));
            if (!made) std::puts(fmt_gpu_resource_error(made.error()).c_str()), std::abort();
        });
    return best;
}

}  // namespace

int main() {
    auto made = create_stage_gpu();
    if (!made) return std::puts(fmt_gpu_error(made.error()).c_str()), 1;
    StageGpu& gpu = **made;
    const Picture half = make_picture(gpu, PixelRepresentation::LinearPremul16F);
    const Picture bytes = make_picture(gpu, PixelRepresentation::SrgbPremul8);
    const Affine turned = Affine::translate({100, -80}) * Affine::rotate(0.1);
    const struct {
        const char* name;
        Picture picture;
        Affine transform;
        BlendMode mode;
    } cases[] = {
        {"plain blend", half, {}, BlendMode::Normal},
        {"multiply", half, {}, BlendMode::Multiply},
        {"8-bit picture", bytes, {}, BlendMode::Normal},
        {"between pixels", half, Affine::translate({0.5, 0.25}), BlendMode::Normal},
        {"turned", half, turned, BlendMode::Normal},
        {"halved", half, Affine::scale(0.5, 0.5), BlendMode::Normal},
    };
    std::printf("%s\n%-16s %9s %9s %7s\n", gpu.adapter_name.c_str(), "1920 x 1080", "GPU ms", "loops ms",
                "ratio");
    double plain = 0;
    auto compare = [&](const char* name, auto&& work) {
        const double on_gpu = measure(gpu, [&] { return work(create_compositor(gpu, false)); });
        const double on_cpu = measure(gpu, [&] { return work(create_compositor(gpu, true)); });
        std::printf("%-16s %9.2f %9.2f %7.1f\n", name, on_gpu, on_cpu, on_gpu / on_cpu);
        return on_gpu / on_cpu;
    };
    for (const auto& c : cases) {
        const CanvasLayer layer{c.transform, width, height, c.picture, 1, c.mode};
        const CanvasSettings settings{.width = width, .height = height, .base = half};
        double ratio = compare(c.name, [&](const Compositor& on) {
            return composite_layer_onto_canvas(on, settings, {&layer, 1});
        });
        if (plain == 0) plain = ratio;
    }
    compare("solid fill", [&](const Compositor& on) {
        return render_fill(on, width, height, SolidFill{{1, 0, 0, 1}}, false);
    });
    compare("gradient", [&](const Compositor& on) {
        LinearFill fill{0, 0, width, height, {{{1, 0, 0, 1}, 0}, {{0, 0, 1, 1}, 1}}};
        return render_fill(on, width, height, fill, false);
    });
    compare("encode", [&](const Compositor& on) { return encode_output_texture(on, half, true, true, 0); });
    return gpu.software && plain < 8;
}
