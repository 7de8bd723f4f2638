// Compares the documents in examples/ with small pictures of them that a person has checked.
#include "base/files.h"
#include "base/process/environment.h"
#include "stage-doc/file/file.h"
#include "stage-engine/render/test_frames.h"
#include "stage-kinds/registry.h"
#include "stage-media/still/decode.h"
#include "stage-media/still/encode.h"

namespace stage {
namespace {

const std::filesystem::path source = STAGE_SOURCE_DIR;

// Each pixel is the average of a square of the frame.
Pixels small_picture(const RenderedFrame& frame) {
    // Squares that don't fit completely at the right or bottom are left out, so a width of 1925
    // gives 192 pixels. The size passed to encode_png below relies on the same number.
    constexpr uint32_t side = 10;
    Pixels small;
    for (uint32_t y = 0; y + side <= frame.height; y += side)
        for (uint32_t x = 0; x + side <= frame.width; x += side)
            for (uint32_t channel = 0; channel < 4; ++channel) {
                uint32_t sum = 0;
                // Runs through the square row by row: 37 is row 3, column 7.
                for (uint32_t i = 0; i < side * side; ++i)
                    sum += frame.pixels
                               .get()[((y + i / side) * size_t(frame.width) + x + i % side) * 4 + channel];
                small.push_back(uint8_t(sum / (side * side)));
            }
    return small;
}

int largest_difference(std::span<const uint8_t> a, std::span<const uint8_t> b) {
    // No two bytes can differ by 256, so pictures of different sizes fail every limit.
    if (a.size() != b.size()) return 256;
    int largest = 0;
    for (size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

void expect_like_reference(const RenderedFrame& frame, const std::string& name) {
    const Pixels small = small_picture(frame);
    const std::filesystem::path file = source / "engine/stage-engine/render/references" / (name + ".png");
    const auto reference = decode_image_file({}, file);
    // A missing reference is treated like a wrong one. For a new example, the test therefore fails
    // once and writes the picture that can become its reference.
    if (reference && largest_difference(small, reference->pixels) <= 8) return;
    const std::string drawn = std::filesystem::temp_directory_path() / (name + ".png");
    ASSERT_TRUE(write_file(drawn, encode_png({frame.width / 10, frame.height / 10}, small).value()));
    ADD_FAILURE() << drawn << " isn't like " << file << ". If it is right, put it there.";
}

SharedGpu card_gpu() {
    // The variable has to be set before the GPU is created on the next line.
    const OwnVariable as_card("STAGE_AS_CARD", "1");
    return create_stage_gpu().value();
}

std::vector<std::string> example_names() {
    std::vector<std::string> names;
    // Each entry of the folder becomes a test, so anything placed there must be a folder with a
    // project.json.
    for (const auto& entry : std::filesystem::directory_iterator(source / "examples"))
        names.push_back(entry.path().filename());
    return names;
}

class Examples : public testing::TestWithParam<std::string> {};

TEST_P(Examples, LookAsTheyDid) {
    const std::string& name = GetParam();
    const std::filesystem::path folder = source / "examples" / name;
    const auto project = load_document(folder / "project.json", **part_kind_registry());
    ASSERT_TRUE(project);
    auto document = prepare(*project, folder);
    ASSERT_TRUE(document) << fmt_engine_error(document.error());
    const auto draw = [&](FrameRenderer& renderer, int64_t frame) {
        auto drawn = render_frame_pixels(renderer, *document, frame, true);
        // The assertions of the test library that stop a test can't be used in a function that
        // returns a value, so this throws instead.
        if (!drawn) throw std::runtime_error(fmt_engine_error(drawn.error()));
        return *std::move(drawn);
    };
    // Whatever a renderer keeps from other frames must not show.
    const auto used = create_frame_renderer(test_gpu()), fresh = create_frame_renderer(test_gpu());
    // The used renderer first draws the frame just before the tested one, then one far away, so
    // that both near and distant leftovers would be noticed.
    for (const int64_t frame : {69, 10}) draw(*used, frame);
    const RenderedFrame again = draw(*used, 70), first = draw(*fresh, 70);
    EXPECT_LE(largest_difference({again.pixels.get(), again.bytes()}, {first.pixels.get(), first.bytes()}),
              1);
    // The picture of the fresh renderer is the standard for all three comparisons: with the used
    // renderer, the reference and the other GPU.
    expect_like_reference(first, name);

    const auto card = create_frame_renderer(card_gpu());
    const RenderedFrame on_card = draw(*card, 70);
    // Different GPUs may round differently, so the limit is a little wider than for two renderers
    // on the same one.
    EXPECT_LE(
        largest_difference({on_card.pixels.get(), on_card.bytes()}, {first.pixels.get(), first.bytes()}), 2);
}

INSTANTIATE_TEST_SUITE_P(Each, Examples, testing::ValuesIn(example_names()), [](const auto& example) {
    std::string name = example.param;
    // Test names may not contain hyphens, so an example called "two-bars" is listed as "two_bars".
    std::ranges::replace(name, '-', '_');
    return name;
});

}  // namespace
}  // namespace stage
