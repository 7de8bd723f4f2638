// The whole text of a source, and the span, paragraph and font that each character belongs to.
#pragma once

#include "base/text/clusters.h"
#include "stage-text/fonts/fonts.h"

namespace stage {

// A range of clusters, without the one that ends the paragraph.
struct TextParagraph {
    uint32_t first = 0, end = 0;
    bool has_break = false;  // the cluster at `end` is a line break
};

struct TextComposeContext {
    std::string text;
    std::vector<TextCluster> clusters;
    std::vector<uint32_t> cluster_spans;
    std::vector<TextParagraph> paragraphs;
    std::vector<const FontMetrics*> span_faces;  // for the first family of each span
    std::vector<bool> span_small_caps;           // whether the face has small capitals of its own

    std::string_view cluster_text(uint32_t i) const {
        return std::string_view(text).substr(clusters[i].start, clusters[i].end - clusters[i].start);
    }
    // The span whose style an empty paragraph has: that of its break, or else that of the character before.
    uint32_t paragraph_span(const TextParagraph& paragraph) const {
        const uint32_t last = uint32_t(clusters.size() - 1);
        return cluster_spans[std::min(paragraph.first, last)];
    }
};

// Fails if a span begins within a character.
Result<TextComposeContext, TextError> build_compose_context(const FontRegistry& fonts,
                                                            const TextSource& source);

}  // namespace stage
