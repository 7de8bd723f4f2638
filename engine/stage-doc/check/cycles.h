// Cycles in graphs whose nodes are numbered. Nothing here recurses: a chain may be as long as the document.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace stage {

constexpr uint32_t no_node = UINT32_MAX;

// Each node leads to at most one other. Tells which nodes lie on a cycle.
std::vector<bool> find_ring_members(std::span<const uint32_t> next);

// The sets of nodes that all reach each other, in the order in which a search from node 0 on completes them.
// A node alone is none.
std::vector<std::vector<uint32_t>> find_strong_components(std::span<const std::vector<uint32_t>> edges);

// A chain of IDs as messages show it: a → b → a. A long one ends with "…", or the members of a ring of
// thousands would each tell of all the others.
constexpr size_t max_shown_chain = 64;
std::string chain_text(std::span<const std::string> ids);

}  // namespace stage
