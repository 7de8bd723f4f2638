// link: editor_optics
// Measures the finishing effects on a frame of 1920 x 1080 without a graphics card, each on its own and all
// together.
#include <ctime>
#include <random>
#include <vector>

#include "best_time.h"
#include "editor_optics/finish.h"

using namespace app;

namespace {

double processor_time() {
    timespec time;
    // This clock adds up all threads of the process, so the result can exceed the time that
    // passed.
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

}  // namespace

int main() {
    constexpr stage::FrameSize size = {1920, 1080};
    std::vector<uint8_t> pixels(size_t(size.width) * size.height * 4);
    // The fixed seed gives the same noise in every run of the program, which keeps the times
    // comparable.
    std::mt19937 chance(1);
    for (uint8_t& value : pixels) value = uint8_t(chance());
    const std::pair<const char*, OpticsSpec> looks[] = {
        {"dither", {.dither = true}},
        {"grain", {.grain = 0.04F}},
        {"lens", {.lens_distortion = 0.1F, .chromatic_aberration = 0.12F}},
        {"glow", {.bloom = 0.35F}},
        {"all",
         {.bloom = 0.35F,
          .lens_distortion = 0.1F,
          .chromatic_aberration = 0.12F,
          .grain = 0.04F,
          .dither = true}},
    };
    for (const auto& [name, optics] : looks) {
        const double begun = processor_time();
        int frames = 0;
        // The work returns true if it failed, hence the negation. Counting the calls gives each
        // one its own frame number and provides the divisor below.
        const double wall = best_time([&] {
            ++frames;
            return !apply_optics_single_frame(size, pixels.data(), optics, uint32_t(frames), nullptr);
        });
        // The first number is the best time of a single call, while the second is the average over
        // all calls.
        std::printf("%-8s %5.1f ms, %5.1f ms of processor\n", name, wall,
                    (processor_time() - begun) / frames);
    }
}
