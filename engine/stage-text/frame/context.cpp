/*
 * Joins the spans of a source into one text, splits it into clusters and records which span and
 * paragraph each belongs to. Spans have to be joined before splitting, because a cluster could
 * otherwise reach across a border unnoticed; such a border is reported as an error. The context
 * points to metrics inside the registry, so these must outlive it.
 */
#include "stage-text/frame/context.h"

#include <algorithm>

#include "base/message.h"
#include "stage-text/check/ranges.h"

namespace stage {
namespace {

// Returns where each span ends.
Result<std::vector<size_t>, TextError> join_spans(const TextSource& source, TextComposeContext& out) {
    std::vector<size_t> ends;
    for (const TextSpan& span : source.spans) ends.push_back((out.text += span.text).size());
    out.clusters = split_text_clusters(out.text);
    for (size_t i = 1; i < ends.size(); ++i) {
        const size_t start = ends[i - 1];
        // Only empty spans can start at the end of the text, where no cluster begins.
        if (start >= out.text.size()) break;
        if (!std::ranges::binary_search(out.clusters, start, {}, &TextCluster::start))
            return invalid_text(fill("{}번 구간이 글자(그래핌) 가운데에서 시작한다", i));
    }
    return ends;
}

// The last paragraph is added even when it is empty: "a\n" gives one from 0 to 1 with a break, and
// one from 2 to 2 without.
void find_paragraphs(TextComposeContext& out) {
    uint32_t first = 0;
    for (uint32_t i = 0; i < out.clusters.size(); ++i) {
        const std::string_view text = out.cluster_text(i);
        if (text != "\n" && text != "\r" && text != "\r\n" && text != "\u2029") continue;
        out.paragraphs.push_back({first, i, true});
        first = i + 1;
    }
    out.paragraphs.push_back({first, uint32_t(out.clusters.size())});
}

// Never returns null: a span without a known first family gets default metrics.
const FontMetrics* find_span_face(const FontRegistry& fonts, const TextSpan& span) {
    static const FontMetrics unknown;
    if (span.families.empty()) return &unknown;
    const auto face = std::ranges::find(fonts.faces(), span.families.front(), &FontFaceInfo::family);
    return face == fonts.faces().end() ? &unknown : &face->metrics;
}

}  // namespace

Result<TextComposeContext, TextError> build_compose_context(const FontRegistry& fonts,
                                                            const TextSource& source) {
    TextComposeContext context;
    const std::vector<size_t> ends = TRY(join_spans(source, context));
    context.cluster_spans.reserve(context.clusters.size());
    // Clusters and span ends both ascend, so one pass is enough. Empty spans are skipped: with
    // "ab", "" and "c" the ends are 2, 2 and 3, and the cluster at 2 belongs to span 2.
    uint32_t span = 0;
    for (const TextCluster& cluster : context.clusters) {
        while (ends[span] <= cluster.start) ++span;
        context.cluster_spans.push_back(span);
    }
    if (source.path) {
        context.paragraphs.push_back({0, uint32_t(context.clusters.size())});
    } else {
        find_paragraphs(context);
    }
    for (const TextSpan& one : source.spans) {
        const FontMetrics* face = find_span_face(fonts, one);
        context.span_faces.push_back(face);
        // The binary search needs the features of a face to be sorted.
        context.span_small_caps.push_back(std::ranges::binary_search(face->features, font_tag("smcp")));
    }
    return context;
}

}  // namespace stage
