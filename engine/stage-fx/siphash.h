// A text hash that is the same in every run of the program.
#pragma once

#include <cstdint>
#include <string_view>

namespace stage {

// SipHash-1-3 without a key, applied to the text followed by a byte of 255.
uint64_t text_hash(std::string_view text);

}  // namespace stage
