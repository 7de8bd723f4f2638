// Shape parts that show artboards: these are rendered first, and only then can the parts be drawn.
#pragma once

#include <map>

#include "base/result.h"
#include "stage-engine/scene/node.h"
#include "stage-shape/resources.h"

namespace stage {

struct EngineError;

struct Composition {
    std::vector<PartNode> parts;
    PartResources resources;                           // with blank pictures for the artboards
    std::map<std::string, ContentPtr> artboards = {};  // by id, each to be rendered at its own size
    Point origin = {};                                 // of the content in the layer
};

// An artboard's picture in premultiplied 8-bit sRGB, without padding between its rows.
struct RenderedArtboard {
    std::string id;
    SharedBytes pixels;
    uint32_t width = 0, height = 0;
};

// In the pixels of the content.
Result<DrawList, EngineError> compose_draw_list(const Composition& composition,
                                                std::span<const RenderedArtboard> artboards);

}  // namespace stage
