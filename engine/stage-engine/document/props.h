// The properties of a layer at one moment: sampled values, or else those set in the layer, or else defaults.
#pragma once

#include "stage-anim/sample/checked.h"
#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

struct PropSample {
    std::string_view name;
    Sample value;  // never empty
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

// Returns the sampled value, or else the layer's own, or else the default.
Result<const PropValue*, EngineError> lookup_prop_value(const EvaluatedLayerProps& props,
                                                        std::string_view name);
// The same for a value of a certain kind.
Result<double, EngineError> read_number_prop(const EvaluatedLayerProps& props, std::string_view name);
Result<std::string_view, EngineError> read_text_prop(const EvaluatedLayerProps& props, std::string_view name);
Result<Rgba, EngineError> read_color_prop(const EvaluatedLayerProps& props, std::string_view name);

// The errors of these functions, such as "{name}에 숫자가 필요하다".
EngineError wrong_kind_error(std::string_view name, ValueKind expected);

}  // namespace stage
