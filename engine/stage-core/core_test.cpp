// Tests the small tables and rules: identifiers, frames, areas, optics and the camera.
#include <gtest/gtest.h>

#include <cmath>

#include "stage-core/camera.h"
#include "stage-core/frame_time.h"
#include "stage-core/id.h"
#include "stage-core/names.h"
#include "stage-core/optics.h"
#include "stage-core/pixels.h"

namespace stage {
namespace {

// Whether every value has a name.
template <auto& names, auto last>
constexpr bool is_complete = names.size() == size_t(last) + 1 && !names.back().empty();
// An array with too few names still compiles and ends in empty ones, which the check of the last
// name catches. Each line names the last enumerator, so it must change when one is appended;
// otherwise the new value goes unchecked.
static_assert(is_complete<blend_mode_names, BlendMode::LinearDodgeClamped>);
static_assert(is_complete<layer_type_names, LayerType::Artboard>);
static_assert(is_complete<part_list_names, PartList::Modifiers>);
static_assert(is_complete<matte_mode_names, MatteMode::LumaInverted>);

TEST(Id, TakesOnlyPlainNames) {
    // The length is counted in bytes. A Hangul syllable takes three in UTF-8, so 22 of them make
    // 66 and are reported as too long before their characters are looked at. The long ID has 65
    // characters, and without its first one it is exactly at the limit.
    const std::string hangul = "가가가가가가가가가가가가가가가가가가가가가가", long_id(65, 'a');
    for (const std::string& id :
         {std::string("layer-1"), std::string("x_9"), std::string("-"), long_id.substr(1)}) {
        EXPECT_EQ(check_id(id), id);
    }
    auto message = [](std::string id) { return fmt_id_error(check_id(std::move(id)).error()); };
    EXPECT_EQ(message(""), "ID가 비어 있다");
    EXPECT_EQ(message(long_id), "ID가 64자를 넘는다: " + long_id);
    EXPECT_EQ(message(hangul), "ID가 64자를 넘는다: " + hangul);
    for (std::string id : {"Layer", "a b", "a.b", "가"})
        EXPECT_EQ(message(id), "ID에 쓸 수 없는 글자가 있다: " + id);

    for (const char* id : {"layer-1", "board-007", "part-99"}) EXPECT_TRUE(is_auto_id(id)) << id;
    // Near misses: no number, something other than digits after the prefix, or a prefix that the
    // program doesn't assign.
    for (const char* id : {"layer-", "layer", "layer-1a", "layer-1-2", "title-1", "-1"}) {
        EXPECT_FALSE(is_auto_id(id)) << id;
    }
}

TEST(FrameTime, RatesAreReducedAndNeverZero) {
    // Both parts are divided by their greatest common divisor, 2000.
    FpsParts fps = *FpsParts::make(60000, 2000);
    EXPECT_EQ(fps.num(), 30u);
    EXPECT_EQ(fps.den(), 1u);
    EXPECT_EQ(FpsParts::make(0, 5).error(), "프레임률의 분자와 분모는 1 이상이어야 한다: 0/5");
}

TEST(FrameTime, EveryFrameIsFoundByItsOwnTime) {
    // The rate 1/3 shows a frame for three seconds, and those over 1001 have frame times that a
    // double can't hold exactly.
    for (auto [num, den] : {std::pair{30, 1}, {24000, 1001}, {30000, 1001}, {60, 1}, {1, 3}}) {
        FpsParts fps = *FpsParts::make(num, den);
        for (int64_t frame = 0; frame < 100000; frame += 7) {
            double time = time_of_frame(fps, frame);
            ASSERT_EQ(frame_of_bound(fps, time), frame);
            ASSERT_EQ(frame_at(fps, time), frame);
            // Exact equality is possible because snapping computes the time with the same
            // multiplication and division as time_of_frame.
            ASSERT_EQ(snap_to_frame(fps, time), time);
        }
    }
}

TEST(FrameTime, BoundsRoundUpAndShownTimesDown) {
    FpsParts fps = *FpsParts::make(30, 1);
    struct {
        double time;
        int64_t bound, shown;
        double snapped;
    } cases[] = {
        {0.05, 2, 1, 2.0 / 30},  // 1.5 frames are rounded up
        {1.02, 31, 30, 31.0 / 30},
        {1.00000001, 30, 30, 1},
        {0.99999999, 30, 30, 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(frame_of_bound(fps, c.time), c.bound) << c.time;
        EXPECT_EQ(frame_at(fps, c.time), c.shown) << c.time;
        EXPECT_EQ(snap_to_frame(fps, c.time), c.snapped) << c.time;
    }
    // The huge time is clamped before the cast to an integer, so it ends up as a very late frame
    // rather than an arbitrary one.
    EXPECT_GT(frame_at(fps, 1e300), int64_t(1) << 60);
}

TEST(FrameTime, LoopsGoRoundByWholeFrames) {
    // The loop doesn't start at 0, so a mistake in handling the start would show. For length 3,
    // frame 4 is time 7 + 4 and must come out as frame 7 + 4 % 3 = 8.
    constexpr int64_t first = 7;
    for (auto [num, den] : {std::pair{30, 1}, {24000, 1001}, {30000, 1001}, {60, 1}}) {
        FpsParts fps = *FpsParts::make(num, den);
        for (int64_t length = 1; length < 50; ++length) {
            double start = time_of_frame(fps, first), end = time_of_frame(fps, first + length);
            for (int64_t frame = 0; frame < 50 * length; ++frame) {
                double time = time_of_frame(fps, first + frame);
                ASSERT_EQ(frame_at(fps, wrap_into_loop(start, end, time)), first + frame % length) << time;
            }
        }
    }
    EXPECT_EQ(wrap_into_loop(1, 3, 1.25), 1.25);
    // A time before the start wraps backwards: 0 is one second before 1, so it lands one second
    // before the end at 3.
    EXPECT_EQ(wrap_into_loop(1, 3, 0), 2);
}

TEST(FrameTime, ShutterSamplesSpreadOverTheOpenShutter) {
    FpsParts fps = *FpsParts::make(30, 1);
    std::vector<double> times = shutter_sample_times(4, fps, 3, 180);
    ASSERT_EQ(times.size(), 4u);
    // Frame 3 starts at 0.1 s. Half a turn of the shutter is half of 1/30 s, and a quarter of that
    // is the step of 1/240 s.
    for (int i = 0; i < 4; ++i) EXPECT_DOUBLE_EQ(times[i], 0.1 + i / 240.0);
    EXPECT_EQ(shutter_sample_times(40, fps, 0, 90).size(), 16u);
    EXPECT_EQ(shutter_sample_times(8, fps, 0, 400), shutter_sample_times(8, fps, 0, 360));
    // A shutter that doesn't open, or an angle that is no number, leaves just the frame's own
    // time.
    for (float angle : {0.0f, -5.0f, NAN})
        EXPECT_EQ(shutter_sample_times(8, fps, 0, angle), std::vector{0.0});
    EXPECT_EQ(shutter_sample_times(1, fps, 3, 180), std::vector{0.1});
}

TEST(Pixels, AreasGrowMeetAndStayInRange) {
    // A rectangle with a width of 0 is empty whatever its height.
    const PixelRect ten = {0, 0, 10, 10}, none = {3, 3, 0, 7};
    EXPECT_EQ(irect_outset(ten, 2, 2, 2, 2), (PixelRect{-2, -2, 14, 14}));
    // Taking 6 from both sides of a width of 10 would leave -2, which becomes 0.
    EXPECT_EQ(irect_outset(ten, -6, 0, -6, 0), (PixelRect{6, 0, 0, 10}));
    EXPECT_EQ(irect_outset(ten, 3e9, 0, 0, 0), std::nullopt);
    EXPECT_EQ(irect_outset(ten, 0, 0, 5e9, 0), std::nullopt);

    EXPECT_EQ(irect_union(ten, {5, 5, 10, 10}), (PixelRect{0, 0, 15, 15}));
    EXPECT_EQ(irect_union(none, ten), ten);
    // When both are empty, the first is returned as it is.
    EXPECT_EQ(irect_union(none, {}), none);
    // From -2^31 to 2^31 the width would be 2^32, one more than 32 bits can hold.
    EXPECT_EQ(irect_union({-2147483648, 0, 1, 1}, {2147483647, 0, 1, 1}), std::nullopt);

    EXPECT_EQ(irect_intersection(ten, {5, -5, 10, 10}), (PixelRect{5, 0, 5, 5}));
    // Rectangles that only touch give the default one, not one with zero width at the shared edge.
    EXPECT_EQ(irect_intersection(ten, {10, 0, 5, 5}), PixelRect{});
    EXPECT_EQ(debug_frame_size({3, 0}), "FrameSize { width: 3, height: 0 }");
}

TEST(Pixels, FramesNeedFourBytesAPixel) {
    EXPECT_TRUE(check_frame_bytes({3, 2}, 24));
    EXPECT_EQ(fmt_frame_size_error(check_frame_bytes({3, 2}, 23).error()),
              "프레임의 바이트 수가 크기와 맞지 않는다: 3×2에는 24바이트가 필요한데 23바이트다");
    EXPECT_FALSE(check_frame_bytes({0x80000000, 0x80000000}, 0));  // 2^64 bytes must not count as 0
}

TEST(Pixels, TransferCurvesUndoEachOther) {
    for (int byte = 0; byte < 256; ++byte) {
        EXPECT_NEAR(linear_to_srgb(srgb_to_linear(byte / 255.0)), byte / 255.0, 1e-6);
    }
    // This pins down the curve itself, since two functions that change nothing would also pass the
    // round trip above.
    EXPECT_NEAR(srgb_to_linear(0.5), 0.2140411, 1e-7);
}

TEST(Optics, ClampsIntoTheWorkingRange) {
    EXPECT_EQ(clamp_optics_settings({}), OpticsSettings{});
    // Each number but the seed is outside its range on one side, and must come back as the nearest
    // limit. The seed and the switch must pass through unchanged.
    OpticsSettings wild = {.shutter_samples = 40,
                           .shutter_angle = 720,
                           .bloom_radius = 0,
                           .lens_distortion = -0.7f,
                           .chromatic_aberration = -0.2f,
                           .dither = false,
                           .seed = 7};
    OpticsSettings wanted = {.shutter_samples = 16,
                             .shutter_angle = 360,
                             .bloom_radius = 0.25f,
                             .lens_distortion = -0.5f,
                             .chromatic_aberration = 0,
                             .dither = false,
                             .seed = 7};
    EXPECT_EQ(clamp_optics_settings(wild), wanted);
    OpticsSettings broken = {.grain = NAN};
    EXPECT_NE(clamp_optics_settings(broken), broken);
}

TEST(Camera, TablesHoldTheirPropertiesInOrder) {
    const std::vector<PropDef>& transform = build_camera_prop_defs();
    ASSERT_EQ(transform.size(), 15u);
    // Each group has three rows, so 7 is the second of the scale group and 9 the first of the
    // orientation group.
    EXPECT_EQ(transform[7].name, "scale.y");
    EXPECT_EQ(transform[7].default_value, PropValue(1.0));
    EXPECT_EQ(transform[7].unit, PropUnit::Ratio);
    EXPECT_EQ(transform[9].unit, PropUnit::Degrees);

    std::vector<PropDef> one = camera_prop_defs(CameraType::OneNode, 1920, 1080);
    std::vector<PropDef> two = camera_prop_defs(CameraType::TwoNode, 1920, 1080);
    // Six angles, three positions and six lens settings; the two-node camera adds three
    // coordinates of its target.
    EXPECT_EQ(one.size(), 15u);
    EXPECT_EQ(two.size(), 18u);
    for (const PropDef& def : two) {
        EXPECT_TRUE(check_prop_def(def)) << def.name;
        // This is the label for names missing from the table, so every camera property must have
        // its own row.
        EXPECT_NE(def.label, "카메라 설정") << def.name;
    }
    auto value = [&](std::string_view name) {
        return std::get<double>(find_prop_def_in_list(two, name)->default_value);
    };
    EXPECT_EQ(value("position.x"), 960);
    EXPECT_EQ(value("position.z"), -(1920 * 50 / 36.0));
    EXPECT_EQ(value("focus_distance"), 1920 * 50 / 36.0);
    EXPECT_EQ(find_prop_def_in_list(one, "scale.x"), nullptr);
    EXPECT_EQ(find_prop_def_in_list(one, "target.x"), nullptr);
    // The smallest zoom is 1e-6, but an aperture of 0 is allowed.
    EXPECT_FALSE(check_prop_value(*find_prop_def_in_list(one, "zoom"), 0.0));
    EXPECT_TRUE(check_prop_value(*find_prop_def_in_list(one, "aperture"), 0.0));
}

TEST(Names, StandInTheOrderOfTheirTypes) {
    // The last name is looked up because a name missing or added anywhere before it would shift
    // it.
    EXPECT_EQ(find_name<BlendMode>(blend_mode_names, "linear_dodge_clamped"), BlendMode::LinearDodgeClamped);
    EXPECT_EQ(find_name<BlendMode>(blend_mode_names, "Normal"), std::nullopt);
    EXPECT_EQ(layer_type_name(LayerType::Cloud), "cloud");
    EXPECT_EQ(part_list_name(PartList::Modifiers), "modifiers");
}

}  // namespace
}  // namespace stage
