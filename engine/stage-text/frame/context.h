// The text of a source as a whole, and which span, paragraph and font each character belongs to.
#pragma once

#include "base/text/clusters.h"
#include "stage-text/fonts/fonts.h"

namespace stage {

// Of clusters. The one that ends the paragraph isn't part of it.
struct TextParagraph {
    uint32_t first = 0, end = 0;
    bool has_break = false;  // the cluster at `end` is a line break
};

struct TextComposeContext {
    std::string text;
    std::vector<TextCluster> clusters;
    std::vector<uint32_t> cluster_spans;
    std::vector<TextParagraph> paragraphs;
    std::vector<const FontMetrics*> span_faces;  // of the first family of each span
    std::vector<bool> span_small_caps;           // the face brings its own small capitals

    std::string_view cluster_text(uint32_t i) const {
        return std::string_view(text).substr(clusters[i].start, clusters[i].end - clusters[i].start);
    }
    // Whose style an empty paragraph has: that of its break, else that of the character before.
    uint32_t paragraph_span(const TextParagraph& paragraph) const {
        const uint32_t last = uint32_t(clusters.size() - 1);
        return cluster_spans[std::min(paragraph.first, last)];
    }
};

// Refuses a span that begins within a character.
Result<TextComposeContext, TextError> build_compose_context(const FontRegistry& fonts,
                                                            const TextSource& source);

}  // namespace stage
