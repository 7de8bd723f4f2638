// Checks products on the web, and describes them by their photos.
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_steps/products/products.h"
#include "video_store/dictionary.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_products = 15;
constexpr size_t max_look = 200;  // characters

double confidence(const JsonValue& item) {
    return json_at(item, {"confidence"}).number().value_or(0);
}

// An item without a confidence never wins, and one with a confidence beats one without. Equal
// values return false, so the item seen first stays.
bool is_surer(const JsonValue& item, const JsonValue& than) {
    const auto sure = json_at(item, {"confidence"}).number(), other = json_at(than, {"confidence"}).number();
    return sure && (!other || *other < *sure);
}

// A known brand counts more than any certainty.
double score(const ProductGroup& group) {
    // With a brand, a confidence of 0.2 scores 1.2 and ranks above 0.9 without a brand. This order
    // relies on confidences between 0 and 1.
    return (text_at(group.item, {"brand"}).empty() ? 0 : 1) + confidence(group.item);
}

// The number in brackets is the index of the group. The model repeats it as "n", which is how its
// answer finds the way back to the group.
std::string format_product_line(size_t n, const ProductGroup& group) {
    const auto text = [&](std::string_view name) { return text_at(group.item, {name}); };
    return fill("[{}] 종류: {} · 브랜드: {} · 이름: {} · 색: {} · 소재: {} · 디테일: {} · 그 장면의 말: {}\n",
                n, text("category"), text("brand"), text("name"), text("color"), text("material"),
                text("details"), truncate_chars(group.said, 400));
}

// Passes on the entries whose number is one of the `count` things.
template <class Use>
void for_each_numbered(const JsonValue& answer, size_t count, const Use& use) {
    for (const JsonValue& entry : list_at(answer, {"items"})) {
        const auto* n = json_at<uint64_t>(entry, {"n"});
        // The number comes from the model, so an entry is skipped if it is missing, has another
        // type or is too large. Callers can therefore use it as an index without checking again.
        if (n && *n < count) use(size_t(*n), entry);
    }
}

}  // namespace

// Merges sightings of the same product across frames into one group, and returns the best groups
// first.
std::vector<ProductGroup> group_items_by_product(std::span<const ItemFrame> items) {
    std::vector<ProductGroup> groups;
    for (const ItemFrame& found : items) {
        std::string key =
            comparison_key(fill("{}{}", text_at(found.item, {"brand"}), text_at(found.item, {"name"})));
        // Items with an empty key would otherwise all land in one group, though they have nothing
        // in common.
        if (key.empty()) continue;
        const auto group = std::ranges::find(groups, key, &ProductGroup::key);
        if (group == groups.end()) {
            groups.push_back({std::move(key), {found.key}, found.item, found.said});
            continue;
        }
        group->item_keys.push_back(found.key);
        // A surer sighting replaces the description of the product, but the key and the spoken
        // text stay those of the first sighting.
        if (is_surer(found.item, group->item)) group->item = found.item;
    }
    // Groups with equal scores keep the order in which they were first seen. Sorting must come
    // before the cut below, so that it drops the lowest scores.
    std::ranges::stable_sort(groups, std::greater(), score);
    if (groups.size() > most_products) groups.resize(most_products);
    return groups;
}

VideoAnswer<VerifiedProducts> verify_products_on_web(const AiClient& client, std::string_view title,
                                                     std::span<const ProductGroup> groups) {
    VerifiedProducts products;
    // Without groups there is nothing to ask, so no model call is made.
    if (groups.empty()) return products;
    std::string lines;
    for (size_t n = 0; n < groups.size(); ++n) lines += format_product_line(n, groups[n]);
    const JsonValue answer = TRY(ask_step(client, verify_step,
                                          {.prompt = stage::fill(verify_step.text(), title, lines),
                                           .label = fill(verify_step.label, groups.size())}));
    for_each_numbered(answer, groups.size(), [&](size_t n, const JsonValue& product) {
        // Results are stored by product key, since the numbers only have meaning within this
        // prompt. If the model repeats a number, the last entry wins.
        products.insert_or_assign(groups[n].key, product);
    });
    return products;
}

VideoAnswer<LookAnswer> describe_looks(const AiClient& client, std::span<const LookCandidate> products) {
    std::vector<ReferenceImage> photos;
    std::string lines;
    for (const LookCandidate& product : products) {
        // Each product adds exactly one photo, so this number is at once the index of the photo,
        // the number in the prompt line and the index in `products`. Skipping a product here would
        // break the lookup by number below.
        const size_t n = photos.size();
        const std::string material = product.material.empty() ? "" : fill(" (소재: {})", product.material);
        lines += fill("[{}] {} {}{} — 사진: 상품 {}\n", n, product.brand, product.name, material, n);
        photos.push_back({fill("상품 {}", n), product.image});
    }
    const JsonValue answer = TRY(ask_step(client, look_step,
                                          {.prompt = fill(look_step.text(), lines),
                                           .pictures = std::move(photos),
                                           .label = fill(look_step.label, products.size())}));
    LookAnswer described;
    for_each_numbered(answer, products.size(), [&](size_t n, const JsonValue& entry) {
        const std::string_view look = truncate_chars(trim_white_space(text_at(entry, {"look"})), max_look);
        described.empty += look.empty();
        // An empty look is stored as no_look, which keeps it apart from a product that the answer
        // didn't mention and that gets no record at all.
        described.looks.insert_or_assign(products[n].key, look.empty() ? no_look : look);
    });
    return described;
}

}  // namespace app
