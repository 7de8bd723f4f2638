// What of a video's facts is knowledge, and by which names a channel is known.
#pragma once

#include "base/json/value.h"

namespace app {

// Sales, coupons and the like.
bool carries_promotion_words(std::string_view text);

struct KeptFact {
    size_t number = 0;  // its place among all facts
    const stage::JsonValue* fact = nullptr;
};
// Those of `data` that the last clean-up didn't drop and that sell nothing. They live as long as `data`.
std::vector<KeptFact> kept_dataset_facts(const stage::JsonValue& data);

// Each name as it is and without what stands in brackets behind it; each handle without "@", and without a
// word such as "TV" at its end. None has fewer than two characters.
std::vector<std::string> channel_name_variants(const std::vector<std::string>& names,
                                               const std::vector<std::string>& handles = {});

}  // namespace app
