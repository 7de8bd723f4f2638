// Items as layers of the engine, one level of their groups at a time.
#pragma once

#include "design/preview/layers.h"

namespace app::preview {

class LayerBuilder {
  public:
    LayerBuilder(DrawingTools& tools, const CanvasItems& items) : tools_(tools), items_(items) {}

    // Bottom first. `run`: places of items, which are drawn within `level` of their groups already. `view`:
    // to the pixels of a target of that size.
    Drawn<std::vector<stage::SceneLayer>> build(std::span<const uint32_t> run, const Affine& view,
                                                PictureSize target, size_t level = 0);

  private:
    using Layers = std::vector<stage::SceneLayer>;
    using Run = std::span<const uint32_t>;
    // Where a group is drawn: no larger than what can be seen of it.
    struct Sheet {
        Affine view;
        Point corner;  // on the target
        PictureSize size;
        bool empty() const { return size.width == 0 || size.height == 0; }
    };
    Sheet fit_sheet(Run group, const Affine& view, PictureSize target, size_t level, double margin = 0) const;
    Drawn<stage::SceneLayer> draw_sheet(Run group, const Sheet& sheet, size_t level);

    Drawn<void> add_vectors(Layers& layers, Run run, const Affine& view, PictureSize target, size_t level);
    Drawn<void> add_group(Layers& layers, Run group, const Affine& view, PictureSize target, size_t level);
    Drawn<void> add_effect(Layers& layers, const Effect& effect, Run group, const Affine& view,
                           PictureSize target, size_t level);
    Drawn<void> add_plain(Layers& layers, const Group& scope, Run group, const Affine& view,
                          PictureSize target, size_t level);
    Drawn<void> add_open_clip(Layers& layers, const Group& scope, Run group, const Affine& view,
                              PictureSize target, size_t level);
    Drawn<void> add_matte(Layers& layers, const Matte& matte, Run source, Run targets, const Affine& view,
                          PictureSize target, size_t level);
    Drawn<void> add_plane(Layers& layers, const Plane& plane, Run group, const Affine& view,
                          PictureSize target, size_t level);
    Drawn<void> add_depth(Layers& layers, Run group, const Affine& view, PictureSize target, size_t level);

    DrawingTools& tools_;
    const CanvasItems& items_;
    int groups_left_ = 256;
};

}  // namespace app::preview
