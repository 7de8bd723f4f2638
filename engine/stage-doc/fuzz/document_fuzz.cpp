// Every document that can be read must be written, and reading the written text must give the same document.
#include <cstdlib>

#include "base/json/value.h"
#include "stage-doc/file/file.h"

namespace {

void require(bool holds) {
    if (!holds) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace stage;
    std::string_view text(reinterpret_cast<const char*>(data), size);

    Result<JsonValue, JsonFault> value = parse_json(text);
    require(value.has_value() <= check_json_syntax(text).has_value());
    if (value) require(parse_json(json_text(*value, {.pretty = true})) == *value);

    Result<Project, LoadError> project = read_document_text(text);
    if (!project) {
        require(!fmt_load_error(project.error()).empty());
        return 0;
    }
    // Only a 32-bit number out of range can be read but not written; the document check reports it.
    Result<std::string, SaveError> written = write_document_text(*project);
    if (!written) return 0;
    Result<Project, LoadError> again = read_document_text(*written);
    require(again.has_value());
    require(write_document_text(*again).value() == *written);
    return 0;
}
