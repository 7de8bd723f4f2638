#include "base/text/clusters.h"

#include <unicode/ubrk.h>

#include <memory>

#include "base/text/unicode.h"

namespace stage {
namespace {

struct CloseIterator {
    void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
};

// Opening an iterator costs more than splitting a line of text.
UBreakIterator* thread_iterator() {
    thread_local const std::unique_ptr<UBreakIterator, CloseIterator> iterator = [] {
        UErrorCode error = U_ZERO_ERROR;
        return std::unique_ptr<UBreakIterator, CloseIterator>(
            ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &error));
    }();
    return iterator.get();
}

// There is always a boundary between two of these. They make up most text in Latin, Korean, Chinese and
// Japanese.
bool stands_alone(char32_t c) {
    return (c < 0x300 && c != '\r') || (c >= 0xAC00 && c < 0xD7A4) || (c >= 0x4E00 && c < 0xA000) ||
           (c >= 0x3000 && c < 0x302A) || (c >= 0x3041 && c < 0x3097) || (c >= 0x30A0 && c < 0x3100) ||
           (c >= 0x2010 && c < 0x2028);
}

// Adds the clusters of a piece of text that has boundaries at both ends.
void split_part(std::string_view text, size_t begin, size_t end, std::vector<TextCluster>& clusters) {
    UErrorCode error = U_ZERO_ERROR;
    UText source = UTEXT_INITIALIZER;
    utext_openUTF8(&source, text.data() + begin, int64_t(end - begin), &error);
    UBreakIterator* iterator = thread_iterator();
    ubrk_setUText(iterator, &source, &error);
    for (size_t start = begin; start < end;) {
        const int32_t next = ubrk_next(iterator);
        const size_t stop = next == UBRK_DONE ? end : begin + size_t(next);
        clusters.push_back({start, stop});
        start = stop;
    }
    utext_close(&source);
}

}  // namespace

std::vector<TextCluster> split_text_clusters(std::string_view text) {
    std::vector<TextCluster> clusters;
    clusters.reserve(text.size() / 2);
    size_t begin = 0;     // start of the piece that isn't split yet
    size_t previous = 0;  // the character before
    bool alone = false;
    for (size_t at = 0; at < text.size();) {
        const size_t start = at;
        const bool next_alone = stands_alone(next_char(text, at));
        if (alone && next_alone) {
            if (begin == previous) {
                clusters.push_back({begin, start});
            } else {
                split_part(text, begin, start, clusters);
            }
            begin = start;
        }
        alone = next_alone;
        previous = start;
    }
    if (begin < text.size()) split_part(text, begin, text.size(), clusters);
    return clusters;
}

}  // namespace stage
