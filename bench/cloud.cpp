// link: stage-3d
// Draws a cloud of a million points, from numbers to the picture, on a machine without a GPU.
#include <cstdlib>

#include "base/parallel.h"
#include "best_time.h"
#include "stage-3d/generate.h"
#include "stage-3d/renderer.h"

using namespace stage;

namespace {

// Takes the list by value, so that the radius is added to a copy and the caller can pass the same
// list again for each run.
CloudScene make_sphere(std::vector<GeneratorNumber> numbers) {
    CloudScene scene;
    scene.width = 1920;
    scene.height = 1080;
    scene.settings.transform.position = {960, 540, 0};
    scene.settings.transform.rotation = {25, 30, 0};
    numbers.push_back({"radius", 450});
    // Stops the program on failure, since an empty or half-made scene would give a figure that
    // looks fast.
    if (!generate_cloud("sphere", numbers, {1, 0.8f, 0.3f, 1}, {0.1f, 0.4f, 1, 1}, nullptr, scene))
        std::abort();
    return scene;
}

}  // namespace

int main() {
    auto gpu = create_stage_gpu();
    if (!gpu) return 1;
    auto renderer = create_cloud_renderer(*gpu, true);
    if (!renderer) return 1;
    const std::vector<GeneratorNumber> points = {{"columns", 1000}, {"rows", 1000}, {"width", 0}};
    // 950 x 950 makes 902,500 points, which the label below rounds to 900,000.
    const std::vector<GeneratorNumber> lines = {{"columns", 950}, {"rows", 950}, {"size", 3}};
    for (size_t threads : {size_t(1), size_t(0)}) {
        set_parallel_threads(threads);
        std::printf("%zu threads\n", parallel_threads());
        for (const auto& [name, numbers] :
             {std::pair("a million points", points), std::pair("900,000 and their lines", lines)}) {
            CloudScene scene = make_sphere(numbers);
            // The lambdas return true when a run failed: here when no points came out, below when
            // drawing did.
            const double made = best_time([&] { return make_sphere(numbers).points.empty(); });
            // Has to run before the blend is changed below, as this figure is for the blend the
            // scene starts with.
            const double added = best_time([&] { return !render_cloud(**renderer, scene); });
            scene.settings.blend = CloudBlend::Normal;
            const double covered = best_time([&] { return !render_cloud(**renderer, scene); });
            std::printf("  %s: generated in %.1f ms; drawn in %.1f ms adding up, %.1f ms near over far\n",
                        name, made, added, covered);
        }
    }
}
