// Knowledge about things in a video: clothes, dishes, products.
#include "base/json/member.h"
#include "base/message.h"
#include "video_text/chunks.h"

namespace app {

using namespace stage;

namespace {

// Prefers what was learned later, unless it is empty.
std::string_view field_or_fallback(const JsonValue& primary, const JsonValue& fallback,
                                   std::string_view key) {
    // The view points into one of the two values, so both have to outlive the result.
    const std::string_view text = text_at(primary, {key});
    return text.empty() ? text_at(fallback, {key}) : text;
}

// Calls `text` on each element in order and puts ", " between the results. An empty list gives an
// empty text, which lets line_of drop the whole line for it.
template <class Text>
std::string join_elements(const JsonValue& list, const Text& text) {
    std::string joined;
    bool is_first = true;
    for (const JsonValue& element : list_at(list, {})) {
        // A flag marks the first element, not a test for an empty `joined`, so the texts "" and
        // "b" still give ", b".
        joined.append(is_first ? "" : ", ").append(text(element));
        is_first = false;
    }
    return joined;
}

// Returns an empty text if there is no value.
std::string line_of(std::string_view pattern, std::string_view value) {
    return value.empty() ? "" : fill(pattern, value);
}

// Merges two views of one item. Brand, name and material prefer what was learned; category, color,
// fit and details come only from `seen`; model, era, origin, description and facts only from
// `learned`. If nothing was learned, the chunk is built from `seen` alone.
void add_item(VideoChunks& chunks, std::string id, const JsonValue& seen, const JsonValue& learned) {
    const std::string_view brand = field_or_fallback(learned, seen, "brand"),
                           name = field_or_fallback(learned, seen, "name"),
                           material = field_or_fallback(learned, seen, "material");
    const std::string head =
        join_nonblank_parts({text_at(seen, {"category"}), brand, name, text_at(learned, {"model"})}, " ");
    const std::string attributes = join_nonblank_parts(
        {text_at(seen, {"color"}), material, text_at(seen, {"fit"}), text_at(seen, {"details"}),
         text_at(learned, {"era"}), text_at(learned, {"origin"})},
        " · ");
    // Brand and name serve as the title and appear again in the first line of the text, after the
    // category. Parts without a value leave no line behind.
    push_video_chunk(chunks, std::move(id), "item", join_nonblank_parts({brand, name}, " "),
                     join_nonblank_parts({head, attributes, text_at(learned, {"description"}),
                                          string_items_joined(json_at(learned, {"facts"}), " ")},
                                         "\n"));
}

// Builds one text with a line for each kind of knowledge. The labelled lines go through line_of,
// so a product with just a name and a price gets two lines: the name, then "가격: …".
void add_product(VideoChunks& chunks, std::string id, const JsonValue& product) {
    const std::string name =
        join_nonblank_parts({text_at(product, {"brand"}), text_at(product, {"name"})}, " ");
    // Specs named "A" and "B" with the values "1" and "2" become "A 1, B 2".
    const std::string specs = join_elements(json_at(product, {"specs"}), [](const JsonValue& spec) {
        return fill("{} {}", text_at(spec, {"name"}), text_at(spec, {"value"}));
    });
    push_video_chunk(
        chunks, std::move(id), "item", name,
        join_nonblank_parts(
            {join_nonblank_parts({name, text_at(product, {"model"}), text_at(product, {"kind"})}, " · "),
             line_of("출시: {}", text_at(product, {"released"})),
             line_of("가격: {}", text_at(product, {"price"})), line_of("사양: {}", specs),
             line_of("장점: {}", string_items_joined(json_at(product, {"pros"}))),
             line_of("단점: {}", string_items_joined(json_at(product, {"cons"}))),
             text_at(product, {"verdict"})},
            "\n"));
}

}  // namespace

// Walks through the job's moments and their items and pairs each item with what `data` holds about
// it. The pairing is by position: item 0 of moment 1 has the id "m1i0", which is both the key
// under "items" in `data` and the id of the chunk. Inserting or removing a moment or an item
// therefore shifts the keys behind it.
void add_item_chunks(VideoChunks& chunks, const JsonValue& job, const JsonValue& data) {
    const JsonValue::Array& moments = list_at(job, {"moments"});
    for (size_t m = 0; m < moments.size(); ++m) {
        const JsonValue::Array& items = list_at(moments[m], {"items"});
        for (size_t i = 0; i < items.size(); ++i) {
            std::string id = fill("m{}i{}", m, i);
            // This lookup must stay ahead of the next line, which moves the id away.
            const JsonValue& learned = json_at(data, {"items", id});
            add_item(chunks, std::move(id), items[i], learned);
        }
    }
}

// Adds one chunk for the whole dish, one for each step and, if there are any, one for the tips.
void add_recipe_chunks(VideoChunks& chunks, const JsonValue& data) {
    const JsonValue& recipe = json_at(data, {"recipe"});
    // Without this check, a video with no recipe would still get a chunk with the bare label for
    // ingredients, as that line is filled in without line_of.
    if (!recipe.get<JsonValue::Object>()) return;
    const std::string_view dish = text_at(recipe, {"dish"});
    const std::string ingredients =
        join_elements(json_at(recipe, {"ingredients"}), [](const JsonValue& ingredient) {
            return join_nonblank_parts({text_at(ingredient, {"name"}), text_at(ingredient, {"amount"})}, " ");
        });
    push_video_chunk(
        chunks, "recipe", "recipe", dish,
        join_nonblank_parts({dish, text_at(recipe, {"summary"}), fill("재료: {}", ingredients),
                             line_of("도구: {}", string_items_joined(json_at(recipe, {"tools"})))},
                            "\n"));
    const JsonValue::Array& steps = list_at(recipe, {"steps"});
    for (size_t k = 0; k < steps.size(); ++k) {
        // Ids count from 0 and labels from 1, so the first step has the id "s0" and the label "…
        // 1단계". The label also opens the text, so a step names its dish even when it is read
        // alone.
        const std::string label = fill("{} {}단계", dish, k + 1);
        push_video_chunk(
            chunks, fill("s{}", k), "step", label,
            join_nonblank_parts({label + ":", text_at(steps[k], {"text"}), text_at(steps[k], {"tip"})}, " "));
    }
    const std::string tips = string_items_joined(json_at(recipe, {"tips"}), " ");
    // The check is on the tips themselves, since the text below starts with the dish and a label
    // and would not be empty without them.
    if (tips.empty()) return;
    push_video_chunk(chunks, "tips", "fact", fill("{} 팁", dish), fill("{} 팁: {}", dish, tips));
}

// Products, comparisons and tips get ids with the prefixes "p", "c" and "ttips". The last differs
// from the "tips" of add_recipe_chunks, so a video with both a recipe and products has no two
// chunks of that id.
void add_product_chunks(VideoChunks& chunks, const JsonValue& data) {
    const JsonValue& tech = json_at(data, {"tech"});
    const JsonValue::Array& products = list_at(tech, {"products"});
    for (size_t n = 0; n < products.size(); ++n) add_product(chunks, fill("p{}", n), products[n]);
    const JsonValue::Array& comparisons = list_at(tech, {"comparisons"});
    for (size_t c = 0; c < comparisons.size(); ++c) {
        const std::string_view point = text_at(comparisons[c], {"point"});
        push_video_chunk(chunks, fill("c{}", c), "fact", fill("비교: {}", point),
                         join_nonblank_parts({point, text_at(comparisons[c], {"result"})}, ": "));
    }
    push_video_chunk(chunks, "ttips", "fact", "팁", string_items_joined(json_at(tech, {"tips"}), " "));
}

}  // namespace app
