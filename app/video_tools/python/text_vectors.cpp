/*
 * Runs an embedded Python script in two ways to turn texts into vectors. embed_texts keeps one
 * child process alive behind a mutex and exchanges a line of JSON with it for each call, while
 * embed_texts_batch starts a process for a single run that leaves its vectors in a file. Both send
 * the same "texts" request, check the size of the result and split it into vectors. Installation
 * ends with a batch run that may use the network, and the marker that text_vector_tool_ready looks
 * at is set only after that run succeeds.
 */
#include "video_tools/python/text_vectors.h"

#include <unistd.h>

#include <mutex>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "command/page_requests.h"
#include "system/embedded.h"
#include "video_store/jobs.h"
#include "video_tools/python/python_tools.h"

EMBEDDED_FILE(textvec_script, "video_tools/python/textvec.py")

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t vector_size = text_vector_size * sizeof(float);  // bytes
constexpr std::string_view no_start = "로컬 벡터 도구를 실행하지 못했어요: {}";

// The size must be a multiple of vector_size, which both callers check first. With 1024 floats of
// 4 bytes, 8192 bytes give two vectors, from 0 and from 4096.
std::vector<Vector> split_vectors(std::string_view bytes) {
    std::vector<Vector> vectors;
    for (size_t at = 0; at < bytes.size(); at += vector_size)
        vectors.push_back(vector_from_bytes(bytes.substr(at, vector_size)));
    return vectors;
}

JsonValue::Object request_of(const std::vector<std::string>& texts) {
    return {{"texts", JsonValue::Array(texts.begin(), texts.end())}};
}

VideoAnswer<fs::path> write_textvec_script() {
    return write_tool_script("textvec.py", embedded::textvec_script());
}

// ---- The running tool

VideoAnswer<std::string> read_answer(ChildProcess& tool) {
    std::string line;
    const auto read = tool.read_line(line);
    if (!read) return fail(read.error().message());
    // The end of the output becomes an empty line, which start_tool takes as not ready and
    // ask_tool as a tool that has stopped.
    if (*read == ChildLine::End) line.clear();
    return line;
}

VideoAnswer<ChildProcess> start_tool() {
    ChildCommand command = python_tool_command(TRY(tool_venv_python()), TRY(write_textvec_script()));
    command.add({"--serve"});
    command.input = command.output = true;
    auto tool = start_child(command);
    if (!tool) return fail(fill(no_start, tool.error().message()));
    // This line must be read before the first question, or ask_tool would take it for an answer.
    if (!TRY(read_answer(*tool)).contains("ready")) {
        return fail(
            std::string("로컬 벡터 도구가 준비되지 못했어요. 영상 분석의 로컬 벡터 도구를 다시 "
                        "설치해 주세요"));
    }
    return *std::move(tool);
}

VideoAnswer<std::vector<Vector>> ask_tool(ChildProcess& tool, const std::vector<std::string>& texts) {
    // The line break ends the request. JSON escapes line breaks inside texts, so a request stays
    // on one line.
    const auto written = tool.write(json_text(request_of(texts)) + "\n");
    if (!written) return fail(written.error().message());
    const std::string line = TRY(read_answer(tool));
    if (line.empty()) return fail(std::string("로컬 벡터 도구가 꺼졌어요"));
    const auto answer = parse_json(line);
    if (!answer) return fail(fill("벡터 결과를 읽지 못했어요: {}", answer.error().message));
    if (const auto* error = json_at<std::string>(*answer, {"error"}))
        return fail(fill("글을 벡터로 바꾸지 못했어요: {}", *error));
    const std::string bytes = TRY(base64_bytes(text_at(*answer, {"data"})));
    // Two texts need exactly 8192 bytes. Any other size would assign vectors to the wrong texts or
    // cut one short.
    if (bytes.size() != texts.size() * vector_size) return fail(std::string("벡터 크기가 맞지 않아요"));
    return split_vectors(bytes);
}

// Only one can run, and it answers one question at a time, because the model needs gigabytes.
struct TextVecServer {
    // Held from the start of the tool until its answer is read, so two callers can't get each
    // other's answers.
    std::mutex turn;
    // Empty before the first question and after a failed one.
    std::optional<ChildProcess> tool;
};

}  // namespace

bool text_vector_tool_ready() {
    return is_python_tool_ready(text_tool_marker);
}

VideoAnswer<std::vector<Vector>> embed_texts(const std::vector<std::string>& texts) {
    if (texts.empty()) return std::vector<Vector>();
    // Never deleted, so no destructor runs at exit while another thread may still use it.
    static TextVecServer& server = *new TextVecServer;
    const std::lock_guard guard(server.turn);
    // The kept process may have ended since the last question, so the first failure leads to one
    // more try with a new process. If that fails too, its error is returned. A tool that can't be
    // started returns at once, through TRY.
    for (bool again = false;; again = true) {
        if (!server.tool) server.tool = TRY(start_tool());
        auto vectors = ask_tool(*server.tool, texts);
        if (vectors) return vectors;
        // Dropping the process also drops any answer left unread, which the next question would
        // otherwise receive.
        server.tool.reset();
        if (again) return vectors;
    }
}

// ---- Many texts at once

namespace {

VideoAnswer<std::vector<Vector>> run_textvec_batch(const std::vector<std::string>& texts,
                                                   ModelSource source) {
    // Separate from the mutex of TextVecServer, so a batch doesn't wait for questions, nor they
    // for it.
    static std::mutex turn;  // the model needs a large part of the memory
    const std::lock_guard guard(turn);
    const fs::path python = TRY(tool_venv_python()), script = TRY(write_textvec_script());
    // The process number keeps programs apart that run at the same time, and the time keeps the
    // runs of one program apart.
    const fs::path out = TRY(embed_tools_dir()) / fill("textvec-{}-{}.bin", ::getpid(), unix_time_ms());
    JsonValue::Object request = request_of(texts);
    request["out"] = out.native();
    const auto run =
        run_python_tool(python_tool_command(python, script, source), json_text(std::move(request)),
                        {no_start, "글을 벡터로 바꾸지 못했어요"});
    // The file is read and removed before any error is returned, so failed runs don't leave it
    // behind. The error of the run is reported first, because a missing file may just follow from
    // it.
    const auto bytes = read_file(out);
    std::error_code ignored;
    fs::remove(out, ignored);
    if (!run) return fail(run.error());
    if (!bytes) return fail(fill("벡터 파일을 읽지 못했어요: {}", bytes.error()));
    if (bytes->size() != texts.size() * vector_size)
        return fail(fill("벡터 크기가 맞지 않아요 (글 {}개 · {}바이트)", texts.size(), bytes->size()));
    return split_vectors(*bytes);
}

}  // namespace

VideoAnswer<std::vector<Vector>> embed_texts_batch(const std::vector<std::string>& texts) {
    if (texts.empty()) return std::vector<Vector>();
    return run_textvec_batch(texts, ModelSource::Kept);
}

// ---- Installation

VideoAnswer<void> install_text_vector_tool(App& app) {
    const auto tell = [&](const char* label) { emit_video_label(app, "video-textvec-progress", label); };
    const auto turn = take_install_turn();
    tell("파이썬 환경을 만드는 중");
    const ToolEnvironment environment = TRY(ensure_tool_venv());
    tell("글 벡터 도구를 설치하는 중 (몇 분 걸려요)");
    TRY(pip_install_tool_packages(environment, {"torch", "sentence-transformers", "numpy"},
                                  "글 벡터 도구 설치"));
    tell("bge-m3 모델을 받는 중 (약 2.3GB)");
    // One sentence must give one vector, which shows that packages, model and script work
    // together.
    if (TRY(run_textvec_batch({"셀비지 데님은 셔틀 직기로 짠다"}, ModelSource::Network)).size() != 1)
        return fail(std::string("모델을 확인하지 못했어요"));
    TRY(mark_python_tool_ready(text_tool_marker));
    tell("준비됐어요");
    return {};
}

}  // namespace app
