// A document and its history, controlled by one JSON request per line. For tests, benchmarks and bug reports.
#pragma once

#include <filesystem>

#include "stage-doc/file/file.h"
#include "stage-doc/session/session.h"

namespace stage::driver {

struct Drawing;  // drawing.cpp

struct Driver {
    const PartKindRegistry* registry = nullptr;
    EditSession session;
    std::filesystem::path folder = ".";  // for the document's files
    std::shared_ptr<Drawing> drawing = nullptr;
};
// Begins with a new document.
Result<Driver, std::string> new_driver();

// The members of an error object, which always include `message`.
using Error = JsonValue::Object;
using Answer = Result<JsonValue, Error>;

// One request as written.
class Request {
  public:
    explicit Request(JsonTree tree) : tree_(std::move(tree)) {}

    // These fail if there is no such member or if it has another type.
    Result<std::string, Error> text(std::string_view name) const;
    Result<double, Error> number(std::string_view name) const;
    // The JSON of a member, or nothing if it is missing.
    std::optional<std::string_view> source(std::string_view name) const;

  private:
    std::optional<uint32_t> find(std::string_view name) const;

    JsonTree tree_;
};

Error error_of(std::string message);
Error error_of(const EditError& error);
Error error_of(const LoadError& error);
Error error_of(const SaveError& error);

// Returns {"ok": …} or {"error": {…}} without a line break. Every line gets an answer, whatever it contains.
std::string answer_line(Driver& driver, std::string_view line);

}  // namespace stage::driver
