/*
 * Answers a question by searching the index, building a prompt from what it finds, and cleaning
 * the model's reply. The search yields one ranked list of chunks, and that list decides both the
 * order of the videos in the prompt and which chunks get in. Chunks compete for a fixed number of
 * characters, first those that were found and then the rest of the nearest videos. The reply is
 * parsed for markers before hidden names are scrubbed from its parts, and an answer that ends up
 * blank is a failure.
 */
#include "video_chat/question/chunk_answer.h"

#include <algorithm>
#include <map>

#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

// The lowest score at which a chunk counts as near in meaning. A score of exactly 0.35 still
// counts.
constexpr float least_near = 0.35f;
// For spelling, if no text is near in meaning. Finds names even if they are misspelt, but no texts that
// merely share an everyday word with the question.
constexpr float least_alike = 0.08f;
constexpr size_t most_near = 40;
constexpr size_t most_whole_videos = 2;  // enough to compare two
// Room for 22 chunks of full length, which is 26400 characters. Shorter chunks leave room for
// more.
constexpr size_t most_chunk_chars = 1200, most_chars = 22 * most_chunk_chars;
constexpr size_t most_videos = 200;

// ---- The material for the model

int kind_rank(std::string_view kind) {
    // Gives the reading order within a video, from the summary to the terms. A kind that is not in
    // the table gets 5 and comes last.
    constexpr std::pair<std::string_view, int> ranks[] = {{"summary", 0}, {"item", 1}, {"recipe", 1},
                                                          {"step", 2},    {"fact", 3}, {"term", 4}};
    const auto row = std::ranges::find(ranks, kind, &std::pair<std::string_view, int>::first);
    return row == std::end(ranks) ? 5 : row->second;
}

// Combines both lists by rank, since their scores can't be compared. The best of each list come first, as one
// list may know nothing about the subject. After that, chunks in both lists rank higher.
std::vector<LocalChunk> merge_ranked(std::vector<LocalChunk> near, std::vector<LocalChunk> alike) {
    constexpr float calm = 60;  // makes neighbouring ranks nearly equal
    for (std::vector<LocalChunk>* list : {&near, &alike}) {
        // Replaces the score of the search, so limits on that score must be applied before. The
        // first of a list gets 1, the second 1/61 and the third 1/62. A chunk that is second in
        // both lists gets 2/61, which beats every later place in a single list but not a first
        // place.
        for (size_t i = 0; i < list->size(); ++i) (*list)[i].score = i > 0 ? 1 / (calm + float(i)) : 1;
    }
    for (LocalChunk& chunk : alike) {
        // A chunk is identified by its video and its own id together, as ids may repeat between
        // videos.
        const auto same = std::ranges::find_if(near, [&](const LocalChunk& other) {
            return other.video == chunk.video && other.chunk == chunk.chunk;
        });
        if (same == near.end())
            near.push_back(std::move(chunk));
        else
            same->score += chunk.score;
    }
    // With equal scores, chunks from the search by meaning stay ahead, because they come first in
    // the list and the sort is stable.
    std::ranges::stable_sort(near, std::greater(), &LocalChunk::score);
    return near;
}

VideoAnswer<std::vector<LocalChunk>> find_best_chunks(Database& database, std::string_view search,
                                                      const Vector& meaning,
                                                      const std::set<std::string>* filter) {
    FoundChunks found = TRY(find_chunks(database, meaning, search, most_near, {.videos = filter}));
    // Written as a negation so that a score that is not a number is dropped too.
    std::erase_if(found.near, [](const LocalChunk& chunk) { return !(chunk.score >= least_near); });
    // The limit for spelling applies only if nothing is near in meaning. Otherwise even weak
    // matches in spelling stay, and their rank places them.
    if (found.near.empty())
        std::erase_if(found.alike, [](const LocalChunk& chunk) { return chunk.score < least_alike; });
    return merge_ranked(std::move(found.near), std::move(found.alike));
}

// Keeps the order of the first appearance, so the video of the best chunk comes first.
std::vector<std::string> videos_of(std::span<const LocalChunk> chunks) {
    std::vector<std::string> videos;
    for (const LocalChunk& chunk : chunks) {
        if (std::ranges::find(videos, chunk.video) == videos.end()) videos.push_back(chunk.video);
    }
    return videos;
}

// Returns the nearest chunks and, as far as they fit into a prompt, all chunks of the nearest videos. Those
// come first, in reading order.
VideoAnswer<std::vector<LocalChunk>> choose_chunks(Database& database, std::span<const LocalChunk> near) {
    std::vector<LocalChunk> whole;
    const std::vector<std::string> videos = videos_of(near);
    for (const std::string& video : std::span(videos).first(std::min(videos.size(), most_whole_videos))) {
        std::vector<LocalChunk> chunks = TRY(list_video_chunks(database, video));
        // Chunks of the same kind keep the order in which they were listed.
        std::ranges::stable_sort(chunks, {}, [](const LocalChunk& chunk) { return kind_rank(chunk.kind); });
        std::ranges::move(chunks, std::back_inserter(whole));
    }
    // Holds views into near and whole, so neither may be changed or moved from before the end.
    // This is why the chunks are copied into ordered.
    std::set<std::pair<std::string_view, std::string_view>> chosen;
    size_t chars = 0;
    // The chunks that were found get their room first, and the rest of the whole videos takes what
    // is left.
    for (std::span<const LocalChunk> chunks : {near, std::span<const LocalChunk>(whole)}) {
        for (const LocalChunk& chunk : chunks) {
            if (chosen.contains({chunk.video, chunk.chunk})) continue;
            // A longer text counts as 1200 characters because the prompt cuts it there. The sum
            // also grows for a chunk that doesn't fit, so a later chunk with text can't slip in
            // after it.
            chars += std::min(count_chars(chunk.text), most_chunk_chars);
            if (chars <= most_chars) chosen.emplace(chunk.video, chunk.chunk);
        }
    }
    std::vector<LocalChunk> ordered;
    for (std::span<const LocalChunk> chunks : {std::span<const LocalChunk>(whole), near}) {
        for (const LocalChunk& chunk : chunks) {
            // erase returns 1 only the first time, so a chunk that is in both lists is added once,
            // at its place in the whole video.
            if (chosen.erase({chunk.video, chunk.chunk})) ordered.push_back(chunk);
        }
    }
    return ordered;
}

// Returns as many as fit into a prompt, those near the question first.
VideoAnswer<std::vector<LocalVideoRow>> read_local_videos(Database& database,
                                                          std::span<const LocalChunk> near,
                                                          const std::set<std::string>* filter) {
    std::map<std::string_view, size_t> places;
    // Numbers the videos 0, 1, 2 by their best chunk. try_emplace leaves the number of a video
    // that is already there.
    for (const LocalChunk& chunk : near) places.try_emplace(chunk.video, places.size());
    std::vector<LocalVideoRow> videos;
    for (const SqlRow& row : TRY(query_videos(
             database, "SELECT job_id, title, category, summary FROM local_videos ORDER BY rowid"))) {
        LocalVideoRow video;
        if (!read_row(row, video.job_id, video.title, video.category, video.summary)) continue;
        // No filter lets every video through, but an empty filter lets none through.
        if (!filter || filter->contains(video.job_id)) videos.push_back(std::move(video));
    }
    // Videos without a found chunk share the last place and keep the order of their rows.
    std::ranges::stable_sort(videos, {}, [&](const LocalVideoRow& video) {
        const auto place = places.find(video.job_id);
        return place == places.end() ? places.size() : place->second;
    });
    // Must follow the sort, so that the cut removes the videos farthest from the question.
    if (videos.size() > most_videos) videos.resize(most_videos);
    return videos;
}

void tell_choice(const ChatQuestion& question, std::span<const LocalChunk> chunks) {
    std::vector<std::string> titles;
    for (const LocalChunk& chunk : chunks) {
        if (std::ranges::find(titles, chunk.title) == titles.end()) titles.push_back(chunk.title);
    }
    // Counted before the list is cut to the three titles that are shown. Videos with the same
    // title count as one.
    const size_t count = titles.size();
    if (titles.size() > 3) titles.resize(3);
    std::string first;
    for (const std::string& title : titles) {
        const std::string seen = scrub_hidden_names(question.hidden_names, title);
        if (!is_all_white_space(seen)) first += stage::fill("{}{}", first.empty() ? "" : " · ", seen);
    }
    emit_chat_step(question.app, question.stream,
                   chunks.empty() ? "관련 자료를 찾지 못했어요"
                                  : stage::fill("관련 자료 {}개에서 조각 {}개를 골랐어요: {}", count,
                                                chunks.size(), first));
    emit_chat_step(question.app, question.stream, "답을 쓰고 있어요");
}

// ---- The model's answer

// Models often add a list of sources.
std::string cut_sources(std::string answer) {
    for (std::string_view title : {"참고한 영상", "참고한 자료"}) {
        // Cuts from the heading to the end and then strips the marks before it: "답\n\n## 참고한 영상\n-
        // A" becomes "답". If nothing stands before the heading, npos + 1 is 0 and the answer
        // becomes empty.
        const size_t at = answer.find(title);
        if (at == answer.npos) continue;
        answer.resize(at);
        answer.erase(answer.find_last_not_of("\n #*") + 1);
    }
    return answer;
}

uint64_t count_videos(std::span<const LocalChunk> chunks) {
    std::set<std::string_view> videos;
    for (const LocalChunk& chunk : chunks) videos.insert(chunk.video);
    return videos.size();
}

}  // namespace

VideoAnswer<AnswerMaterial> choose_answer_material(std::string_view search, const Vector& meaning,
                                                   const std::optional<std::set<std::string>>& job_filter) {
    // A null pointer means all videos. An empty set is a filter too, and it matches nothing.
    const std::set<std::string>* filter = job_filter ? &*job_filter : nullptr;
    Database database = TRY(open_main_db());
    const std::vector<LocalChunk> near = TRY(find_best_chunks(database, search, meaning, filter));
    AnswerMaterial material;
    material.videos = TRY(read_local_videos(database, near, filter));
    material.chunks = TRY(choose_chunks(database, near));
    return material;
}

std::string chunk_answer_prompt(const ChatQuestion& question, const AnswerMaterial& material,
                                std::string_view guidance) {
    // Blank guidance leaves out its whole section, heading included.
    const std::string_view wish = trim_white_space(guidance);
    std::string videos, chunks;
    for (size_t i = 0; i < material.videos.size(); ++i) {
        const LocalVideoRow& video = material.videos[i];
        videos += stage::fill("{}V{} {} | {} | {}", i > 0 ? "\n" : "", i + 1, video.title, video.category,
                              cut_with_ellipsis(video.summary, 260));
    }
    for (size_t i = 0; i < material.chunks.size(); ++i) {
        const LocalChunk& chunk = material.chunks[i];
        // The limit must be the one that choose_chunks counts with, or the prompt outgrows its
        // budget.
        chunks += stage::fill("{}[{}] ({} · {}) {}\n{}", i > 0 ? "\n\n" : "", i + 1, chunk.title, chunk.label,
                              chunk.kind, cut_with_ellipsis(chunk.text, most_chunk_chars));
    }
    // These values fill the placeholders in the text of chunk_answer_step, so the two must be
    // changed together.
    return stage::fill(
        chunk_answer_step.text(),
        wish.empty() ? "" : stage::fill("[이 MCP 주인의 안내 — 위 규칙 안에서 따라]\n{}\n\n", wish),
        format_chat_history(question.history, "사용자", 600), videos.empty() ? "없음" : videos,
        chunks.empty() ? "없음" : chunks, question.text, marker_instructions("[목록]과 [자료]"));
}

VideoAnswer<ChatReply> answer_from_chunks(const ChatQuestion& question, const ChunkAnswerRequest& request) {
    const AnswerMaterial material =
        TRY(choose_answer_material(question.search, question.vector, request.job_filter));
    tell_choice(question, material.chunks);
    const AiClient client = TRY(new_chat_client(question.app));
    const std::string written = TRY(request_chat_answer(
        question, client, chunk_answer_step, chunk_answer_prompt(question, material, request.guidance)));
    MarkedReply marked = parse_reply_markers(written);
    std::string answer = cut_sources(scrub_hidden_names(question.hidden_names, marked.answer));
    // Checked after scrubbing and cutting, since either can remove all that the model wrote.
    if (is_all_white_space(answer)) return fail(std::string(no_chat_answer));

    ChatReply reply = complete_reply(question, client, std::move(answer), written, std::move(marked.ask));
    // Counts what the model was given, including chunks that came in only as part of a whole
    // video.
    reply.found = material.chunks.size();
    reply.videos = count_videos(material.chunks);
    for (const std::string& line : marked.suggestions) {
        std::string suggestion = scrub_hidden_names(question.hidden_names, line);
        if (!is_all_white_space(suggestion)) reply.suggestions.push_back(std::move(suggestion));
    }
    return reply;
}

}  // namespace app
