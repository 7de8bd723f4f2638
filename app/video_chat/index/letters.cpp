#include "video_chat/index/letters.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/text/unicode.h"

namespace app {

namespace {

enum class Kind : uint8_t { Other, Letter, Digit };

Kind kind_of(char32_t c) {
    return u_isdigit(UChar32(c)) ? Kind::Digit : u_isalnum(UChar32(c)) ? Kind::Letter : Kind::Other;
}

// The last three letters of a word so far.
class Window {
  public:
    explicit Window(LetterGroups& groups) : groups_(groups) {}

    void begin_word() {
        end_word();
        letters_ = 1;  // no letter: a word's beginning says most
        count_ = 1;
    }
    void add(char32_t letter) {
        letters_ = (letters_ << 21 | letter) & ((uint64_t(1) << 63) - 1);
        if (++count_ >= 3) put();
    }
    // A word of one letter has no three.
    void end_word() {
        if (count_ == 2) put();
        count_ = 0;
    }

  private:
    void put() { groups_.push_back(uint32_t(letters_ * 0x9e3779b97f4a7c15 >> 32)); }

    LetterGroups& groups_;
    uint64_t letters_ = 0;
    size_t count_ = 0;
};

// Unicode orders the syllables by their first letter, vowel and last letter, of which the latter may be none.
void add_letters(Window& window, char32_t c) {
    constexpr char32_t first_syllable = 0xac00, syllables = 11172, vowels = 21, ends = 28;
    const char32_t place = c - first_syllable;
    if (c < first_syllable || place >= syllables) return window.add(c);
    window.add(0x1100 + place / (vowels * ends));
    window.add(0x1161 + place / ends % vowels);
    if (place % ends) window.add(0x11a7 + place % ends);
}

}  // namespace

LetterGroups letter_groups(std::string_view text) {
    LetterGroups groups;
    Window window(groups);
    Kind last = Kind::Other;
    for (size_t at = 0; at < text.size();) {
        const char32_t c = stage::next_char(text, at);
        const Kind kind = kind_of(c);
        if (kind != last) window.begin_word();  // "600km" is two words
        if (kind != Kind::Other) add_letters(window, char32_t(u_foldCase(UChar32(c), U_FOLD_CASE_DEFAULT)));
        last = kind;
    }
    window.end_word();
    std::ranges::sort(groups);
    groups.erase(std::ranges::unique(groups).begin(), groups.end());
    return groups;
}

}  // namespace app
