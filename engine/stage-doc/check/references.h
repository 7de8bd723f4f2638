// Checks references between layers and between artboards, none of which may form a cycle.
#pragma once

#include <functional>

#include "stage-doc/check/cycles.h"
#include "stage-doc/check/issue.h"
#include "stage-doc/check/name_table.h"
#include "stage-doc/records/records.h"

namespace stage {

// The references between the layers of one artboard.
class LayerReferences {
  public:
    explicit LayerReferences(const DocArtboard& artboard);

    // Cycles that mix parents, masks and clips aren't the fault of a single layer.
    void check_mixed_cycles(Issues& issues) const;
    // `is_elsewhere` tells whether the layer is on another artboard.
    void check_layer(Issues& issues, const DocLayer& layer,
                     const std::function<bool(std::string_view)>& is_elsewhere) const;

  private:
    uint32_t find(const std::string* id) const;
    std::string cycle_text(const DocLayer& layer, std::span<const uint32_t> next) const;

    std::vector<const DocLayer*> layers_;
    NameTable numbers_;                      // if several layers have the same ID, the last one counts
    std::vector<uint32_t> parents_, masks_;  // no_node if there is none on this artboard
    std::vector<bool> in_parent_cycle_, in_mask_cycle_;
};

// Knows which artboards show which others.
class ArtboardNesting {
  public:
    explicit ArtboardNesting(std::span<const DocArtboard> artboards);

    // The first chain from one artboard to another that a depth-first search finds, including both. Returns
    // nothing if there is none.
    std::optional<std::vector<std::string>> find_chain(std::string_view from, std::string_view to);
    void check_cycles(Issues& issues);

  private:
    const std::vector<std::string_view>& shown_by(uint32_t artboard);

    std::span<const DocArtboard> artboards_;
    NameTable numbers_;
    std::vector<std::optional<std::vector<std::string_view>>> shown_;  // each once, in layer order
    size_t visited_ = 0;
};

std::optional<std::vector<std::string>> find_layer_reference_cycle(std::span<const DocArtboard> artboards,
                                                                   std::string_view from,
                                                                   std::string_view to);

}  // namespace stage
