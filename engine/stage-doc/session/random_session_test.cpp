// Runs a long random session of all operations: whatever edits keep up to date must equal what is computed
// from scratch.
//
// Set STAGE_EDITS=20000 for a session that long.
#include <gmock/gmock.h>

#include <cstdlib>
#include <random>

#include "base/match.h"
#include "stage-doc/check/check.h"
#include "stage-doc/command/op_table.h"
#include "stage-doc/command/read.h"
#include "stage-doc/records/schema.h"
#include "stage-doc/session/apply.h"
#include "stage-kinds/layer_props.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

using namespace command;

const PartKindRegistry& registry() {
    return **part_kind_registry();
}

// Makes random commands in the form that agents send, most of which suit the document.
class RandomCommands {
  public:
    explicit RandomCommands(unsigned seed) : random_(seed) {}

    bool one_in(size_t n) { return below(n) == 0; }
    size_t below(size_t end) { return std::uniform_int_distribution<size_t>(0, end - 1)(random_); }

    std::string batch(const Project& project) {
        project_ = &project;
        find_objects();
        JsonWriter out;
        out.begin_object();
        out.key("snap");
        out.boolean(!one_in(4));
        out.key("commands");
        out.begin_array();
        for (size_t i = one_in(3) ? 3 : 1; i > 0; --i) write_command(out, any_operation());
        out.end_array();
        out.end_object();
        return out.take();
    }

  private:
    // Picks from all operations, but favours those that add something while the document is small.
    size_t any_operation() {
        size_t op = below(std::variant_size_v<Command>);
        if (layers_.size() >= 200) return op;
        bool removes = op_names()[op].starts_with("remove") && !one_in(4);
        constexpr size_t layer = place_among<Command, AddLayer>, part = place_among<Command, AddPart>;
        constexpr size_t growing[] = {place_among<Command, AddMedia>,
                                      place_among<Command, AddArtboard>,
                                      layer,
                                      layer,
                                      layer,
                                      layer,
                                      part,
                                      part};
        return removes || one_in(3) ? growing[below(std::size(growing))] : op;
    }

    void write_command(JsonWriter& out, size_t op) {
        Command command = any_command(op);
        const OpHelp& help = command_help_catalogue()[command.index()];
        out.begin_object();
        out.key("op");
        out.text(help.op);
        std::visit([&](const auto& held) { write_members(help.record, out, &held); }, command);
        out.end_object();
    }

    void find_objects() {
        layers_.clear();
        parts_.clear();
        for (const DocArtboard& artboard : project_->artboards) {
            for (const LayerPtr& layer : artboard.layers) {
                layers_.push_back(layer.get());
                for (const auto& [list, parts] : layer->parts) add_parts(parts);
            }
        }
    }
    void add_parts(const std::vector<Part>& parts) {
        for (const Part& part : parts) {
            parts_.push_back(&part);
            add_parts(part.children);
        }
    }

    // ---- Pieces of commands

    template <class List>
    std::string id_of(const List& list) {
        if (list.empty() || one_in(40)) return "nothing";
        auto at = list.begin() + ptrdiff_t(below(list.size()));
        if constexpr (requires { (*at)->id; }) {
            return (*at)->id;
        } else {
            return at->id;
        }
    }
    std::string layer() { return id_of(layers_); }
    std::string layer(LayerType type) {
        std::vector<const DocLayer*> fitting;
        std::ranges::copy_if(layers_, std::back_inserter(fitting),
                             [&](const DocLayer* layer) { return layer_type(layer->kind) == type; });
        return id_of(fitting);
    }
    std::string part() { return id_of(parts_); }
    std::string artboard() { return id_of(project_->artboards); }
    std::string scene() { return id_of(project_->scenes); }
    std::string media() { return id_of(project_->media); }
    std::string layer_on(const std::string& id) {
        for (const DocArtboard& board : project_->artboards) {
            if (board.id == id) return id_of(std::vector<LayerPtr>(board.layers.begin(), board.layers.end()));
        }
        return id;
    }
    std::string layer_beside(const std::string& id) {
        for (const DocArtboard& board : project_->artboards) {
            for (const LayerPtr& layer : board.layers) {
                if (layer->id == id) return board.layers[below(board.layers.size())]->id;
            }
        }
        return id;
    }
    const DocLayer* find_layer(const std::string& id) { return find_doc_layer(project_->artboards, id); }

    std::optional<std::string> new_id() {
        if (!one_in(3)) return std::nullopt;
        return one_in(30) ? layer() : "id-" + std::to_string(below(100000));
    }
    double time() { return double(below(1200)) / 60; }
    TimeRange range() {
        double start = time();
        return {start, start + 0.2 + time()};
    }
    std::string word() { return std::string("가나다 abc 12").substr(0, 3 * (1 + below(3))); }
    std::string path() { return "media/" + std::to_string(below(100)) + ".png"; }
    std::string color() { return one_in(2) ? "#ff8800" : "#123456"; }
    template <class T>
    std::optional<T> maybe(T value, size_t n = 2) {
        return one_in(n) ? std::optional(std::move(value)) : std::nullopt;
    }
    template <class Enum>
    Enum any(std::span<const std::string_view> names) {
        return Enum(below(names.size()));
    }

    PropValue value(const PropDef& def) {
        switch (def.kind) {
            case ValueKind::Bool:
                return one_in(2);
            case ValueKind::Number: {
                PropRange range = def.range.value_or(PropRange{-500, 500});
                double low = std::max(range.min, -500.0), high = std::min(range.max, std::max(low, 500.0));
                return low + (high - low) * double(below(9)) / 8;
            }
            case ValueKind::Color:
                return Rgba{1, 0, float(below(6)) / 5, 1};
            case ValueKind::Text:
                return def.choices.empty() ? (one_in(2) ? std::string() : word())
                                           : std::string(def.choices[below(def.choices.size())]);
            case ValueKind::Path:
                return PathValue{
                    true, {{{0, 0}, {}, {3, 1}}, {{double(below(9)), 5}, {}, {}}, {{7, 2}, {1, 1}, {}}}};
            case ValueKind::Gradient:
                return GradientValue{{{0, {1, 0, 0, 1}}, {double(below(3)) / 2, {0, 0, 1, 1}}}};
        }
        std::unreachable();
    }
    std::span<const PropDef> defs_of(const std::string& id) {
        if (const DocLayer* found = find_layer(id)) return layer_prop_defs(layer_type(found->kind));
        for (const Part* found : parts_) {
            if (found->id == id) return find_part_kind(registry(), found->kind)->props;
        }
        return {};
    }
    // An address and the definition of the property there.
    struct Target {
        PropPath path;
        const PropDef* def;
    };
    Target property() {
        static const PropDef opacity = {.name = "opacity", .default_value = 1.0, .range = PropRange{0, 1}};
        std::string owner = one_in(3) ? part() : layer();
        std::span<const PropDef> defs = defs_of(owner);
        const DocLayer* text = find_layer(owner);
        if (text && layer_type(text->kind) == LayerType::Text && one_in(3)) {
            const PropDef& def = char_prop_defs()[below(char_prop_defs().size())];
            uint32_t start = uint32_t(below(3));
            return {{owner, std::string(def.name), CharRange{start, start + 1}}, &def};
        }
        if (defs.empty() || one_in(2)) return {{owner, "opacity", {}}, &opacity};
        const PropDef& def = defs[below(defs.size())];
        return {{owner, std::string(def.name), {}}, &def};
    }
    // Picks a property that has keys, if there is one.
    Target keyed() {
        for (size_t tries = 0; tries < 30 && !layers_.empty(); ++tries) {
            const DocLayer& layer = *layers_[below(layers_.size())];
            if (layer.channels.empty()) continue;
            const std::string& prop = layer.channels.begin()->first;
            return {{layer.id, prop, {}}, find_layer_prop_def(layer_type(layer.kind), prop)};
        }
        return property();
    }
    double key_time(const PropPath& path) {
        const DocLayer* layer = find_layer(path.target);
        const Channel* channel = layer ? layer->channels.get(path.prop) : nullptr;
        return channel && !one_in(10) ? channel->keys[below(channel->keys.size())].time : time();
    }
    Interp interp(const PropDef& def) {
        if (def.kind == ValueKind::Bool || def.kind == ValueKind::Text) return interp::Hold();
        const Interp interps[] = {interp::Linear{}, interp::Smooth{}, interp::Bezier{0.3, 0, 0.6, 1},
                                  interp::Hold{}};
        return interps[below(std::size(interps))];
    }
    std::vector<Key> keys(const PropDef& def) {
        std::vector<Key> keys;
        double at = time();
        for (size_t i = below(5); i > 0; --i, at += 0.1 + time() / 4)
            keys.push_back({at, value(def), interp(def)});
        return keys;
    }
    PropMap values(std::span<const PropDef> defs) {
        PropMap props;
        for (size_t i = defs.empty() ? 0 : below(3); i > 0; --i) {
            const PropDef& def = defs[below(defs.size())];
            // These are only valid together with others.
            bool is_alone = !def.name.starts_with("time.") && !def.name.starts_with("text.") &&
                            !def.name.starts_with("input") && def.name != "node_key" &&
                            def.name != "output_route";
            if (is_alone) props[def.name] = value(def);
        }
        return props;
    }
    LayerKind layer_kind() {
        switch (below(8)) {
            case 0:
                return layer_kind::Solid();
            case 1:
                return layer_kind::Cloud();
            case 2:
                return layer_kind::Text();
            case 3:
                return layer_kind::Media{media()};
            case 4:
                return layer_kind::Group();
            case 5:
                return layer_kind::Artboard{artboard()};
            default:
                return layer_kind::Shape{any<ShapeKind>(shape_kind_names)};
        }
    }
    Cloud cloud() { return {.generator = {}, .points = {{.position = {1, 2, 3}}}, .lines = {}}; }
    LayerMeta meta() {
        LayerMeta meta = {{}, {{"sent", word()}}};
        if (one_in(2)) meta.origin = MetaOrigin{"design", "d1", std::to_string(below(100)), {}};
        return meta;
    }
    AnnotationChange annotation() {
        const std::vector<Marker>& markers = project_->annotations.markers;
        switch (below(6)) {
            case 0:
                return annotation_change::Remove{id_of(markers)};
            case 1:
                return Tag{TagKind::Clip, one_in(2) ? layer() : scene(), {color()}};
            case 2:
                return annotation_change::Ripple{one_in(2)};
            case 3:
                return annotation_change::Migrated{one_in(2)};
            case 4:
                return Bins{{"a", "b"}, {{media(), "a"}}, {{"b", color()}}};
            default:
                return Marker{"mark-" + std::to_string(below(60)),
                              maybe(one_in(2) ? layer() : scene()),
                              time(),
                              time(),
                              word(),
                              color(),
                              "",
                              ""};
        }
    }
    PartList list_for(const PartKindDef& kind) {
        return *find_name<PartList>(part_list_names, kind.lists[below(kind.lists.size())]);
    }
    Placement placement() { return any<Placement>(placement_names); }

    // ---- Commands. Every operation has a function here, or this doesn't compile.

    Command any_command(size_t op) {
        Command command;
        command_help_catalogue()[op].emplace(command);
        std::visit([&]<class T>(T& held) { held = make(Kind<T>()); }, command);
        return command;
    }
    template <class T>
    struct Kind {};

    Annotate make(Kind<Annotate>) { return {annotation()}; }
    SetProject make(Kind<SetProject>) {
        SetProject set;
        set.width = uint32_t(1 + below(3000));
        set.fps = maybe(*FpsParts::make(one_in(2) ? 30 : 24, 1), 8);
        if (one_in(4)) set.soundtrack = maybe(path());
        if (one_in(4)) set.overlay = maybe(artboard());
        if (one_in(4)) set.camera = maybe(Camera{CameraType::OneNode, {{"zoom", 900.0}}, {}});
        return set;
    }
    SetOptics make(Kind<SetOptics>) { return {{.bloom = float(below(4)) / 4}}; }
    AddFont make(Kind<AddFont>) { return {"font " + std::to_string(below(20)), path()}; }
    RemoveFont make(Kind<RemoveFont>) {
        const std::vector<DocFont>& fonts = project_->fonts;
        return {fonts.empty() ? "none" : fonts[below(fonts.size())].family};
    }
    AddMedia make(Kind<AddMedia>) { return {new_id(), any<MediaKind>(media_kind_names), path()}; }
    SetMediaPath make(Kind<SetMediaPath>) { return {media(), path()}; }
    RemoveMedia make(Kind<RemoveMedia>) { return {media()}; }

    AddScene make(Kind<AddScene>) {
        return {new_id(), word(), time(), 0.5 + time() / 8, placement(), maybe(artboard()), {}};
    }
    DuplicateScene make(Kind<DuplicateScene>) {
        if (one_in(2) || project_->scenes.empty())
            return {scene(), {}, new_id(), maybe(time()), placement(), one_in(2)};
        const DocScene& split = project_->scenes[below(project_->scenes.size())];
        double middle = (split.range.start + split.range.end) / 2;
        return {split.id, middle, new_id(), {}, Placement::Strict, one_in(2)};
    }
    MoveScene make(Kind<MoveScene>) { return {scene(), time(), placement()}; }
    ResizeScene make(Kind<ResizeScene>) { return {scene(), 0.2 + time() / 4, placement()}; }
    RemoveScene make(Kind<RemoveScene>) { return {scene(), one_in(2)}; }
    RenameScene make(Kind<RenameScene>) { return {scene(), word()}; }
    SetSceneArtboard make(Kind<SetSceneArtboard>) { return {scene(), artboard()}; }
    AddArtboard make(Kind<AddArtboard>) { return {new_id(), word(), uint32_t(1 + below(999)), 500}; }
    SetArtboard make(Kind<SetArtboard>) {
        return {artboard(), maybe(word()), maybe(uint32_t(below(900))), {}};
    }
    RemoveArtboard make(Kind<RemoveArtboard>) { return {artboard()}; }

    AddLayer make(Kind<AddLayer>) {
        AddLayer add;
        add.id = new_id();
        add.artboard = artboard();
        add.name = word();
        add.kind = layer_kind();
        add.range = range();
        LayerType type = layer_type(add.kind);
        add.props = values(layer_prop_defs(type));
        if (type == LayerType::Text) {
            add.props["text"] = std::string("글자 여섯 개");
            add.props["text.box"] = std::string("fixed");
            add.props["text.width"] = 300.0;
            add.props["text.height"] = 200.0;
        }
        if (type == LayerType::Cloud) add.cloud = cloud();
        if (one_in(4)) add.parent = layer_on(add.artboard);
        if (one_in(4)) add.index = below(5);
        if (one_in(6)) add.meta = meta();
        if (one_in(9)) add.transform_3d = Transform3D{{{"position.z", 5.0}}, {}};
        return add;
    }
    DuplicateLayer make(Kind<DuplicateLayer>) {
        std::string id = layer();
        const DocLayer* found = find_layer(id);
        double middle = found ? (found->range.start + found->range.end) / 2 : 0;
        return {id, new_id(), maybe(middle, 3)};
    }
    RemoveLayer make(Kind<RemoveLayer>) { return {layer(), one_in(2)}; }
    SetLayer make(Kind<SetLayer>) {
        SetLayer set;
        set.layer = layer();
        set.name = word();
        set.blend = maybe(any<BlendMode>(blend_mode_names));
        set.adjustment = maybe(one_in(2), 5);
        if (one_in(5)) set.clips = std::vector{Clip{layer_beside(set.layer), one_in(2)}};
        if (one_in(5)) set.meta = maybe(meta());
        if (one_in(5)) set.transform_3d = maybe(Transform3D{{{"position.z", 5.0}}, {}});
        return set;
    }
    SetLocked make(Kind<SetLocked>) { return {layer(), one_in(4)}; }
    SetLayerRange make(Kind<SetLayerRange>) {
        std::string id = layer();
        const DocLayer* found = find_layer(id);
        if (!found || one_in(2)) return {id, range()};
        return {id, {found->range.start + 1, found->range.end + 1}};
    }
    ReorderLayer make(Kind<ReorderLayer>) { return {layer(), below(8)}; }
    SetParent make(Kind<SetParent>) {
        std::string id = layer();
        return {id, maybe(layer_beside(id))};
    }
    SetMask make(Kind<SetMask>) {
        std::string id = layer();
        return {id, maybe(Mask{layer_beside(id), any<MatteMode>(matte_mode_names)})};
    }
    SetShape make(Kind<SetShape>) { return {layer(), any<ShapeKind>(shape_kind_names)}; }
    SetLayerMedia make(Kind<SetLayerMedia>) { return {layer(), media()}; }
    SetLayerArtboard make(Kind<SetLayerArtboard>) { return {layer(LayerType::Artboard), artboard()}; }

    AddPart make(Kind<AddPart>) {
        const PartKindDef& kind = one_in(5) ? *find_part_kind(registry(), "shape_bezier")
                                            : registry().kinds[below(registry().kinds.size())];
        AddPart add = {new_id(), layer(), list_for(kind), std::string(kind.name), {},
                       {},       word(),  !one_in(5),     values(kind.props)};
        if (one_in(3)) add.index = below(3);
        if (one_in(4)) {
            add.parent = part();
            if (auto at = locate_part(project_->artboards, *add.parent)) {
                add.layer = project_->artboards[at->artboard].layers[at->layer]->id;
                add.list = at->list;
            }
        }
        return add;
    }
    RemovePart make(Kind<RemovePart>) { return {part(), one_in(2)}; }
    MovePart make(Kind<MovePart>) {
        return {part(), maybe(layer(), 3), {}, maybe(part()), maybe(uint64_t(below(3)))};
    }
    DuplicatePart make(Kind<DuplicatePart>) { return {part(), new_id()}; }
    SetPart make(Kind<SetPart>) { return {part(), maybe(word()), maybe(one_in(2))}; }

    Target mostly_keyed() { return one_in(4) ? property() : keyed(); }
    SetProp make(Kind<SetProp>) {
        Target target = property();
        return {target.path, value(*target.def)};
    }
    ResetProp make(Kind<ResetProp>) { return {mostly_keyed().path}; }
    SetTextStyles make(Kind<SetTextStyles>) {
        std::vector<TextStyleRange> styles = {{0, 2, {{"fill.color", Rgba{1, 0, 0, 1}}}}};
        return {layer(LayerType::Text), one_in(3) ? styles : std::vector<TextStyleRange>()};
    }
    SetKey make(Kind<SetKey>) {
        Target target = property();
        return {target.path, time(), value(*target.def), maybe(interp(*target.def)),
                maybe(any<Tangent>(tangent_names))};
    }
    RemoveKey make(Kind<RemoveKey>) {
        PropPath path = mostly_keyed().path;
        return {path, key_time(path)};
    }
    MoveKey make(Kind<MoveKey>) {
        PropPath path = mostly_keyed().path;
        return {path, key_time(path), time()};
    }
    SetKeyInterp make(Kind<SetKeyInterp>) {
        Target target = mostly_keyed();
        return {target.path, key_time(target.path), interp(*target.def)};
    }
    SetKeyTangent make(Kind<SetKeyTangent>) {
        PropPath path = mostly_keyed().path;
        return {path, key_time(path), any<Tangent>(tangent_names)};
    }
    SetChannel make(Kind<SetChannel>) {
        Target target = property();
        return {target.path, keys(*target.def)};
    }
    ClearChannel make(Kind<ClearChannel>) { return {mostly_keyed().path}; }
    AlignLayers make(Kind<AlignLayers>) {
        std::string first = layer();
        return {{first, layer_beside(first)}, any<Axis>(axis_names), any<Alignment>(alignment_names)};
    }
    PasteKeys make(Kind<PasteKeys>) {
        Target target = mostly_keyed();
        return {target.path, keys(*target.def), time()};
    }
    ImportKeys make(Kind<ImportKeys>) {
        return {mostly_keyed().path, DataFormat::Csv, "time,value\n0,0.25\n1,0.5"};
    }
    EditVertex make(Kind<EditVertex>) {
        PropPath path = property().path;
        for (const Part* part : parts_) {
            if (part->kind == "shape_bezier") path = {part->id, "path", {}};
        }
        return {path, vertex_edit::Insert{0, 0.5}, {}};
    }

    std::mt19937 random_;
    const Project* project_ = nullptr;
    std::vector<const DocLayer*> layers_;
    std::vector<const Part*> parts_;
};

std::string text_of(const Project& project) {
    auto text = write_document_text(project);
    EXPECT_TRUE(text);
    return text.value_or("");
}

// A copy that shares nothing with the session.
Project fresh_copy(const Project& project) {
    auto copy = read_document_text(text_of(project));
    EXPECT_TRUE(copy);
    return copy.value_or(Project());
}

// The names, owners and counts in an index, without the places where searches begin.
std::map<std::string, std::string> content_of(const DocIndex& index) {
    std::map<std::string, std::string> content;
    index.ids.for_each([&](const auto& entry) {
        content["id " + entry.name] = id_label_text(entry.value.label) + " in " + entry.value.owner;
    });
    index.markers.for_each([&](const auto& entry) { content["marker " + entry.name]; });
    index.users.for_each(
        [&](const auto& entry) { content["users of " + entry.name] = std::to_string(entry.value); });
    index.origins.for_each(
        [&](const auto& entry) { content["origin " + entry.name] = std::to_string(entry.value); });
    return content;
}

void expect_sound(const EditSession& session) {
    const Project& project = session.document();
    Issues errors = collect_check_errors(check_document(project, registry()));
    EXPECT_TRUE(errors.empty()) << fmt_issue(errors.front());
    EXPECT_EQ(content_of(session.current->index), content_of(build_doc_index(project, registry())));
}

class RandomSession {
  public:
    explicit RandomSession(unsigned seed) : random_(seed) {
        Project project;
        project.width = 640;
        project.height = 480;
        session_ = *new_edit_session(project, registry());
        first_ = fresh_copy(session_.document());
    }

    void step() {
        bool back = random_.one_in(25), forth = random_.one_in(25);
        Project before = session_.document();
        if (back || forth) {
            Result<EditOutcome, EditError> outcome = back ? session_undo(session_) : session_redo(session_);
            if (outcome) expect_changes(before, outcome->changes);
            return expect_sound(session_);
        }
        std::string text = random_.batch(before);
        SCOPED_TRACE(text);
        auto request = parse_command_request(text);
        ASSERT_TRUE(request) << fmt_load_error(request.error());

        EditSession old = session_;
        auto outcome = apply_request(session_, *request);
        count(*request, outcome);
        if (!outcome) {
            EXPECT_EQ(session_.current, old.current);
            EXPECT_EQ(session_.revision, old.revision);
            EXPECT_EQ(session_.undo.size(), old.undo.size());
            EXPECT_EQ(session_.redo.size(), old.redo.size());
            EXPECT_EQ(session_.retired, old.retired);
            return;
        }
        expect_changes(before, outcome->changes);
        expect_sound(session_);
    }

    void expect_history() {
        std::string last = text_of(session_.document());
        uint64_t next_id = session_.document().next_id;
        size_t steps = 0;
        while (session_undo(session_)) ++steps;
        // Numbers that were given out stay used.
        first_.next_id = next_id;
        EXPECT_EQ(text_of(session_.document()), text_of(first_));
        while (steps-- > 0) ASSERT_TRUE(session_redo(session_));
        EXPECT_EQ(text_of(session_.document()), last);
        first_ = fresh_copy(session_.document());
        session_.undo.clear();
    }

    // Returns the operations that have never succeeded.
    std::vector<std::string_view> unused() const {
        std::vector<std::string_view> names;
        for (size_t op = 0; op < accepted_.size(); ++op) {
            if (!accepted_[op]) names.push_back(op_names()[op]);
        }
        return names;
    }

  private:
    void expect_changes(const Project& before, const std::vector<DocChange>& changes) {
        EXPECT_EQ(changes, diff_documents(fresh_copy(before), fresh_copy(session_.document())));
    }
    void count(const Request& request, const Result<EditOutcome, BatchError>& outcome) {
        size_t good = outcome ? request.commands.size() : outcome.error().index.value_or(0);
        for (size_t i = 0; i < good; ++i) ++accepted_[request.commands[i].index()];
    }

    RandomCommands random_;
    EditSession session_;
    Project first_;
    std::array<size_t, std::variant_size_v<Command>> accepted_ = {};
};

TEST(RandomSession, StaysSound) {
    const char* given = std::getenv("STAGE_EDITS");
    size_t edits = given ? std::strtoul(given, nullptr, 10) : 1000;
    RandomSession session(1);
    const size_t most = edits + 10'000;  // some operations seldom succeed
    for (size_t i = 1; i <= edits || (i <= most && !session.unused().empty()); ++i) {
        session.step();
        // The history holds a thousand steps.
        if (i % 900 == 0) session.expect_history();
        if (testing::Test::HasFailure()) return;
    }
    session.expect_history();
    EXPECT_THAT(session.unused(), testing::IsEmpty());
}

}  // namespace
}  // namespace stage
