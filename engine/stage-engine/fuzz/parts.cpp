// Makes random parts of layers, each below a part that may contain it.
#include "stage-engine/fuzz/documents.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

using Names = std::vector<std::string_view>;

// The kinds that parts of the kinds `parents` may contain: at most `most` of them, and at least one if `must`
// is set.
struct Children {
    Names parents;
    Names kinds;
    size_t most = 1;
    bool must = false;
};

// Each row is one slot that a parent kind can fill, and a kind can stand in several rows: a
// "shape" always gets sources and paints, and sometimes operators and effects. Children are added
// in the order of the rows. Rows that give no count allow one child and may be skipped.
const std::vector<Children>& children_table() {
    static const Names sources = {"shape_rect", "shape_ellipse", "shape_polygon",
                                  "shape_star", "shape_bezier",  "shape_expression"};
    static const Names operators = {"shape_trim",   "shape_repeat",          "shape_round",
                                    "shape_offset", "shape_offset_copies",   "shape_merge",
                                    "shape_pucker", "shape_twist",           "shape_zigzag",
                                    "shape_wiggle", "shape_wiggle_transform"};
    static const Names paints = {"shape_fill", "shape_stroke"};
    static const Names systems = {"sim_particles",  "sim_rain",  "sim_snow",   "sim_bubbles",
                                  "sim_foam",       "sim_stars", "sim_world",  "sim_systems",
                                  "sim_playground", "sim_form",  "sim_mercury"};
    static const std::vector<Children> table = {
        {{"shape_group"}, {"shape", "shape_freehand", "shape_group", "shape_mesh"}, 3, true},
        {{"shape"}, sources, 2, true},
        {{"shape"}, operators, 2},
        {{"shape"}, paints, 2, true},
        {{"shape"}, {"shape_effects"}},
        {{"shape_effects"}, operators, 2},
        {{"shape_clip"}, sources, 2, true},
        {sources, {"shape_transform"}},
        {paints,
         {"shape_solid", "shape_linear", "shape_radial", "shape_conic", "shape_diamond", "shape_pattern"}},
        {paints, {"shape_transform"}},
        {paints, {"shape_feather"}},
        {{"shape_stroke"}, {"shape_dash"}},
        {{"shape_stroke"}, {"shape_profile", "shape_width"}},
        {{"shape_dash"}, {"shape_dash_length"}, 4, true},
        {{"shape_round"}, {"shape_round_radius", "shape_round_alternating"}},
        {{"cloud_3d"},
         {"cloud_sphere", "cloud_torus", "cloud_helix", "cloud_surface", "cloud_rose", "cloud_terrain",
          "cloud_scatter"},
         2,
         true},
        {{"path_mask"}, {"mask_feather_point"}, 3},
        {systems, {"sim_point", "sim_line", "sim_box", "sim_sphere", "sim_path", "sim_grid"}},
        {systems, {"sim_burst"}, 2},
        {systems,
         {"sim_gravity", "sim_wind", "sim_drag", "sim_turbulence", "sim_attractor", "sim_vortex", "sim_plane",
          "sim_floor"},
         3},
        {systems, {"sim_dot", "sim_circle", "sim_streak", "sim_layer", "sim_fragment"}},
        {systems, {"sim_stop"}},
        {{"sim_path"}, {"sim_vertex"}, 4, true},
    };
    return table;
}

// Makes the parts of one layer. The counter runs on through all its lists, so one object must
// serve the whole layer to keep the IDs distinct. The names are held by reference and must outlive
// it.
class Parts {
  public:
    Parts(Choices& choices, const PartNames& names) : choices_(choices), names_(names) {}

    Part any(std::string_view kind, size_t depth = 0) {
        // The result isn't tested, so each kind in the tables here must be in the registry.
        const PartKindDef& def = *find_part_kind(**part_kind_registry(), kind);
        Part part;
        // The first part of layer board0-2 becomes board0-2-1. A part takes its number before its
        // children are made, so theirs are higher.
        part.id = names_.layers.front() + "-" + std::to_string(++count_);
        part.kind = kind;
        part.enabled = !choices_.one_in(12);
        for (const PropDef& prop : def.props) {
            if (choices_.below(3) != 2) continue;
            if (prop.animatable && choices_.one_in(4)) {
                part.channels[prop.name] = {any_keys(choices_, prop)};
            } else {
                part.props.insert_or_assign(prop.name, value_of(prop));
            }
        }
        // Freehand strokes need points without handles.
        if (kind == "shape_freehand")
            part.props["path"] = PathValue{false, {{{0, 0}, {}, {}}, {{60, 40}, {}, {}}, {{9, 80}, {}, {}}}};
        // Groups can contain groups, so the depth has to be limited. Parts at depths 0 to 5 get
        // children; those at depth 6 get none, not even from rows that demand some.
        if (depth < 6) add_children(part, depth);
        return part;
    }

  private:
    // Properties that refer to something by name need a name that exists, which a random string
    // would hardly ever be. When the input runs out, the first entry is taken: no picture, or the
    // layer itself.
    PropValue value_of(const PropDef& prop) {
        if (prop.name == "image") return choices_.any(names_.pictures);
        if (prop.name == "layer") return choices_.any(names_.layers);
        if (prop.name == "input_a" || prop.name == "input_b") {
            constexpr std::string_view inputs[] = {"", "a", "source"};
            return std::string(choices_.any(inputs));
        }
        // Uses the same "a" as the inputs above, so that an input can match a part's key.
        if (prop.name == "node_key") return std::string(choices_.below(2) ? "a" : "");
        return any_value(choices_, prop);
    }
    void add_children(Part& part, size_t depth) {
        for (const Children& row : children_table()) {
            if (std::ranges::find(row.parents, part.kind) == row.parents.end()) continue;
            // Rows that aren't required are used about one time in three. Required rows don't draw
            // a choice here.
            if (!row.must && choices_.below(3) != 2) continue;
            // With `most` at 4 this makes one to four children, each of a kind chosen anew. With 1
            // it makes exactly one and uses no input for the count.
            for (size_t i = 1 + choices_.below(row.most); i > 0; --i)
                part.children.push_back(any(choices_.any(row.kinds), depth + 1));
        }
    }

    Choices& choices_;
    const PartNames& names_;
    size_t count_ = 0;
};

// The effects and simulations that stand directly in a layer's list.
Names effect_kinds() {
    Names kinds;
    for (const PartKindDef& kind : (*part_kind_registry())->kinds) {
        const bool is_effect = std::ranges::find(kind.lists, "effects") != kind.lists.end();
        // A kind whose name starts with "sim_" must also have `children` set, which keeps the
        // inner pieces of a simulation out of the layer's list. The names are views into the
        // registry, which must stay alive as long as the list.
        if (is_effect && (kind.children || !kind.name.starts_with("sim_"))) kinds.push_back(kind.name);
    }
    return kinds;
}

}  // namespace

PartLists any_parts(Choices& choices, LayerType type, const PartNames& names) {
    // The registry is searched only for the first layer; later calls reuse the list.
    static const Names effects = effect_kinds();
    constexpr std::string_view shapes[] = {"shape",    "shape_group", "shape_freehand",
                                           "cloud_3d", "shape_clip",  "shape_mesh"};
    Parts parts(choices, names);
    PartLists lists;
    // Only shape layers get shapes, from none to two. Effects and masks are added to layers of
    // every type.
    if (type == LayerType::Shape) {
        for (size_t i = choices.below(3); i > 0; --i)
            lists[PartList::Shapes].push_back(parts.any(choices.any(shapes)));
    }
    for (size_t i = choices.below(4); i > 0; --i)
        lists[PartList::Effects].push_back(parts.any(choices.any(effects)));
    // Of the six values, 0 to 3 give no mask, 4 gives one and 5 gives two, so two thirds of the
    // layers have none.
    for (size_t i = choices.below(6); i > 3; --i) lists[PartList::Masks].push_back(parts.any("path_mask"));
    return lists;
}

}  // namespace stage
