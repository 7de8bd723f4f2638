/*
 * Checks lookups by ID in a small document with repeated IDs, and equality of artboards whose
 * layers are different objects.
 */
#include "stage-doc/records/find.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

Part part(std::string id, std::vector<Part> children = {}) {
    Part part;
    part.id = std::move(id);
    part.children = std::move(children);
    return part;
}

TEST(Find, PartsInTheOrderOfLists) {
    auto layer = std::make_shared<DocLayer>();
    layer->id = "a";
    // Shapes is filled first, but the map puts Effects before it, so the search for "x" must end
    // in the list filled second.
    layer->parts[PartList::Shapes] = {part("x"), part("group", {part("y", {part("deep")}), part("a")})};
    layer->parts[PartList::Effects] = {part("fx", {part("x")})};
    DocArtboard artboard;
    // An empty layer here and an empty artboard below come first, so both expected indexes are 1
    // and differ from the default 0.
    artboard.layers = {std::make_shared<DocLayer>(), layer};
    std::vector<DocArtboard> artboards = {DocArtboard(), artboard};

    EXPECT_EQ(locate_part(artboards, "x"), (PartLocation{{0, 0}, 1, 1, PartList::Effects}));
    PartLocation deep = {{1, 0, 0}, 1, 1, PartList::Shapes};
    EXPECT_EQ(locate_part(artboards, "deep"), deep);
    EXPECT_EQ(find_part(artboards, "deep")->id, "deep");
    EXPECT_EQ(parent_part_location(deep), locate_part(artboards, "y"));
    EXPECT_EQ(parent_part_location(*locate_part(artboards, "group")), std::nullopt);
    // A layer and a part may have the same ID.
    EXPECT_EQ(find_doc_layer(artboards, "a"), layer.get());
    EXPECT_EQ(find_part(artboards, "a")->id, "a");
    EXPECT_EQ(find_part(artboards, "none"), nullptr);
    EXPECT_EQ(find_doc_layer({}, "a"), nullptr);
}

TEST(Records, EqualByContent) {
    DocArtboard a, b;
    auto layer = std::make_shared<DocLayer>();
    a.layers = {layer};
    b.layers = {std::make_shared<DocLayer>(*layer)};
    EXPECT_EQ(a, b);
    layer = std::make_shared<DocLayer>(*layer);
    // -0.0 == 0.0, so the layers still count as equal.
    layer->range.start = -0.0;
    b.layers = {layer};
    EXPECT_EQ(a, b);
    layer = std::make_shared<DocLayer>(*layer);
    // Naming the list is enough to create it empty, and an empty list counts as a difference.
    layer->parts[PartList::Masks];
    b.layers = {layer};
    EXPECT_NE(a, b);
}

}  // namespace
}  // namespace stage
