// Decides which of a video's facts are knowledge, and which names a channel has.
#pragma once

#include "base/json/value.h"

namespace app {

// Finds words about sales, coupons and the like.
bool carries_promotion_words(std::string_view text);

struct KeptFact {
    size_t number = 0;  // the position among all facts
    const stage::JsonValue* fact = nullptr;
};
// Returns the facts in `data` that the last clean-up kept and that don't advertise anything. They point into
// `data`.
std::vector<KeptFact> kept_dataset_facts(const stage::JsonValue& data);

// Returns each name both unchanged and without a part in brackets at its end, and each handle without "@" and
// without a word such as "TV" at its end. All have at least two characters.
std::vector<std::string> channel_name_variants(const std::vector<std::string>& names,
                                               const std::vector<std::string>& handles = {});

}  // namespace app
