/*
 * Walks the tree of parts with a stack of its own instead of recursion, so deep nesting takes no
 * call stack.
 */
#include "stage-doc/records/parts.h"

#include <ranges>

namespace stage {

std::vector<PartWalkEntry> collect_layer_part_ids(const DocLayer& layer) {
    std::vector<PartWalkEntry> found, waiting;
    auto push = [&](const std::vector<Part>& parts, uint32_t depth, PartList list, const Part* parent) {
        // Reversed because the stack is emptied from the back: a, b goes on as b, a and a comes
        // out first.
        for (const Part& part : parts | std::views::reverse) waiting.push_back({&part, depth, list, parent});
    };
    for (const auto& [list, parts] : layer.parts) {
        push(parts, 1, list, nullptr);
        while (!waiting.empty()) {
            PartWalkEntry entry = waiting.back();
            waiting.pop_back();
            found.push_back(entry);
            push(entry.part->children, entry.depth + 1, list, entry.part);
        }
    }
    return found;
}

}  // namespace stage
