/*
 * Works out where layers must move to line up or be evenly spaced, and returns that as set_prop
 * commands without touching the project. Positions are read and sorted first, so the lowest and
 * highest values are simply the two ends of the list, and each target follows from them and the
 * index.
 */
#include "stage-doc/edit/align.h"

#include <algorithm>
#include <compare>

#include "base/message.h"
#include "stage-doc/check/text.h"
#include "stage-doc/edit/targets.h"

namespace stage {
namespace {

// Points to the caller's ID string, which must outlive the position.
struct Position {
    const std::string* layer;
    double value;
};

bool has_repeats(std::span<const std::string> ids) {
    std::vector<std::string_view> sorted(ids.begin(), ids.end());
    std::ranges::sort(sorted);
    return std::ranges::adjacent_find(sorted) != sorted.end();
}

// Returns them in their order along the axis.
Result<std::vector<Position>, std::string> read_positions(const Project& project, const DocIndex& index,
                                                          std::span<const std::string> layers,
                                                          std::string_view prop) {
    std::vector<Position> positions;
    const DocLayer* first = nullptr;
    size_t artboard = 0;
    for (const std::string& id : layers) {
        auto at = find_layer_place(project, index, id);
        if (!at) return fail(fill("없는 레이어 {}", id));
        const DocLayer& layer = layer_at(project, *at);
        if (!first) first = &layer, artboard = at->artboard;
        // Positions are relative to the parent, so numbers under different parents can't be
        // compared.
        if (at->artboard != artboard || layer.parent != first->parent) {
            return fail(std::string("같은 그림판과 부모 좌표계에서만 정렬할 수 있다"));
        }
        if (layer.channels.contains(prop)) return fail(fill("{}의 {}에는 키가 있다", id, prop));
        const double* value = fixed_value<double>(layer.props, prop);
        // A layer without a fixed value counts as being at 0.
        positions.push_back({&id, value ? *value : 0});
    }
    // The strong order is total even for NaN, which `<` is not and sorting requires. Layers at
    // equal positions keep the caller's order.
    std::ranges::stable_sort(positions, [](const Position& a, const Position& b) {
        return std::strong_order(a.value, b.value) < 0;
    });
    return positions;
}

}  // namespace

Result<std::vector<command::SetProp>, std::string> align_layers(const Project& project, const DocIndex& index,
                                                                std::span<const std::string> layers,
                                                                Axis axis, Alignment mode) {
    // Two or more layers also guarantee that front() and back() exist and that `last` is at least
    // 1 as a divisor.
    if (layers.size() < 2 || has_repeats(layers))
        return fail(std::string("서로 다른 레이어가 둘 이상 필요하다"));
    std::string prop = axis == Axis::X ? "position.x" : "position.y";
    std::vector<Position> positions = TRY(read_positions(project, index, layers, prop));
    double low = positions.front().value, high = positions.back().value;
    double last = double(positions.size() - 1);

    auto target_of = [&](size_t i) {
        switch (mode) {
            case Alignment::Min:
                return low;
            case Alignment::Center:
                return (low + high) * 0.5;
            case Alignment::Max:
                return high;
            case Alignment::Distribute:
                break;
        }
        bool is_end = i == 0 || i + 1 == positions.size();
        // Positions 0, 10 and 100 give the middle layer 0 + 100 * 1 / 2 = 50. The ends return
        // their own value, so rounding can't move them.
        return is_end ? positions[i].value : low + (high - low) * double(i) / last;
    };
    std::vector<command::SetProp> commands;
    for (size_t i = 0; i < positions.size(); ++i) {
        double target = target_of(i);
        if (target != positions[i].value) commands.push_back({{*positions[i].layer, prop, {}}, target});
    }
    return commands;
}

}  // namespace stage
