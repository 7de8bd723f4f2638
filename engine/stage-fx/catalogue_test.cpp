// Tests what must be true of every effect in the catalogue.
#include "base/message.h"
#include "stage-fx/test_pictures.h"

namespace stage {
namespace {

// Starts away from 0, 0, with a negative x, so an effect that takes its picture's corner for the
// origin can give itself away.
constexpr PixelRect place = {-20, 7, 96, 64};

TEST(Catalogue, HasAllEffects) {
    for (const EffectDef& def : catalogue_effect_defs())
        EXPECT_TRUE(find_builtin_effect(def.kind)) << def.kind;
}

// Neutral settings must be recognised when planning: the effect passes its input through and keeps
// its rectangle, without drawing anything.
TEST(Catalogue, NeutralSettingsChangeNothing) {
    for (const EffectDef& def : catalogue_effect_defs())
        for (const EffectSettings& settings : def.neutral_settings) {
            const auto plan = plan_on_paper(def.kind, settings, place);
            ASSERT_TRUE(plan) << def.kind;
            EXPECT_TRUE(plan->pass_through) << def.kind;
            EXPECT_EQ(plan->output, place) << def.kind;
        }
}

// What an effect with these settings asks a device to do.
std::string recorded(std::string_view kind, const EffectSettings& settings) {
    const EffectContext moment{.frame = 6, .time = 0.2};
    // Passing through gives an empty text, so a value that switches between drawing and passing
    // through counts as a difference too.
    if (plan_on_paper(kind, settings, place, moment)->pass_through) return {};
    std::string all;
    const auto add = [&](const auto& list) {
        // Appends the raw bytes, so the smallest change of a number shows. The elements must be
        // plain data.
        all.append(reinterpret_cast<const char*>(list.data()), list.size() * sizeof(list[0]));
    };
    for (const RecordedPass& pass : record_on_paper(kind, settings, place, moment).passes)
        for (const PassDraw& draw : pass.draws) {
            all.append(draw.spec.entry).append(fill("{} {} ", pass.target.width, pass.target.height));
            // Image IDs must come out alike in two recordings of the same work; otherwise every
            // parameter would seem to count.
            for (const PassImage& image : draw.spec.inputs) all.append(fill("{} ", image.id));
            add(draw.spec.params);
            add(draw.spec.weights);
        }
    return all;
}

std::vector<PropValue> other_values(const PropDef& prop) {
    switch (prop.kind) {
        case ValueKind::Bool:
            // One of the two equals the current value and changes nothing, which is fine since the
            // caller needs only one value that does.
            return {true, false};
        case ValueKind::Color:
            return {Rgba{0.2f, 0.4f, 0.6f, 0.8f}};
        case ValueKind::Text: {
            // A text property without choices gives an empty list, and EveryParameterCounts then
            // fails for it.
            std::vector<PropValue> others;
            for (std::string_view choice : prop.choices) others.push_back(std::string(choice));
            return others;
        }
        default:
            // Three magnitudes, since one of them may equal the current value or make no
            // difference to the effect.
            return {0.3, 3.0, 30.0};
    }
}

// A parameter that nothing reads is a control without effect.
TEST(Catalogue, EveryParameterCounts) {
    for (const EffectDef& def : catalogue_effect_defs()) {
        // Begins with the defaults and adds the presets: a parameter may matter only when another
        // one is set, and a single setting in which it counts is enough.
        std::vector<EffectSettings> settings = {{}};
        for (const EffectPreset& preset : def.presets) settings.push_back(preset.settings);
        for (const PropDef& prop : def.props) {
            const auto counts = [&](const EffectSettings& others) {
                return std::ranges::any_of(other_values(prop), [&](const PropValue& value) {
                    EffectSettings changed = others;
                    // The old value has to go first, or the settings would name the property
                    // twice.
                    std::erase_if(changed, [&](const auto& each) { return each.name == prop.name; });
                    changed.push_back({prop.name, value});
                    return recorded(def.kind, changed) != recorded(def.kind, others);
                });
            };
            EXPECT_TRUE(std::ranges::any_of(settings, counts)) << def.kind << "." << prop.name;
        }
    }
}

// The part of the input that is needed by an effect that reads this far around its output.
TestPicture cut(const TestPicture& picture, const PixelRect& output, double reads) {
    // For the output {10, 20, 37, 25} and a reach of 15, the outset spans x from -5 to 62 and y
    // from 5 to 60. Cut to a picture at {-20, 7, 96, 64}, that leaves {-5, 7, 67, 53}.
    const auto reach = int64_t(reads);
    TestPicture part(irect_intersection(*irect_outset(output, reach, reach, reach, reach), picture.rect));
    for (int y = part.rect.y; y < part.rect.bottom(); ++y)
        for (int x = part.rect.x; x < part.rect.right(); ++x) part(x, y) = picture.at(x, y);
    return part;
}

// Drawing a part of a result must give that part of the whole result, even if only its surroundings are
// available: the visible area decides how much is drawn, never how.
TEST(Catalogue, APartLooksLikeTheWhole) {
    const TestPicture disc = colored_disc(place);
    const TestPicture behind(place, {0.2f, 0.5f, 0.1f, 1});
    const EffectContext whole{.frame = 6, .time = 0.2};
    EffectContext part = whole;
    // Lies well inside the disc's rectangle, so an effect with a small reach gets a picture that
    // really is cut on all sides.
    part.region = PixelRect{10, 20, 37, 25};
    // Presets are moderate, but wide effects are computed differently.
    const std::map<std::string_view, EffectSettings> wide = {
        {"box_blur", {{"blur_radius", 200.0}, {"iterations", 9.0}, {"repeat_edge", true}}},
        {"directional_blur", {{"blur_length", 300.0}, {"direction", 60.0}}},
        {"drop_shadow", {{"spread", 70.0}}},
        {"light_rays", {{"radius", 200.0}, {"center_x", -40.0}}},
        {"mosaic", {{"block_size", 30.0}}},
    };
    for (const EffectDef& def : catalogue_effect_defs()) {
        std::vector<EffectPreset> presets = def.presets;
        presets.push_back({.name = "defaults", .settings = {}});
        if (wide.contains(def.kind)) presets.push_back({.name = "wide", .settings = wide.at(def.kind)});
        for (const EffectPreset& preset : presets) {
            const std::string where = std::string(def.kind) + " " + std::string(preset.name);
            const TestPicture full = run_effect(def.kind, preset.settings, disc, whole, &behind);
            const auto plan = plan_on_paper(def.kind, preset.settings, place, part);
            // Without a known reach the effect gets the whole picture, and only the smaller region
            // is put to the test.
            const TestPicture needed = plan->reads ? cut(disc, *part.region, *plan->reads) : disc;
            const TestPicture seen = run_effect(def.kind, preset.settings, needed, part, &behind);
            // Takes the rectangle that was really drawn, so both pictures cover the same pixels.
            TestPicture expected(seen.rect);
            for (int y = seen.rect.y; y < seen.rect.bottom(); ++y)
                for (int x = seen.rect.x; x < seen.rect.right(); ++x) expected(x, y) = full.at(x, y);
            expect_same(seen, expected, 0.004f, where);
        }
    }
}

Vec4 sample_texel(PresetSample sample, int x, int y) {
    constexpr float lights[] = {0.2f, 0.25f, 0.9f};
    // Diagonal bands, eight pixels wide along a row, that repeat after three. At 30, 30 the sum 60
    // gives 7, and 7 % 3 is 1, so the light is 0.25.
    const float light = lights[(x + y) / 8 % 3];
    const bool is_inside = x >= 24 && x < 104 && y >= 24 && y < 72;
    switch (sample) {
        case PresetSample::Logo:
            // No colour exceeds the alpha of 0.95, as premultiplied colour requires: the largest
            // is 0.9.
            return is_inside ? Vec4{light, light, 0.95f - light, 0.95f} : Vec4{};
        case PresetSample::Photo:
            return {light, light, light / 2, 1};
        case PresetSample::Stripes:
            return {light, light, light, 1};
        case PresetSample::Panel:
            return is_inside ? Vec4{0.3f, 0.3f, 0.3f, 0.3f} : Vec4{};
        case PresetSample::Glyph:
            // Bars of eight columns: x from 24 to 31 gives 3, which is odd and opaque, and x from
            // 32 to 39 gives 4, which is clear.
            return is_inside && x / 8 % 2 ? Vec4{1, 1, 1, 1} : Vec4{};
        default:
            return {};
    }
}
TestPicture sample_picture(PresetSample sample) {
    // The loops of PresetsChangeTheirSamples repeat this size, so change them together.
    TestPicture picture({0, 0, 128, 96});
    for (int y = 0; y < 96; ++y)
        for (int x = 0; x < 128; ++x) picture(x, y) = sample_texel(sample, x, y);
    return picture;
}

TEST(Catalogue, PresetsChangeTheirSamples) {
    for (const EffectDef& def : catalogue_effect_defs())
        for (const EffectPreset& preset : def.presets) {
            const TestPicture layer = sample_picture(preset.subject),
                              behind = sample_picture(preset.backdrop);
            const EffectContext moment{.frame = preset.frame, .time = preset.time};
            const TestPicture drawn = run_effect(def.kind, preset.settings, layer, moment, &behind);
            // The largest difference in any channel within the sample's own area; what an effect
            // adds outside it doesn't count. One clearly changed pixel is enough.
            float change = 0;
            for (int y = 0; y < 96; ++y)
                for (int x = 0; x < 128; ++x) {
                    const Vec4 a = drawn.at(x, y), b = layer.at(x, y);
                    for (const float by : {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w})
                        change = std::max(change, std::abs(by));
                }
            EXPECT_GT(change, 0.02f) << def.kind << " " << preset.name;
        }
}

// How far an effect reads around its output also tells where a layer needn't be drawn at all.
TEST(Catalogue, NothingComesOfNothing) {
    const TestPicture nothing(place), behind(place, {0.2f, 0.5f, 0.1f, 1});
    for (const EffectDef& def : catalogue_effect_defs())
        for (const EffectPreset& preset : def.presets) {
            // An effect without a known reach makes no such promise and is skipped. The others
            // must give exactly nothing, even with a backdrop behind them.
            if (!plan_on_paper(def.kind, preset.settings, place)->reads) continue;
            const TestPicture result = run_effect(def.kind, preset.settings, nothing, {}, &behind);
            expect_same(result, TestPicture(result.rect), 0, std::string(def.kind));
        }
}

}  // namespace
}  // namespace stage
