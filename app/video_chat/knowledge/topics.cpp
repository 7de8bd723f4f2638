/*
 * Asks a model to sort a server's chunks into topics and to list names to hide, then checks the
 * answer. The prompt numbers the chunks by their index in the material, and topics refer to them
 * by these numbers, so the chunks must keep their order in between. The model's names are checked
 * against the texts and the dictionary, while those derived from the channels are taken without
 * this check.
 */
#include "video_chat/knowledge/topics.h"

#include <algorithm>
#include <unordered_set>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_chat/knowledge/note.h"
#include "video_chat/reply/terms.h"
#include "video_store/dictionary.h"
#include "video_text/clean_rules.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_topics = 30, most_names = 2000;
constexpr size_t least_left_over = 5;  // enough texts for a separate topic

std::string with_label(const KnowledgeChunk& chunk, std::string_view text) {
    return chunk.label.empty() ? std::string(text) : fill("{}: {}", chunk.label, text);
}

KnowledgeTopic read_topic(const JsonValue& entry, size_t chunk_count) {
    KnowledgeTopic topic = {
        std::string(truncate_chars(trim_white_space(text_at(entry, {"title"})), 80)),
        std::string(truncate_chars(trim_white_space(text_at(entry, {"about"})), 300)),
        {},
    };
    // Numbers that don't exist or have another type are dropped. With 10 chunks, [3, 1, 3, 99]
    // becomes [1, 3].
    for (const JsonValue& number : list_at(entry, {"chunks"})) {
        const auto* chunk = number.get<uint64_t>();
        if (chunk && *chunk < chunk_count) topic.chunks.push_back(*chunk);
    }
    // Unique removes only neighbours, so the list is sorted first.
    std::ranges::sort(topic.chunks);
    const auto again = std::ranges::unique(topic.chunks);
    topic.chunks.erase(again.begin(), again.end());
    return topic;
}

// Decides whether something that a model takes for a name may be hidden. It would never appear anywhere
// again, so terms of the subject must not be hidden by mistake.
class NameCheck {
  public:
    NameCheck(Database& database, const ServerMaterial& material) : database_(database) {
        // The keys are made once, because many names are checked against the same texts.
        for (const KnowledgeChunk& chunk : material.chunks)
            texts_.push_back(comparison_key(with_label(chunk, chunk.text)));
    }
    VideoAnswer<bool> may_hide(const std::string& name) const {
        const std::string key = comparison_key(name);
        const auto holds = [&](const std::string& text) { return text.contains(key); };
        // An empty key is contained in every text, so it is refused separately. A name that none
        // of the texts contains is refused too.
        if (key.empty() || is_common_word(name) || std::ranges::none_of(texts_, holds)) return false;
        for (std::string_view kind : {"brand", "term"}) {
            if (TRY(find_dict_entry(database_, kind, std::span(&name, 1)))) return false;
        }
        return true;
    }

  private:
    Database& database_;
    std::vector<std::string> texts_;
};

VideoAnswer<std::vector<std::string>> collect_names(const ServerMaterial& material, const JsonValue& answer) {
    std::vector<std::string> names;
    std::unordered_set<std::string> known;
    const auto add = [&](const std::string& name) {
        const size_t length = count_chars(name);
        // The insertion comes last because it also records the name; it fails for duplicates.
        if (2 <= length && length <= 60 && names.size() < most_names && known.insert(name).second)
            names.push_back(name);
    };
    // These come first, so that the limit cuts off the model's names rather than these.
    for (const std::string& name : channel_name_variants(material.channels))
        add(std::string(trim_white_space(name)));
    Database database = TRY(open_main_db());
    const NameCheck check(database, material);
    for (const JsonValue& entry : list_at(answer, {"names"})) {
        const std::string name(trim_white_space(*entry.get<std::string>()));
        if (TRY(check.may_hide(name))) add(name);
    }
    return names;
}

}  // namespace

std::string topic_split_prompt(const ServerMaterial& material) {
    const std::string_view description = text_at(material.server, {"description"});
    std::string lines;
    for (size_t i = 0; i < material.chunks.size(); ++i) {
        const KnowledgeChunk& chunk = material.chunks[i];
        // A chunk must stay on one line, which begins with the number that the answer uses. The
        // text is cut to 70 characters, label included.
        lines += fill("{}{}|{}|{}", i ? "\n" : "", i, chunk.kind,
                      truncate_chars(with_label(chunk, one_line(chunk.text)), 70));
    }
    return fill(topics_step.text(), text_at(material.server, {"name"}),
                description.empty() ? "" : fill(" ({})", description),
                material.channels.empty() ? "모름" : join(material.channels, ", "), lines);
}

std::vector<KnowledgeTopic> read_topics(const JsonValue& answer, size_t chunk_count) {
    std::vector<KnowledgeTopic> topics;
    std::vector<bool> is_used(chunk_count);
    const JsonValue::Array& entries = list_at(answer, {"topics"});
    for (size_t i = 0; i < std::min(entries.size(), most_topics); ++i) {
        KnowledgeTopic topic = read_topic(entries[i], chunk_count);
        // Skipped before its chunks are marked, so that they can still go to the leftover topic.
        if (topic.title.empty() || topic.chunks.empty()) continue;
        for (size_t chunk : topic.chunks) is_used[chunk] = true;
        topics.push_back(std::move(topic));
    }
    // Without topics there is no leftover topic either, so that split_into_topics fails instead of
    // returning a single catch-all.
    if (topics.empty()) return topics;
    KnowledgeTopic rest{"그 밖에 아는 것", "다른 주제에 들지 않은 내용", {}};
    for (size_t chunk = 0; chunk < chunk_count; ++chunk) {
        if (!is_used[chunk]) rest.chunks.push_back(chunk);
    }
    // If the topics use 8 of 12 chunks, the 4 left over are dropped; if they use 7, the other 5
    // form a topic. It can come on top of the 30.
    if (rest.chunks.size() >= least_left_over) topics.push_back(std::move(rest));
    return topics;
}

VideoAnswer<TopicSplit> split_into_topics(const AiClient& client, const ServerMaterial& material) {
    const JsonValue answer = TRY(ask_step(client, topics_step, {.prompt = topic_split_prompt(material)}));
    std::vector<KnowledgeTopic> topics = read_topics(answer, material.chunks.size());
    if (topics.empty()) return fail(std::string("주제를 나누지 못했어요. 다시 해 주세요"));
    std::vector<std::string> names = TRY(collect_names(material, answer));
    return TopicSplit{std::move(topics), std::move(names)};
}

}  // namespace app
