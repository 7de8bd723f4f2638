#include "video_text/leaks.h"

#include <algorithm>
#include <unordered_set>

#include "base/message.h"
#include "base/text/unicode.h"
#include "video_text/pattern.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_warnings = 60;

struct LeakSearch {
    const HiddenNameFilter& names;
    std::unordered_set<std::string> reported;
    std::vector<std::string> warnings;
};

const TextPattern& site_addresses() {
    static const TextPattern& pattern = *new TextPattern(R"(youtu\.?be|ytimg\.com)", TextPattern::AnyCase);
    return pattern;
}
const TextPattern& leak_words() {
    static const TextPattern& pattern = *new TextPattern(
        "유튜브|유튜버|구독자|구독과|좋아요와|이 영상|영상에서|영상 속|채널에서|진행자|시청자|"
        "댓글(?! \\d+개 · )");  // the number of comments is mentioned on purpose
    return pattern;
}

// Returns 40 characters, 12 of which come before the position.
std::string_view snippet_at(std::string_view text, size_t at) {
    const auto to_start = [&] {
        while (at > 0 && (text[at] & 0xc0) == 0x80) --at;
    };
    to_start();
    for (int before = 0; before < 12 && at > 0; ++before) {
        --at;
        to_start();
    }
    return truncate_chars(text.substr(at), 40);
}

void report(LeakSearch& search, std::string_view label, const std::string& path, std::string_view text,
            std::optional<size_t> place) {
    if (!place) return;
    std::string snippet(snippet_at(text, *place));
    if (!search.reported.insert(fill("{}|{}", label, snippet)).second) return;
    if (search.warnings.size() == max_warnings) return;
    std::ranges::replace(snippet, '\n', ' ');
    search.warnings.push_back(fill("{} · {}: …{}…", label, path, snippet));
}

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

std::vector<std::string> find_dataset_leaks(const JsonValue& document, const HiddenNameFilter& hidden_names) {
    LeakSearch search{.names = hidden_names, .reported = {}, .warnings = {}};
    search_value(search, document, "");
    return std::move(search.warnings);
}

}  // namespace app
