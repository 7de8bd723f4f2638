/*
 * Maps a time on the timeline to the time of the source that a layer shows. read_layer_time_props
 * validates the layer's properties into a LayerTimeMapping, either linear or a channel of keys.
 * compute_layer_source_time applies that map, and compute_shown_source_time adds the loop and
 * refuses times that can't be read.
 */
#include "stage-engine/document/time_map.h"

#include <cmath>

#include "base/match.h"
#include "base/message.h"
#include "stage-engine/document/props.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

Result<CheckedChannel, EngineError> read_remap(const DocLayer& layer, const Channel& channel) {
    const PropDef& def = *find_layer_prop_def(layer_type(layer.kind), "time.remap");
    CheckedChannel checked = TRY(new_checked_channel(channel.keys, def));
    auto is_source_time = [](const Key& key) { return std::get<double>(key.value) >= 0; };
    // all_of is true of an empty list, so emptiness needs its own test. A key that is NaN fails
    // the comparison and is refused.
    if (channel.keys.empty() || !std::ranges::all_of(channel.keys, is_source_time)) {
        return invalid("시간 다시 매기기에는 0초 이상의 원본 시각 키가 필요하다");
    }
    return checked;
}

Result<TimeRange, EngineError> read_loop(const EvaluatedLayerProps& props) {
    const char* refusal = "원본 반복 구간은 0초 이상이고 길이가 양수여야 한다";
    double start = TRY(read_number_prop(props, "time.loop_start"));
    if (!std::isfinite(start)) return invalid(refusal);
    double end = TRY(read_number_prop(props, "time.loop_end"));
    // Written as a negation so that NaN is refused as well. A loop from 5 to 5 is refused for
    // having no length.
    if (!(start >= 0 && std::isfinite(end) && end > start)) return invalid(refusal);
    return TimeRange{start, end};
}

}  // namespace

Result<LinearTime, EngineError> read_linear_time(const DocLayer& layer, std::string_view source_in,
                                                 std::string_view speed) {
    // Without samples, the values come from the layer or the defaults, and keys on these
    // properties have no effect.
    const EvaluatedLayerProps props = {.layer = &layer};
    LinearTime time = {TRY(read_number_prop(props, source_in)), TRY(read_number_prop(props, speed))};
    // Speed may be zero, which holds the source at source_in, or negative, which runs it
    // backwards.
    if (!(time.source_in >= 0 && std::isfinite(time.source_in) && std::isfinite(time.speed))) {
        return invalid("원본 시작은 0 이상이고 빠르기와 시작은 유한해야 한다");
    }
    return time;
}

Result<std::optional<LayerTimeMapping>, EngineError> read_layer_time_props(const DocLayer& layer) {
    LayerTimeMapping mapping;
    // Keys for time.remap win, and time.source_in and time.speed aren't read then.
    if (const Channel* remap = layer.channels.get("time.remap")) {
        mapping.map = TRY(read_remap(layer, *remap));
    } else {
        auto sets_time = [](const auto& prop) { return prop.first.starts_with("time."); };
        // One property with this prefix is enough for a mapping, even time.frame_blending alone.
        // Those not set take their defaults.
        if (!std::ranges::any_of(layer.props, sets_time)) return std::nullopt;
        mapping.map = TRY(read_linear_time(layer, "time.source_in", "time.speed"));
    }
    // Setting time.loop_end alone makes no loop.
    if (layer.props.contains("time.loop_start")) mapping.loop = TRY(read_loop({.layer = &layer}));
    const PropValue* blending = layer.props.get("time.frame_blending");
    mapping.frame_blending = blending && *blending == PropValue(true);
    return mapping;
}

Result<double, EngineError> compute_layer_source_time(const LayerTimeMapping& mapping, double layer_start,
                                                      double time) {
    if (auto* linear = std::get_if<LinearTime>(&mapping.map)) {
        // With layer start 10, source_in 3 and speed 0.5, time 14 gives 3 + 4 * 0.5 = 5. Before
        // its start the layer stays at source_in.
        return linear->source_in + std::max(time - layer_start, 0.0) * linear->speed;
    }
    // The layer's start isn't subtracted, since the keys lie at times of the timeline.
    Sample sample = TRY(sample_channel_checked(std::get<CheckedChannel>(mapping.map), time));
    const double* source = sample ? std::get_if<double>(&*sample) : nullptr;
    if (!source) return invalid("시간 키에 값이 없다");
    return *source;
}

Result<double, EngineError> compute_shown_source_time(const LayerTimeMapping& mapping, double layer_start,
                                                      double time) {
    double source = TRY(compute_layer_source_time(mapping, layer_start, time));
    if (mapping.loop) source = wrap_into_loop(mapping.loop->start, mapping.loop->end, source);
    // Tested after the loop, because the wrapped time is the one that is read. Without a loop,
    // source_in 1 and speed -1 give -2 after three seconds, which is an error.
    if (!(source >= 0 && std::isfinite(source))) {
        return invalid(fill("원본 시각 {}초를 읽을 수 없다", source));
    }
    return source;
}

bool has_keys_in_source_time(const LayerKind& kind) {
    const LayerType type = layer_type(kind);
    return type == LayerType::Shape || type == LayerType::Solid || type == LayerType::Text;
}

Result<double, EngineError> compute_key_time(const DocLayer& layer, double time) {
    // Read before the kind is looked at, so faulty time properties are an error for other kinds of
    // layers too.
    const auto mapping = TRY(read_layer_time_props(layer));
    // A text layer that starts at 10 with source_in 0 and speed 2 has its keys read at 6 when the
    // time is 13.
    return mapping && has_keys_in_source_time(layer.kind)
               ? compute_shown_source_time(*mapping, layer.range.start, time)
               : time;
}

}  // namespace stage
