/*
 * Splits UTF-8 text into byte ranges of whole visible characters, which follow one another without
 * gaps. Plain ASCII gets one range per byte, and other text goes through an ICU iterator that each
 * thread opens once and then points at one text after another.
 */
#include "base/clusters.h"

#include <unicode/ubrk.h>

#include <algorithm>
#include <memory>

namespace stage {
namespace {

struct CloseIterator {
    void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
};

// To open an iterator costs more than to split a line of text.
UBreakIterator* thread_iterator() {
    thread_local const std::unique_ptr<UBreakIterator, CloseIterator> iterator = [] {
        UErrorCode error = U_ZERO_ERROR;
        return std::unique_ptr<UBreakIterator, CloseIterator>(
            ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &error));
    }();
    return iterator.get();
}

}  // namespace

std::vector<TextCluster> split_text_clusters(std::string_view text) {
    std::vector<TextCluster> clusters;
    // A carriage return forms one cluster with a line feed after it, so such text takes the long
    // way.
    if (std::ranges::all_of(text, [](char c) { return c > 0 && c != '\r'; })) {
        clusters.resize(text.size());
        for (size_t i = 0; i < text.size(); ++i) clusters[i] = {i, i + 1};
        return clusters;
    }
    UErrorCode error = U_ZERO_ERROR;
    UText source = UTEXT_INITIALIZER;
    utext_openUTF8(&source, text.data(), int64_t(text.size()), &error);
    UBreakIterator* iterator = thread_iterator();
    ubrk_setUText(iterator, &source, &error);
    for (size_t start = 0; start < text.size();) {
        int32_t next = ubrk_next(iterator);
        // If the iterator stops early, the rest becomes one cluster and the loop still ends.
        size_t end = next == UBRK_DONE ? text.size() : size_t(next);
        clusters.push_back({start, end});
        start = end;
    }
    utext_close(&source);
    return clusters;
}

}  // namespace stage
