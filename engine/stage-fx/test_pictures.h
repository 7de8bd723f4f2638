// Small pictures for testing effects, and functions that apply effects to them.
#pragma once

#include <gtest/gtest.h>

#include "stage-fx/run.h"

namespace stage {

// Premultiplied linear light, as floats.
struct TestPicture {
    PixelRect rect;
    std::vector<Vec4> texels;

    TestPicture(PixelRect rect, Vec4 color = {})
        : rect(rect), texels(size_t(rect.width) * rect.height, color) {}
    // Takes positions on the grid. Transparent outside the picture.
    Vec4 at(int x, int y) const;
    Vec4& operator()(int x, int y) { return texels[size_t(y - rect.y) * rect.width + (x - rect.x)]; }
};

// A soft disc with changing colours, half-transparent at its edge, with transparent surroundings.
TestPicture colored_disc(PixelRect rect);

// All tests of the program share one device.
EffectRuntime& test_runtime();

EffectTexture upload(const TestPicture& picture);
TestPicture download(const EffectTexture& texture);

// Runs an effect with its defaults, except for these settings.
TestPicture run_effect(std::string_view kind, const EffectSettings& settings, const TestPicture& input,
                       const EffectContext& context = {}, const TestPicture* backdrop = nullptr);

// Records the passes of an effect without a GPU.
PassContext record_on_paper(std::string_view kind, const EffectSettings& settings, const PixelRect& input,
                            const EffectContext& context = {});
Result<EffectPlan, EffectError> plan_on_paper(std::string_view kind, const EffectSettings& settings,
                                              const PixelRect& input, const EffectContext& context = {});

void expect_same(const TestPicture& a, const TestPicture& b, float tolerance, const std::string& where);

}  // namespace stage
