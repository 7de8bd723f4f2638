#include "video_chat/index/letters.h"

#include <unicode/uchar.h>

#include "base/text/unicode.h"

namespace app {

namespace {

enum class Kind : uint8_t { Other, Letter, Digit };

constexpr char32_t first_syllable = U'가', last_syllable = U'힣';

Kind kind_of(char32_t c) {
    if (c >= first_syllable && c <= last_syllable) return Kind::Letter;  // true for most
    return u_isdigit(UChar32(c)) ? Kind::Digit : u_isalnum(UChar32(c)) ? Kind::Letter : Kind::Other;
}

// The last four letters of a word so far.
class Window {
  public:
    explicit Window(LetterGroups& groups) : groups_(groups) {}

    void begin_word() {
        end_word();
        letters_ = 1;  // not a letter; marks the start of the word, which is its most telling part
        count_ = 1;
    }
    void add(char32_t letter) {
        letters_ = letters_ << 16 | (letter & 0xffff);
        if (++count_ >= size) put();
    }
    char32_t last() const { return letters_ & 0xffff; }
    // Adds a word with fewer than four letters.
    void end_word() {
        if (count_ > 1 && count_ < size) put();
        count_ = 0;
    }

  private:
    static constexpr size_t size = 4;

    void put() { groups_.push_back(uint32_t(letters_ * 0x9e3779b97f4a7c15 >> 32)); }

    LetterGroups& groups_;
    uint64_t letters_ = 0;
    size_t count_ = 0;
};

// Unicode orders syllables by their initial consonant, vowel and final consonant. Similar sounds are treated
// as equal here. A final ㅅ is often added or left out by mistake.
void add_syllable(Window& window, size_t place) {
    constexpr std::u32string_view firsts = U"ㄱㄱㄴㄷㄷㄹㅁㅂㅂㅅㅅㅇㅈㅈㅊㅋㅌㅍㅎ",
                                  vowels = U"ㅏㅐㅑㅐㅓㅐㅕㅐㅗㅘㅐㅐㅛㅜㅝㅐㅟㅠㅡㅣㅣ",
                                  lasts = U" ㄱㄱㄱㄴㄴㄴㄷㄹㄹㄹㄹㄹㄹㄹㄹㅁㅂㅂ ㅅㅇㅈㅊㅋㅌㅍㅎ";
    static_assert(firsts.size() == 19 && vowels.size() == 21 && lasts.size() == 28);
    for (char32_t letter : {firsts[place / lasts.size() / vowels.size()],
                            vowels[place / lasts.size() % vowels.size()], lasts[place % lasts.size()]}) {
        if (letter != ' ' && letter != window.last()) window.add(letter);
    }
}

void add_letters(Window& window, char32_t c) {
    if (c >= first_syllable && c <= last_syllable)
        add_syllable(window, c - first_syllable);
    else
        window.add(char32_t(u_foldCase(UChar32(c), U_FOLD_CASE_DEFAULT)));
}

}  // namespace

LetterGroups letter_groups(std::string_view text, std::vector<uint32_t>* words) {
    LetterGroups groups;
    groups.reserve(text.size());  // a syllable has three bytes and up to three letters
    Window window(groups);
    Kind last = Kind::Other;
    for (size_t at = 0; at < text.size();) {
        const char32_t c = stage::next_char(text, at);
        const Kind kind = kind_of(c);
        if (kind != last) window.begin_word();  // "600km" sounds like two words
        if (kind == Kind::Other && words) words->push_back(uint32_t(groups.size()));
        if (kind != Kind::Other) add_letters(window, c);
        last = kind;
    }
    window.end_word();
    if (words) words->push_back(uint32_t(groups.size()));
    return groups;
}

}  // namespace app
