#include "editor_sound/reuse.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode.h"
#include "files/letters.h"

namespace app {

using namespace stage;

namespace {

using Pairs = std::vector<std::pair<char32_t, char32_t>>;  // sorted, without duplicates

Pairs char_bigram_set(std::string_view text) {
    const std::string lower = lower_case(text);
    Pairs pairs;
    char32_t last = 0;
    for (size_t at = 0; at < lower.size();) {
        const char32_t c = next_char(lower, at);
        if (!is_letter(c) && !is_number(c)) continue;
        if (last) pairs.emplace_back(last, c);
        last = c;
    }
    std::ranges::sort(pairs);
    pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
    return pairs;
}

}  // namespace

double about_similarity(std::string_view a, std::string_view b) {
    const Pairs left = char_bigram_set(a), right = char_bigram_set(b);
    if (left.empty() || right.empty()) return 0;
    Pairs common;
    std::ranges::set_intersection(left, right, std::back_inserter(common));
    return 2.0 * double(common.size()) / double(left.size() + right.size());
}

bool fits_length(std::string_view kind, double seconds, std::optional<double> wanted) {
    if (!wanted) return true;
    return kind == "bgm" ? seconds >= *wanted - 0.5 : std::abs(seconds - *wanted) <= 0.5;
}

SoundAnswer<std::optional<SoundEntry>> find_reusable_sound(Database& database, const std::string& key,
                                                           const CheckedAsk& ask) {
    if (auto same = TRY(get_sound_entry(database, key))) return same;
    if (ask.kind == "voice" || ask.fresh) return std::nullopt;
    std::optional<SoundEntry> best;
    double best_score = 0.85;  // below this, the words describe a different sound
    for (SoundEntry& entry :
         TRY(find_sound_entries(database, "WHERE kind = ?1 AND source = 'elevenlabs'", {ask.kind}))) {
        if (!fits_length(ask.kind, entry.seconds, ask.seconds)) continue;
        const double score = about_similarity(entry.about, ask.text);
        if (score >= best_score) best_score = score, best = std::move(entry);
    }
    return best;
}

}  // namespace app
