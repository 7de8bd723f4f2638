// An index that finds the texts with a certain letter group.
#pragma once

#include <span>
#include <string>

#include "video_chat/index/letters.h"

namespace app {

// The title's letter groups count for each of its texts.
struct TitledTexts {
    std::string title;
    std::vector<std::string> texts = {};
};

// Texts are numbered across all titles.
class LetterIndex {
  public:
    explicit LetterIndex(std::span<const TitledTexts> all);

    size_t texts() const { return sizes_.size(); }
    // Returns how many different letter groups a text has.
    uint32_t size_of(size_t text) const { return sizes_[text]; }

    // Calls on_shared(position in the question, begin, end) for the texts that have this letter group: a
    // single text, or all texts of a video whose title has it.
    template <class OnShared>
    void each_shared(const LetterGroups& question, const OnShared& on_shared) const {
        // Loads all slots at once. Otherwise nearly all time would be spent waiting for memory, again and
        // again.
        for (uint32_t letters : question) __builtin_prefetch(&slots_[slot_of(letters)]);
        for (uint32_t letters : question) __builtin_prefetch(entries_.data() + slots_[slot_of(letters)]);
        for (size_t i = 0; i < question.size(); ++i) {
            const size_t slot = slot_of(question[i]);
            for (uint32_t at = slots_[slot]; at < slots_[slot + 1]; ++at) {
                const uint32_t number = entries_[at] ^ question[i] << bits_;
                if (number >> bits_) continue;  // a different letter group
                if (number < titles())
                    on_shared(i, begins_[number], begins_[number + 1]);
                else
                    on_shared(i, number - titles(), number - titles() + 1);
            }
        }
    }

  private:
    struct NumberedText {
        uint32_t title;  // the title's own number if this is one
        LetterGroups letters;
    };
    void make_slots(std::span<const NumberedText> texts);
    uint32_t add(uint32_t number, const NumberedText& text, std::vector<uint32_t>& ends);
    void close_gaps(std::span<const uint32_t> ends);

    uint32_t titles() const { return uint32_t(begins_.size()) - 1; }
    size_t slot_of(uint32_t letters) const { return letters >> (32 - bits_); }

    std::vector<uint32_t> begins_ = {0};  // the first text of each title
    std::vector<uint32_t> sizes_ = {};
    // A slot contains all letter groups with the same upper bits. These don't need to be stored, so the lower
    // end of an entry has the text's number instead. Titles come first, followed by texts.
    uint32_t bits_ = 1;
    std::vector<uint32_t> slots_ = {}, entries_ = {};
};

}  // namespace app
