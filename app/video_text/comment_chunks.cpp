// What people say about a video, and the terms from the dictionary that it uses.
#include "base/json/member.h"
#include "base/message.h"
#include "video_text/chunk_document.h"
#include "video_text/clean_rules.h"

namespace app {

using namespace stage;

namespace {

// The counts of likes and comments belong to `comments`, the percentages and the summary to
// `mood`. A missing number is told as 0.
void add_reaction(VideoChunks& chunks, const JsonValue& comments, const JsonValue& mood) {
    push_video_chunk(
        chunks, "cm", "fact", "사람들 반응",
        fill("사람들 반응(좋아요 {} · 댓글 {}개 · 긍정 {}% · 부정 {}%): {}", whole_at(comments, {"likes"}),
             whole_at(comments, {"total"}), whole_at(mood, {"positive"}), whole_at(mood, {"negative"}),
             text_at(mood, {"summary"})));
}

void add_opinions(VideoChunks& chunks, const JsonValue& analysis) {
    // Counts only the opinions that are kept, so the ids have no gaps: if the first two are
    // dropped, the third is `co0`.
    size_t kept = 0;
    for (const JsonValue& opinion : list_at(analysis, {"opinions"})) {
        const std::string_view kind = text_at(opinion, {"kind"}), text = text_at(opinion, {"text"});
        if (kind == "기타" || carries_promotion_words(text)) continue;
        push_video_chunk(chunks, fill("co{}", kept++), "fact", "사람들 의견",
                         fill("사람들 의견({} · 공감 {}): {}", kind, whole_at(opinion, {"likes"}), text));
    }
}

// Nothing is filtered here, not even sales words, so the id's number is the position in the list.
void add_corrections(VideoChunks& chunks, const JsonValue& analysis) {
    const JsonValue::Array& corrections = list_at(analysis, {"corrections"});
    for (size_t k = 0; k < corrections.size(); ++k) {
        push_video_chunk(chunks, fill("cc{}", k), "fact", "사람들이 바로잡은 내용",
                         fill("사람들이 바로잡은 내용({} · 공감 {}): {}", text_at(corrections[k], {"about"}),
                              whole_at(corrections[k], {"likes"}), text_at(corrections[k], {"text"})));
    }
}

// Only the question is tested for sales words, not its answer. A question without an answer is
// kept and says so, which tells the reader that the answer is unknown rather than lost.
void add_questions(VideoChunks& chunks, const JsonValue& analysis) {
    size_t kept = 0;
    for (const JsonValue& entry : list_at(analysis, {"questions"})) {
        const std::string_view question = text_at(entry, {"question"}), answer = text_at(entry, {"answer"});
        if (carries_promotion_words(question)) continue;
        push_video_chunk(chunks, fill("cq{}", kept++), "fact", "사람들이 묻는 질문",
                         fill("사람들이 묻는 질문(공감 {}): {} — {}", whole_at(entry, {"likes"}), question,
                              answer.empty() ? "답은 달리지 않았다" : fill("답: {}", answer)));
    }
}

}  // namespace

void add_comment_chunks(VideoChunks& chunks, const JsonValue& data) {
    const JsonValue& comments = json_at(data, {"comments"});
    const JsonValue& analysis = json_at(comments, {"analysis"});
    // Without an analysis even the likes and the total are left out, since the reaction is only
    // added below.
    if (!analysis.get<JsonValue::Object>()) return;
    add_reaction(chunks, comments, json_at(analysis, {"mood"}));
    add_opinions(chunks, analysis);
    add_corrections(chunks, analysis);
    add_questions(chunks, analysis);
}

void add_term_chunks(VideoChunks& chunks, const std::vector<JsonValue>& terms) {
    for (const JsonValue& term : terms) {
        const std::string_view name = text_at(term, {"name"});
        // Either name may be missing. With "selvedge" alone the text begins "셀비지 (selvedge): ",
        // and with neither the brackets disappear too.
        const std::string other =
            join_nonblank_parts({text_at(term, {"name_en"}), text_at(term, {"name_native"})}, ", ");
        // The chunk's number is the term's own `id`, not its place in `terms`, so it stays the
        // same when the list's order changes.
        push_video_chunk(
            chunks, fill("d{}", whole_at(term, {"id"})), "term", name,
            fill("{}{}: {}", name, other.empty() ? "" : fill(" ({})", other), text_at(term, {"meaning"})));
    }
}

}  // namespace app
