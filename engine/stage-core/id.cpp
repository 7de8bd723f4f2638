/*
 * Checks the spelling of IDs, words the errors in Korean and recognizes automatic IDs by a known
 * prefix followed by digits. A failed check reports its first problem in the order empty, too
 * long, bad character.
 */
#include "stage-core/id.h"

#include <algorithm>

#include "base/message.h"

namespace stage {

std::string fmt_id_error(const IdError& error) {
    switch (error.kind) {
        case IdError::Empty:
            return "ID가 비어 있다";
        case IdError::TooLong:
            return fill("ID가 {}자를 넘는다: {}", max_id_length, error.id);
        case IdError::BadChar:
            return fill("ID에 쓸 수 없는 글자가 있다: {}", error.id);
    }
    return {};
}

namespace {

bool is_digit(char c) {
    return c >= '0' && c <= '9';
}
// Bytes of characters beyond ASCII fall outside these ranges, so they are refused.
bool is_id_char(char c) {
    return (c >= 'a' && c <= 'z') || is_digit(c) || c == '_' || c == '-';
}

}  // namespace

Result<std::string, IdError> check_id(std::string id) {
    if (id.empty()) return fail(IdError{IdError::Empty, {}});
    if (id.size() > max_id_length) return fail(IdError{IdError::TooLong, std::move(id)});
    if (!std::ranges::all_of(id, is_id_char)) return fail(IdError{IdError::BadChar, std::move(id)});
    return id;
}

bool is_auto_id(std::string_view id) {
    for (std::string_view prefix : {"scene-", "board-", "layer-", "media-", "part-"}) {
        if (!id.starts_with(prefix)) continue;
        std::string_view number = id.substr(prefix.size());
        // The number may have leading zeros and any length, as in board-007.
        return !number.empty() && std::ranges::all_of(number, is_digit);
    }
    return false;
}

}  // namespace stage
