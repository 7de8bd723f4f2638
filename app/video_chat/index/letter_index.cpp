/*
 * Builds a search table from titles and their texts, which are numbered with the titles first.
 * Letter groups are counted for each slot, slots get room for them, entries are filled in, and the
 * gaps that repetitions left are closed. Each step needs the offsets of the one before, so the
 * order is fixed.
 */
#include "video_chat/index/letter_index.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace app {

LetterIndex::LetterIndex(std::span<const TitledTexts> all) {
    std::vector<NumberedText> texts;
    for (uint32_t title = 0; title < all.size(); ++title)
        texts.push_back({title, letter_groups(all[title].title)});
    for (uint32_t title = 0; title < all.size(); ++title) {
        for (const std::string& text : all[title].texts) texts.push_back({title, letter_groups(text)});
        begins_.push_back(uint32_t(texts.size() - all.size()));
    }
    make_slots(texts);
    // `ends` starts as a copy of the slots' beginnings and moves on as entries are written, while
    // `slots_` keeps the beginnings.
    std::vector<uint32_t> ends = slots_, sizes;
    for (const NumberedText& text : texts) {
        const auto number = uint32_t(sizes.size());
        sizes.push_back(add(number, text, ends));
        if (number >= titles()) sizes_.push_back(sizes[text.title] + sizes[number]);
    }
    close_gaps(ends);
}

// Reserves space for all letter groups, including repetitions.
void LetterIndex::make_slots(std::span<const NumberedText> texts) {
    constexpr size_t usual_slot = 8;  // number of entries
    size_t total = 0;
    for (const NumberedText& text : texts) total += text.letters.size();
    // The lower bits of an entry must hold the highest text number. With 5 texts and 100 groups,
    // max(5, 12) needs 4 bits, which makes 16 slots.
    bits_ = std::max(1u, uint32_t(std::bit_width(std::max(texts.size(), total / usual_slot))));
    slots_.resize((size_t(1) << bits_) + 1);
    for (const NumberedText& text : texts) {
        // Counts one place further on, so that the partial sum turns the counts into beginnings.
        for (uint32_t letters : text.letters) ++slots_[slot_of(letters) + 1];
    }
    std::partial_sum(slots_.begin(), slots_.end(), slots_.begin());
    entries_.resize(total);
}

// Adds each letter group once, without those of the title. Returns how many there were.
uint32_t LetterIndex::add(uint32_t number, const NumberedText& text, std::vector<uint32_t>& ends) {
    const uint32_t numbers = (uint32_t(1) << bits_) - 1;
    uint32_t size = 0;
    for (uint32_t letters : text.letters) {
        // The shift drops the upper bits, which the slot's position already tells.
        const uint32_t begin = slots_[slot_of(letters)], rest = letters << bits_;
        uint32_t& end = ends[slot_of(letters)];
        bool is_known = false;  // titles are at the start of a slot, this text at its end
        for (uint32_t at = begin; at < end && (entries_[at] & numbers) <= text.title; ++at)
            is_known |= entries_[at] == (rest | text.title);
        for (uint32_t at = end; at > begin && (entries_[at - 1] & numbers) == number; --at)
            is_known |= entries_[at - 1] == (rest | number);
        if (is_known) continue;
        entries_[end++] = rest | number;
        ++size;
    }
    return size;
}

void LetterIndex::close_gaps(std::span<const uint32_t> ends) {
    auto kept = entries_.begin();
    for (size_t slot = 0; slot + 1 < slots_.size(); ++slot) {
        const auto begin = entries_.begin() + slots_[slot], end = entries_.begin() + ends[slot];
        slots_[slot] = uint32_t(kept - entries_.begin());
        // `kept` is never after `begin`, so copying within the same vector is allowed.
        kept = std::copy(begin, end, kept);
    }
    slots_.back() = uint32_t(kept - entries_.begin());
    entries_.erase(kept, entries_.end());
    entries_.shrink_to_fit();
}

}  // namespace app
