// Items of the canvas, ready to be drawn.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "base/result.h"
#include "design/preview/limits.h"
#include "design/preview/records.h"
#include "stage-paint/draw_list.h"

namespace app::preview {

// Every function here can refuse what a page sent, with a message for the user.
template <class T>
using Drawn = stage::Result<T, std::string>;
inline std::unexpected<std::string> refuse(std::string_view why) {
    return std::unexpected(std::string(why));
}

inline double view_scale(const Affine& view) {
    return std::sqrt(std::abs(view.determinant()));
}
Box map_box(const Affine& by, const Box& box);
bool is_within(const Affine& matrix, double most);

// A scope, shared by all items in it: items are in the same group if they point to the same object.
struct Group {
    Scope scope;
    // Opens the group in a draw list. Empty if only the engine can draw the group, or if there is nothing to
    // open.
    std::optional<stage::DrawItem> push;
    bool needs_engine = false;
    bool reads_backdrop = false;
    bool mixes = false;  // blends with what lies below in some other way than covering it
    uint64_t path_cost = 0;
    double margin = 0;         // how far effects reach beyond what they are applied to
    std::optional<Box> shown;  // the area of the canvas that a plane covers
};
using GroupPtr = std::shared_ptr<const Group>;

class Groups {
  public:
    Drawn<GroupPtr> find(const Scope& scope);

  private:
    std::unordered_multimap<size_t, GroupPtr> known_;
};

struct CanvasItem {
    std::vector<GroupPtr> scopes;          // outermost first
    std::optional<uint32_t> engine_level;  // the last scope that needs the engine
    stage::DrawList draws;                 // in the canvas's units; empty if there is nothing to see
    Box bounds;                            // on the canvas, with everything that its effects can change
    Box on_plane;                          // the same in the units of the plane, if the item lies on one
    uint64_t path_cost = 0;
    bool reads_backdrop = false;
};

using Images = std::unordered_map<uint32_t, stage::ImageBrush>;

Drawn<CanvasItem> convert_item(const Item& item, const Images& images, Groups& groups);

}  // namespace app::preview
