// Compares the map with a plain one under random changes.
#include <gmock/gmock.h>

#include <map>
#include <random>

#include "base/lists/shared_map.h"

namespace stage {
namespace {

TEST(SharedMap, ChangesLikeAMap) {
    // A fixed seed repeats the same changes in each run.
    std::mt19937 random(7);
    std::map<std::string, int> expected;
    SharedMap<int> map, older;
    for (int step = 0; step < 20000; ++step) {
        std::string name = "layer-" + std::to_string(random() % 3000);
        // Sets eight times in ten at first and once in ten after step 15000, so that leaves split
        // while the map grows and nodes disappear while it shrinks.
        if (random() % 10 < (step < 15000 ? 8u : 1u)) {
            expected[name] = step;
            map.set(name, step);
        } else {
            expected.erase(name);
            map.erase(name);
        }
        if (step % 1000 != 0) continue;

        std::map<std::string, int> visited, changed;
        std::vector<SharedMap<int>::Entry> entries;
        map.for_each([&](const auto& entry) {
            visited[entry.name] = entry.value;
            entries.push_back(entry);
        });
        ASSERT_EQ(visited, expected);
        ASSERT_EQ(map.size(), expected.size());
        // The rebuilt map shares no nodes with this one and may have another shape, so this
        // compares contents alone.
        ASSERT_EQ(map, SharedMap<int>(entries));
        map.for_each_difference(older, [&](const auto& entry) { changed[entry.name] = entry.value; });
        for (const auto& [key, value] : expected) {
            const int* before = older.get(key);
            ASSERT_EQ(changed.contains(key), !before || *before != value) << key;
        }
        // From here on both share their nodes, and the next thousand changes to `map` must leave
        // `older` as it is.
        older = map;
    }
}

}  // namespace
}  // namespace stage
