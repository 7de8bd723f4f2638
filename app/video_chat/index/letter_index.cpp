#include "video_chat/index/letter_index.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <utility>

namespace app {

LetterIndex::LetterIndex(std::span<const LetteredText> texts) : sizes_(texts.size()) {
    constexpr size_t usual_slot = 16;  // entries
    std::vector<LetterGroups> groups;
    size_t total = 0;
    for (const LetteredText& text : texts) {
        total += groups.emplace_back(letter_groups(text.text)).size();
        ends_.push_back(uint32_t(groups.size() + text.followers));
    }
    bits_ = std::max(1u, uint32_t(std::bit_width(std::max(texts.size(), total / usual_slot))));

    slots_.resize((size_t(1) << bits_) + 1);
    for (const LetterGroups& of_text : groups) {
        for (uint32_t letters : of_text) ++slots_[slot_of(letters) + 1];
    }
    std::partial_sum(slots_.begin(), slots_.end(), slots_.begin());
    entries_.resize(total);
    std::vector<uint32_t> next = slots_;
    for (size_t text = 0; text < groups.size(); ++text) {
        for (uint32_t letters : groups[text])
            entries_[next[slot_of(letters)]++] = letters << bits_ | uint32_t(text);
    }
    keep_each_once();
}

// Of a text's followers too.
void LetterIndex::keep_each_once() {
    const uint32_t text_bits = (uint32_t(1) << bits_) - 1;
    uint32_t kept = 0;
    for (size_t slot = 0; slot + 1 < slots_.size(); ++slot) {
        const uint32_t begin = std::exchange(slots_[slot], kept), end = slots_[slot + 1];
        std::sort(entries_.begin() + begin, entries_.begin() + end);
        uint32_t letters = 0, known = 0;  // up to that text
        for (uint32_t at = begin; at < end; ++at) {
            const uint32_t entry = entries_[at], text = entry & text_bits;
            if (std::exchange(letters, entry - text) != entry - text) known = 0;
            if (text < known) continue;
            entries_[kept++] = entry;
            known = ends_[text];
            for (uint32_t each = text; each < known; ++each) ++sizes_[each];
        }
    }
    slots_.back() = kept;
    entries_.resize(kept);
    entries_.shrink_to_fit();
}

}  // namespace app
