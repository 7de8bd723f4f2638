// Compares the effects of the canvas with those that a page sends to films for the same designs.
#include "stage-engine/scene/effects/effect_nodes.h"
#include "base/files.h"
#include "design/preview/effects.h"
#include "design/preview/testing.h"
#include "stage-doc/records/schema.h"
#include "stage-engine/error.h"
#include "stage-engine/render/preview.h"

namespace app::preview {
namespace {

using namespace stage;

// Films round lengths to 4 digits and colours to 8 bits.
bool is_near(const PropValue& a, const PropValue& b) {
    // The limits leave a little room above the rounding: 4 digits are off by at most 0.00005, and
    // 8 bits by half of 1/255, about 0.002. A number compared with a value of another type throws,
    // which also fails the test.
    const auto near = [](double a, double b, double most) { return std::abs(a - b) <= most; };
    if (const double* number = std::get_if<double>(&a)) return near(*number, std::get<double>(b), 1e-4);
    const Rgba* c = std::get_if<Rgba>(&a);
    // Text, switches and other values aren't rounded, so they must be equal.
    if (!c) return a == b;
    const Rgba& d = std::get<Rgba>(b);
    return near(c->r, d.r, 0.003) && near(c->g, d.g, 0.003) && near(c->b, d.b, 0.003) &&
           near(c->a, d.a, 0.003);
}

TEST(EffectNodes, AreTheSameInFilms) {
    const JsonValue cases =
        parse_json(read_file(STAGE_SOURCE_DIR "/ui/src/design/handoff/effects.json").value()).value();
    for (const JsonValue& both : *cases.get<JsonValue::Array>()) {
        const auto packet =
            read_packet(packet_of({box("1,0,0,1", fill("'effect':{}", json_text(*both.find("canvas"))))}));
        ASSERT_TRUE(packet) << packet.error();
        // The identity as the view keeps the scale at 1, so lengths can be compared with the
        // film's as they are.
        const auto canvas = build_effect_nodes(*packet->changes.at(0).item.effect, Affine());
        ASSERT_TRUE(canvas) << canvas.error();
        const JsonValue::Array& film = *both.find("film")->get<JsonValue::Array>();
        // Stops here if the counts differ, since the loop uses one index for both lists.
        ASSERT_EQ(canvas->size(), film.size());
        for (size_t i = 0; i < film.size(); ++i) {
            // Throws for nodes that hold a surface filter, such as glass or invert, so the cases
            // can only have effects built from a kind and props.
            const PartNode& drawn = std::get<EffectPass>((*canvas)[i]->kind).node;
            EXPECT_EQ(drawn.kind, *film[i].find("kind")->get<std::string>());
            const std::string props = json_text(*film[i].find("props"));
            // The film's props go through the same builder as the canvas's, so both sides are
            // compared in the form that the engine gives them.
            const auto sent = build_effect_part_node(
                drawn.kind, read_json<PropMap>(scan_json(props).value(), 0, JsonDialect::Command).value());
            ASSERT_TRUE(sent) << fmt_engine_error(sent.error());
            for (const auto& [name, value] : std::get<EffectPass>((*sent)->kind).node.props)
                EXPECT_TRUE(is_near(value, *drawn.props.get(name))) << drawn.kind << " " << name;
        }
    }
}

}  // namespace
}  // namespace app::preview
