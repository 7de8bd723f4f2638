// Turns items into drawings and engine layers, one level of their groups at a time.
//
// If something mixes with what lies below it, like glass, everything becomes a layer. Otherwise only what the
// vector renderer can't draw, like a shadow, becomes a picture among the drawings, which is far cheaper.
#pragma once

#include "design/preview/layers.h"

namespace app::preview {

// The surface on which a level is drawn.
struct Target {
    Affine view;  // to its pixels
    PictureSize size;
    size_t level = 0;  // how many of the items' groups are open already
};

// Returns the item's group at that level, or nullptr if it has none.
const Group* scope_at(const CanvasItem& item, size_t level);

class LayerBuilder {
  public:
    using Layers = std::vector<stage::SceneLayer>;
    using Run = std::span<const uint32_t>;  // indices of items

    LayerBuilder(DrawingTools& tools, const CanvasItems& items, bool final_quality)
        : tools_(tools), items_(items), final_quality_(final_quality) {}

    // Returns the layers, with the lowest first.
    Drawn<Layers> build(Run run, const Target& target);
    // For items that don't mix with what lies below.
    Drawn<void> build_list(stage::DrawList& list, Run run, const Target& target);

  private:
    // A target for one group, cut to the part that can be seen.
    struct Sheet {
        Target target;
        Point corner;  // its position on the surrounding target
        bool empty() const { return target.size.width == 0 || target.size.height == 0; }
    };
    Sheet cut_sheet(const Box& seen, const Target& target, double margin) const;
    Sheet fit_sheet(Run group, const Target& target, double margin = 0) const;
    Drawn<Sheet> fit_effect(const Effect& effect, Run group, const Target& target) const;
    Drawn<stage::SceneLayer> draw_sheet(Run group, const Sheet& sheet);

    size_t find_end(Run run, size_t first, size_t level) const;
    Run find_cut(Run run, size_t first, const Matte& matte, size_t level) const;
    Drawn<std::optional<CanvasItem>> draw_picture(Run group, Run cut, const Target& target);

    // Each function draws a scope at the target's level.
    Drawn<void> add_group(Layers& layers, Run group, const Target& target);
    Drawn<void> add_plain(Layers& layers, const Group& scope, Run group, const Target& target);
    Drawn<void> add_open_clip(Layers& layers, const stage::PushClip& clip, Run group, const Target& target);
    Drawn<void> add_effect(Layers& layers, const Effect& effect, Run group, const Target& target);
    Drawn<void> add_matte(Layers& layers, const Matte& matte, Run source, Run cut, const Target& target);
    Drawn<void> add_plane(Layers& layers, const Plane& plane, Run group, const Target& target);
    Drawn<void> add_depth(Layers& layers, Run group, const Target& target);

    DrawingTools& tools_;
    const CanvasItems& items_;
    const bool final_quality_;
    int groups_left_ = max_groups;
};

}  // namespace app::preview
