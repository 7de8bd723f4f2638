/*
 * Asks a model which brands and terms a video mentions, and stores them in the dictionary with a
 * link to the video's job. The prompt combines the video's own texts, the products already found
 * in its moments and the names the dictionary knows. The answer comes in two lists: new or updated
 * entries are written, while known ones are only looked up and linked. Terms related to the
 * written entries then get their own explanations, and a failure there is only logged, so the
 * count of linked entries is still returned.
 */
#include "video_steps/products/terms.h"

#include <cstdio>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_steps/products/related_terms.h"
#include "video_store/dictionary.h"

namespace app {

using namespace stage;

namespace {

constexpr int64_t most_hints = 400;

// Without a brand and a name, the pattern leaves a single space, which the white space check
// drops. With only one of them, trimming removes the spare space.
std::string found_products(const JsonValue& job) {
    std::vector<std::string> products;
    for (const JsonValue& moment : list_at(job, {"moments"})) {
        for (const JsonValue& item : list_at(moment, {"items"})) {
            const std::string product = fill("{} {}", text_at(item, {"brand"}), text_at(item, {"name"}));
            if (!is_all_white_space(product)) products.emplace_back(trim_white_space(product));
        }
    }
    return join(products);
}

// The names are only hints for the prompt, so a database that can't be opened or read gives an
// empty list instead of stopping the step.
std::vector<std::string> known_names() {
    const std::vector<std::string> none;
    auto database = open_main_db();
    return database ? load_dictionary_names(*database, most_hints).value_or(none) : none;
}

std::string terms_prompt(const LearnedVideo& video) {
    std::string speech;
    for (const TranscriptLine& line : video.lines) speech += line.text + "\n";
    // Each text has its own limit, so a long transcript can't crowd out the others. The order must
    // match the placeholders in the prompt.
    return stage::fill(terms_step.text(), dict_entry_rules(), video.title(),
                       truncate_chars(text_at(video.job, {"description"}), 3000),
                       truncate_chars(found_products(video.job), 3000),
                       truncate_chars(join(known_names()), 8000), truncate_chars(speech, 40'000));
}

struct HeardTerms {
    size_t count = 0;
    std::vector<RelatedTerms> related;
};
VideoAnswer<HeardTerms> store_heard(const std::string& job, const JsonValue& answer) {
    Database database = TRY(open_main_db());
    const auto now = int64_t(unix_time_ms());
    HeardTerms heard;
    for (const JsonValue& entry : list_at(answer, {"entries"})) {
        const auto id = upsert_dict_entry(database, entry, now);
        if (!id) continue;
        TRY(upsert_video_term(database, job, *id, texts_at(entry, {"said"})));
        heard.related.push_back({*id, texts_at(entry, {"related"})});
        ++heard.count;
    }
    for (const JsonValue& known : list_at(answer, {"known"})) {
        const std::string name(text_at(known, {"name"}));
        // The model may call a name known that the dictionary lacks, so a failed match is skipped,
        // while a database error ends the function.
        const auto id = TRY(find_dict_entry(database, text_at(known, {"kind"}), {&name, 1}));
        if (!id) continue;
        TRY(upsert_video_term(database, job, *id, texts_at(known, {"said"})));
        ++heard.count;
    }
    return heard;
}

}  // namespace

VideoAnswer<size_t> extract_brand_terms(const AiClient& client, const std::string& job,
                                        const LearnedVideo& video) {
    const JsonValue answer = TRY(ask_step(client, terms_step, {terms_prompt(video)}));
    // The database is local to store_heard, so its connection is gone before the next call, which
    // gets the client again.
    HeardTerms heard = TRY(store_heard(job, answer));
    const auto explained = explain_related_terms(client, std::move(heard.related));
    if (!explained) std::fputs(fill("연결된 말 풀이 실패: {}\n", explained.error()).c_str(), stderr);
    return heard.count;
}

}  // namespace app
