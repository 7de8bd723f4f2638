// Reads and writes document files.
#pragma once

#include "base/json/record.h"
#include "stage-core/part/node.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/records/records.h"

namespace stage {

// Messages from the reader end with the location, which is also available separately.
namespace load_error {
struct ReadFailed {
    std::string path, message;
};
struct Syntax {
    std::string message;
    size_t line = 0, column = 0;
};
struct MissingFormat {};
struct UnknownFormat {
    std::string found;  // as written in the file
};
struct NewerField {
    std::string path;
    uint32_t format = 0;  // of the file
};
struct Field {
    std::string path, message;
    size_t line = 0, column = 0;
};
struct Check {
    Issues issues;  // errors only
};
}  // namespace load_error
using LoadError =
    std::variant<load_error::ReadFailed, load_error::Syntax, load_error::MissingFormat,
                 load_error::UnknownFormat, load_error::NewerField, load_error::Field, load_error::Check>;
std::string fmt_load_error(const LoadError& error);
// Its `code` and whatever else it has: `path` of a file, `at` within the text, `line`, `column`, `found`,
// `issues`.
JsonValue::Object load_error_to_json(const LoadError& error);

// Errors in a text, for everything that reads documents or batches of edits.
load_error::Syntax syntax_error(std::string_view text, const JsonFault& fault);
load_error::Field field_error(const JsonTree& tree, const JsonReadFault& fault);
std::string_view skip_byte_order_mark(std::string_view text);

namespace save_error {
struct Json {
    std::string message;
};
struct Check {
    Issues issues;  // errors only
};
struct WriteFailed {
    std::string path, message;
};
}  // namespace save_error
using SaveError = std::variant<save_error::Json, save_error::Check, save_error::WriteFailed>;
std::string fmt_save_error(const SaveError& error);

// Documents with errors can't be read or written. A document that has been read has the current format.
Result<Project, LoadError> parse_document(std::string_view text, const PartKindRegistry& registry);
Result<std::string, SaveError> serialize_document(const Project& project, const PartKindRegistry& registry);

Result<Project, LoadError> load_document(const std::string& path, const PartKindRegistry& registry);
// The file always holds either its old or its new content, whatever happens in between.
Result<void, SaveError> save_document(const std::string& path, const Project& project,
                                      const PartKindRegistry& registry);

// These skip the document check, for tests and benchmarks of the text alone.
Result<Project, LoadError> read_document_text(std::string_view text);
Result<std::string, SaveError> write_document_text(const Project& project);

}  // namespace stage
