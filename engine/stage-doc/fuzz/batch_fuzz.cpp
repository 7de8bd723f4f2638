// libFuzzer on the reader of edit batches, and on the edits that it lets through. Built by hand: see build.sh.
#include <cstdint>

#include "stage-doc/command/read.h"
#include "stage-doc/edit/apply.h"
#include "stage-kinds/registry.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace stage;
    static const EditSession start = [] {
        Project project;
        project.width = 640;
        project.height = 480;
        return *new_edit_session(project, **part_kind_registry());
    }();
    auto request = parse_command_request({reinterpret_cast<const char*>(data), size});
    if (request) {
        EditSession session = start;
        apply_request(session, *request);
    }
    return 0;
}
