// Shape parts that show artboards. These are rendered first, and only then can the parts be drawn.
#pragma once

#include <map>

#include "base/result.h"
#include "stage-engine/scene/node.h"
#include "stage-shape/resources.h"

namespace stage {

struct EngineError;

struct Composition {
    std::vector<PartNode> parts;
    PartResources resources;                           // with blank pictures in place of the artboards
    std::map<std::string, ContentPtr> artboards = {};  // by ID; each is rendered at its own size
    Point origin = {};                                 // where the content is within the layer
};

// The picture of an artboard in premultiplied 8-bit sRGB, without padding between rows.
struct RenderedArtboard {
    std::string id;
    SharedBytes pixels;
    uint32_t width = 0, height = 0;
};

// In the pixels of the content.
Result<DrawList, EngineError> compose_draw_list(const Composition& composition,
                                                std::span<const RenderedArtboard> artboards);

}  // namespace stage
