// Splits WGSL into words, numbers and signs.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace stage {

struct ShaderToken {
    enum class Kind : uint8_t { Word, Integer, Number, Sign };

    Kind kind;
    std::string_view text;  // for words and signs; signs that the checker doesn't need are "."
    uint64_t value = 0;     // for integers
    bool is_unsigned = false;
    size_t line = 0;  // counted from 1

    bool is(std::string_view sign) const { return kind == Kind::Sign && text == sign; }
    bool is_word(std::string_view word) const { return kind == Kind::Word && text == word; }
};

Result<std::vector<ShaderToken>, std::string> read_shader_tokens(std::string_view code);

}  // namespace stage
