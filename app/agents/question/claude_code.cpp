/*
 * Asks one given Claude program, either for a JSON result or for a text that is shown while it
 * grows. Both ways build their command with own_claude() and run it with run_agent(). The first
 * parses the output as a whole, the second reads it line by line, gathers the pieces of text and
 * keeps the "result" event to decide about success. Both note the usage before they look for
 * errors, so a reported failure still counts.
 */
#include "agents/question/claude_code.h"

#include <algorithm>

#include "agents/question/answers.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "system/run_tool.h"

namespace app {

using namespace stage;

namespace {

std::string reported(std::string_view text) {
    if (text.contains("login") || text.contains("auth")) {
        return "Claude Code CLI에 로그인돼 있지 않아요. 터미널에서 claude 를 실행해 로그인해 주세요";
    }
    return fill("Claude Code CLI 오류: {}", truncate_chars(text, 300));
}

AgentCommand own_claude(const std::string& program, OneShotJob job) {
    // Without an effort, claude_command() leaves out "--effort". The job is a copy, so the
    // caller's stays as it was.
    job.effort.clear();
    AgentCommand command = claude_command({.provider = "claude", .is_system = true}, program, job);
    command.start_failure = "Claude Code CLI를 실행하지 못했어요: {}";
    return command;
}

}  // namespace

AgentAnswer read_claude_code_answer(const AgentRun& run, AiUsage& usage) {
    const std::string output = to_utf8(run.output), errors = to_utf8(run.exit.error_text);
    const auto value = parse_json(trim_white_space(output));
    if (!value)
        return fail(
            fill("Claude Code CLI 실패\n{}", last_lines(is_all_white_space(errors) ? output : errors, 6)));
    parse_claude_cli_usage(*value, usage);
    // A result without a subtype is a failure too.
    if (flag_at(*value, {"is_error"}) || text_at(*value, {"subtype"}) != "success") {
        return fail(reported(text_at(*value, {"result"}, "알 수 없는 오류")));
    }
    if (const JsonValue& answer = json_at(*value, {"structured_output"}); answer != JsonValue())
        return answer;
    const auto* result = json_at<std::string>(*value, {"result"});
    if (!result) return fail(std::string("Claude Code CLI 응답에 결과가 없어요"));
    // The text must be JSON as a whole; "so: {}" fails, though parse_json_answer() would take it.
    auto read = parse_json(*result);
    if (!read) return fail(fill("Claude Code CLI 응답 JSON을 읽지 못했어요: {}", read.error().message));
    return *std::move(read);
}

AgentAnswer run_claude_code_cli_json(const std::string& program, OneShotJob job, AiUsage& usage) {
    return read_claude_code_answer(TRY(run_agent(own_claude(program, std::move(job)))), usage);
}

AgentAnswer run_claude_stream_answer(const std::string& program, OneShotJob job,
                                     const std::function<void(std::string_view)>& on_text, AiUsage& usage) {
    // Without a schema, claude_command() adds no "--json-schema", so the model answers in plain
    // text.
    job.schema = {};
    AgentCommand command = own_claude(program, std::move(job));
    // Changes the value that claude_command() gave to "--output-format". The question isn't among
    // the arguments, so it can't be hit.
    std::ranges::replace(command.child.arguments, "json", "stream-json");
    command.child.add({"--include-partial-messages", "--verbose"});
    std::string streamed;
    JsonValue result;
    const AgentRun run = TRY(run_agent(std::move(command), [&](std::string_view line) {
        // A line that isn't JSON becomes null, which has no type and is passed over.
        const JsonValue value = parse_json(line).value_or(JsonValue());
        if (text_at(value, {"type"}) == "result") result = value;
        if (text_at(value, {"type"}) != "stream_event") return;
        // An answer may take several messages. Each one starts afresh, so the text of the last
        // remains.
        if (text_at(value, {"event", "type"}) == "message_start") streamed.clear();
        if (text_at(value, {"event", "delta", "type"}) != "text_delta") return;
        streamed += text_at(value, {"event", "delta", "text"});
        // Passes the whole text so far, not just the new piece. The view points into `streamed`,
        // which the next piece changes.
        on_text(streamed);
    }));
    if (result == JsonValue())
        return fail(fill("Claude Code CLI 실패\n{}", last_lines(to_utf8(run.exit.error_text), 6)));
    parse_claude_cli_usage(result, usage);
    const std::string_view text = text_at(result, {"result"});
    if (flag_at(result, {"is_error"}) || text_at(result, {"subtype"}) != "success")
        return fail(reported(text_at(result, {"result"}, "알 수 없는 오류")));
    // If the final result is blank, the text gathered from the stream stands in for it.
    return JsonValue::Object{{"answer", is_all_white_space(text) ? streamed : std::string(text)}};
}

}  // namespace app
