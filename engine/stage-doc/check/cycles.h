// Finds cycles in graphs with numbered nodes. Never recurses, since a chain may be as long as the document.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace stage {

constexpr uint32_t no_node = UINT32_MAX;

// Each node leads to at most one other node. Tells which nodes are on a cycle.
std::vector<bool> find_ring_members(std::span<const uint32_t> next);

// The sets of nodes that can all reach each other, in the order in which a search from node 0 completes them.
// Single nodes are left out.
std::vector<std::vector<uint32_t>> find_strong_components(std::span<const std::vector<uint32_t>> edges);

// Writes a chain of IDs for messages: a → b → a. Long ones end with "…"; otherwise, with thousands of objects
// in a ring, the message for each would list all of them.
constexpr size_t max_shown_chain = 64;
std::string chain_text(std::span<const std::string> ids);

}  // namespace stage
