/*
 * Asks a model two things: to rewrite a dataset's title, summary and category while naming facts
 * to drop, and to mark transcript lines that can be skipped. Both questions number their entries
 * from 0, and the answers refer to those numbers. Numbers that don't fit the input are ignored, so
 * callers can use the results as indexes. A failed question ends either function with its error.
 */
#include "video_steps/polish.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_store/domains.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t lines_at_once = 400;
// These are kinds of broadcasts, not subjects.
constexpr std::string_view broadcast_categories[] = {"제품 리뷰", "기타 › 브랜드·매장 소개",
                                                     "기타 › 하울·리뷰"};

// Limits the category in the answer to those of this domain, by writing them as the enum of the
// step's own schema. The pointers are used unchecked, so that schema must have properties with a
// category object in it.
JsonValue schema_of(const VideoDomain& domain) {
    JsonValue::Array categories;
    for (std::string_view category : domain.categories) {
        if (std::ranges::find(broadcast_categories, category) == std::end(broadcast_categories))
            categories.push_back(category);
    }
    JsonValue schema = parse_json(final_step.schema()).value();
    auto& members = *schema.get<JsonValue::Object>()->get("properties")->get<JsonValue::Object>();
    (*members["category"].get<JsonValue::Object>())["enum"] = std::move(categories);
    return schema;
}

std::string trimmed_text(const JsonValue& answer, std::string_view key) {
    return std::string(trim_white_space(text_at(answer, {key})));
}

}  // namespace

VideoAnswer<PolishedDataset> polish_dataset(const AiClient& client, std::string_view domain,
                                            const JsonValue& dataset) {
    const JsonValue::Array& facts = list_at(dataset, {"facts"});
    std::string lines;
    for (size_t i = 0; i < facts.size(); ++i) {
        if (i > 0) lines += '\n';
        // The number is the fact's index, and the answer's drop list refers to it.
        lines += fill("{}. {}: {}", i, text_at(facts[i], {"about"}), text_at(facts[i], {"text"}));
    }
    const JsonValue answer = TRY(ask_step(client, final_step,
                                          {.prompt = fill(final_step.text(), text_at(dataset, {"category"}),
                                                          text_at(dataset, {"summary"}), lines),
                                           .schema = schema_of(knowledge_domain(domain))}));
    PolishedDataset polished{trimmed_text(answer, "title"),
                             trimmed_text(answer, "summary"),
                             std::string(text_at(answer, {"category"})),
                             {}};
    for (const JsonValue& number : list_at(answer, {"drop"})) {
        const auto* fact = number.get<uint64_t>();
        // The pointer is null for anything but a whole number that isn't negative. With 5 facts, 4
        // is kept and 5 is ignored.
        if (fact && *fact < facts.size()) polished.dropped.push_back(*fact);
    }
    return polished;
}

VideoAnswer<std::vector<SkipRange>> find_useless_lines(const AiClient& client, std::string_view category,
                                                       std::span<const TranscriptLine> lines) {
    std::vector<SkipRange> ranges;
    for (size_t first = 0; first < lines.size(); first += lines_at_once) {
        const size_t end = std::min(first + lines_at_once, lines.size());
        std::string text;
        // Numbers count through the whole transcript, not from the start of the slice, so ranges
        // need no conversion.
        for (size_t i = first; i < end; ++i) text += fill("[{}] {}\n", i, lines[i].text);
        // The qualified name keeps out std::fill, which argument-dependent lookup would also find
        // for std::string_view arguments.
        const JsonValue answer =
            TRY(ask_step(client, marks_step,
                         {.prompt = stage::fill(marks_step.text(), category, truncate_chars(text, 60'000)),
                          .label = fill(marks_step.label, first + 1, end)}));
        for (const JsonValue& range : list_at(answer, {"skip"})) {
            const auto* from = json_at<uint64_t>(range, {"from"});
            const auto* to = json_at<uint64_t>(range, {"to"});
            // Compares with the whole transcript, so a range may reach beyond the slice that was
            // asked about. Both ends are included, which is why the last one must be below the
            // size.
            if (from && to && *from <= *to && *to < lines.size())
                ranges.push_back({*from, *to, std::string(text_at(range, {"why"}))});
        }
    }
    // Orders by first line, then last line, then reason. Equal or overlapping ranges from
    // different slices stay separate.
    std::ranges::sort(ranges);
    return ranges;
}

}  // namespace app
