// Makes random documents: the project, its artboards and their layers.
#include "stage-engine/fuzz/documents.h"

#include "stage-kinds/layer_props.h"

namespace stage {
namespace {

// The two scenes meet at 2 and end here; most layers last for this whole time.
constexpr double film_end = 4;

// Draws every choice from one stream of bytes, so the order of the calls is part of an input's
// meaning: adding or moving one changes the documents that existing inputs produce. `boards_` is
// filled before the first layer and `names_` before each artboard's layers, because layers refer
// to both by ID. An object makes one document, as `boards_` is never cleared.
class Documents {
  public:
    Documents(Choices& choices, const Project& files) : choices_(choices), files_(files) {}

    Project any() {
        Project project;
        const FpsParts rates[] = {*FpsParts::make(30, 1), *FpsParts::make(25, 1),
                                  *FpsParts::make(30000, 1001)};
        // Widths run from 64 to 163 and heights from 36 to 135.
        project.width = uint32_t(64 + choices_.below(100));
        project.height = uint32_t(36 + choices_.below(100));
        project.fps = choices_.any(rates);
        project.background = {0.1f, 0.2f, 0.3f, 1};
        project.working_space = WorkingSpace(choices_.below(2));
        project.fonts = files_.fonts;
        project.media = files_.media;
        project.next_id = 1;
        if (choices_.one_in(4)) project.optics = any_optics();

        const size_t boards = 1 + choices_.below(3);
        // All IDs must exist before any layers are made, since an artboard layer in the first
        // board can already point to the last one.
        for (size_t i = 0; i < boards; ++i) boards_.push_back("board" + std::to_string(i));
        for (const std::string& id : boards_)
            project.artboards.push_back({id, id, project.width, project.height, any_layers(id)});
        project.scenes.push_back({"first", 0, "", {0, 2}, boards_.front()});
        project.scenes.push_back({"second", choices_.unit(), "", {2, film_end}, boards_.back()});
        if (choices_.one_in(8)) project.overlay = boards_.back();
        return project;
    }

  private:
    OpticsSettings any_optics() {
        OpticsSettings optics;
        optics.shutter_samples = uint8_t(choices_.below(5));
        // unit() can return both 0 and 1, so each setting can reach either end of its range.
        for (const OpticsRange& range : optics_ranges)
            optics.*range.member = range.min + (range.max - range.min) * float(choices_.unit());
        return optics;
    }

    SharedList<LayerPtr> any_layers(const std::string& board) {
        names_.clear();
        // Makes one to six names, counting down: with three layers, board0 gets board0-3, board0-2
        // and board0-1.
        for (size_t i = 1 + choices_.below(6); i > 0; --i) names_.push_back(board + "-" + std::to_string(i));
        SharedList<LayerPtr> layers;
        for (const std::string& id : names_)
            layers.push_back(std::make_shared<const DocLayer>(any_layer(id, board)));
        return layers;
    }

    DocLayer any_layer(const std::string& id, const std::string& board) {
        DocLayer layer;
        layer.id = layer.name = id;
        layer.kind = any_kind(board);
        layer.range = {0, film_end};
        // The start lies in 0 to 1 and the end in 1 to 2. The range is empty if both come out as
        // 1.
        if (choices_.one_in(8)) layer.range = {choices_.unit(), 1 + choices_.unit()};
        layer.visible = !choices_.one_in(12);
        if (choices_.one_in(3)) layer.blend = BlendMode(choices_.below(blend_mode_names.size()));
        if (choices_.one_in(5)) layer.parent = other(id);
        if (choices_.one_in(5))
            layer.mask = Mask{other(id), MatteMode(choices_.below(matte_mode_names.size()))};
        if (choices_.one_in(8)) layer.clips.push_back({other(id), choices_.below(2) == 1});
        layer.adjustment = choices_.one_in(8);
        // The choice comes before the test of the kind, so that it uses up the same input for
        // every kind of layer.
        layer.isolate = choices_.one_in(2) && std::holds_alternative<layer_kind::Group>(layer.kind);
        layer.continuous_raster = choices_.one_in(12);
        if (choices_.one_in(6)) layer.transform_3d = any_place();

        const LayerType type = layer_type(layer.kind);
        if (type == LayerType::Cloud) layer.cloud.emplace().points = {{{0, 0, 0}}, {{40, 20, 10}}};
        for (const PropDef& prop : layer_prop_defs(type)) {
            // Sets about one property in five. Once the input has run out, below() returns 0 and
            // the remaining properties keep their defaults.
            if (choices_.below(5) != 4) continue;
            // A property gets either keys or a fixed value here, never both.
            if (prop.animatable && choices_.one_in(3)) {
                layer.channels[prop.name] = {any_keys(choices_, prop)};
            } else {
                layer.props.insert_or_assign(prop.name, any_value(choices_, prop));
            }
        }
        // This must follow the loop above, because it removes or replaces values that the loop may
        // have set.
        if (type == LayerType::Text) add_text(layer);

        // A layer's ID comes first, since its parts are named after it.
        std::vector<std::string> layers = {id}, pictures = {""};
        layers.insert(layers.end(), names_.begin(), names_.end());
        for (const DocMedia& media : files_.media) pictures.push_back(media.id);
        pictures.push_back(boards_.back());
        layer.parts = any_parts(choices_, type, {layers, pictures});
        return layer;
    }

    LayerKind any_kind(const std::string& board) {
        // Of the nine outcomes, two give text and three usually give a shape. An input that has
        // run out gives solids.
        switch (choices_.below(9)) {
            case 0:
                return layer_kind::Solid{};
            case 1:
            case 2:
                return layer_kind::Text{};
            case 3:
                // Needs at least one medium in the project of files, since any() takes an element
                // even from an empty list.
                return layer_kind::Media{choices_.any(files_.media).id};
            case 4:
                return layer_kind::Group{};
            case 5:
                // Usually shows a later artboard; otherwise most documents would contain a cycle and never be
                // drawn.
                if (board == boards_.back() && !choices_.one_in(24)) return layer_kind::Solid{};
                return layer_kind::Artboard{choices_.one_in(24) ? choices_.any(boards_) : boards_.back()};
            case 6:
                // Only one in 24 of these becomes a cloud; the rest continue as shapes.
                if (choices_.one_in(24)) return layer_kind::Cloud{};
                [[fallthrough]];
            default:
                return layer_kind::Shape{ShapeKind(choices_.below(2))};
        }
    }

    Transform3D any_place() {
        Transform3D place;
        for (const PropDef& prop : build_camera_prop_defs())
            if (choices_.below(3) == 2) place.props.insert_or_assign(prop.name, any_value(choices_, prop));
        return place;
    }

    void add_text(DocLayer& layer) {
        // Keys would take the place of the fixed text, so they are removed. Without its own
        // family, the layer uses the document's first font.
        layer.channels.erase("text");
        layer.props["text"] = std::string("Motion");
        layer.props["text.missing"] = std::string("notdef");
        layer.props.erase("font.family");
        for (size_t i = choices_.below(3); i > 0; --i) {
            const PropDef& prop = choices_.any(char_prop_defs());
            // Each channel covers one character. Starts go from 0 to 4, so the end is at most 5
            // and stays within the six letters of "Motion".
            const uint32_t start = uint32_t(choices_.below(5));
            layer.char_channels.push_back(
                {std::string(prop.name), start, start + 1, any_keys(choices_, prop)});
        }
        const auto order = [](const CharChannel& c) { return std::tie(c.prop, c.start); };
        // unique() only finds neighbours, so the channels are sorted first. As each is one
        // character long, two with the same property and start cover the same range, and one of
        // them is dropped.
        std::ranges::sort(layer.char_channels, {}, order);
        const auto twice = std::ranges::unique(layer.char_channels, {}, order);
        layer.char_channels.erase(twice.begin(), twice.end());

        if (choices_.below(2) == 0) return;
        layer.props["text.box"] = std::string("auto");
        TextStyleRange style = {1, 4, {}};
        for (const PropDef& prop : text_style_prop_defs())
            if (prop.name != "font.family" && choices_.below(4) == 3)
                style.props.insert_or_assign(prop.name, any_value(choices_, prop));
        layer.text_styles.push_back(std::move(style));
    }

    const std::string& other(const std::string& id) {
        const std::string& name = choices_.any(names_);
        return name == id ? names_.back() : name;
    }

    Choices& choices_;
    const Project& files_;
    std::vector<std::string> boards_, names_;
};

}  // namespace

Project any_document(Choices& choices, const Project& files) {
    return Documents(choices, files).any();
}

}  // namespace stage
