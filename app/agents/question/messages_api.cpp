/*
 * Puts a question to the Messages API over HTTP and reads the JSON answer from its reply.
 * ask_messages_api() builds the first message and the settings once, then posts them in a loop for
 * as long as the service reports a paused turn. Each reply goes through the same order:
 * connection, JSON, status, usage, reason for stopping and at last the answer. Requests go through
 * `api.post`, so another function can take the place of the network.
 */
#include "agents/question/messages_api.h"

#include <ranges>

#include "agents/question/answers.h"
#include "backend/services.h"
#include "base/files.h"
#include "base/message.h"
#include "base/text/base64.h"

namespace app {

using namespace stage;

namespace {

using Array = JsonValue::Array;
using Object = JsonValue::Object;

constexpr int max_turns = 6;  // a search may pause the answer this often

Result<Object, std::string> first_message(const OneShotJob& job) {
    Array content;
    for (const ReferenceImage& image : job.images) {
        // One picture that can't be read fails the whole question, before anything is sent.
        const auto bytes = read_file(image.path);
        if (!bytes) return fail(fill("{}: {}", image.label, bytes.error()));
        // The type is fixed, so the pictures have to be JPEG files.
        const Object source{{"type", "base64"}, {"media_type", "image/jpeg"}, {"data", base64_text(*bytes)}};
        // Each label goes right before its picture, so that the model can tell which is which. The
        // question follows after all of them.
        content.push_back(Object{{"type", "text"}, {"text", image.label}});
        content.push_back(Object{{"type", "image"}, {"source", source}});
    }
    content.push_back(Object{{"type", "text"}, {"text", job.prompt}});
    return Object{{"role", "user"}, {"content", std::move(content)}};
}

Object request_body(const OneShotJob& job) {
    const Object format{{"type", "json_schema"}, {"schema", job.schema}};
    // The messages are still missing here; ask_messages_api() adds them and replaces them after a
    // pause.
    Object body{{"model", job.model},
                {"max_tokens", 16000},
                {"output_config", Object{{"effort", "medium"}, {"format", format}}},
                {"fallbacks", "default"}};
    if (job.web) {
        body["tools"] = Array{Object{{"type", "web_search_20260209"}, {"name", "web_search"}},
                              Object{{"type", "web_fetch_20260209"}, {"name", "web_fetch"}}};
    }
    return body;
}

std::string refusal(const HttpReply& reply, const JsonValue& body) {
    if (reply.status == 401) return "Claude API 키가 올바르지 않아요";
    if (reply.status == 429) return "Claude 요청 한도에 걸렸어요. 잠시 뒤 다시 해 주세요";
    // Replies over HTTP/2 carry no reason phrase, so it can be empty.
    const std::string reason = reply.reason.empty() ? "<unknown status code>" : reply.reason;
    return fill("Claude 오류 {} {}: {}", reply.status, reason,
                text_at(body, {"error", "message"}, "알 수 없는 오류"));
}

void add_usage(const JsonValue& reply, AiUsage& usage) {
    // Counts are added up because each reply reports its own usage: two replies with one input
    // token each give 2 tokens and 2 turns. The model is that of the latest reply that names one.
    ++usage.turns;
    usage.input += whole_at(reply, {"usage", "input_tokens"});
    usage.output += whole_at(reply, {"usage", "output_tokens"});
    usage.cache_read += whole_at(reply, {"usage", "cache_read_input_tokens"});
    usage.cache_write += whole_at(reply, {"usage", "cache_creation_input_tokens"});
    usage.web_search += whole_at(reply, {"usage", "server_tool_use", "web_search_requests"});
    usage.web_fetch += whole_at(reply, {"usage", "server_tool_use", "web_fetch_requests"});
    if (const auto* model = json_at<std::string>(reply, {"model"})) usage.model = *model;
}

// The last text is the answer. Texts before it are intermediate steps.
AgentAnswer read_answer(const JsonValue& reply) {
    for (const JsonValue& part : list_at(reply, {"content"}) | std::views::reverse) {
        if (text_at(part, {"type"}) != "text") continue;
        const auto* text = json_at<std::string>(part, {"text"});
        // Stops instead of going on to an earlier text, which would be an intermediate step and
        // not the answer.
        if (!text) break;
        auto answer = parse_json(*text);
        if (!answer) return fail(fill("Claude 응답 JSON을 읽지 못했어요: {}", answer.error().message));
        return *std::move(answer);
    }
    return fail(std::string("Claude 응답에 글이 없어요"));
}

}  // namespace

Result<HttpReply, std::string> post_message(const HttpHeaders& headers, const std::string& body) {
    // The headers contain the key. There is no time limit, since a model may think for minutes.
    return send_http({.method = "POST",
                      .url = service_addresses().messages + "/v1/messages",
                      .secrets = headers,
                      .body = body,
                      .time_limit = std::chrono::minutes(10)});
}

AgentAnswer ask_messages_api(const MessagesApi& api, const OneShotJob& job, AiUsage& usage) {
    const HttpHeaders headers = {{"x-api-key", api.key},
                                 {"anthropic-version", "2026-10-21"},
                                 {"anthropic-beta", "server-side-fallback-2026-07-01"},
                                 {"content-type", "application/json"}};
    const Object question = TRY(first_message(job));
    Object body = request_body(job);
    body["messages"] = Array{question};
    // Counts requests from 1, so at most max_turns of them are sent.
    for (int turn = 1;; ++turn) {
        const auto reply = api.post(headers, json_text(body));
        if (!reply) return fail(fill("Claude에 연결하지 못했어요: {}", reply.error()));
        // Parsed before the status is checked, since refusal() takes the service's own message
        // from the body.
        const auto read = parse_json(reply->body);
        if (!read) return fail(fill("Claude 응답을 읽지 못했어요: {}", read.error().message));
        if (reply->status < 200 || reply->status > 299) return fail(refusal(*reply, *read));
        // Comes after the check of the status, so a 401 or 500 leaves the turns as they were,
        // while a refusal or a cut answer is counted.
        add_usage(*read, usage);
        const std::string_view stopped = text_at(*read, {"stop_reason"});
        if (stopped == "refusal") return fail(std::string("Claude가 이 요청을 거절했어요"));
        // Checked before reading, because an answer that was cut off is seldom whole JSON and
        // would give a misleading message.
        if (stopped == "max_tokens") return fail(std::string("Claude 응답이 너무 길어서 잘렸어요"));
        // If the last allowed reply is still paused, whatever text it has is taken as the answer;
        // without any, read_answer() fails.
        if (stopped != "pause_turn" || turn == max_turns) return read_answer(*read);
        // Replaces the list instead of adding to it: the next request holds the question and the
        // content of the latest reply. Everything else in the body stays the same.
        body["messages"] =
            Array{question, Object{{"role", "assistant"}, {"content", json_at(*read, {"content"})}}};
    }
}

}  // namespace app
