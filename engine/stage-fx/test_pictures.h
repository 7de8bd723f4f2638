// Small pictures for the tests of effects, and what effects make of them.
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
    // Places on the grid; transparent outside.
    Vec4 at(int x, int y) const;
    Vec4& operator()(int x, int y) { return texels[size_t(y - rect.y) * rect.width + (x - rect.x)]; }
};

// A soft disc of changing colours, half transparent at its rim, in a transparent surround.
TestPicture colored_disc(PixelRect rect);

// One device for all tests of the program.
EffectRuntime& test_runtime();

EffectTexture upload(const TestPicture& picture);
TestPicture download(const EffectTexture& texture);

// Runs an effect with these settings over its defaults.
TestPicture run_effect(std::string_view kind, const EffectSettings& settings, const TestPicture& input,
                       const EffectContext& context = {}, const TestPicture* backdrop = nullptr);

// The passes of an effect, without a GPU.
PassContext record_on_paper(std::string_view kind, const EffectSettings& settings, const PixelRect& input,
                            const EffectContext& context = {});
Result<EffectPlan, EffectError> plan_on_paper(std::string_view kind, const EffectSettings& settings,
                                              const PixelRect& input, const EffectContext& context = {});

void expect_same(const TestPicture& a, const TestPicture& b, float tolerance, const std::string& where);

}  // namespace stage
