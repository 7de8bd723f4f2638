// A document and its history, driven by one JSON request a line. For tests, benchmarks and bug reports.
#pragma once

#include <filesystem>

#include "stage-doc/file/file.h"
#include "stage-doc/session/session.h"

namespace stage::driver {

struct Drawing;  // drawing.cpp

struct Driver {
    const PartKindRegistry* registry = nullptr;
    EditSession session;
    std::filesystem::path folder = ".";  // of the document's files
    std::shared_ptr<Drawing> drawing = nullptr;
};
// Begins with a new document.
Result<Driver, std::string> new_driver();

// The members of an error object; `message` is there at least.
using Error = JsonValue::Object;
using Answer = Result<JsonValue, Error>;

// One request, as it is written.
class Request {
  public:
    explicit Request(JsonTree tree) : tree_(std::move(tree)) {}

    // Each fails when there is no such member or it is of another kind.
    Result<std::string, Error> text(std::string_view name) const;
    Result<double, Error> number(std::string_view name) const;
    // The JSON of a member, or nothing.
    std::optional<std::string_view> source(std::string_view name) const;

  private:
    std::optional<uint32_t> find(std::string_view name) const;

    JsonTree tree_;
};

Error error_of(std::string message);
Error error_of(const EditError& error);
Error error_of(const LoadError& error);
Error error_of(const SaveError& error);

// {"ok": …} or {"error": {…}}, without a line break. Any text is answered.
std::string answer_line(Driver& driver, std::string_view line);

}  // namespace stage::driver
