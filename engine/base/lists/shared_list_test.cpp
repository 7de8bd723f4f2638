// Compares the list with a plain vector under random changes.
#include "base/lists/shared_list.h"

#include <gtest/gtest.h>

#include <random>

namespace stage {
namespace {

// Reads through the iterators, so the comparisons also cover their steps from one block to the
// next.
std::vector<int> plain(const SharedList<int>& list) {
    return {list.begin(), list.end()};
}

// Rebuilds the new list from the old one and the reported differences.
std::vector<int> replay(const SharedList<int>& old_list, const SharedList<int>& new_list) {
    std::vector<int> out;
    // The next index of the old list to copy. For a difference of old [128, 256) and new [128,
    // 257), elements 0 to 127 come from the old list, 128 to 256 from the new one, and copying
    // resumes at old index 256.
    size_t at = 0;
    for (const ListDifference& part : SharedList<int>::differences(old_list, new_list)) {
        for (; at < part.old_begin; ++at) out.push_back(old_list[at]);
        for (size_t i = part.new_begin; i < part.new_end; ++i) out.push_back(new_list[i]);
        at = part.old_end;
    }
    for (; at < old_list.size(); ++at) out.push_back(old_list[at]);
    return out;
}

TEST(SharedList, ChangesLikeAVector) {
    std::mt19937 random(7);
    std::vector<int> expected;
    SharedList<int> list;
    SharedList<int> older;
    for (int step = 0; step < 6000; ++step) {
        // Grows to a few thousand elements, then shrinks to none.
        bool grow = random() % 10 < (step < 4000 ? 8u : 1u);
        size_t at = expected.empty() ? 0 : random() % expected.size();
        if (grow) {
            // Appending splits a full last block at its full size, while insertions elsewhere
            // split blocks in half, so both cases occur.
            if (random() % 2) at = expected.size();
            expected.insert(expected.begin() + ptrdiff_t(at), step);
            list.insert(at, step);
        } else if (!expected.empty() && random() % 4 == 0) {
            expected[at] = -step;
            list.set(at, -step);
        } else if (!expected.empty()) {
            expected.erase(expected.begin() + ptrdiff_t(at));
            list.erase(at);
        }
        if (step % 100 != 0) continue;
        ASSERT_EQ(plain(list), expected);
        ASSERT_EQ(replay(older, list), expected);
        // The list built here shares no blocks with the other, so equality has to compare elements
        // across different block boundaries.
        ASSERT_EQ(list, SharedList<int>(expected));
        older = list;
    }
}

TEST(SharedList, ADifferenceCoversLittleMoreThanTheChange) {
    SharedList<int> old_list(std::vector<int>(10000, 1));
    SharedList<int> new_list = old_list;
    new_list.set(100, 2);
    new_list.insert(9000, 3);
    // Index 100 lies in the block [0, 128) and 9000 in [8960, 9088). The insertion makes the
    // latter 129 long and splits it, so the second difference covers 129 new elements.
    auto found = SharedList<int>::differences(old_list, new_list);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_LE(found[0].old_end - found[0].old_begin, SharedList<int>::block_size);
    EXPECT_LE(found[1].new_end - found[1].new_begin, SharedList<int>::block_size + 1);
    EXPECT_NE(old_list, new_list);
    new_list.erase(9000);
    new_list.set(100, 1);
    // The contents match again, but the changed blocks are copies and one remains split in two, so
    // sharing alone can't prove equality.
    EXPECT_EQ(old_list, new_list);
}

}  // namespace
}  // namespace stage
