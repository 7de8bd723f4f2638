/*
 * Sends a step's question to a model and fits the answer to the schema. ask_step builds the
 * request from the step and its input, where a label or schema in the input replaces the step's
 * own. The answer then passes through fit_answer, which rejects it if a required member is missing
 * and otherwise strips values of the wrong type at any depth. The clients for these calls are made
 * for either one video's folder or the whole library.
 */
#include "video_steps/step.h"

#include <algorithm>

#include "base/json/member.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;

namespace {

bool has_kind(const JsonValue& value, std::string_view kind) {
    if (kind == "object") return value.get<JsonValue::Object>();
    if (kind == "array") return value.get<JsonValue::Array>();
    if (kind == "string") return value.get<std::string>();
    if (kind == "boolean") return value.get<bool>();
    // Both integer types have to be tried, since a value is held as one or the other.
    if (kind == "integer") return value.get<uint64_t>() || value.get<int64_t>();
    // Any other kind, even a missing one, is treated as a number, so each part of a schema needs
    // its type.
    return value.number().has_value();
}

// Returns whether the value has the type in the schema. Removes invalid values within it.
bool drop_wrong_kinds(JsonValue& value, const JsonValue& schema) {
    if (!has_kind(value, text_at(schema, {"type"}))) return false;
    if (auto* entries = value.get<JsonValue::Array>()) {
        const JsonValue& kind = json_at(schema, {"items"});
        // Each entry is cleaned from within before it is kept. With a schema for texts, ["a", 3]
        // becomes ["a"].
        std::erase_if(*entries, [&](JsonValue& entry) { return !drop_wrong_kinds(entry, kind); });
    }
    if (auto* members = value.get<JsonValue::Object>()) {
        if (const auto* kinds = json_at<JsonValue::Object>(schema, {"properties"})) {
            // The loop runs over the schema's properties, so erasing from the value is harmless to
            // it. Members that the schema doesn't name stay.
            for (const auto& [name, kind] : *kinds) {
                JsonValue* member = members->get(name);
                if (member && !drop_wrong_kinds(*member, kind)) members->erase(name);
            }
        }
    }
    return true;
}

}  // namespace

VideoAnswer<AiClient> new_video_client(App& app, const std::string& job) {
    return new_ai_client(TRY(load_anthropic_api_key(app)), TRY(video_job_dir(job)), job);
}

VideoAnswer<AiClient> new_library_client(App& app) {
    return new_ai_client(TRY(load_anthropic_api_key(app)), {}, "");
}

std::string_view AiStep::text() const {
    std::string_view text = prompt();
    // Removes one newline or none, as the condition converts to 1 or 0.
    text.remove_suffix(text.ends_with('\n'));
    return text;
}

std::optional<JsonValue> fit_answer(JsonValue answer, const JsonValue& schema) {
    for (const JsonValue& name : list_at(schema, {"required"})) {
        if (!answer.find(*name.get<std::string>())) return std::nullopt;
    }
    if (!drop_wrong_kinds(answer, schema)) return std::nullopt;
    return answer;
}

AgentAnswer ask_step(const AiClient& client, const AiStep& step, StepInput input) {
    const std::string label = input.label.empty() ? std::string(step.label) : std::move(input.label);
    const AiRequest request{
        .prompt = std::move(input.prompt),
        .images = std::move(input.pictures),
        .schema = input.schema ? *std::move(input.schema) : parse_json(step.schema()).value(),
        .web = step.web,
        .wording = step.wording,
        .on_text = std::move(input.on_text),
    };
    // The answer is checked against the schema in the request, so a replaced schema applies to
    // both the question and the check.
    auto answer = fit_answer(
        TRY(ai_ask_json(ai_client_for_step(client, std::string(step.key), label), request)), request.schema);
    if (!answer) return fail(std::string("AI 답이 중간에 끊겼어요. 다시 해 주세요"));
    return *std::move(answer);
}

}  // namespace app
