/*
 * Builds the error of a design command from texts of its own, from a system error or from an error
 * of the film, and turns it into the JSON object for the page.
 */
#include "design/store/error.h"

#include "base/json/member.h"

namespace app {

using namespace stage;

DesignError::DesignError(std::string_view code, std::string_view message, std::string_view hint,
                         std::optional<JsonValue> detail)
    : code(code), message(message), hint(hint), detail(std::move(detail)) {}

namespace {

// Whatever has no code of its own, such as a full disk, becomes "io".
std::string_view code_of(std::error_code error) {
    return error == std::errc::no_such_file_or_directory ? "not_found"
           : error == std::errc::file_exists             ? "exists"
           : error == std::errc::permission_denied || error == std::errc::operation_not_permitted
               ? "permission"
               : "io";
}

}  // namespace

DesignError::DesignError(std::error_code error) : DesignError(code_of(error), io_error_text(error)) {}

// Reads from the copy already kept in `detail`; the defaults stand in for members that the object
// lacks.
DesignError::DesignError(const ToolError& error) : detail(error.json) {
    code = text_at(*detail, {"error", "code"}, "stage");
    message = text_at(*detail, {"error", "message"}, "영상 편집기 문서를 고치지 못했습니다.");
    hint = text_at(*detail, {"hint"});
}

JsonValue DesignError::json() const {
    JsonValue::Object json = {{"code", code}, {"message", message}};
    // Empty members are left out, so the page can test for their presence.
    if (!hint.empty()) json["hint"] = hint;
    if (detail) json["detail"] = *detail;
    return json;
}

}  // namespace app
