// Moves or stretches lines after they have been laid out.
#pragma once

#include "stage-text/frame/block.h"

namespace stage {

// Moves the line so that its content begins at `x`.
void move_line(TextBlockLayout& block, BlockLine& line, double x);

// Stretches the last line of a paragraph by widening its white space.
void justify_line(const TextComposeContext& context, TextBlockLayout& block, BlockLine& line);

// The characters of the line from left to right.
std::vector<uint32_t> characters_from_left(const TextBlockLayout& block, const BlockLine& line);

}  // namespace stage
