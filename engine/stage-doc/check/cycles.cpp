/*
 * Finds cycles by walking numbered nodes with loops and explicit stacks. find_ring_members follows
 * single links and marks each walk by its number, while find_strong_components handles nodes with
 * several edges. Both need every link to be a valid index; the first also takes no_node as an end.
 * chain_text only writes the result for messages.
 */
#include "stage-doc/check/cycles.h"

#include <algorithm>

namespace stage {

std::vector<bool> find_ring_members(std::span<const uint32_t> next) {
    std::vector<bool> members(next.size());
    std::vector<uint32_t> walk_of(next.size());  // which walk came by first, counted from 1
    for (uint32_t start = 0; start < next.size(); ++start) {
        uint32_t walk = start + 1, node = start;
        for (; node != no_node && walk_of[node] == 0; node = next[node]) walk_of[node] = walk;
        // A mark from an earlier walk means that this part is already settled. With links 0 to 1,
        // 1 to 2 and 2 to 1, the first walk comes back to 1 with its own mark, so 1 and 2 are
        // members and 0 isn't.
        if (node == no_node || walk_of[node] != walk) continue;
        for (; !members[node]; node = next[node]) members[node] = true;
    }
    return members;
}

// Tarjan's algorithm, with its own stack instead of recursion.
std::vector<std::vector<uint32_t>> find_strong_components(std::span<const std::vector<uint32_t>> edges) {
    // Remembers the next edge to follow, so a node goes on where it stopped once the node below it
    // is done.
    struct Visit {
        uint32_t node;
        size_t edge = 0;
    };
    std::vector<std::vector<uint32_t>> components;
    std::vector<uint32_t> order(edges.size()), lowest(edges.size()), open;  // order counts from 1
    std::vector<bool> is_open(edges.size());
    std::vector<Visit> visits;
    uint32_t count = 0;

    auto enter = [&](uint32_t node) {
        order[node] = lowest[node] = ++count;
        open.push_back(node);
        is_open[node] = true;
        visits.push_back({node});
    };
    auto leave = [&](uint32_t node) {
        visits.pop_back();
        if (!visits.empty()) {
            uint32_t& above = lowest[visits.back().node];
            above = std::min(above, lowest[node]);
        }
        // This node can reach an earlier open one, so it stays open until the first node of its
        // component leaves.
        if (lowest[node] != order[node]) return;
        std::vector<uint32_t> members;
        do {
            members.push_back(open.back());
            is_open[open.back()] = false;
            open.pop_back();
        } while (members.back() != node);
        if (members.size() > 1) components.push_back(std::move(members));
    };

    for (uint32_t start = 0; start < edges.size(); ++start) {
        if (order[start] != 0) continue;
        enter(start);
        while (!visits.empty()) {
            // These refer into visits, which enter may reallocate. So the edge is advanced before
            // entering, and neither name is used afterwards.
            auto& [node, edge] = visits.back();
            if (edge == edges[node].size()) {
                leave(node);
                continue;
            }
            uint32_t next = edges[node][edge++];
            if (order[next] == 0) {
                // A closed node belongs to a finished component and must not lower this one's
                // number.
                enter(next);
            } else if (is_open[next]) {
                lowest[node] = std::min(lowest[node], order[next]);
            }
        }
    }
    return components;
}

std::string chain_text(std::span<const std::string> ids) {
    std::string out;
    for (const std::string& id : ids.first(std::min(ids.size(), max_shown_chain))) {
        if (!out.empty()) out += " → ";
        out += id;
    }
    return ids.size() > max_shown_chain ? out + " → …" : out;
}

}  // namespace stage
