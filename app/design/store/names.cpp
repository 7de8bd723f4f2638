#include "design/store/names.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/unicode.h"
#include "files/device_names.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_chars = 100, max_bytes = 180;  // the trash adds a time before the name
constexpr int max_number = 9999;

bool is_port_number(char32_t c) {
    return (c >= '0' && c <= '9') || c == U'¹' || c == U'²' || c == U'³';
}

bool is_forbidden(char32_t c) {
    return is_control(c) || std::u32string_view(U"\\/:<>\"|?*").contains(c);
}

bool has_forbidden_char(std::string_view name) {
    for (size_t at = 0; at < name.size();) {
        if (is_forbidden(next_char(name, at))) return true;
    }
    return false;
}

std::string_view fault_of(std::string_view name) {
    if (name.empty()) return "비어 있습니다";
    if (trim_white_space(name) != name) return "앞뒤에 공백이 있습니다";
    if (name.size() > max_bytes || count_chars(name) > max_chars) return "너무 깁니다(100자 이하)";
    if (name.starts_with('.') || name.ends_with('.')) return "점으로 시작하거나 끝납니다";
    if (has_forbidden_char(name)) return "경로 구분자나 윈도우에서 쓸 수 없는 글자가 있습니다";
    if (is_device_name(trim_white_space_end(name.substr(0, name.find('.'))), is_port_number)) {
        return "윈도우의 장치 이름입니다";
    }
    return "";
}

// Shortens the base so that there is room for the rest.
std::string joined(std::string_view base, const std::string& rest) {
    base = truncate_bytes(truncate_chars(base, max_chars - count_chars(rest)), max_bytes - rest.size());
    return std::string(rest.empty() ? base : trim_white_space_end(base)) + rest;
}

}  // namespace

std::string_view truncate_bytes(std::string_view text, size_t size) {
    if (size >= text.size()) return text;
    while (size > 0 && (text[size] & 0xc0) == 0x80) --size;
    return text.substr(0, size);
}

DesignResult<void> check_design_name(std::string_view name) {
    const std::string_view fault = fault_of(name);
    if (fault.empty()) return {};
    return fail(
        DesignError("invalid_name", fill("파일 이름을 쓸 수 없습니다: {}", fault),
                    "문자 · 숫자 · 공백 · 대부분의 기호를 쓸 수 있습니다. \\ / : < > \" | ? * 와 앞뒤 "
                    "공백 · 점은 쓸 수 없습니다."));
}

DesignResult<std::string> free_design_name(const DesignFolder& folder, std::string_view base,
                                           std::string_view suffix) {
    for (int number = 1; number <= max_number; ++number) {
        std::string rest(suffix);
        if (number > 1) rest += " " + std::to_string(number);
        const std::string name = joined(base, rest);
        if (check_design_name(name) && !is_there(folder / (name + std::string(design_ending)))) return name;
    }
    return fail(too_many_names_error());
}

DesignError design_not_found_error(std::string_view name) {
    return {"not_found", fill("디자인 파일이 없습니다: {}", name)};
}

DesignError design_exists_error(std::string_view name, std::optional<JsonValue> detail) {
    return {"exists", fill("같은 이름의 디자인 파일이 있습니다: {}", name),
            "다른 이름을 쓰거나, 그 파일을 읽어 받은 hash를 baseHash로 주고 덮어쓰세요.", std::move(detail)};
}

DesignError write_error_to_design(std::string_view name, std::error_code error) {
    return error == std::errc::file_exists ? design_exists_error(name) : DesignError(error);
}

DesignError too_many_names_error() {
    return {"exists", "같은 이름이 너무 많습니다. 다른 이름을 쓰세요."};
}

}  // namespace app
