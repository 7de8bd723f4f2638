// Draws each kind of content.
#include <algorithm>

#include "base/match.h"
#include "stage-engine/render/stages.h"
#include "stage-engine/render/vector.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/drawing/composition.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/stages.h"

namespace stage {
namespace {

LayerCache& inner_cache(LayerSlot& slot) {
    if (!slot.inner) slot.inner = std::make_unique<LayerCache>();
    return *slot.inner;
}

// Draws a large still at about the size that it has on the canvas.
Result<DrawnLayer, EngineError> draw_picture(FrameRenderer& renderer, const Picture& picture,
                                             const Affine& transform) {
    // At a scale of 0.25, four pixels of the picture fall on one of the canvas, so it is reduced
    // by 4. An empty result means that the picture is used as it is.
    const Picture smaller = TRY(picture.reduced(1 / largest_scale(transform), renderer.compositor.gamma));
    if (!smaller) return DrawnLayer{picture};
    return DrawnLayer{
        .picture = smaller,
        .texel = {double(picture.width()) / smaller.width(), double(picture.height()) / smaller.height()}};
}

Result<std::vector<SceneLayer>, EngineError> scale_layers(std::vector<SceneLayer> layers, double by) {
    MovedContents moved;
    for (SceneLayer& layer : layers) TRY(transform_layer_tree(layer, Affine::scale(by, by), moved));
    return layers;
}

// Ignores the translation: a layer that only slides has the same scale.
bool has_same_scale(const Affine& a, const Affine& b) {
    return a.a == b.a && a.b == b.b && a.c == b.c && a.d == b.d;
}

// The smallest texels with which the painter can still draw all blurs.
double least_texel(const DrawList& items) {
    float sigma = 0;
    for (const DrawItem& item : items)
        if (const auto* blur = std::get_if<PushBlur>(&item)) sigma = std::max(sigma, blur->sigma);
    // Texels of side s turn a blur of sigma into sigma / s. At half the maximum, 0.5 is the
    // smallest side that stays within it. Without blurs the result is 0 and sets no limit, and it
    // never asks for texels larger than 1.
    return std::min(sigma / max_blur_sigma, 1.f);
}

// Draws the layer's own content, without masks and effects. `region` is the part that is needed. If that
// doesn't fit into a texture, it is drawn smaller. Enlarged vectors are drawn larger.
Result<DrawnLayer, EngineError> draw_content(FrameRenderer& renderer, const SceneLayer& layer,
                                             const std::optional<PixelRect>& region, uint32_t depth,
                                             LayerSlot& slot) {
    using Drawn = Result<DrawnLayer, EngineError>;
    const PixelRect content = whole_area(measure_layer_node(*layer.content));
    const PixelRect needed = region ? irect_intersection(content, *region) : content;
    const double fine = fineness_of(layer);
    // Measured in the finer texels that an enlarged layer would have. More than 1 means that even
    // the needed part has to be drawn coarser.
    const uint32_t larger = texel_for(in_texels(needed, {1 / fine, 1 / fine}));
    const auto paint = [&](const auto& c, const DrawList& items) -> Drawn {
        // With a fineness of 2 and no coarsening, the side is 0.5 and an area of 300 by 200 is
        // painted as 600 by 400. Blurs may force larger texels than that.
        const double side = std::max(larger / fine, least_texel(items));
        if (side == 1) {
            DrawnLayer drawn = TRY(paint_vectors(renderer, c.width, c.height, items, region));
            drawn.region = region;
            return drawn;
        }
        const Point texel{side, side};
        const PixelRect all = in_texels(content, texel);
        DrawnLayer drawn = TRY(paint_vectors(
            renderer, all.width, all.height,
            TRY(transform_draw_list(items, Affine::scale(1 / side, 1 / side))), in_texels(needed, texel)));
        // Only a drawing that had to be coarsened is marked as coarse. The mark keeps draw_layer
        // from using it again at another scale.
        drawn.region = region, drawn.texel = texel, drawn.coarse = larger > 1;
        return drawn;
    };
    return match(
        layer.content->kind, [&](const VectorContent& c) { return paint(c, c.items); },
        [&](const PaintContent& c) -> Drawn {
            // A colour looks the same at any size.
            const bool plain = std::holds_alternative<SolidFill>(c.fill);
            // Depends on the whole content rather than the needed part, as the result has no
            // region and so stands for all of it.
            const double side = texel_for(content);
            const PixelRect all = plain ? in_texels(content, {side, side}) : content;
            return DrawnLayer{
                .picture = TRY(render_fill(renderer.compositor, all.width, all.height, c.fill, false)),
                .texel =
                    plain ? Point{double(c.width) / all.width, double(c.height) / all.height} : Point{1, 1}};
        },
        [&](const GroupContent& c) -> Drawn {
            const Point texel{double(larger), double(larger)};
            const LayerCanvas canvas{.area = in_texels(needed, texel), .depth = depth + 1};
            // Nothing of the group is visible. The region is still recorded, so the empty drawing
            // isn't taken for the whole group.
            if (region && canvas.area.empty()) return DrawnLayer{.region = region};
            // The content is shared and must not change, so the scaling is applied to a copy.
            std::vector<SceneLayer> layers = c.layers;
            if (larger > 1) layers = TRY(scale_layers(std::move(layers), 1.0 / larger));
            const Picture drawn =
                TRY(render_layer_group(renderer, canvas, std::move(layers), inner_cache(slot)));
            return DrawnLayer{drawn, canvas.area.x, canvas.area.y, false, region, texel, larger > 1};
        },
        [&](const CompositionContent& c) -> Drawn {
            return paint(c, TRY(evaluate_vector_content(renderer, *c.composition, depth)));
        },
        [&](const CloudContent& c) -> Drawn {
            return DrawnLayer{TRY(render_cloud(*TRY(cloud_renderer(renderer)), *c.scene))};
        },
        [&](const PictureContent& c) { return draw_picture(renderer, c.picture, layer.transform); },
        [](const StagedContent&) -> Drawn {
            // draw_layer sends staged content to run_layer_stages, so getting here means that one
            // set of stages was nested directly in another.
            return invalid("한 레이어의 연산은 Stages 하나에 순서대로 넣어야 한다");
        });
}

// Tells whether the slot already holds what the layer shows now, though perhaps not the same part of it.
bool shows_same(const LayerSlot& slot, const PixelRect& canvas, const SceneLayer& layer, uint64_t moment) {
    const Stages& stages = stages_of(*layer.content);
    // Such results depend on where the layer lies on the canvas, so the transform and the canvas
    // must match too. Other content is drawn in its own space and can be used again after the
    // layer has moved.
    const bool placed = stages.continuous || !stages.mattes.empty() || stages.plane;
    return slot.layer.content && slot.moment == moment &&
           (!placed || (slot.layer.transform == layer.transform && slot.canvas == canvas)) &&
           compare_contents(slot.layer.content, layer.content);
}

ContentNotes& notes_of(FrameRenderer& renderer, const ContentPtr& content) {
    ContentNotes& notes = renderer.notes[content.get()];
    // Notes are found by address. Holding the content keeps that address from being used for
    // different content while the notes exist.
    if (!notes.content) notes.content = content;
    return notes;
}

// Searches everything that the content is made of. Plain content doesn't vary by itself, so the
// variation comes from time-driven effects or a dancing dissolve somewhere inside, including in
// mattes and in layers that effects take as input.
bool find_variation(FrameRenderer& renderer, const LayerContent& content) {
    const auto varies = [&](const SceneLayer& layer) {
        return layer.blend == BlendMode::DancingDissolve || layer_varies_in_time(renderer, layer.content);
    };
    return match(
        content.kind, [&](const GroupContent& c) { return std::ranges::any_of(c.layers, varies); },
        [&](const CompositionContent& c) {
            return std::ranges::any_of(c.composition->artboards, [&](const auto& artboard) {
                return layer_varies_in_time(renderer, artboard.second);
            });
        },
        [&](const StagedContent& c) {
            const auto node_varies = [&](const auto& node) {
                return time_driven(*node) || std::ranges::any_of(layer_inputs(*node), [&](const auto& input) {
                           return input.layer && varies(*input.layer);
                       });
            };
            return layer_varies_in_time(renderer, c.inner) ||
                   std::ranges::any_of(c.stages.effects, node_varies) ||
                   std::ranges::any_of(c.stages.mattes,
                                       [&](const LayerMatte& matte) { return varies(matte.layer); });
        },
        [](const auto&) { return false; });
}

}  // namespace

Result<DrawnLayer, EngineError> draw_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, const Picture& below, LayerSlot& slot) {
    // Content that doesn't vary has moment 0 in all frames, so its drawing matches later on.
    // Otherwise the frame number limits a drawing to its own frame.
    const uint64_t moment =
        layer_varies_in_time(renderer, layer.content) ? uint64_t(renderer.frame.frame) : 0;
    // What lies below isn't part of the comparison, so a layer that is drawn with it is never
    // taken from a slot.
    const bool moves = !below && shows_same(slot, canvas.area, layer, moment);
    const auto find_drawing = [&](const LayerSlot& known) -> const DrawnLayer* {
        const DrawnLayer* drawn = renderer.kept.use(known.drawn);
        // A kept drawing may be gone by now. A coarse one has texels chosen for one scale, so it
        // can't serve another.
        if (!drawn || fineness_of(known.layer) != fineness_of(layer) ||
            (drawn->coarse && !has_same_scale(known.layer.transform, layer.transform)))
            return nullptr;
        // Moving can bring parts into view that weren't drawn before, in which case the drawing is
        // made anew.
        return covers_region(drawn->region, seen_part(canvas.area, layer, false)) ? drawn : nullptr;
    };
    const DrawnLayer* known = moves ? find_drawing(slot) : nullptr;
    if (!known && !below)  // another layer may have shown the same in this frame
        for (const LayerSlot& other : notes_of(renderer, layer.content).shown)
            if (shows_same(other, canvas.area, layer, moment) && (known = find_drawing(other))) {
                slot.drawn = other.drawn;
                break;
            }
    if (known) {
        // Updated even though nothing was drawn, so that the next frame is compared with the
        // current position.
        slot.layer = layer, slot.canvas = canvas.area, slot.moment = moment;
        return *known;
    }

    // Emptied first because drawing can fail. Otherwise the slot would still claim to show the
    // earlier layer.
    slot.layer = {}, slot.drawn = {};
    const auto seen = seen_part(canvas.area, layer, moves);
    const DrawnLayer drawn =
        TRY(std::holds_alternative<StagedContent>(layer.content->kind)
                ? run_layer_stages(renderer, canvas, layer, below, seen, inner_cache(slot))
                : draw_content(renderer, layer, seen, canvas.depth, slot));
    slot.layer = layer, slot.canvas = canvas.area, slot.moment = moment;
    // Pictures of media are kept by their document instead.
    if (below || std::holds_alternative<PictureContent>(layer.content->kind)) return drawn;
    slot.drawn = renderer.kept.keep(*renderer.gpu, drawn);
    // Lets other layers with equal content find this drawing through the same key.
    notes_of(renderer, layer.content).shown.push_back({layer, canvas.area, moment, slot.drawn});
    return drawn;
}

bool layer_varies_in_time(FrameRenderer& renderer, const ContentPtr& content) {
    const bool nested = std::holds_alternative<GroupContent>(content->kind) ||
                        std::holds_alternative<CompositionContent>(content->kind) ||
                        std::holds_alternative<StagedContent>(content->kind);
    // Answers for plain content at once, without making notes for it.
    if (!nested) return false;
    if (const auto known = notes_of(renderer, content).varies) return *known;
    const bool varies = find_variation(renderer, *content);
    // Looked up again, since the search may have added notes for nested content in the meantime.
    notes_of(renderer, content).varies = varies;
    return varies;
}

}  // namespace stage
