// Requests for the tables and values that agents and pages ask for.
#include "base/message.h"
#include "driver/requests.h"
#include "stage-anim/expr/expr.h"
#include "stage-anim/sample/checked.h"
#include "stage-doc/command/help.h"
#include "stage-doc/records/digest.h"
#include "stage-kinds/layer_props.h"

namespace stage::driver {

Answer command_help(Driver& driver, const Request&) {
    return build_command_help(driver.registry->kinds);
}

Answer property_tables(Driver& driver, const Request&) {
    // The tables arrive as text and are parsed again, so that they become part of the answer's
    // JSON and not one quoted string.
    return *parse_json(write_layer_prop_tables_json(driver.registry->kinds));
}

namespace {

// If `def` is null, there is no such property, and the other two may be null as well. They point
// into the session's document and own nothing.
struct Property {
    const PropDef* def = nullptr;
    const PropMap* props = nullptr;
    const ChannelMap* channels = nullptr;
};

// Looks among the layers first and then among the parts, so a layer wins if both have the id. A
// layer that lacks the property ends the search with a null `def`.
Property find_property(const Driver& driver, std::string_view owner, std::string_view name) {
    const Project& project = driver.session.document();
    const DocIndex& index = driver.session.current->index;
    if (auto at = find_layer_place(project, index, owner)) {
        const DocLayer& layer = *project.artboards[at->artboard].layers[at->layer];
        return {find_layer_prop_def(layer_type(layer.kind), name), &layer.props, &layer.channels};
    }
    if (auto at = find_part_place(project, index, owner)) {
        const Part& part = part_at(project, *at);
        const PartKindDef* kind = find_part_kind(*driver.registry, part.kind);
        return {find_prop_def_in_list(kind->props, name), &part.props, &part.channels};
    }
    return {};
}

}  // namespace

// A channel takes precedence over the fixed value, and the fixed value over the default of the
// property's definition. A property that was never set can thus still be sampled.
Answer sample_value(Driver& driver, const Request& request) {
    std::string owner = TRY(request.text("owner")), name = TRY(request.text("path"));
    double time = TRY(request.number("time"));
    auto [def, props, channels] = find_property(driver, owner, name);
    // Has to come before `channels` and `props` are used, as they are null for an unknown owner.
    // An unknown owner and an unknown property get the same message.
    if (!def) return fail(error_of(fill("{} has no property {}", quoted(owner), quoted(name))));

    std::optional<PropValue> value;
    if (const Channel* channel = channels->get(name)) {
        auto sampled = eval_channel_at(channel->keys, *def, time);
        if (!sampled) return fail(error_of(fmt_anim_error(sampled.error())));
        value = *std::move(sampled);
    }
    if (!value) value = props->contains(name) ? *props->get(name) : def->default_value;
    auto json = stage_value_json(*value);
    if (!json) return fail(error_of(std::move(json).error()));
    return *std::move(json);
}

Answer expression_value(Driver& driver, const Request& request) {
    // A missing `x` counts as 0, but an `x` that isn't a number is an error. That is why its
    // presence is checked before it is read.
    double time = TRY(request.number("time")), x = request.source("x") ? TRY(request.number("x")) : 0;
    constexpr std::string_view inputs[] = {"x"};
    auto expression = parse_anim_expr(TRY(request.text("text")), inputs);
    if (!expression) return fail(error_of(fmt_motion_error(expression.error())));
    // Gives the same number whichever input is asked for and at whatever time, as `x` is the only
    // name the parser was given. It needs a name of its own because the evaluation takes its
    // address.
    ExprInputs input = [x](uint64_t, double) { return x; };
    double fps = driver.session.document().fps.per_second();
    auto value = eval_anim_expr(*expression, {.inputs = &input, .t = time, .fps = fps, .value = x});
    if (!value) return fail(error_of(fmt_anim_error(value.error())));
    return *value;
}

}  // namespace stage::driver
