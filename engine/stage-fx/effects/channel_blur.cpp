/*
 * Blurs red, green, blue and alpha by separate amounts and joins the results. Each channel gets a
 * whole blurred picture, or the input itself if it stays sharp, and a last pass takes one picture
 * for each channel. Planning and recording read the same settings, in the order red, green, blue,
 * alpha, which is also the order of the last pass's inputs.
 */
#include <algorithm>
#include <array>

#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/channel_blur.wgsl.h"

namespace stage {
namespace {

using Channels = std::array<BlurSettings, 4>;  // red, green, blue, alpha

Channels read_settings(const EffectParams& params, const EffectContext& context) {
    constexpr std::string_view names[] = {"red_blurriness", "green_blurriness", "blue_blurriness",
                                          "alpha_blurriness"};
    Channels channels;
    for (size_t i = 0; i < channels.size(); ++i) {
        const double size = blur_size(BlurKernel::Gaussian, params.number(names[i]) * context.scale);
        const Point sizes = along_dimensions(params.text("dimensions"), size);
        channels[i] = {BlurKernel::Gaussian, read_repeat_edge(params), sizes.x, sizes.y};
    }
    return channels;
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const Channels channels = read_settings(params, context);
    // One blurred channel is enough to need the passes.
    if (std::ranges::none_of(channels, &BlurSettings::blurs))
        return EffectPlan{.output = input, .pass_through = true};
    // Colours are invisible without alpha, however far they spread.
    EffectPlan plan = TRY(plan_blur(input, channels.back()));
    // Red may blur further than alpha. That doesn't enlarge the result, but the reads must cover
    // the widest of the four.
    for (const BlurSettings& blur : channels) plan.reads = std::max(*plan.reads, blur_reads_around(blur));
    return plan;
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const Channels channels = read_settings(params, run.context);
    std::vector<PassImage> pictures;
    for (size_t i = 0; i < channels.size(); ++i) {
        // Channels with equal blurs share the result.
        const auto same = std::ranges::find_if(channels, [&](const BlurSettings& other) {
            // Kernel and edge rule are the same for all four, so the sizes alone tell whether two
            // blurs are equal.
            return other.x == channels[i].x && other.y == channels[i].y;
        });
        // The search ends at channel i itself at the latest. A smaller index means that its
        // picture is already in the list.
        const size_t first = same - channels.begin();
        if (first < i)
            pictures.push_back(pictures[first]);
        else if (channels[i].blurs())
            pictures.push_back(TRY(record_blur(run, input, plan.output, channels[i])));
        else
            pictures.push_back(input);
    }
    return record_effect_pass(run, plan.output,
                              {.shader = "channel_blur",
                               .source = shaders::channel_blur,
                               .entry = "channel_blur",
                               .inputs = std::move(pictures),
                               .loop = &PassLoops::channel_blur});
}

}  // namespace

const BuiltinEffect channel_blur_effect = {"channel_blur", plan, record};

}  // namespace stage
