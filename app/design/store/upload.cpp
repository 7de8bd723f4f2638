#include "design/store/upload.h"

#include <algorithm>
#include <charconv>

#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

DesignResult<std::string> read_raw_body(Upload upload, const DesignError& too_large) {
    if (upload.too_large) return fail(too_large);
    auto bytes = raw_body(std::move(upload), "바이트 배열이 아닙니다.",
                          "이 명령은 바이트(ArrayBuffer · Uint8Array)를 본문으로 받습니다.");
    if (bytes) return *std::move(bytes);
    return fail(DesignError("bad_body", bytes.error()));
}

namespace {

std::optional<std::string> percent_decode(std::string_view text) {
    std::string decoded;
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] != '%') {
            decoded += text[at];
            continue;
        }
        const std::string_view digits = text.substr(at + 1, 2);
        uint8_t byte = 0;
        const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
        if (error != std::errc() || end != digits.data() + 2) return std::nullopt;
        decoded += char(byte);
        at += 2;
    }
    if (!is_utf8(decoded)) return std::nullopt;
    return decoded;
}

}  // namespace

DesignResult<void> read_design_args(std::string_view header, const AnyJsonForm& form, void* args) {
    const auto refuse = [](std::string_view message) { return fail(DesignError("bad_args", message)); };
    if (!std::ranges::all_of(header, [](char c) { return c == '\t' || (c >= ' ' && c <= '~'); })) {
        return refuse("x-design-args는 퍼센트 인코딩한 ASCII여야 합니다.");
    }
    const auto text = percent_decode(header.empty() ? "{}" : header);
    if (!text) return refuse("x-design-args의 퍼센트 인코딩이 깨졌습니다.");
    const auto unread = [&](std::string_view message, size_t end) {
        return refuse(fill("인수를 읽지 못했습니다: {}", message_at(message, json_place(*text, end))));
    };
    const auto tree = scan_json(*text);
    if (!tree) return unread(tree.error().message, tree.error().end);
    JsonReader in = {*tree, JsonDialect::Command};
    if (!form.read(form, in, 0, args)) return unread(in.fault.message, in.fault.end);
    return {};
}

}  // namespace app
