#include "backend/servers.h"

#include <algorithm>

namespace app {

using namespace stage;

namespace {

bool is_digit(char c) {
    return '0' <= c && c <= '9';
}

}  // namespace

BackendAnswer<void> check_mcp_slug(std::string_view slug) {
    const bool has_length = 2 <= slug.size() && slug.size() <= 40;
    if (has_length && slug[0] != '-' &&
        std::ranges::all_of(slug, [](char c) { return c == '-' || is_digit(c) || ('a' <= c && c <= 'z'); }))
        return {};
    return fail(std::string("주소 이름은 영어 소문자 · 숫자 · - 로 2~40자예요"));
}

BackendAnswer<void> check_store_mcp_id(std::string_view id) {
    constexpr std::string_view prefix = "vmcp_";
    if (id.size() == 25 && id.starts_with(prefix) &&
        std::ranges::all_of(id.substr(prefix.size()), [](char c) {
            return is_digit(c) || ('a' <= c && c <= 'f') || ('A' <= c && c <= 'F');
        }))
        return {};
    return fail(std::string("MCP id 가 이상해요"));
}

}  // namespace app
