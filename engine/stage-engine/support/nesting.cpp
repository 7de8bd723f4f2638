#include <algorithm>
#include <set>
#include <unordered_map>

#include "base/message.h"
#include "stage-core/limits.h"
#include "stage-engine/support/inherited.h"
#include "stage-engine/support/part_references.h"
#include "stage-engine/support/rules.h"

namespace stage {
namespace {

constexpr uint64_t max_frame_layers = 1'000'000;
constexpr uint64_t countless = uint64_t(1) << 40;  // sums still fit; products don't occur

// An artboard shown within another one.
struct Shown {
    const DocArtboard* artboard;
    const DocLayer* by;
    uint32_t levels;  // how much deeper it is nested
};

using ShownList = std::vector<Shown>;

// However often a frame shows an artboard at the same time, it is drawn only once. `shift` is how far its
// time is behind that of the clock. The scene has clock 0, and each layer that maps its time has a new one.
struct ArtboardTime {
    const DocArtboard* artboard;
    uint64_t clock;
    double shift;
    auto operator<=>(const ArtboardTime&) const = default;
};

class Nesting {
  public:
    Nesting(Issues& issues, const DocVersion& document)
        : issues_(issues),
          document_(document),
          surfaces_(document, 0, [](uint32_t around, const DocLayer& layer) {
              return around + group_needs_surface(layer);
          }) {}

    // Goes down from the scenes. Returns false if an artboard is nested too deeply, or within itself.
    bool walk();
    void check_layer_counts();

  private:
    struct Place {
        std::string_view artboard;
        uint32_t depth;
    };

    const ShownList& shown_in(const DocArtboard& artboard);
    void add_pictures(ShownList& shown, const DocLayer& layer);

    uint64_t count_artboard(const DocArtboard& artboard);
    uint64_t count_layer(const DocLayer& layer, const ShownList& shown, uint32_t level);
    uint64_t count_once(std::string_view artboard);
    uint64_t count_scene(std::string_view artboard);

    Issues& issues_;
    const DocVersion& document_;
    Inherited<uint32_t> surfaces_;  // groups with their own pictures, including the layer
    std::unordered_map<const DocArtboard*, ShownList> shown_;
    std::unordered_map<const DocArtboard*, uint64_t> counts_;
    std::unordered_map<const DocLayer*, uint64_t> layer_counts_;  // only for layers that use others
};

// Adds the artboards that the layer's shapes are filled with.
void Nesting::add_pictures(ShownList& shown, const DocLayer& layer) {
    for (const auto& [part, id] : find_shown_pictures(layer)) {
        if (const DocArtboard* artboard = find_artboard(document_, id)) {
            shown.push_back({artboard, &layer, 1 + surfaces_.around(layer)});
        } else if (!find_media(document_, id)) {
            push_error(issues_, part->id, {}, fill("도형이 참조한 그림판이나 원본 {}가 없다", id));
        }
    }
}

const ShownList& Nesting::shown_in(const DocArtboard& artboard) {
    auto [at, is_new] = shown_.try_emplace(&artboard);
    if (!is_new) return at->second;
    ShownList shown;
    for (const LayerPtr& layer : artboard.layers) {
        if (auto* kind = std::get_if<layer_kind::Artboard>(&layer->kind)) {
            if (const DocArtboard* inner = find_artboard(document_, kind->artboard)) {
                shown.push_back({inner, layer.get(), 1 + surfaces_.around(*layer)});
            }
        }
        add_pictures(shown, *layer);
    }
    return at->second = std::move(shown);
}

bool Nesting::walk() {
    std::vector<Place> waiting;
    for (const DocScene& scene : document_.project.scenes) waiting.push_back({scene.artboard, 0});
    if (document_.project.overlay) waiting.push_back({*document_.project.overlay, 0});

    std::unordered_map<const DocArtboard*, uint32_t> deepest;
    while (!waiting.empty()) {
        const Place place = waiting.back();
        waiting.pop_back();
        if (place.depth > max_nesting) {
            push_error(issues_, place.artboard, {},
                       unsupported(fill("그림판 중첩은 {}단계까지 가능하다", max_nesting)));
            return false;
        }
        const DocArtboard* artboard = find_artboard(document_, place.artboard);
        if (!artboard) continue;
        auto [at, is_new] = deepest.try_emplace(artboard, place.depth);
        if (!is_new && at->second >= place.depth) continue;
        at->second = place.depth;
        for (const Shown& inner : shown_in(*artboard)) {
            waiting.push_back({inner.artboard->id, place.depth + inner.levels});
        }
    }
    return true;
}

// ---- The number of layers in a frame

// Counts the layers of everything that the artboard leads to. Stops when there are more than a frame can
// have.
uint64_t Nesting::count_once(std::string_view id) {
    uint64_t layers = 0, clocks = 0;
    std::vector<ArtboardTime> waiting;
    if (const DocArtboard* artboard = find_artboard(document_, id)) waiting.push_back({artboard, 0, 0});
    std::set<ArtboardTime> known(waiting.begin(), waiting.end());
    while (!waiting.empty() && layers <= max_frame_layers) {
        const ArtboardTime at = waiting.back();
        waiting.pop_back();
        layers += at.artboard->layers.size();
        for (const Shown& inner : shown_in(*at.artboard)) {
            const auto mapping = read_layer_time_props(*inner.by);
            const bool nested = std::holds_alternative<layer_kind::Artboard>(inner.by->kind);
            ArtboardTime next{inner.artboard, at.clock, at.shift + (nested ? inner.by->range.start : 0)};
            if (mapping && *mapping) next = {inner.artboard, ++clocks, 0};
            if (known.insert(next).second) waiting.push_back(next);
        }
    }
    return layers;
}

// A layer counts once for each layer that it cuts, or whose particles show its picture.
uint64_t Nesting::count_layer(const DocLayer& layer, const ShownList& shown, uint32_t level) {
    if (auto known = layer_counts_.find(&layer); known != layer_counts_.end()) return known->second;
    uint64_t count = 1;
    for (auto at = std::ranges::lower_bound(shown, &layer, {}, &Shown::by); at != shown.end(); ++at) {
        if (at->by != &layer) break;
        count += count_artboard(*at->artboard);
    }
    if (level == max_nesting) return count;
    std::vector<std::string_view> others;
    if (layer.mask) others.push_back(layer.mask->layer);
    for (const Clip& clip : layer.clips) others.push_back(clip.layer);
    for (const auto& [part, id] : find_texture_layers(layer)) others.push_back(id);
    for (std::string_view id : others) {
        const DocLayer* other = find_layer(document_, id);
        if (other) count = std::min(count + count_layer(*other, shown, level + 1), countless);
    }
    count = std::min(count, countless);
    if (!others.empty()) layer_counts_[&layer] = count;
    return count;
}

uint64_t Nesting::count_artboard(const DocArtboard& artboard) {
    auto known = counts_.find(&artboard);
    if (known != counts_.end()) return known->second;
    ShownList shown = shown_in(artboard);
    std::ranges::sort(shown, {}, &Shown::by);

    // How the number of layers changes over time. If layers end and begin at the same time, the end comes
    // first.
    std::vector<std::pair<double, int64_t>> steps;
    for (const LayerPtr& layer : artboard.layers) {
        const int64_t count = int64_t(count_layer(*layer, shown, 0));
        steps.emplace_back(layer->range.start, count);
        steps.emplace_back(layer->range.end, -count);
    }
    std::ranges::sort(steps);
    int64_t now = 0, most = 0;
    for (const auto& [time, step] : steps) most = std::max(most, now += step);
    return counts_[&artboard] = std::min(uint64_t(most), countless);
}

uint64_t Nesting::count_scene(std::string_view id) {
    const DocArtboard* artboard = find_artboard(document_, id);
    return artboard ? count_artboard(*artboard) : 0;
}

void Nesting::check_layer_counts() {
    const Project& project = document_.project;
    const auto find_crowded = [&](auto count) -> const std::string* {
        const uint64_t overlay = project.overlay ? count(*project.overlay) : 0;
        if (overlay > max_frame_layers) return &*project.overlay;
        for (const DocScene& scene : project.scenes)
            if (count(scene.artboard) + overlay > max_frame_layers) return &scene.artboard;
        return nullptr;
    };
    // Most documents have fewer layers in total. For the others, only layers that show at the same time
    // count.
    if (!find_crowded([&](std::string_view id) { return count_once(id); })) return;
    if (const std::string* artboard = find_crowded([&](std::string_view id) { return count_scene(id); }))
        push_error(issues_, *artboard, {},
                   unsupported(fill("한 프레임의 레이어는 {}개까지 가능하다", max_frame_layers)));
}

}  // namespace

void check_nesting_support(Issues& issues, const DocVersion& document) {
    Nesting nesting(issues, document);
    if (nesting.walk()) nesting.check_layer_counts();
}

}  // namespace stage
