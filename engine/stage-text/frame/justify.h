// Lines that are moved or spread after they were laid out.
#pragma once

#include "stage-text/frame/block.h"

namespace stage {

// So that its content begins at `x`.
void move_line(TextBlockLayout& block, BlockLine& line, double x);

// Spreads the last line of a paragraph over its white space.
void justify_line(const TextComposeContext& context, TextBlockLayout& block, BlockLine& line);

// The line's characters from left to right.
std::vector<uint32_t> characters_from_left(const TextBlockLayout& block, const BlockLine& line);

}  // namespace stage
