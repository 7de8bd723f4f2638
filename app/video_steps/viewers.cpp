/*
 * Turns the comments of a video into compact entries, writes these as lines for a question, and
 * asks a model to sum them up or to judge whether the video is an advertisement. read_comments
 * must come first: comment_lines reads the keys it sets and relies on its order, as it keeps lines
 * from the front until the text is full. An empty text from comment_lines means that there is too
 * little to sum up. The judgement uses no comments, only the video's dataset.
 */
#include "video_steps/viewers.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

// The first limit counts characters, the second bytes. A Hangul syllable takes three bytes in
// UTF-8, so a question holds about 20,000 of them.
constexpr size_t max_comment_chars = 1500, max_question_bytes = 60'000;
constexpr int least_viewers = 3;
constexpr size_t max_facts = 25;

JsonValue comment_entry(const JsonValue& comment) {
    // A comment that answers no other one has either no parent or "root".
    const std::string_view parent = text_at(comment, {"parent"});
    return JsonValue::Object{{"text", truncate_chars(text_at(comment, {"text"}), max_comment_chars)},
                             {"likes", whole_at(comment, {"like_count"})},
                             {"reply", !parent.empty() && parent != "root"},
                             {"owner", flag_at(comment, {"author_is_uploader"})},
                             {"hearted", flag_at(comment, {"is_favorited"})},
                             {"pinned", flag_at(comment, {"is_pinned"})},
                             {"at", whole_at(comment, {"timestamp"})}};
}

// The owner's comments aren't opinions of viewers, but replies to them are worth reading.
bool is_asked_about(const JsonValue& comment) {
    return !flag_at(comment, {"owner"}) || flag_at(comment, {"reply"});
}

std::string comment_line(const JsonValue& comment) {
    const auto mark = [&](const char* name, const char* text) {
        return flag_at(comment, {name}) ? text : "";
    };
    std::string text(text_at(comment, {"text"}));
    // Each comment must stay on one line, as a line break separates it from the next.
    std::ranges::replace(text, '\n', ' ');
    return fill("[공감 {}{}{}{}] {}\n", whole_at(comment, {"likes"}), mark("reply", " · 답글"),
                mark("owner", " · 채널 주인"), mark("hearted", " · 채널 주인이 하트"), text);
}

}  // namespace

JsonValue::Array read_comments(const JsonValue& info) {
    JsonValue::Array comments;
    for (const JsonValue& comment : list_at(info, {"comments"})) comments.push_back(comment_entry(comment));
    // Stable, so comments with equally many likes keep the site's order.
    std::ranges::stable_sort(comments, std::greater(),
                             [](const JsonValue& comment) { return whole_at(comment, {"likes"}); });
    return comments;
}

std::string comment_lines(const JsonValue::Array& comments) {
    std::string lines;
    int viewers = 0;
    bool is_full = false;
    for (const JsonValue& comment : comments) {
        if (!is_asked_about(comment)) continue;
        // Counts comments, not people, and goes on after the text is full. Replies by the owner
        // are shown but not counted.
        viewers += !flag_at(comment, {"owner"});
        const std::string line = comment_line(comment);
        // Once set, this stays set: a short comment further down can't slip in after a longer,
        // more popular one was left out.
        is_full |= lines.size() + line.size() > max_question_bytes;
        if (!is_full) lines += line;
    }
    return viewers < least_viewers ? "" : lines;
}

AgentAnswer sum_up_comments(const AiClient& client, const VideoFacts& video, std::string_view lines) {
    return ask_step(client, comments_step,
                    {fill(comments_step.text(), video.title, text_at(video.dataset, {"summary"}), lines)});
}

AgentAnswer judge_advertisement(const AiClient& client, const VideoFacts& video) {
    std::string lines;
    const JsonValue::Array& facts = list_at(video.dataset, {"facts"});
    for (size_t i = 0; i < std::min(facts.size(), max_facts); ++i) {
        // The break goes before each fact but the first, so the list doesn't end with an empty
        // line.
        lines += fill("{}- {}: {}", i ? "\n" : "", text_at(facts[i], {"about"}), text_at(facts[i], {"text"}));
    }
    return ask_step(
        client, ad_step,
        {fill(ad_step.text(), video.title, video.channel, text_at(video.dataset, {"summary"}), lines)});
}

}  // namespace app
