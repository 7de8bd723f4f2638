// From letters to the texts of a video that have them.
#pragma once

#include <span>
#include <string>

#include "video_chat/index/letters.h"

namespace app {

class LetterIndex {
  public:
    LetterIndex() : LetterIndex({}, {}) {}
    // Each text has the title's letters too.
    LetterIndex(std::string_view title, std::span<const std::string> texts);

    // How many different ones a text has, and all texts together.
    uint32_t size_of(size_t text) const { return sizes_[text]; }
    uint64_t size() const { return size_; }

    // Calls on_shared(place in the question, the text's place) for what they share.
    template <class OnShared>
    void each_shared(const LetterGroups& question, const OnShared& on_shared) const {
        // Nearly all time would go into waiting for memory, one place after the other.
        for (uint32_t letters : question) __builtin_prefetch(&slots_[slot_of(letters)]);
        for (uint32_t letters : question) __builtin_prefetch(entries_.data() + slots_[slot_of(letters)]);
        for (size_t i = 0; i < question.size(); ++i) {
            const size_t slot = slot_of(question[i]);
            for (uint32_t at = slots_[slot]; at < slots_[slot + 1]; ++at) {
                const uint32_t text = entries_[at] ^ question[i] << bits_;
                if (text >> bits_) continue;  // other letters
                if (text != title) on_shared(i, size_t(text - 1));
                for (size_t each = 0; text == title && each < sizes_.size(); ++each) on_shared(i, each);
            }
        }
    }

  private:
    static constexpr uint32_t title = 0;  // texts count from 1

    size_t slot_of(uint32_t letters) const { return letters >> (32 - bits_); }
    void keep_each_once();

    // A slot holds all letters with the same upper bits. An entry needn't repeat these: the number of its
    // text stands there, at the lower end.
    uint32_t bits_ = 1;
    std::vector<uint32_t> slots_ = {}, entries_ = {};
    std::vector<uint32_t> sizes_;
    uint64_t size_ = 0;
};

}  // namespace app
