/*
 * Answers two lookup tools, one for the commands and one for the tables of layer properties and
 * parts. Both build a complete JSON document and then cut it down in place according to the
 * arguments. Replies that may hold the parts list end in page_parts, which filters first and pages
 * afterwards, so offsets and totals count the filtered parts.
 */
#include <algorithm>

#include "stage-doc/command/help.h"
#include "stage-kinds/registry.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/arguments.h"
#include "stage_session/reply.h"

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

// The span is a view into the registry's own list, so it is valid only as long as the registry is.
ToolResult<std::span<const PartKindDef>> part_kinds() {
    auto registry = part_kind_registry();
    if (!registry) return fail(shape_error(registry.error()));
    return std::span<const PartKindDef>((*registry)->kinds);
}

// Returns null both for a missing member and for one that isn't an array.
Array* list_in(Object& document, std::string_view name) {
    JsonValue* list = document.get(name);
    return list ? list->get<Array>() : nullptr;
}

// Keeps only the entries whose member has this value.
void keep_equal(Array& list, std::string_view member, const JsonValue& value) {
    // Entries that lack the member are dropped too.
    std::erase_if(list, [&](const JsonValue& entry) {
        const JsonValue* found = entry.find(member);
        return !found || *found != value;
    });
}

void keep_only(Object& document, std::string_view name) {
    // Moved out first, because the assignment below replaces all of the document's members.
    JsonValue kept = std::move(document[name]);
    document = {{std::string(name), std::move(kept)}};
}

bool fits(const Object& document) {
    return json_text(document).size() <= max_reply_bytes;
}

// The list of parts is too long for an agent to read at once, so pages are halved until the answer fits.
ToolResult<JsonValue> page_parts(Object document, const Object& args) {
    Array* parts = list_in(document, "parts");
    if (const JsonValue* kind = args.get("part_kind")) {
        if (!parts) return fail(shape_error("부품 표가 없습니다."));
        keep_equal(*parts, "kind", *kind);
        if (parts->empty()) {
            return fail(shape_error("stage_props의 kind를 parts로 지정해 등록된 부품 이름을 확인하세요."));
        }
    }
    // A document that fits goes back unchanged, without part_count or next_offset, unless the
    // caller asked for a page.
    if (!args.contains("offset") && !args.contains("limit") && fits(document)) return document;
    const Paging paging = TRY(read_paging(args));
    if (!parts) return fail(shape_error("부품 목록을 나눠 읽으려면 kind에 parts를 지정하세요."));

    const size_t total = parts->size();
    size_t end = std::min<uint64_t>(paging.end(), total);
    // Limited by `end`, so an offset beyond the list gives an empty page rather than an invalid
    // range.
    const size_t begin = std::min<uint64_t>(paging.offset, end);
    // The tail is cut before the head, while `end` still counts from the start of the full list.
    parts->resize(end);
    parts->erase(parts->begin(), parts->begin() + begin);
    document["part_count"] = total;
    for (;;) {
        // Set before the size is measured, as it is part of the reply and changes with `end`.
        document["next_offset"] = next_offset(end, total);
        // Stops at one part even if that is still too long, or the loop would never finish. A page
        // from 40 to 60 shrinks to 40 to 50, then 40 to 45.
        if (begin + 1 >= end || fits(document)) return document;
        end = begin + (end - begin) / 2;
        list_in(document, "parts")->resize(end - begin);
    }
}

std::string joined_names(const Object& document) {
    std::string names;
    for (const auto& [name, table] : document) names += (names.empty() ? "" : ", ") + name;
    return names;
}

ToolResult<void> select_table(Object& tables, const JsonValue& kind) {
    const std::string* name = kind.get<std::string>();
    if (!name) return fail(shape_error("kind는 표의 이름입니다."));
    if (!tables.contains(*name)) {
        return fail(shape_error("정의표의 이름은 " + joined_names(tables) + "입니다."));
    }
    keep_only(tables, *name);
    return {};
}

ToolResult<JsonValue> stage_props(ToolCall& call) {
    Object tables = *parse_json(write_layer_prop_tables_json(TRY(part_kinds())))->get<Object>();
    const JsonValue* kind = call.arg("kind");
    // part_kind alone implies the parts table. Together with a kind other than "parts" it is
    // refused.
    if (call.arg("part_kind")) {
        if (kind && *kind != JsonValue("parts")) {
            return fail(shape_error("part_kind는 kind가 parts일 때만 사용하세요."));
        }
        keep_only(tables, "parts");
    }
    if (kind) TRY(select_table(tables, *kind));
    if (tables.contains("parts")) return page_parts(std::move(tables), call.args);

    const JsonValue *offset = call.arg("offset"), *limit = call.arg("limit");
    // An offset of 0 and a positive limit are accepted because they would leave a single table
    // whole. Values that aren't whole numbers are refused.
    if ((offset && whole_number(offset) != 0) || (limit && whole_number(limit).value_or(0) == 0)) {
        return fail(shape_error("단일 속성 표는 kind만 지정하세요. offset과 limit은 부품 목록 전용입니다."));
    }
    return tables;
}

ToolResult<JsonValue> stage_help(ToolCall& call) {
    const JsonValue* op = call.arg("op");
    // With op as the sole argument the parts are neither loaded nor returned. Any further argument
    // takes the path through page_parts.
    const bool only_op = op && call.args.size() == 1;
    JsonValue help = build_command_help(only_op ? std::span<const PartKindDef>() : TRY(part_kinds()));
    Object& document = *help.get<Object>();
    if (Array* commands = list_in(document, "commands"); op && commands) {
        keep_equal(*commands, "op", *op);
        if (commands->empty()) return fail(shape_error("stage_help를 인수 없이 불러 op 목록을 확인하세요."));
    }
    if (!only_op) return page_parts(std::move(document), call.args);
    document.erase("parts");
    return help;
}

constexpr ToolRow rows[] = {
    {.name = "stage_help", .run = stage_help, .too_long = TooLong::Narrow},
    {.name = "stage_props", .run = stage_props, .too_long = TooLong::Narrow},
};

}  // namespace

const std::span<const ToolRow> stage_help_tools = rows;

}  // namespace app
