#include "stage-doc/edit/ops/split_layer.h"

#include <algorithm>

#include "stage-doc/check/settings.h"
#include "stage-doc/check/text.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/targets.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

// The fixed value, or the default if there is none.
double number_of(const DocLayer& layer, std::string_view name) {
    if (const double* number = fixed_value<double>(layer.props, name)) return *number;
    return std::get<double>(find_layer_prop_def(layer_type(layer.kind), name)->default_value);
}

// A source that loops over a stretch never shows anything outside it.
double keep_in_loop(const DocLayer& layer, double time) {
    if (!layer.props.contains("time.loop_start")) return time;
    double start = number_of(layer, "time.loop_start"), end = number_of(layer, "time.loop_end");
    return end > start ? wrap_into_loop(start, end, time) : time;
}

// A source starts with its layer. The second half begins later, so its source must start as much later too,
// or it would show the first half again. A curve of source times follows the artboard's time and needs no
// change.
void advance_source_start(DocLayer& layer, double elapsed) {
    if (layer.channels.contains("time.remap")) return;
    bool is_timed =
        std::ranges::any_of(layer.props, [](auto& prop) { return prop.first.starts_with("time."); });
    if (!is_timed && layer_type(layer.kind) != LayerType::Media) return;

    std::string_view start = is_timed ? "time.source_in" : "media.source_in";
    double before = number_of(layer, start);
    double after = before + elapsed * number_of(layer, is_timed ? "time.speed" : "media.speed");
    if (is_timed) after = keep_in_loop(layer, after);
    after = std::clamp(after, 0.0, max_document_time);
    if (after != before) layer.props[start] = after;
}

}  // namespace

EditResult split_layer(CommandContext& context, LayerPlace at, double split, DocLayer& copy) {
    const DocLayer& layer = layer_at(context.project(), at);
    auto [start, end] = layer.range;
    TRY(check_span_length("duplicate_layer", start, split));
    TRY(check_span_length("duplicate_layer", split, end));
    if (!splits_frames(context.project().fps, layer.range, split)) {
        return fail(edit_error::Invalid{layer.id, "각 클립에 한 프레임 이상 필요합니다"});
    }
    copy.range.start = split;
    advance_source_start(copy, split - start);
    change_layer(context.project(), at, [&](DocLayer& first) { first.range.end = split; });
    return {};
}

}  // namespace stage
