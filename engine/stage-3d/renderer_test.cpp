/*
 * Checks that clouds come out the same wherever they are drawn, and that blending, depth order,
 * pieces and limits give known texels or errors. The tests share one device and two renderers, one
 * for each way of drawing. Most of the work goes through draw_everywhere, which compares whole
 * pictures byte by byte, while texel reads single values to compare with numbers worked out by
 * hand. Random instances come from a seeded generator, so a failure can be repeated.
 */
#include "stage-3d/renderer.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <random>

#include "base/parallel.h"
#include "base/simd.h"
#include "stage-3d/draw.h"
#include "stage-3d/generate.h"

namespace stage {
namespace {

using Texel = std::array<float, 4>;

class CloudRendererTest : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // Any message from the device counts as a test failure.
        gpu = create_stage_gpu({{}, [](const std::string& text) { ADD_FAILURE() << text; }}).value();
        on_gpu = create_cloud_renderer(gpu, false).value();
        on_cpu = create_cloud_renderer(gpu, true).value();
    }
    static void TearDownTestSuite() {
        // The renderers share ownership of the device, so they go first.
        on_gpu = on_cpu = nullptr;
        gpu = nullptr;
    }

    // Draws on the GPU, on the processor, and on one without wide instructions: all bytes must be equal.
    static Picture draw_everywhere(const CloudPicture& picture) {
        const Picture first = draw_cloud_instances(*on_gpu, picture).value();
        for (bool narrow : {false, true}) {
            // The limit isn't tied to a renderer, so it is raised again before anything else is
            // drawn.
            limit_simd_level(narrow ? SimdLevel::Basic : SimdLevel::Avx512);
            const Picture other = draw_cloud_instances(*on_cpu, picture).value();
            limit_simd_level(SimdLevel::Avx512);
            const PixelBytes a = first.pixels(*gpu).value(), b = other.pixels(*gpu).value();
            size_t differ = 0;
            // Counts all differing bytes instead of stopping at the first, so that a failure shows
            // how far the pictures are apart.
            for (size_t i = 0; i < first.bytes(); ++i) differ += a.get()[i] != b.get()[i];
            EXPECT_EQ(differ, 0) << "narrow: " << narrow;
        }
        return first;
    }

    static Texel texel(const Picture& picture, uint32_t x, uint32_t y) {
        uint16_t bits[4];
        // Four half floats make 8 bytes: texel (18, 10) of a picture 36 wide starts at (10 · 36 +
        // 18) · 8 = 3024. The temporary bytes live only until the end of this statement, so they
        // are copied within it.
        std::memcpy(bits, picture.pixels(*gpu).value().get() + (size_t(y) * picture.width() + x) * 8, 8);
        Texel values;
        for (int c = 0; c < 4; ++c) values[c] = float(std::bit_cast<_Float16>(bits[c]));
        return values;
    }

    inline static SharedGpu gpu;
    inline static std::shared_ptr<CloudRenderer> on_gpu, on_cpu;
};

// Some of its texels exceed 1 or are subnormal half floats.
Picture random_atlas(uint32_t width, uint32_t height, std::mt19937& random) {
    auto pixels = std::make_shared<std::vector<uint16_t>>();
    for (uint32_t i = 0; i < width * height; ++i) {
        // Kind 0 is an empty texel. Kind 1 stays below 0.00103, and its values up to 61 / 1e6 are
        // subnormal, as normal half floats begin at about 0.000061. The others have colours up to
        // 1023 / 256, almost 4, with alpha from 0 to 1.
        const uint32_t kind = random() % 4;
        for (int c = 0; c < 4; ++c) {
            const float value = kind == 0 ? 0
                                          : float(random() % 1024) / (kind == 1 ? 1e6f
                                                                      : c == 3  ? 1023
                                                                                : 256);
            pixels->push_back(std::bit_cast<uint16_t>(_Float16(value)));
        }
    }
    return Picture(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), width, height,
                   PixelRepresentation::LinearPremul16F);
}

// Makes instances of every kind, some partly or wholly off the screen. Set screen and atlas before
// calling next(), since make_sprite divides by the atlas size.
struct RandomInstances {
    std::mt19937 random{7};
    FrameSize screen, atlas;

    // Both ends are included: between(-99, 99) has 199 possible values.
    int32_t between(int32_t low, int32_t high) { return low + int32_t(random() % uint32_t(high - low + 1)); }

    Instance next() {
        Instance made{};
        for (int axis = 0; axis < 2; ++axis) {
            const int32_t size = int32_t(axis ? screen.height : screen.width) * 16;
            // Positions are in sixteenths of a pixel, so points lie up to 12.5 pixels outside.
            // Half of the second ends stay within 99 sixteenths of the first on each axis, which
            // gives short lines too.
            made.a[axis] = between(-200, size + 200);
            made.b[axis] = random() % 2 ? between(-200, size + 200) : made.a[axis] + between(-99, 99);
        }
        // Usually at most 5 pixels, but one in eight may reach almost 94, to cover many tiles.
        const int32_t widest = random() % 8 ? 80 : 1500;
        made.radius = between(1, widest);
        // The lower bound of 1 avoids dividing by zero when both ends coincide.
        const double dx = made.b[0] - made.a[0], dy = made.b[1] - made.a[1],
                     length = std::max(1., std::hypot(dx, dy));
        // A unit vector scaled by 65536: dx = 30 and dy = 40 give 39322 and 52429.
        made.dir[0] = int32_t(std::lrint(dx / length * 65536));
        made.dir[1] = int32_t(std::lrint(dy / length * 65536));
        // 65536 stands for 1. A third of the instances are fully opaque for certain.
        made.color[3] = random() % 3 ? random() % 65537 : 65536;
        // Colours may exceed 1, up to about 1.22, and about one in fifty is any 32-bit number, to
        // push sums to their upper limit.
        for (int c = 0; c < 3; ++c) made.color[c] = random() % 50 ? random() % 80000 : random();
        // The value 4 has no case: kind stays 0 and both ends are kept.
        switch (random() % 5) {
            case 0:
                make_point(made, SoftPointKind);
                break;
            case 1:
                make_point(made, GlowPointKind);
                break;
            case 2:
                made.kind = uint32_t(between(1, made.radius)) + 2;
                break;
            case 3:
                make_sprite(made);
                break;
        }
        return made;
    }
    void make_point(Instance& made, uint32_t kind) {
        made.kind = kind;
        // tiles_of_instance reads b for everything but sprites, so a leftover second end would
        // stretch the point's range of tiles.
        std::copy_n(made.a, 2, made.b);
        made.dir[0] = made.dir[1] = 0;
    }
    // Here b is the corner of the piece in the atlas. The size is drawn from what is left beyond
    // that corner, so the piece never leaves the atlas: with x = 15 of 19 columns, the width is 1
    // to 4. Width goes in the low bits, height from bit 16.
    void make_sprite(Instance& made) {
        const uint32_t x = random() % atlas.width, y = random() % atlas.height;
        made.kind =
            SpriteBit | (1 + random() % (atlas.width - x)) | (1 + random() % (atlas.height - y)) << 16;
        made.b[0] = int32_t(x);
        made.b[1] = int32_t(y);
        made.radius = std::min(made.radius, 400);
    }
};

TEST_F(CloudRendererTest, EveryProcessorDrawsTheSameBytes) {
    RandomInstances random;
    random.screen = {203, 97};
    random.atlas = {19, 11};
    // Uses the same generator as the instances, so moving this line changes them all.
    const Picture atlas = random_atlas(19, 11, random.random);
    for (bool normal : {false, true}) {
        CloudDrawList list;
        for (int i = 0; i < 300; ++i) {
            list.instances.push_back(random.next());
            // 300 instances share 40 depths, so there are ties, whose order must be the same
            // everywhere too.
            if (normal) list.depths.push_back(random.between(1, 40));
        }
        draw_everywhere({203, 97, list, normal, atlas});
    }
}

TEST_F(CloudRendererTest, OneCoreAndEightDrawTheSameBytes) {
    PixelBytes first;
    for (size_t threads : {1, 8}) {
        set_parallel_threads(threads);
        CloudScene scene;
        scene.width = 320;
        scene.height = 200;
        // With half-transparent colours, normal blending depends on the order, so a thread that
        // mixes up the order changes the bytes.
        scene.settings.blend = CloudBlend::Normal;
        scene.settings.transform.position = {160, 100, 0};
        scene.settings.transform.rotation = {30, 20, 0};
        const GeneratorNumber numbers[] = {{"radius", 120}, {"columns", 200}, {"rows", 200}};
        ASSERT_TRUE(
            generate_cloud("sphere", numbers, {1, 0.5f, 0, 0.5f}, {0, 0.5f, 1, 0.5f}, nullptr, scene));
        const Picture drawn = render_cloud(*on_cpu, scene).value();
        const PixelBytes pixels = drawn.pixels(*gpu).value();
        // The first round compares with itself; the second compares eight threads with one.
        if (!first) first = pixels;
        EXPECT_EQ(std::memcmp(first.get(), pixels.get(), drawn.bytes()), 0);
    }
    set_parallel_threads(0);
}

TEST_F(CloudRendererTest, SumsEndWhereHalfFloatsDo) {
    CloudDrawList list;
    // 40 sixteenths is 2.5 pixels, the centre of texel (2, 2).
    for (int i = 0; i < 3; ++i)
        list.instances.push_back(
            {{40, 40}, {40, 40}, {}, 64, GlowPointKind, {0xf0000000u, 65536, i == 0 ? 1u : 0u, 40000}});
    // Were it drawn, blue would end at 10 / 65536 instead of 1 / 65536.
    list.instances.push_back({{40, 40}, {40, 40}, {}, 64, GlowPointKind, {9, 9, 9, 0}});  // draws nothing
    const Picture drawn = draw_everywhere({5, 5, list});
    // Red adds up to 3 · 61440 = 184320 and stops at 65504, the largest finite half float; the sum
    // also exceeds 32 bits. Green is 3 · 1. Alpha, 120000 / 65536, stops at 1.
    EXPECT_EQ(texel(drawn, 2, 2), (Texel{65504, 3, 1 / 65536.f, 1}));
    // Both texels are two away from the centre, so their coverage must match.
    EXPECT_EQ(texel(drawn, 2, 0)[3], texel(drawn, 0, 2)[3]);

    // Sums from one picture must be gone in the next. A smaller picture reuses the memory.
    const CloudDrawList none;
    EXPECT_EQ(texel(draw_everywhere({5, 5, none}), 2, 2), Texel());
    EXPECT_EQ(texel(draw_everywhere({3, 4, none, true}), 2, 2), Texel());
}

TEST_F(CloudRendererTest, NearThingsCoverFarOnes) {
    CloudScene scene;
    scene.width = 36;
    scene.height = 20;
    scene.settings.blend = CloudBlend::Normal;
    // The blue line runs through the centre of the screen, in front of the red one.
    scene.segments.push_back({{0, 0, 1, 1}, {0, 10, -1}, {36, 10, -1}, 8});
    // Added last, so drawing in the order of the list would wrongly put red on top.
    scene.segments.push_back({{1, 0, 0, 1}, {18, 0, 1}, {18, 20, 1}, 8});
    for (const auto& renderer : {on_gpu, on_cpu}) {
        const Picture drawn = render_cloud(*renderer, scene).value();
        // The three texels lie on both lines, on the red one only, and on neither.
        EXPECT_EQ(texel(drawn, 18, 10), (Texel{0, 0, 1, 1}));
        EXPECT_EQ(texel(drawn, 18, 1), (Texel{1, 0, 0, 1}));
        EXPECT_EQ(texel(drawn, 1, 1), Texel());
    }
}

TEST_F(CloudRendererTest, PiecesTurnAndKeepToThemselves) {
    // Four texels: red and green above blue and white.
    auto pixels = std::make_shared<std::vector<_Float16>>();
    for (Texel t : {Texel{1, 0, 0, 1}, Texel{0, 1, 0, 1}, Texel{0, 0, 1, 1}, Texel{1, 1, 1, 1}})
        for (float c : t) pixels->push_back(_Float16(c));
    const Picture source(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), 2, 2,
                         PixelRepresentation::LinearPremul16F);
    CloudSettings settings;
    settings.blend = CloudBlend::Normal;
    // Centred at 10 with a size of 8, it covers texels 6 to 13 on both axes.
    const CloudParticle green = {{10, 10, 0}, 8, {1, 1, 1, 0.5f}, 0, CloudParticle::Piece{1, 0, 1, 1}};
    // Two texels by one make it 8 wide and 4 high. Turned by 90 degrees, it covers columns 24 to
    // 27 and rows 6 to 13.
    const CloudParticle right = {{26, 10, 0}, 8, {1, 1, 1, 1}, 90, CloudParticle::Piece{0, 0, 2, 1}};
    const CloudParticle particles[] = {green, right};
    for (const auto& renderer : {on_gpu, on_cpu}) {
        const Picture drawn = render_particles(*renderer, 36, 20, settings, particles, source).value();
        // Opposite corners show pure green, so the neighbouring texels of the source don't bleed
        // in. The tint's alpha halves colour and alpha alike, as the colours are premultiplied.
        EXPECT_EQ(texel(drawn, 6, 6), (Texel{0, 0.5f, 0, 0.5f}));
        EXPECT_EQ(texel(drawn, 13, 13), (Texel{0, 0.5f, 0, 0.5f}));
        EXPECT_EQ(texel(drawn, 5, 6), Texel());
        // After a quarter turn, red is above green.
        EXPECT_EQ(texel(drawn, 26, 6), (Texel{1, 0, 0, 1}));
        EXPECT_EQ(texel(drawn, 26, 13), (Texel{0, 1, 0, 1}));
    }
    // Same pixels and size, so only the representation can be the reason for the error.
    const Picture wrong(PixelBytes(pixels, reinterpret_cast<uint8_t*>(pixels->data())), 2, 2,
                        PixelRepresentation::SrgbPremul16F);
    EXPECT_EQ(fmt_three_d_error(render_particles(*on_cpu, 36, 20, settings, particles, wrong).error()),
              "입자 그림은 8192px 이하 단일 표본 LinearPremul16F 텍스처 한 장이어야 한다");
}

TEST_F(CloudRendererTest, TooManyTileEntriesAreRefused) {
    CloudDrawList list;
    // Each disc covers all 32400 tiles. With the 32401 starts, that makes 1036 · 32400 + 32401 =
    // 33598801 numbers, or 134395204 bytes, just over 128 MiB. The test needs a device whose limit
    // is below that.
    list.instances.assign(1036,
                          {{960 * 16, 540 * 16}, {960 * 16, 540 * 16}, {}, 1023 * 16, SoftPointKind, {}});
    list.depths.assign(1036, 1);
    // Drawn on the processor, to show that the GPU's limit applies there too.
    const auto drawn = draw_cloud_instances(*on_cpu, {1920, 1080, list, true});
    ASSERT_FALSE(drawn);
    EXPECT_EQ(fmt_three_d_error(drawn.error()), "보통 합성의 칸별 목록이 GPU 버퍼 한도를 넘었다");
}

}  // namespace
}  // namespace stage
