/*
 * Walks through a JSON document and collects excerpts of texts that mention the video site, a
 * broadcast or a hidden name. Each text is searched once for each of the three kinds, and only the
 * first match of a kind is reported. A LeakSearch carries the filter, the excerpts seen so far and
 * the results through the recursion. Names of members appear in paths but aren't searched
 * themselves.
 */
#include "video_text/leaks.h"

#include <unordered_set>

#include "base/message.h"
#include "base/text/unicode.h"
#include "video_text/pattern.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_leaks = 60;

struct LeakSearch {
    const HiddenNameFilter& names;
    // Holds kind and excerpt without the path, so the same words in another place of the document
    // aren't reported again.
    std::unordered_set<std::string> reported;
    std::vector<DatasetLeak> leaks;
};

const TextPattern& site_addresses() {
    // The optional dot covers the short and the long form of the host. The last set of characters
    // then takes in the rest of the address.
    static const TextPattern& pattern =
        *new TextPattern(R"((?:[a-z\d-]+\.)*(?:youtu\.?be|ytimg\.com)[a-z\d./?=&_-]*)", TextPattern::AnyCase);
    return pattern;
}
const TextPattern& leak_words() {
    // "댓글 12개 · " is passed over, but "댓글 12개" without the dot after it is reported.
    static const TextPattern& pattern = *new TextPattern(
        "유튜브|유튜버|구독자|구독과|좋아요와|이 영상|영상에서|영상 속|채널에서|진행자|시청자|"
        "댓글(?! \\d+개 · )");  // the number of comments is mentioned on purpose
    return pattern;
}

// Reports the words with 12 characters before them, and 40 in total.
void report(LeakSearch& search, std::string_view kind, const std::string& path, std::string_view text,
            std::optional<std::string_view> words) {
    if (!words) return;
    // Works only because `words` is a view into `text`, not a copy.
    const size_t at = size_t(words->data() - text.data());
    size_t start = at;
    // Bytes of the form 10xxxxxx continue a character and aren't counted. The loop stops on the
    // first byte of a character, so the excerpt never begins inside one.
    for (int chars = 0; start > 0 && chars < 12;) chars += (text[--start] & 0xc0) != 0x80;
    const std::string_view excerpt = truncate_chars(text.substr(start), 40);
    if (!search.reported.insert(fill("{}|{}", kind, excerpt)).second) return;
    if (search.leaks.size() == max_leaks) return;
    // The excerpt may end within a long match. With 12 characters before it, 28 are left, and
    // `found` is then cut to those.
    const std::string_view rest = excerpt.substr(at - start), found = rest.substr(0, words->size());
    search.leaks.push_back({std::string(kind), path, std::string(excerpt.substr(0, at - start)),
                            std::string(found), std::string(rest.substr(found.size()))});
}

// Builds paths such as "items[2].name". A member at the top has no dot before it.
void search_value(LeakSearch& search, const JsonValue& value, const std::string& path) {
    if (const auto* text = value.get<std::string>()) {
        report(search, "유튜브 주소", path, *text, site_addresses().find(*text));
        report(search, "방송 말", path, *text, leak_words().find(*text));
        report(search, "채널 · 유튜버 이름", path, *text, find_hidden_name(search.names, *text));
    }
    if (const auto* members = value.get<JsonValue::Object>()) {
        for (const auto& [name, member] : *members)
            search_value(search, member, path.empty() ? std::string(name) : fill("{}.{}", path, name));
    }
    if (const auto* elements = value.get<JsonValue::Array>()) {
        for (size_t i = 0; i < elements->size(); ++i)
            search_value(search, (*elements)[i], fill("{}[{}]", path, i));
    }
}

}  // namespace

std::vector<DatasetLeak> find_dataset_leaks(const JsonValue& document, const HiddenNameFilter& hidden_names) {
    LeakSearch search{.names = hidden_names, .reported = {}, .leaks = {}};
    search_value(search, document, "");
    return std::move(search.leaks);
}

}  // namespace app
