/*
 * Checks the blurs both by the passes they record and by the pixels they give. The recorded entry
 * points show that no needless pass is made, without drawing anything. For the pixels, the passes
 * are drawn and compared with a slow blur on the CPU that sums up every weight directly. The
 * progressive blur is checked by the areas of its draws and, for equal sizes at both ends, against
 * the plain blur.
 */
#include "stage-fx/shared/blur.h"

#include <cmath>
#include <numeric>

#include "stage-fx/shared/progressive.h"
#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Lists the entry point of every draw in the order of recording, so a pass without draws leaves no
// trace in the list.
std::vector<std::string_view> entries(const PassContext& run) {
    std::vector<std::string_view> entries;
    for (const RecordedPass& pass : run.passes)
        for (const PassDraw& draw : pass.draws) entries.push_back(draw.spec.entry);
    return entries;
}

TEST(Blur, ReachesAsFarAsItsKernel) {
    EXPECT_EQ(blur_reach(BlurKernel::Gaussian, 2), 6);
    EXPECT_EQ(blur_reach(BlurKernel::Gaussian, 0), 0);
    EXPECT_EQ(blur_reach(BlurKernel::Tent, 6), 7);
    EXPECT_EQ(blur_reach(BlurKernel::Tent, 0.01), 0);
    // A tent of 0.01 is just at the limit where the kernel falls back to the centre alone,
    // matching the reach of 0 above.
    EXPECT_EQ(build_blur_kernel(BlurKernel::Tent, 0.01), std::vector<float>{1});
    for (BlurKernel kernel : {BlurKernel::Gaussian, BlurKernel::Tent}) {
        const std::vector<float> weights = build_blur_kernel(kernel, 5.3);
        EXPECT_EQ(weights.size(), size_t(blur_reach(kernel, 5.3)) + 1);
        // Doubling the sum counts both sides but also the centre twice, so one centre is taken off
        // again. The whole kernel must sum to 1, or blurring would change the brightness.
        EXPECT_NEAR(2 * std::accumulate(weights.begin(), weights.end(), 0.0) - weights[0], 1, 1e-5);
    }
}

TEST(Blur, TakesFewPasses) {
    using Entries = std::vector<std::string_view>;
    const PixelRect place = {0, 0, 300, 200};
    const auto passes = [&](double x, double y, const PixelRect& target) {
        PassContext run;
        const auto image =
            blur_region(run, {0, place}, target, BlurKernel::Gaussian, EdgeRule::Transparent, x, y);
        EXPECT_TRUE(image);
        return entries(run);
    };
    EXPECT_EQ(passes(0, 0, place), Entries{}) << "the picture itself is the result";
    EXPECT_EQ(passes(0, 0, {1, 1, 9, 9}), Entries{"pad"});
    // 8 is the largest Gaussian that is blurred directly. The y axis has size 0 and gets no pass.
    EXPECT_EQ(passes(8, 0, place), Entries{"convolve"});
    EXPECT_EQ(passes(8, 8, place), (Entries{"convolve", "convolve"}));
    // Just above the limit, x is halved once, which adds a pass before and one after the
    // convolution.
    EXPECT_EQ(passes(8.01, 0, place), (Entries{"reduce", "convolve", "enlarge"}));
    // 60 is halved three times, and a single reducing pass still covers the factor of 8 on both
    // axes.
    EXPECT_EQ(passes(60, 60, place), (Entries{"reduce", "convolve", "convolve", "enlarge"}));
    // The reach is 12, but the picture ends at 300.
    EXPECT_EQ(passes(4, 4, {900, 0, 9, 9}), Entries{}) << "nothing of the picture gets there";
    EXPECT_EQ(passes(4, 4, {5, 5, 0, 9}), Entries{});

    PassContext run;
    // With size 60 the blur may read 200 texels further to the left, where 32-bit coordinates have
    // long ended.
    const PixelRect far = {INT32_MIN + 9, 0, 9, 9};
    const auto overflow = blur_region(run, {0, place}, far, BlurKernel::Gaussian, EdgeRule::Clamp, 60, 0);
    ASSERT_FALSE(overflow);
    EXPECT_EQ(fmt_effect_error(overflow.error()), "흐림 범위가 너무 크다");
}

int wrap(int i, int size, EdgeRule edge) {
    if (i >= 0 && i < size) return i;
    if (edge == EdgeRule::Clamp) return std::clamp(i, 0, size - 1);
    // A mirrored picture repeats after twice its size, the second half running backwards. With
    // size 5, -1 becomes 9 and then 10 - 1 - 9 = 0, so the edge texel appears twice in a row;
    // repeating turns -1 into 4.
    const int period = edge == EdgeRule::Mirror ? 2 * size : size;
    const int m = (i % period + period) % period;
    return edge == EdgeRule::Transparent ? -1 : m < size ? m : period - 1 - m;
}

// Follows the definition: a weighted sum over everything within reach.
TestPicture blur_slowly(const TestPicture& picture, const PixelRect& target, BlurKernel kernel, EdgeRule edge,
                        double size) {
    const std::vector<float> weights = build_blur_kernel(kernel, size);
    const int reach = int(weights.size()) - 1;
    const auto blur = [&](const TestPicture& from, const PixelRect& to, int dx, int dy, bool bounded) {
        TestPicture result(to);
        for (int y = to.y; y < to.bottom(); ++y)
            for (int x = to.x; x < to.right(); ++x)
                for (int k = -reach; k <= reach; ++k) {
                    int px = x + k * dx, py = y + k * dy;
                    // The edge rule is applied to both axes in the first pass alone, relative to
                    // the picture's corner. A negative result stands for a transparent texel,
                    // which adds nothing to the sum.
                    if (bounded) {
                        px = wrap(px - from.rect.x, from.rect.width, edge);
                        py = wrap(py - from.rect.y, from.rect.height, edge);
                        if (px < 0 || py < 0) continue;
                        px += from.rect.x, py += from.rect.y;
                    }
                    const Vec4 c = from.at(px, py);
                    const float w = weights[std::abs(k)];
                    Vec4& sum = result(x, y);
                    sum = {sum.x + c.x * w, sum.y + c.y * w, sum.z + c.z * w, sum.w + c.w * w};
                }
        return result;
    };
    // The first pass must also make the rows within reach above and below the target, as the
    // second pass reads them without any edge rule.
    const PixelRect rows = *irect_outset(target, 0, reach, 0, reach);
    return blur(blur(picture, rows, 1, 0, true), target, 0, 1, false);
}

TEST(Blur, LooksLikeItsDefinition) {
    // The target sticks out on the left, top and bottom, so the edge rules matter, and negative
    // coordinates test that the reduced grid is rounded downwards.
    const PixelRect place = {-13, 5, 50, 37}, target = {-20, 0, 55, 45};
    TestPicture picture = colored_disc(place);
    for (int x = place.x; x < 0; ++x) picture(x, 6) = {1, 0.5, 0, 1};  // something at the edge
    // Gaussians of 11 and 35 and the tent of 30 go through a reduced grid, which only approximates
    // the kernel, so they are allowed twice the deviation of the direct ones.
    const struct {
        BlurKernel kernel;
        double size;
        float tolerance;
    } blurs[] = {{BlurKernel::Gaussian, 0.7, 0.002f}, {BlurKernel::Gaussian, 4.2, 0.002f},
                 {BlurKernel::Gaussian, 11, 0.004f},  {BlurKernel::Gaussian, 35, 0.004f},
                 {BlurKernel::Tent, 6, 0.002f},       {BlurKernel::Tent, 30, 0.004f}};
    for (const auto& [kernel, size, tolerance] : blurs)
        for (EdgeRule edge : {EdgeRule::Transparent, EdgeRule::Clamp, EdgeRule::Repeat, EdgeRule::Mirror}) {
            PassContext run;
            const auto image = blur_region(run, {0, place}, target, kernel, edge, size, size);
            ASSERT_TRUE(image);
            const EffectTexture given = upload(picture);
            const auto blurred = draw_passes(test_runtime(), run, {&given, 1}, *image);
            ASSERT_TRUE(blurred) << fmt_effect_error(blurred.error());
            expect_same(download(*blurred), blur_slowly(picture, target, kernel, edge, size), tolerance,
                        "size " + std::to_string(size) + ", edge " + std::to_string(int(edge)));
        }
}

TEST(ProgressiveBlur, DrawsEachLevelWhereItIsSeen) {
    const std::vector<double> sizes = blur_level_sizes(5);
    // The sizes are 0, 1, 1.41, 2, 2.83, 4 and 5, with a draw for each of the six gaps between
    // them.
    ASSERT_EQ(sizes.size(), 7u);
    EXPECT_EQ(sizes[1], 1);
    EXPECT_EQ(sizes[6], 5);

    const PixelRect place = {0, 0, 100, 100};
    const PassContext run = record_on_paper(
        "progressive_blur",
        {{"end_radius", 5.0}, {"start_y", 20.0}, {"end_y", 80.0}, {"edge", std::string("clamp")}}, place);
    const RecordedPass& mix = run.passes.back();
    ASSERT_EQ(mix.draws.size(), 6u);
    // Size 1 is reached a fifth of the way from 20 to 80, at y = 32; one more row is added for
    // rounding. Likewise, size 4 is reached at 68, so the last area begins at 67.
    EXPECT_EQ(mix.draws[0].area, (PixelRect{0, 0, 100, 33})) << "unblurred down to size 1";
    EXPECT_EQ(mix.draws[5].area, (PixelRect{0, 67, 100, 33})) << "from size 4 to the end";

    // If both ends have the same size, it is a plain blur.
    const TestPicture disc = colored_disc(place);
    const auto even = run_effect("progressive_blur", {{"start_radius", 6.0}, {"end_radius", 6.0}}, disc);
    const auto plain =
        run_effect("gaussian_blur", {{"blurriness", 6.0}, {"kernel", std::string("triangle")}}, disc);
    expect_same(even, plain, 0.001f, "even");
}

}  // namespace
}  // namespace stage
