/*
 * Turns shape parts into draw items once their artboards are rendered, by putting the real pixels
 * over the blank pictures kept under the same IDs.
 */
#include "stage-engine/scene/drawing/composition.h"

#include "stage-engine/scene/drawing/drawing.h"
#include "stage-shape/geometry.h"

namespace stage {

Result<DrawList, EngineError> compose_draw_list(const Composition& composition,
                                                std::span<const RenderedArtboard> artboards) {
    PartResources resources = composition.resources;
    for (const RenderedArtboard& shown : artboards)
        resources.pictures.insert_or_assign(shown.id, ShapePicture{shown.pixels, shown.width, shown.height});
    DrawList items = TRY(shape_parts_to_draw_list(resources, composition.parts));
    // Moves the layer's point at origin to pixel (0, 0).
    transform_items(items, Affine::translate(-composition.origin));
    return items;
}

}  // namespace stage
