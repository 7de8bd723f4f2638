/*
 * Turns what the command line agents print into one JSON answer and a record of usage. Each agent
 * has its own reader, which takes a finished run and either returns the answer or fails with a
 * text. The Claude and AGY readers find the agent's wrapper object with parse_cli_json_output(),
 * note its usage, prefer its structured output and otherwise search its text with
 * parse_json_answer(). As they note the usage before they look for errors, a failed answer still
 * counts. The Codex reader takes the answer from run.answer instead of the output.
 */
#include "agents/question/answers.h"

#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

// ---- JSON within other text

namespace {

std::optional<JsonValue> read_value(std::string_view text) {
    auto value = parse_json(text);
    return value ? std::optional(*std::move(value)) : std::nullopt;
}

// Returns the first text that isn't blank.
std::string first_text(std::string_view first, std::string_view second) {
    // If both are blank, the second is returned, so callers may still get a blank text.
    return to_utf8(is_all_white_space(first) ? second : first);
}

}  // namespace

std::optional<JsonValue> parse_cli_json_output(std::string_view text) {
    if (auto value = read_value(trim_white_space(text))) return value;
    // Goes through the lines from the last to the first; `end` is where the current line ends. In
    // "log\n{}" the first round has end 6, finds the line break at 3 and reads "{}" from 4. After
    // the first line, `before` is npos and the loop ends.
    for (size_t end = text.size(); end != text.npos;) {
        // At end 0, `end - 1` would wrap around and search the whole text again, so a text that
        // starts with a line break would never finish.
        const size_t before = end ? text.rfind('\n', end - 1) : text.npos;
        const size_t begin = before == text.npos ? 0 : before + 1;
        const std::string_view line = trim_white_space(text.substr(begin, end - begin));
        // Keeps a line that is merely a number or a quoted text from passing as the result.
        if (line.starts_with('{') && line.ends_with('}')) {
            if (auto value = read_value(line)) return value;
        }
        end = before;
    }
    return std::nullopt;
}

std::optional<JsonValue> parse_json_answer(std::string_view text) {
    if (auto value = parse_cli_json_output(text)) return value;
    const size_t first = text.find('{'), last = text.rfind('}');
    // A text such as "} {" has both braces, but in the wrong order, and the length below would
    // wrap around.
    if (first == text.npos || last == text.npos || last < first) return std::nullopt;
    return read_value(text.substr(first, last + 1 - first));
}

// ---- Claude

void parse_claude_cli_usage(const JsonValue& result, AiUsage& usage) {
    const auto* models = json_at<JsonValue::Object>(result, {"modelUsage"});
    // Without modelUsage this goes through an empty object, and the counts are taken from "usage"
    // below. With two models the counts are added up and the names joined as "a, b".
    for (const auto& [model, used] : models ? *models : JsonValue::Object()) {
        usage.model += (usage.model.empty() ? "" : ", ") + model;
        usage.input += whole_at(used, {"inputTokens"});
        usage.output += whole_at(used, {"outputTokens"});
        usage.cache_read += whole_at(used, {"cacheReadInputTokens"});
        usage.cache_write += whole_at(used, {"cacheCreationInputTokens"});
        usage.web_search += whole_at(used, {"webSearchRequests"});
    }
    // This way names no model, so read_claude_answer() fills in the requested one.
    if (!models || models->empty()) {
        usage.input = whole_at(result, {"usage", "input_tokens"});
        usage.output = whole_at(result, {"usage", "output_tokens"});
        usage.cache_read = whole_at(result, {"usage", "cache_read_input_tokens"});
        usage.cache_write = whole_at(result, {"usage", "cache_creation_input_tokens"});
        usage.web_search = whole_at(result, {"usage", "server_tool_use", "web_search_requests"});
    }
    usage.web_fetch = whole_at(result, {"usage", "server_tool_use", "web_fetch_requests"});
    usage.cost = json_at(result, {"total_cost_usd"}).number().value_or(0);
    usage.turns = whole_at(result, {"num_turns"});
}

AgentAnswer read_claude_answer(const AgentRun& run, std::string_view model, AiUsage& usage) {
    const auto value = parse_cli_json_output(to_utf8(run.output));
    if (!value) {
        const std::string said = first_text(run.exit.error_text, run.output);
        // If it ended before it had read the whole question, its own message tells more.
        if (is_all_white_space(said) && run.exit.input_error) return fail(run.exit.input_error.message());
        return fail(fill("Claude CLI 실패: {}", trim_white_space(said)));
    }
    parse_claude_cli_usage(*value, usage);
    if (usage.model.empty()) usage.model = model;
    // A missing subtype counts as success here, but not in read_claude_code_answer().
    if (flag_at(*value, {"is_error"}) || text_at(*value, {"subtype"}, "success") != "success") {
        return fail(std::string(text_at(*value, {"result"}, "알 수 없는 오류")));
    }
    if (const JsonValue& answer = json_at(*value, {"structured_output"}); answer != JsonValue())
        return answer;
    const auto* result = json_at<std::string>(*value, {"result"});
    if (!result) return fail(std::string("Claude CLI 응답에 결과가 없어요"));
    if (auto answer = parse_json_answer(*result)) return *std::move(answer);
    return fail(std::string("Claude CLI JSON 파싱 실패"));
}

// ---- The Gemini family

AgentAnswer read_agy_answer(const AgentRun& run, std::string_view model, AiUsage& usage) {
    const auto value = parse_cli_json_output(to_utf8(run.output));
    if (!value) return fail(first_text(run.exit.error_text, run.output));
    // Replaces the whole record, unlike the Claude reader, which adds to it. Without "num_turns"
    // the run counts as one turn.
    usage = {.model = std::string(model.empty() ? "agy-gemini" : model),
             .input = whole_at(*value, {"usage", "input_tokens"}),
             .output = whole_at(*value, {"usage", "output_tokens"}),
             .cache_read = whole_at(*value, {"usage", "cache_read_tokens"}),
             .turns = whole_at(*value, {"num_turns"}, 1)};
    if (const JsonValue& answer = json_at(*value, {"structured_output"}); answer != JsonValue())
        return answer;
    // If the response has no readable JSON, this goes on to the failure below, which shows the
    // response unless there is an "error".
    if (text_at(*value, {"status"}) == "SUCCESS") {
        if (auto answer = parse_json_answer(text_at(*value, {"response"}))) return *std::move(answer);
    }
    return fail(std::string(text_at(*value, {"error"}, text_at(*value, {"response"}, "AGY 응답 오류"))));
}

AgentAnswer read_gemini_answer(const AgentRun& run, std::string_view model, AiUsage& usage) {
    if (!run.exit.succeeded()) return fail(to_utf8(run.exit.error_text));
    usage.model = model.empty() ? "gemini-cli" : model;
    const std::string output = to_utf8(run.output);
    if (auto value = parse_cli_json_output(output)) {
        auto answer = parse_json_answer(text_at(*value, {"response"}));
        // If "response" holds no JSON, the object itself is the answer, so a bare {"a":1} is
        // accepted too.
        return answer ? *std::move(answer) : *std::move(value);
    }
    // Reached if neither the whole output nor a single line is JSON, for example when an object
    // spans several lines after some words.
    if (auto answer = parse_json_answer(output)) return *std::move(answer);
    return fail(std::string("Gemini CLI JSON 응답을 읽지 못했어요"));
}

// ---- Codex

AgentAnswer read_codex_answer(const AgentRun& run, std::string_view model, AiUsage& usage) {
    const std::string errors = to_utf8(run.exit.error_text);
    // If an answer was written, it counts even if the program failed.
    if (!run.exit.succeeded() && is_all_white_space(run.answer)) return fail(first_text(errors, run.output));
    usage.model = model.empty() ? "default" : model;
    usage.turns = 1;
    if (auto answer = parse_json_answer(run.answer)) return *std::move(answer);
    // Shows the start of the error text, not the answer that couldn't be read.
    return fail(fill("Codex CLI 응답 JSON 파싱 실패: {}", truncate_chars(errors, 240)));
}

}  // namespace app
