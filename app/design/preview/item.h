// Items of the canvas as they are drawn.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "base/result.h"
#include "design/preview/records.h"
#include "stage-paint/draw_list.h"

namespace app::preview {

// Everything here can refuse what a page sent, in a sentence for its user.
template <class T>
using Drawn = stage::Result<T, std::string>;
inline std::unexpected<std::string> refuse(std::string_view why) {
    return std::unexpected(std::string(why));
}

constexpr double max_number = 1e8;         // of matrices and places
constexpr double max_effect_length = 512;  // of blurs, shadows and offsets

inline double view_scale(const Affine& view) {
    return std::sqrt(std::abs(view.determinant()));
}
Box map_box(const Affine& by, const Box& box);
bool is_within(const Affine& matrix, double most);

// A scope as all items in it share it: two items are in one group where they have the same object.
struct Group {
    Scope scope;
    // How a draw list opens it. None: only the engine can, or there is nothing to open.
    std::optional<stage::DrawItem> push;
    bool needs_engine = false;
    bool reads_backdrop = false;
    bool mixes = false;  // with what lies below, in another way than by covering it
    uint64_t path_cost = 0;
    double margin = 0;         // by which effects grow what they are applied to
    std::optional<Box> shown;  // where a plane lies on the canvas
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
    stage::DrawList draws;                 // in the canvas's units; none: nothing to see
    Box bounds;                            // on the canvas, with all that its effects can change
    Box on_plane;                          // the same for an item that lies on a plane, in the plane's units
    uint64_t path_cost = 0;
    bool reads_backdrop = false;
};

using Images = std::unordered_map<uint32_t, stage::ImageBrush>;

Drawn<CanvasItem> convert_item(const Item& item, const Images& images, Groups& groups);

}  // namespace app::preview
