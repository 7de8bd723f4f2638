/*
 * Filters a video's facts by a fixed list of Korean sales words, and derives the spellings under
 * which a channel may be mentioned. A fact is dropped if `final.drop_facts` lists its position or
 * if its text or subject contains such a word. The spellings come from cutting strings alone and
 * don't depend on the facts. The patterns are built on first use and never freed.
 */
#include "video_text/clean_rules.h"

#include <algorithm>
#include <unordered_set>

#include "base/json/member.h"
#include "base/text/unicode.h"
#include "video_text/pattern.h"

namespace app {

using namespace stage;

bool carries_promotion_words(std::string_view text) {
    static const TextPattern& promotion_words_pattern = *new TextPattern(
        R"(할인|블랙프라이데이|블프|기획전|쿠폰|프로모션|특가|품절|재입고|무료 ?배송|사은품|구매 ?링크|)"
        R"(단독 ?(판매|입점)|출시 ?기념|얼리버드|예약 ?판매|\d+ ?팩 ?(상품|구성|세트)|선착순|당첨|증정)");
    return promotion_words_pattern.find(text).has_value();
}

std::vector<KeptFact> kept_dataset_facts(const JsonValue& data) {
    std::unordered_set<uint64_t> dropped;
    for (const JsonValue& number : list_at(data, {"final", "drop_facts"})) {
        // Entries of another type, such as a string, are ignored.
        if (const auto* whole = number.get<uint64_t>()) dropped.insert(*whole);
    }
    std::vector<KeptFact> kept;
    const JsonValue::Array& facts = list_at(data, {"dataset", "facts"});
    for (size_t number = 0; number < facts.size(); ++number) {
        const JsonValue& fact = facts[number];
        if (dropped.contains(number) || carries_promotion_words(text_at(fact, {"text"})) ||
            carries_promotion_words(text_at(fact, {"about"})))
            continue;
        // Keeps the original position: if fact 1 of three is dropped, the others remain 0 and 2,
        // which is how `drop_facts` counts them.
        kept.push_back({number, &fact});
    }
    return kept;
}

std::vector<std::string> channel_name_variants(const std::vector<std::string>& names,
                                               const std::vector<std::string>& handles) {
    static const TextPattern& bracket_tail = *new TextPattern(R"(\s*[\[(（【][^\n]*\z)");
    static const TextPattern& suffix_word =
        *new TextPattern(R"([\s_.-]*(티비|tv|채널|official|오피셜|유튜브)\z)", TextPattern::AnyCase);
    std::vector<std::string> variants;
    std::unordered_set<std::string> known;
    const auto add = [&](std::string_view variant) {
        variant = trim_white_space(variant);
        // The length is tested first, so a name that is nothing but a bracket ends here as an
        // empty rest. A name without brackets arrives twice and is added once.
        if (count_chars(variant) < 2 || !known.emplace(variant).second) return;
        variants.emplace_back(variant);
    };
    for (const std::string& name : names) {
        const std::string_view trimmed = trim_white_space(name);
        add(trimmed);
        add(bracket_tail.remove_from(trimmed));
    }
    for (const std::string& handle : handles) {
        std::string_view rest = trim_white_space(handle);
        while (rest.starts_with('@')) rest.remove_prefix(1);
        add(rest);
        // "@stylelab_TV" gives "stylelab_TV" above and "stylelab" here, since the pattern also
        // takes the separator before the word.
        add(suffix_word.remove_from(rest));
    }
    return variants;
}

}  // namespace app
