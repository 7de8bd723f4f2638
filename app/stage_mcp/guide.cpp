#include "stage_mcp/guide.h"

#include <algorithm>

#include "base/text/unicode.h"
#include "stage-doc/command/help.h"
#include "stage-fx/custom/check.h"
#include "stage-kinds/registry.h"
#include "stage_mcp/catalogue.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/session.h"
#include "system/embedded.h"

EMBEDDED_FILE(guide_engine, "stage_mcp/guide/engine.md")
EMBEDDED_FILE(guide_drawing, "stage_mcp/guide/drawing.md")
EMBEDDED_FILE(guide_animation, "stage_mcp/guide/animation.md")
EMBEDDED_FILE(guide_timeline, "stage_mcp/guide/timeline.md")
EMBEDDED_FILE(guide_materials, "stage_mcp/guide/materials.md")
EMBEDDED_FILE(guide_shader, "stage_mcp/guide/shader.md")
EMBEDDED_FILE(guide_effects, "stage_mcp/guide/effects.md")
EMBEDDED_FILE(guide_html, "stage_mcp/guide/html.md")
EMBEDDED_FILE(guide_examples, "stage_mcp/guide/examples.json")
EMBEDDED_FILE(guide_ripple, "stage_mcp/guide/ripple.wgsl")

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

struct Topic {
    std::string_view name;
    std::string_view (*text)();
    std::string_view part_kind = {};               // described if no other kind is asked for
    std::array<std::string_view, 2> catalog = {};  // the lists from which kinds of parts are shown

    std::string_view title() const {
        std::string_view line = text().substr(0, text().find('\n'));
        const size_t mark = line.find("# ");
        return mark == line.npos ? std::string_view() : line.substr(mark + 2);
    }
};
constexpr Topic topics[] = {
    {.name = "engine", .text = embedded::guide_engine},
    {.name = "drawing", .text = embedded::guide_drawing, .catalog = {"shapes", "masks"}},
    {.name = "animation", .text = embedded::guide_animation},
    {.name = "timeline", .text = embedded::guide_timeline},
    {.name = "materials", .text = embedded::guide_materials, .part_kind = "material_mix"},
    {.name = "shader", .text = embedded::guide_shader, .part_kind = "material_shader"},
    {.name = "effects", .text = embedded::guide_effects, .catalog = {"effects"}},
    {.name = "html", .text = embedded::guide_html},
};

ToolResult<const PartKindRegistry*> kinds() {
    auto registry = part_kind_registry();
    if (!registry) return fail(shape_error(registry.error()));
    return *registry;
}

// Returns nothing if the topic has no example. Shaders are in a separate file.
std::optional<JsonValue> example_of(std::string_view topic) {
    const JsonValue examples = embedded_json(embedded::guide_examples());
    const JsonValue* found = examples.find(topic);
    if (!found) return std::nullopt;
    Array commands = *found->get<Array>();
    for (JsonValue& command : commands) {
        const JsonValue* kind = command.find("kind");
        if (!kind || *kind != JsonValue("material_shader")) continue;
        Object& props = *(*command.get<Object>())["props"].get<Object>();
        props["wgsl"] = Object{{"text", embedded::guide_ripple()}};
    }
    return Object{
        {"use",
         "일반 편집 stage_batch용 참고 명령. engine은 빈 프로젝트, 나머지는 engine 예제의 box 기준. 현재 "
         "ID·시간·크기와 최신 base_revision에 맞춰 변경한다. 라이브 또는 읽기 전용에서는 실행하지 않는다."},
        {"commands", std::move(commands)}};
}

Array catalog_of(const Topic& topic, const PartKindRegistry& registry) {
    Array catalog;
    for (const PartKindDef& kind : registry.kinds) {
        if (std::ranges::find_first_of(kind.lists, topic.catalog) == kind.lists.end()) continue;
        catalog.push_back(Array{kind.name, kind.label});
    }
    return catalog;
}

ToolResult<Object> describe_topic(const Topic& topic, bool with_catalog) {
    Object result = {
        {"topic", topic.name}, {"title", topic.title()}, {"guide", trim_white_space(topic.text())}};
    if (auto example = example_of(topic.name)) result["example"] = *std::move(example);
    if (topic.name == "engine") {
        result["operations"] = operation_names();
        result["max_batch"] = max_tool_commands;
    }
    if (topic.name == "shader") result["max_loop_steps"] = max_shader_iterations;
    if (with_catalog && !topic.catalog[0].empty()) result["catalog"] = catalog_of(topic, *TRY(kinds()));
    return result;
}

ToolResult<const Topic*> find_topic(const JsonValue& name) {
    for (const Topic& topic : topics) {
        if (name == JsonValue(topic.name)) return &topic;
    }
    return fail(shape_error("stage_guide({})의 목차에서 topic을 선택하세요."));
}

ToolResult<JsonValue> describe_part_kind(const std::string& name) {
    const PartKindDef* kind = find_part_kind(*TRY(kinds()), name);
    if (!kind) {
        return fail(shape_error("등록되지 않은 부품입니다. stage_props의 kind를 parts로 지정해 확인하세요."));
    }
    return build_command_help({kind, 1}).find("parts")->get<Array>()->front();
}

JsonValue table_of_contents() {
    Array list;
    for (const Topic& topic : topics) list.push_back(Object{{"topic", topic.name}, {"title", topic.title()}});
    return Object{
        {"topics", std::move(list)},
        {"hint",
         "topic으로 한 주제, part_kind로 등록된 부품 규격을 읽습니다. 명령별 형식은 stage_help의 op, 레이어 "
         "속성은 stage_props의 kind로 조회하세요."}};
}

}  // namespace

std::vector<std::string_view> guide_topics() {
    std::vector<std::string_view> names;
    for (const Topic& topic : topics) names.push_back(topic.name);
    return names;
}

namespace {

ToolResult<JsonValue> stage_guide(ToolCall& call) {
    if (call.args.empty()) return table_of_contents();
    Object result;
    const JsonValue* wanted = call.arg("part_kind");
    std::string part_kind;
    if (const JsonValue* name = call.arg("topic")) {
        const Topic* topic = TRY(find_topic(*name));
        result = TRY(describe_topic(*topic, !wanted));
        part_kind = topic->part_kind;
    }
    if (wanted) {
        if (!wanted->get<std::string>()) return fail(shape_error("part_kind는 문자열입니다."));
        part_kind = *wanted->get<std::string>();
    }
    if (wanted || !part_kind.empty()) result["part"] = TRY(describe_part_kind(part_kind));
    return result;
}

constexpr ToolRow rows[] = {
    {.name = "stage_guide", .run = stage_guide},
};

}  // namespace

const std::span<const ToolRow> stage_guide_tools = rows;

}  // namespace app
