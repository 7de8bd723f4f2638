/*
 * Samples a layer's animated properties at one time and turns them into a transform and an
 * opacity. The first function collects the values of the channels and of a live preview, and the
 * second reads single properties from that collection by name. The collection points to the layer
 * and to the preview values, so both must outlive it.
 */
#include "stage-engine/scene/layer_props.h"

#include <numbers>

#include "base/message.h"

namespace stage {

namespace {

// Writes it as "offset.x 0..4".
std::string char_channel_text(const CharChannel& channel) {
    return fill("{} {}..{}", channel.prop, channel.start, channel.end);
}

}  // namespace

Result<EvaluatedLayerProps, EngineError> evaluate_layer_props(const PreparedDocument& document,
                                                              const CheckedLayer& layer, double time) {
    EvaluatedLayerProps props = {.layer = layer.layer.get()};
    // A channel without a value at this time adds no sample.
    for (const PropChannel& channel : layer.channels)
        if (Sample value = TRY(sample_channel_checked(channel.channel, time)))
            props.samples.push_back({channel.name, std::move(value)});
    for (const CharPropChannel& channel : layer.char_channels) {
        const Sample value = TRY(sample_channel_checked(channel.channel, time));
        if (!value) continue;
        const double* number = std::get_if<double>(&*value);
        if (!number) return invalid(fill("{} 글자 키가 숫자가 아니다", char_channel_text(*channel.record)));
        props.char_samples.push_back({channel.record, *number});
    }
    if (document.preview_overrides.empty()) return props;
    // Preview values are added after those from keys, and the order of `samples` has to stay that
    // way.
    if (const auto found = document.preview_overrides.find(layer.layer->id);
        found != document.preview_overrides.end())
        for (const PropOverride& given : found->second) props.samples.push_back({given.prop, &given.value});
    return props;
}

Result<LayerTransform, EngineError> compute_layer_transform(const EvaluatedLayerProps& props) {
    const auto pair = [&](std::string_view x, std::string_view y) -> Result<Point, EngineError> {
        const double first = TRY(read_number_prop(props, x));
        return Point{first, TRY(read_number_prop(props, y))};
    };
    constexpr double radians = std::numbers::pi / 180;
    const Point skew = TRY(pair("skew.x", "skew.y"));
    // Built from left to right but applied to points from right to left: anchor, scale, skew,
    // rotation, position. With position (100, 50), scale 2, anchor (10, 10) and no rotation or
    // skew, the point (10, 10) lands on (100, 50) and (15, 10) on (110, 50).
    Affine placed = Affine::translate(TRY(pair("position.x", "position.y")));
    placed = placed * Affine::rotate(TRY(read_number_prop(props, "rotation")) * radians);
    if (skew != Point())
        placed = placed * Affine{1, std::tan(skew.y * radians), std::tan(skew.x * radians), 1, 0, 0};
    const Point scale = TRY(pair("scale.x", "scale.y"));
    placed = placed * Affine::scale(scale.x, scale.y);
    placed = placed * Affine::translate(-TRY(pair("anchor.x", "anchor.y")));
    return LayerTransform{placed, float(TRY(read_number_prop(props, "opacity")))};
}

}  // namespace stage
