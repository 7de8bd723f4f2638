/*
 * Resolves a named property of a layer to a value, and turns a value of the wrong kind into an
 * error. The typed readers go through read_prop, which relies on lookup_prop_value for the order
 * of sources.
 */
#include "stage-engine/document/props.h"

#include <array>

#include "base/message.h"
#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

// In the order of ValueKind.
constexpr std::array<std::string_view, 6> needed_texts = {"참거짓이", "숫자가", "색이",
                                                          "글이",     "경로가", "그러데이션이"};

// Checks the kind without converting. A sample of the wrong kind is an error and doesn't fall back
// to the layer's own value.
template <class T>
Result<const T*, EngineError> read_prop(const EvaluatedLayerProps& props, std::string_view name,
                                        ValueKind kind) {
    const PropValue* value = TRY(lookup_prop_value(props, name));
    if (const T* held = std::get_if<T>(value)) return held;
    return fail(wrong_kind_error(name, kind));
}

}  // namespace

Result<const PropValue*, EngineError> lookup_prop_value(const EvaluatedLayerProps& props,
                                                        std::string_view name) {
    // The first sample of that name wins.
    for (const PropSample& sample : props.samples) {
        if (sample.name == name) return sample.value.get();
    }
    const DocLayer& layer = *props.layer;
    if (const PropValue* value = layer.props.get(name)) return value;
    // The pointer refers to the sample, the layer or the definition, so it must not outlive them.
    if (const PropDef* def = find_layer_prop_def(layer_type(layer.kind), name)) return &def->default_value;
    return invalid(fill("{}에 {} 속성이 없다", layer.id, name));
}

Result<double, EngineError> read_number_prop(const EvaluatedLayerProps& props, std::string_view name) {
    return *TRY(read_prop<double>(props, name, ValueKind::Number));
}
Result<std::string_view, EngineError> read_text_prop(const EvaluatedLayerProps& props,
                                                     std::string_view name) {
    // The view refers to the stored string, which isn't copied.
    return *TRY(read_prop<std::string>(props, name, ValueKind::Text));
}
Result<Rgba, EngineError> read_color_prop(const EvaluatedLayerProps& props, std::string_view name) {
    return *TRY(read_prop<Rgba>(props, name, ValueKind::Color));
}

EngineError wrong_kind_error(std::string_view name, ValueKind expected) {
    // The texts carry their own particle, so Color gives "색이 필요하다".
    return EngineError::Invalid{fill("{}에 {} 필요하다", name, needed_texts[size_t(expected)])};
}

}  // namespace stage
