// The properties of a layer at one time: what was sampled, and behind it what the layer and its kind say.
#pragma once

#include "stage-anim/sample/checked.h"
#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

struct PropSample {
    std::string_view name;
    Sample value;  // there is one
};
struct CharSample {
    const CharChannel* channel;
    double value;
};

// Refers to the layer and its keys.
struct EvaluatedLayerProps {
    const DocLayer* layer = nullptr;
    std::vector<PropSample> samples = {};
    std::vector<CharSample> char_samples = {};
};

// The sampled value, else the layer's own, else the default of its kind.
Result<const PropValue*, EngineError> lookup_prop_value(const EvaluatedLayerProps& props,
                                                        std::string_view name);
// The same for a value that must be of one kind.
Result<double, EngineError> read_number_prop(const EvaluatedLayerProps& props, std::string_view name);
Result<std::string_view, EngineError> read_text_prop(const EvaluatedLayerProps& props, std::string_view name);
Result<Rgba, EngineError> read_color_prop(const EvaluatedLayerProps& props, std::string_view name);

// Their errors: "{name}에 숫자가 필요하다" and the like.
EngineError wrong_kind_error(std::string_view name, ValueKind expected);

}  // namespace stage
