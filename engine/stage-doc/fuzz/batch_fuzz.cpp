// Reads batches of edits and applies them: the result of every edit must be a valid document.
#include <cstdlib>

#include "stage-doc/check/check.h"
#include "stage-doc/command/read.h"
#include "stage-doc/session/apply.h"
#include "stage-kinds/registry.h"

namespace {

using namespace stage;

// Gives even short batches something to change.
constexpr std::string_view first_batch =
    R"({"commands":[{"op":"add_font","family":"a","path":"a.ttf"},)"
    R"({"op":"add_scene","id":"intro","name":"","at":0,"duration":4,"placement":"push","new_artboard_id":"main"},)"
    R"({"op":"add_layer","id":"title","artboard":"main","name":"","kind":{"type":"text"},"range":{"start":0,"end":4}},)"
    R"({"op":"add_layer","id":"box","artboard":"main","name":"","kind":{"type":"solid"},"range":{"start":0,"end":4}},)"
    R"({"op":"add_part","id":"blur","layer":"box","list":"effects","kind":"gaussian_blur"}]})";

EditSession new_session() {
    Project project;
    project.width = 640;
    project.height = 480;
    EditSession session = *new_edit_session(project, **part_kind_registry());
    apply_request(session, parse_command_request(first_batch).value()).value();
    return session;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Built on the first call and kept const, so every input starts from the same document and a
    // failure depends on one input alone.
    static const EditSession start = new_session();
    // The size goes along because the fuzzer's bytes need not end in a zero.
    auto request = parse_command_request({reinterpret_cast<const char*>(data), size});
    if (!request) return 0;
    // Edits go to a copy, since the next input needs the start unchanged.
    EditSession session = start;
    // A refused batch is a normal result: only an accepted one owes a valid document.
    if (!apply_request(session, *request)) return 0;
    Issues issues = check_document(session.document(), **part_kind_registry());
    // libFuzzer records an abort as a failure, while a return value of 0 would pass.
    if (!collect_check_errors(issues).empty()) std::abort();
    return 0;
}
