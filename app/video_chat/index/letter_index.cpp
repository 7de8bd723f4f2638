#include "video_chat/index/letter_index.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace app {

LetterIndex::LetterIndex(std::string_view title_text, std::span<const std::string> texts)
    : sizes_(texts.size()) {
    constexpr size_t usual_slot = 8;  // entries
    std::vector<LetterGroups> groups = {letter_groups(title_text)};
    for (const std::string& text : texts) groups.push_back(letter_groups(text));
    size_t total = 0;
    for (const LetterGroups& of_text : groups) total += of_text.size();
    bits_ = uint32_t(std::bit_width(std::max(groups.size(), total / usual_slot)));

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

// And of a text nothing that the title has.
void LetterIndex::keep_each_once() {
    const uint32_t text_bits = (uint32_t(1) << bits_) - 1;
    uint32_t kept = 0, in_title = 0;
    for (size_t slot = 0; slot + 1 < slots_.size(); ++slot) {
        const uint32_t begin = std::exchange(slots_[slot], kept), end = slots_[slot + 1];
        std::sort(entries_.begin() + begin, entries_.begin() + end);
        for (uint32_t at = begin; at < end; ++at) {
            const uint32_t entry = entries_[at], text = entry & text_bits;
            const bool is_known =
                kept > slots_[slot] && (entries_[kept - 1] == entry || entries_[kept - 1] == entry - text);
            if (is_known) continue;
            entries_[kept++] = entry;
            ++(text == title ? in_title : sizes_[text - 1]);
        }
    }
    slots_.back() = kept;
    entries_.resize(kept);
    entries_.shrink_to_fit();
    for (uint32_t& size : sizes_) size_ += size += in_title;
}

}  // namespace app
