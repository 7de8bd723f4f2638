/*
 * Finds out which artboards show which others through their layers, and reports those that end up
 * showing themselves. The constructor maps IDs to indices, and shown_by builds the list of one
 * artboard when it is first asked for. Both find_chain and check_cycles read these lists.
 * check_cycles marks the artboards that are in cycles first, and calls find_chain only to word the
 * messages, while visited_ adds up the cost of all searches made through the same object.
 */
#include "base/message.h"
#include "stage-doc/check/references.h"

namespace stage {
namespace {

// How many artboards are visited in total to describe cycles. After that, messages name only the artboard:
// with thousands in one ring, each would need a search through all of them.
constexpr size_t max_visited = 5'000'000;

}  // namespace

// Goes backwards because put overwrites: the lowest index is written last. The span and the names
// are only referred to, so the artboards must outlive this object.
ArtboardNesting::ArtboardNesting(std::span<const DocArtboard> artboards)
    : artboards_(artboards), numbers_(artboards.size()), shown_(artboards.size()) {
    // If several artboards have the same ID, the first one counts.
    for (size_t i = artboards.size(); i-- > 0;) numbers_.put(artboards[i].id, uint32_t(i));
}

// shown_ never changes its size after construction, so a returned reference stays valid while
// later calls fill other entries. The list may hold IDs that match no artboard.
const std::vector<std::string_view>& ArtboardNesting::shown_by(uint32_t artboard) {
    auto& shown = shown_[artboard];
    if (shown) return *shown;
    shown.emplace();
    NameTable seen;
    for (const LayerPtr& layer : artboards_[artboard].layers) {
        auto* kind = std::get_if<layer_kind::Artboard>(&layer->kind);
        if (kind && !seen.put(kind->artboard)) shown->push_back(kind->artboard);
    }
    return *shown;
}

std::optional<std::vector<std::string>> ArtboardNesting::find_chain(std::string_view from,
                                                                    std::string_view to) {
    struct Step {
        std::string_view artboard;
        size_t before;  // the step before this one; the first points to itself
    };
    // Steps are linked by index, since the vector moves its elements when it grows.
    std::vector<Step> steps = {{from, 0}};
    std::vector<size_t> waiting = {0};
    NameTable visited;
    while (!waiting.empty()) {
        size_t at = waiting.back();
        waiting.pop_back();
        ++visited_;
        auto artboard = numbers_.find(steps[at].artboard);
        if (!artboard) continue;
        for (std::string_view shown : shown_by(*artboard)) {
            // Compared before the visited test, and `from` isn't marked as visited, so a search
            // from A to A works. If A shows B and B shows A, the walk back collects A, B, A.
            if (shown == to) {
                std::vector<std::string> chain = {std::string(to)};
                for (; at != 0; at = steps[at].before) chain.emplace_back(steps[at].artboard);
                chain.emplace_back(from);
                std::ranges::reverse(chain);
                return chain;
            }
            if (visited.put(shown)) continue;
            waiting.push_back(steps.size());
            steps.push_back({shown, at});
        }
    }
    return std::nullopt;
}

void ArtboardNesting::check_cycles(Issues& issues) {
    std::vector<std::vector<uint32_t>> edges(artboards_.size());
    std::vector<bool> in_cycle(artboards_.size());
    for (uint32_t i = 0; i < artboards_.size(); ++i) {
        for (std::string_view shown : shown_by(i)) {
            if (shown == artboards_[i].id) in_cycle[i] = true;
            if (auto number = numbers_.find(shown)) edges[i].push_back(*number);
        }
    }
    for (const auto& members : find_strong_components(edges)) {
        for (uint32_t member : members) in_cycle[member] = true;
    }
    for (uint32_t i = 0; i < artboards_.size(); ++i) {
        if (!in_cycle[i]) continue;
        const std::string& id = artboards_[i].id;
        std::string text = id + " → …";
        // Tested only between searches, so the last search may run past the limit.
        if (visited_ < max_visited) {
            auto chain = find_chain(id, id);
            if (!chain) continue;
            text = chain_text(*chain);
        }
        push_error(issues, id, "layers", fill("그림판 순환이다: {}", text));
    }
}

std::optional<std::vector<std::string>> find_layer_reference_cycle(std::span<const DocArtboard> artboards,
                                                                   std::string_view from,
                                                                   std::string_view to) {
    // The chain holds copies of the IDs, so it outlives this temporary object.
    return ArtboardNesting(artboards).find_chain(from, to);
}

}  // namespace stage
