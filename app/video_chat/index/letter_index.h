// From letters to the texts that have them.
#pragma once

#include <span>
#include <string>

#include "video_chat/index/letters.h"

namespace app {

struct LetteredText {
    std::string text;
    uint32_t followers = 0;  // so many texts after it have its letters too, as those below a title
};

class LetterIndex {
  public:
    explicit LetterIndex(std::span<const LetteredText> texts);

    size_t texts() const { return sizes_.size(); }
    // How many different letters a text has.
    uint32_t size_of(size_t text) const { return sizes_[text]; }

    // Calls on_shared(place in the question, the text's place) for what they share.
    template <class OnShared>
    void each_shared(const LetterGroups& question, const OnShared& on_shared) const {
        // Else nearly all time would go into waiting for memory, one place after the other.
        for (uint32_t letters : question) __builtin_prefetch(&slots_[slot_of(letters)]);
        for (uint32_t letters : question) __builtin_prefetch(entries_.data() + slots_[slot_of(letters)]);
        for (size_t i = 0; i < question.size(); ++i) {
            const size_t slot = slot_of(question[i]);
            for (uint32_t at = slots_[slot]; at < slots_[slot + 1]; ++at) {
                const uint32_t first = entries_[at] ^ question[i] << bits_;
                if (first >> bits_) continue;  // other letters
                for (uint32_t text = first; text < ends_[first]; ++text) on_shared(i, text);
            }
        }
    }

  private:
    size_t slot_of(uint32_t letters) const { return letters >> (32 - bits_); }
    void keep_each_once();

    // A slot holds all letters with the same upper bits. An entry needn't repeat these: the number of its
    // text stands there, at the lower end.
    uint32_t bits_ = 1;
    std::vector<uint32_t> slots_ = {}, entries_ = {};
    std::vector<uint32_t> ends_ = {};  // behind a text and its followers
    std::vector<uint32_t> sizes_ = {};
};

}  // namespace app
