// Runs a long random session of all operations: whatever edits keep up to date must equal what is computed
// from scratch.
//
// Set STAGE_EDITS=20000 for a session that long.
#include <gmock/gmock.h>

#include <cstdlib>
#include <map>
#include <random>
#include <set>

#include "stage-doc/check/check.h"
#include "stage-doc/command/annotation_change.h"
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

// Makes random commands in the form that agents send. What they need follows from the table of operations:
// most values from the form in which a field is written, the others from `write_suitable`.
class RandomCommands {
  public:
    explicit RandomCommands(unsigned seed) : random_(seed) {}

    // `one_in(1)` is always true, which `plan` uses to give all optional fields.
    bool one_in(size_t n) { return below(n) == 0; }
    // The distribution includes both ends, hence `end - 1`. With an `end` of 0 this would wrap
    // around to a huge number, so callers rule out empty lists first.
    size_t below(size_t end) { return std::uniform_int_distribution<size_t>(0, end - 1)(random_); }
    template <class List>
    auto& any_of(List&& list) {
        // Returns a reference into the list, which must have entries and outlive the use of the
        // result.
        return list[below(std::size(list))];
    }

    // An operation, and those of its fields that are given.
    struct Plan {
        const OpHelp* op;
        std::vector<const FieldHelp*> fields;
    };
    // Settles the operations and their fields; `batch` then fills in values, as often as needed.
    // The project is kept by pointer, as are its layers and parts, so it must stay alive and
    // unchanged until the last batch of this plan has been written.
    std::vector<Plan> plan(const Project& project) {
        project_ = &project;
        find_objects();
        // One plan in three has three commands. All three are aimed at the document as it was
        // before the batch, so a later one may name something that an earlier one has removed.
        std::vector<Plan> plans(one_in(3) ? 3 : 1);
        for (Plan& plan : plans) {
            plan.op = &any_operation();
            // Drawn per command: with 1 all optional fields are given, with 4 about a quarter of
            // them. Fields whose `absent` is empty are given in any case.
            size_t seldom = 1 + below(4);
            for (const FieldHelp& field : plan.op->fields) {
                if (field.absent.empty() || one_in(seldom)) plan.fields.push_back(&field);
            }
        }
        return plans;
    }

    // Has other values each time.
    std::string batch(const std::vector<Plan>& plans) {
        JsonWriter out;
        out.begin_object();
        out.key("snap");
        out.boolean(!one_in(4));
        out.key("commands");
        out.begin_array();
        for (const Plan& plan : plans) write_command(out, plan);
        out.end_array();
        out.end_object();
        return out.take();
    }

  private:
    // Picks from all operations, but favours those that add something while the document is small.
    const OpHelp& any_operation() {
        std::span<const OpHelp> ops = command_help_catalogue();
        const OpHelp& op = any_of(ops);
        // Stops favouring growth at 200 layers, so that the document doesn't get bigger and slower
        // to check without end.
        if (layers_.size() >= 200) return op;
        // Below that size a removal is kept with a chance of 1/4 times 2/3, which is 1/6, and
        // another operation with 2/3. Whatever isn't kept is replaced by one that adds something.
        bool removes = op.op.starts_with("remove") && !one_in(4);
        if (!removes && !one_in(3)) return op;
        // Repeated names weigh more: four of the eight entries add a layer, two add a part.
        constexpr std::string_view growing[] = {"add_media", "add_artboard", "add_layer", "add_layer",
                                                "add_layer", "add_layer",    "add_part",  "add_part"};
        // The result is used without asking whether anything was found, so the names above must
        // all be in the catalogue.
        return *std::ranges::find(ops, any_of(growing), &OpHelp::op);
    }

    void find_objects() {
        layers_.clear();
        parts_.clear();
        ids_.clear();
        for (const DocMedia& media : project_->media) ids_["media"].push_back(media.id);
        for (const DocScene& scene : project_->scenes) ids_["scene"].push_back(scene.id);
        for (const Marker& marker : project_->annotations.markers) ids_["marker"].push_back(marker.id);
        for (const DocArtboard& artboard : project_->artboards) {
            ids_["artboard"].push_back(artboard.id);
            for (const LayerPtr& layer : artboard.layers) {
                ids_["layer"].push_back(layer->id);
                // Must come before the parts of this layer, because `add_parts` takes the layer
                // they belong to from the end of the list.
                layers_.push_back({&artboard, layer.get()});
                for (const auto& [list, parts] : layer->parts) add_parts(parts, list);
            }
        }
    }
    void add_parts(const std::vector<Part>& parts, PartList list) {
        for (const Part& part : parts) {
            ids_["part"].push_back(part.id);
            parts_.push_back({layers_.back(), list, &part});
            // Children are noted with the same layer and list as the part they are in.
            add_parts(part.children, list);
        }
    }

    // ---- Commands

    void write_command(JsonWriter& out, const Plan& plan) {
        // Picks the objects before any field is written, so that the path, the value, the keys and
        // the times of one command are about the same property.
        aim();
        // A field that takes a vertex edit is recognised by the address of its form. Such a
        // command makes sense only on a path, so the target that `aim` chose is replaced by one.
        const auto bends = [](const FieldHelp* field) {
            return field->member.form == &json_form<VertexEdit>;
        };
        const bool is_path = std::ranges::any_of(plan.fields, bends);
        if (is_path) target_ = path();
        out.begin_object();
        out.key("op");
        out.text(plan.op->op);
        for (const FieldHelp* field : plan.fields) {
            if (is_path && !field->absent.empty() && !one_in(4)) continue;  // few paths have keys
            out.key(field->member.name);
            // Where null is allowed it has a meaning of its own, so it is sent one time in three.
            if (field->type.ends_with(or_null_type) && one_in(3)) {
                out.null();
            } else {
                write(out, *field->member.form, field->member.name);
            }
        }
        out.end_object();
    }

    // Asks `write_suitable` first, as it knows the values that depend on the document. What it
    // leaves is filled in from the shape of the form alone, and forms made of others lead back
    // here.
    void write(JsonWriter& out, const AnyJsonForm& form, std::string_view name) {
        if (write_suitable(out, form, name)) return;
        switch (form.shape) {
            case JsonShape::Flag:
                return out.boolean(one_in(2));
            case JsonShape::Number:
                // Half the numbers are from 0 to 4, where small lists have their indexes; the
                // others go up to 249.
                return out.integer(below(one_in(2) ? 5 : 250));
            case JsonShape::Text:
                return out.text(word());
            case JsonShape::Choice:
                return out.text(any_of(form.names));
            case JsonShape::Same:
            case JsonShape::Optional:
                // Passes the name on, because `write_suitable` tells some inner values apart by
                // it.
                return write(out, *form.inner, name);
            case JsonShape::Record:
                out.begin_object();
                for (const JsonMember& member : form.record->members) {
                    // Required members are written in any case, the others about half the time.
                    if (member.presence != Required && one_in(2)) continue;
                    out.key(member.name);
                    write(out, *member.form, member.name);
                }
                return out.end_object();
            case JsonShape::List:
            case JsonShape::Tuple:
                out.begin_array();
                // A list gets 0 to 3 entries, a tuple exactly as many as its form demands.
                for (size_t i = form.shape == JsonShape::List ? below(4) : form.size; i > 0; --i) {
                    write(out, *form.inner, name);
                }
                return out.end_array();
            // The shape alone doesn't tell what belongs in these. A new form of this kind fails
            // the test below until `write_suitable` has a line for it.
            case JsonShape::Map:
            case JsonShape::Value:
                break;
        }
        ADD_FAILURE() << "write_suitable has no values for `" << name << "`";
        // Still writes a value, since a key without one would make the whole text unreadable.
        out.null();
    }

    // Writes what has to suit the document or the rest of the command. Returns false if any value will do.
    bool write_suitable(JsonWriter& out, const AnyJsonForm& form, std::string_view name) {
        // Forms are compared by address, which works because a type's form is one object that all
        // its fields share.
        const auto is = [&](const AnyJsonForm& other) { return &form == &other; };
        const auto put = [&](const auto& value) {
            write_json(out, value);
            return true;
        };
        if (is(id_form)) return put(id(name));
        // Plain texts have the same form whatever they mean, so here and in the next lines the
        // name of the field decides. Half the families are ones that the project has.
        if (is(json_form<std::string>) && name == "family" && !project_->fonts.empty() && one_in(2))
            return put(any_of(project_->fonts).family);
        if (is(json_form<std::string>) && name == "kind") return put(part_kind());
        if (is(json_form<std::string>) && name == "data")
            return put(std::string("time,value\n0,0.25\n1,0.5"));
        if (is(json_form<double>)) return put(time());
        if (is(json_form<float>)) return put(float(below(5)) / 4);
        if (is(json_form<FpsParts>)) return put(*FpsParts::make(one_in(9) ? 24 : 30, 1));
        if (is(json_form<Rgba>)) return put(Rgba{1, 0, float(below(6)) / 5, 1});
        if (is(json_form<TimeRange>)) return put(range());
        if (is(json_form<LayerKind>)) return put(layer_kind());
        if (is(json_form<LayerMeta>)) return put(meta());
        if (is(json_form<Cloud>)) return put(cloud());
        if (is(json_form<Camera>)) return put(Camera{CameraType::OneNode, {{"zoom", 900.0}}, {}});
        if (is(json_form<Transform3D>)) return put(Transform3D{{{"position.z", 5.0}}, {}});
        if (is(json_form<TextStyleRange>))
            return put(TextStyleRange{0, 2, {{"fill.color", Rgba{1, 0, 0, 1}}}});
        if (is(json_form<PartList>)) return put(list_);
        // Filled by `part_kind` or `layer_kind` when the kind of the same command is written.
        // Properties suit a kind only if its field comes first; without a kind they are empty,
        // because `aim` clears them.
        if (is(json_form<PropMap>)) return put(props_);
        if (is(json_form<PropPath>)) return put(target_.path);
        if (is(json_form<PropValue>)) return put(value(*target_.def));
        if (is(json_form<Interp>)) return put(interp(*target_.def));
        if (is(command_keys_form)) return put(keys(*target_.def));
        if (is(json_form<VertexEdit>)) return put(vertex_edit());
        if (is(json_form<AnnotationChange>)) return put(annotation());
        return false;
    }

    // ---- Values

    // Picks objects that belong together, for one command.
    void aim() {
        // Without layers this is a pair of null pointers, which the methods below ask about before
        // using it.
        on_layer_ = layers_.empty() ? OnLayer() : any_of(layers_);
        list_ = PartList(below(part_list_names.size()));
        part_ = nullptr;
        // Half the commands are about a part, if there is one. Its own layer and list then replace
        // those just picked, so that the three belong together.
        if (!parts_.empty() && one_in(2)) std::tie(on_layer_, list_, part_) = any_of(parts_);
        scene_ = project_->scenes.empty() ? nullptr : &any_of(project_->scenes);
        named_layer_ = false;
        // Has to come after the layer has been picked: `keyed` moves `on_layer_` to the layer
        // whose keys it found, and `time` looks for the keys there.
        target_ = one_in(2) ? keyed() : property();
        props_.clear();
    }

    template <class Enum>
    Enum any(std::span<const std::string_view> names) {
        // Needs an enum whose values count up from 0 in the order of the names.
        return Enum(below(names.size()));
    }

    // A new ID, or that of an object. A name that isn't known here stands for any object.
    std::string id(std::string_view name) {
        const auto [board, layer] = on_layer_;
        // Fields that end in "id" mostly name something to be created. One time in 30 the search
        // below goes on and may give an ID that is taken.
        if (name.ends_with("id") && !one_in(30)) return "id-" + std::to_string(below(100000));
        if (name == "scene" && scene_) return scene_->id;
        if (name == "part" && part_) return part_->id;
        if (name == "artboard" && board && one_in(2)) return board->id;
        // The first layer field of a command gets the layer it is about. std::exchange notes this,
        // so that a second one gets any layer of the same artboard, possibly the same one.
        if (name.starts_with("layer") && layer && !std::exchange(named_layer_, true)) return layer->id;
        if (layer && (name.starts_with("layer") || (name == "parent" && one_in(2))))
            return any_of(board->layers)->id;
        // A parent is the ID of a part here; half the time, if there is a layer, the lines above
        // have already given a layer instead.
        auto known = ids_.find(name == "parent" ? "part" : name);
        if (known == ids_.end() && !ids_.empty())
            known = std::next(ids_.begin(), ptrdiff_t(below(ids_.size())));
        // An ID that nothing has is sent when the document has no such object, and otherwise one
        // time in 40, so that broken references are tried too.
        return known == ids_.end() || one_in(40) ? "nothing" : any_of(known->second);
    }

    // Often a time at which something happens.
    double time() {
        const DocLayer* layer = on_layer_.second;
        // Looks for keys of the target property on the layer that `aim` chose. If there are some,
        // three times in four this gives the exact time of one, so that edits of existing keys
        // find them.
        const Channel* channel = layer ? layer->channels.get(target_.path.prop) : nullptr;
        if (channel && !one_in(4)) return any_of(channel->keys).time;
        if (scene_ && one_in(4)) return (scene_->range.start + scene_->range.end) / 2;
        if (layer && one_in(4)) return (layer->range.start + layer->range.end) / 2;
        // Whole sixtieths from 0 to just under 20: a draw of 90 gives 1.5.
        return double(below(1200)) / 60;
    }
    TimeRange range() {
        const DocLayer* layer = on_layer_.second;
        // Half the time moves the layer's own range by 1 and keeps its length. Otherwise the range
        // is new and at least 0.2 long, so it is never empty.
        if (layer && one_in(2)) return {layer->range.start + 1, layer->range.end + 1};
        double start = double(below(1200)) / 60;
        return {start, start + 0.2 + double(below(1200)) / 60};
    }
    // Cuts after 3, 6 or 9 bytes. The first three letters take three bytes each in UTF-8, so no
    // letter is cut in half.
    std::string word() { return std::string("가나다 abc 12").substr(0, 3 * (1 + below(3))); }

    PropValue value(const PropDef& def) {
        switch (def.kind) {
            case ValueKind::Bool:
                return one_in(2);
            case ValueKind::Number: {
                PropRange range = def.range.value_or(PropRange{-500, 500});
                // Limits wide ranges to -500 to 500. If a range begins above 500, `low` takes the
                // place of that limit, so `high` doesn't fall below `low`.
                double low = std::max(range.min, -500.0), high = std::min(range.max, std::max(low, 500.0));
                // One of nine evenly spaced values, both ends included: a range from 0 to 1 gives
                // 0, 0.125 and so on up to 1.
                return low + (high - low) * double(below(9)) / 8;
            }
            case ValueKind::Color:
                return Rgba{1, 0, float(below(6)) / 5, 1};
            case ValueKind::Text:
                // A property with choices accepts nothing else, so one of them is taken; the
                // others get a word or, half the time, an empty text.
                return def.choices.empty() ? (one_in(2) ? std::string() : word())
                                           : std::string(any_of(def.choices));
            case ValueKind::Path:
                return PathValue{
                    true, {{{0, 0}, {}, {3, 1}}, {{double(below(9)), 5}, {}, {}}, {{7, 2}, {1, 1}, {}}}};
            case ValueKind::Gradient:
                return GradientValue{{{0, {1, 0, 0, 1}}, {double(below(3)) / 2, {0, 0, 1, 1}}}};
        }
        std::unreachable();
    }
    Interp interp(const PropDef& def) {
        // There is nothing in between two flags or two texts, so their keys can only hold.
        if (def.kind == ValueKind::Bool || def.kind == ValueKind::Text) return interp::Hold();
        const Interp interps[] = {interp::Linear{}, interp::Smooth{}, interp::Bezier{0.3, 0, 0.6, 1},
                                  interp::Hold{}};
        return any_of(interps);
    }
    std::vector<Key> keys(const PropDef& def) {
        std::vector<Key> keys;
        double at = double(below(1200)) / 60;
        // Up to four keys, each at least 0.1 after the one before, so the times rise and no two
        // are equal. No keys at all is possible as well.
        for (size_t i = below(5); i > 0; --i, at += 0.1 + double(below(300)) / 60)
            keys.push_back({at, value(def), interp(def)});
        return keys;
    }

    // An address and the definition of the property there.
    struct Target {
        PropPath path;
        const PropDef* def;
    };
    // Picks any kind of value first, since few properties are paths or gradients.
    Target property() {
        // Static because the target keeps a pointer to it after this method has returned.
        static const PropDef opacity = {.name = "opacity", .default_value = 1.0, .range = PropRange{0, 1}};
        // Six is the number of value kinds that `value` handles; a new kind needs a higher limit,
        // or it would never be wanted.
        ValueKind wanted = ValueKind(below(6));
        // Tries 50 random properties and then settles for opacity. Without layers there is nothing
        // to try, so the target names an object that doesn't exist and the command can be refused.
        for (size_t tries = 0; tries < 50 && !layers_.empty(); ++tries) {
            Target target = one_in(3) && !parts_.empty() ? part_property() : layer_property();
            if (target.def && target.def->kind == wanted) return target;
        }
        return {{layers_.empty() ? "nothing" : any_of(layers_).second->id, "opacity", {}}, &opacity};
    }
    // Few parts have paths, so all are searched.
    Target path() {
        std::vector<Target> paths;
        for (const auto& [layer, list, part] : parts_)
            for (const PropDef& def : find_part_kind(registry(), part->kind)->props)
                if (def.kind == ValueKind::Path)
                    paths.push_back({{part->id, std::string(def.name), {}}, &def});
        return paths.empty() ? property() : any_of(paths);
    }
    Target part_property() {
        const Part& part = *std::get<const Part*>(any_of(parts_));
        std::span<const PropDef> defs = find_part_kind(registry(), part.kind)->props;
        // A target without a definition makes `property` try again.
        if (defs.empty()) return {};
        const PropDef& def = any_of(defs);
        return {{part.id, std::string(def.name), {}}, &def};
    }
    Target layer_property() {
        const DocLayer& layer = *any_of(layers_).second;
        LayerType type = layer_type(layer.kind);
        if (type == LayerType::Text && one_in(3)) {
            const PropDef& def = any_of(char_prop_defs());
            // The range covers one character, from 0 to 1 up to 2 to 3.
            uint32_t start = uint32_t(below(3));
            return {{layer.id, std::string(def.name), CharRange{start, start + 1}}, &def};
        }
        const PropDef& def = any_of(layer_prop_defs(type));
        return {{layer.id, std::string(def.name), {}}, &def};
    }
    // Picks a property that has keys, if there is one, and aims at its layer.
    Target keyed() {
        for (size_t tries = 0; tries < 30 && !layers_.empty(); ++tries) {
            OnLayer found = any_of(layers_);
            const DocLayer& layer = *found.second;
            if (layer.channels.empty()) continue;
            // Later fields of the command, such as the layer and the time, then agree with the
            // property that is aimed at.
            on_layer_ = found;
            const std::string& prop =
                (layer.channels.begin() + ptrdiff_t(below(layer.channels.size())))->first;
            return {{layer.id, prop, {}}, find_layer_prop_def(layer_type(layer.kind), prop)};
        }
        return property();
    }

    // These also choose values for the properties of what they describe.
    std::string part_kind() {
        std::string_view list = part_list_names[size_t(list_)];
        const PartKindDef* kind = nullptr;
        // Looks for a kind that may stand in the list that `aim` chose. If 100 tries aren't
        // enough, the last kind is used although it doesn't fit.
        for (size_t tries = 0; tries < 100; ++tries) {
            kind = &any_of(registry().kinds);
            if (std::ranges::count(kind->lists, list)) break;
        }
        choose_props(kind->props);
        return std::string(kind->name);
    }
    LayerKind layer_kind() {
        const LayerKind kinds[] = {
            layer_kind::Solid(),
            layer_kind::Cloud(),
            layer_kind::Text(),
            layer_kind::Media{id("media")},
            layer_kind::Group(),
            layer_kind::Artboard{id("artboard")},
            layer_kind::Shape{any<ShapeKind>(shape_kind_names)},
        };
        const LayerKind& kind = any_of(kinds);
        // Clears the properties left from before, so those for text below must be set after it.
        choose_props(layer_prop_defs(layer_type(kind)));
        if (layer_type(kind) == LayerType::Text) {
            // Seven characters, enough for the ranges this class writes, which end at 3 at most.
            props_["text"] = std::string("글자 여섯 개");
            props_["text.box"] = std::string("fixed");
            props_["text.width"] = 300.0;
            props_["text.height"] = 200.0;
        }
        return kind;
    }
    void choose_props(std::span<const PropDef> defs) {
        props_.clear();
        // Up to two draws; if both hit the same property, the second value replaces the first.
        for (size_t i = defs.empty() ? 0 : below(3); i > 0; --i) {
            const PropDef& def = any_of(defs);
            // These are only valid together with others.
            bool is_alone = !def.name.starts_with("time.") && !def.name.starts_with("text.") &&
                            !def.name.starts_with("input") && def.name != "node_key" &&
                            def.name != "output_route";
            if (is_alone) props_[def.name] = value(def);
        }
    }

    Cloud cloud() { return {.generator = {}, .points = {{.position = {1, 2, 3}}}, .lines = {}}; }
    LayerMeta meta() {
        LayerMeta meta = {{}, {{"sent", word()}}};
        // A hundred different numbers, so that several layers on an artboard may come to have the
        // same origin.
        if (one_in(2)) meta.origin = MetaOrigin{"design", "d1", std::to_string(below(100)), {}};
        return meta;
    }
    VertexEdit vertex_edit() {
        // The paths that `value` makes have the vertices 0 to 2, so index 3 is past their end and
        // tries that case too.
        uint64_t index = below(4);
        Point pos = {double(below(9)), 4};
        const VertexEdit edits[] = {vertex_edit::Insert{index, 0.5}, vertex_edit::Remove{index},
                                    vertex_edit::Move{index, pos}, vertex_edit::Bend{index, 0.5, pos}};
        return any_of(edits);
    }
    AnnotationChange annotation() {
        std::string owner = one_in(2) ? id("layer") : id("scene"), color = one_in(2) ? "#ff8800" : "#123456";
        // Builds all six before picking one, and each takes its own random numbers. Another entry
        // therefore changes all commands that follow for the same seed.
        const AnnotationChange changes[] = {
            annotation_change::Remove{id("marker")},
            Tag{TagKind::Clip, owner, {color}},
            annotation_change::Ripple{one_in(2)},
            annotation_change::Migrated{one_in(2)},
            Bins{{"a", "b"}, {{id("media"), "a"}}, {{"b", color}}},
            Marker{"mark-" + std::to_string(below(60)), owner, time(), time(), word(), color, "", ""},
        };
        return any_of(changes);
    }

    std::mt19937 random_;
    const Project* project_ = nullptr;
    using OnLayer = std::pair<const DocArtboard*, const DocLayer*>;
    std::vector<OnLayer> layers_;
    std::vector<std::tuple<OnLayer, PartList, const Part*>> parts_;
    // `std::less<>` lets `find` take a string_view without making a string of it.
    std::map<std::string, std::vector<std::string>, std::less<>> ids_;  // by kind of object

    // What the command is about.
    OnLayer on_layer_;
    bool named_layer_ = false;  // another one is meant next
    PartList list_ = {};
    const Part* part_ = nullptr;
    const DocScene* scene_ = nullptr;
    Target target_ = {};
    PropMap props_;
};

std::string text_of(const Project& project) {
    auto text = write_document_text(project);
    EXPECT_TRUE(text);
    return text.value_or("");
}

// A copy that shares nothing with the session.
Project fresh_copy(const Project& project) {
    // Writes the document as text and reads it back, so this also tests that nothing gets lost on
    // the way. If that fails, the test is marked as failed and goes on with an empty project.
    auto copy = read_document_text(text_of(project));
    EXPECT_TRUE(copy);
    return copy.value_or(Project());
}

// The names, owners and counts in an index, without the places where searches begin.
std::map<std::string, std::string> content_of(const DocIndex& index) {
    std::map<std::string, std::string> content;
    index.ids.for_each([&](const auto& entry) {
        // The prefixes keep the maps apart, since a marker may have the same ID as another object.
        content["id " + entry.name] = id_label_text(entry.value.label) + " in " + entry.value.owner;
    });
    // Naming the key is enough to create it with an empty text, so for markers the comparison is
    // about which IDs there are.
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
    // The message is put together only when the expectation fails, so `front` isn't called on an
    // empty list.
    EXPECT_TRUE(errors.empty()) << fmt_issue(errors.front());
    EXPECT_EQ(content_of(session.current->index), content_of(build_doc_index(project, registry())));
}

// Runs one session and checks it after each step. `first_` is a separate copy of the oldest state
// that undo can reach, and `accepted_` collects the operations that have worked. `expect_history`
// must be called before the history is full, as the steps back to `first_` would otherwise be
// missing.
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
        // This copy is what the plan points into, so it has to last until the final try.
        Project before = session_.document();
        if (back || forth) {
            // Undo goes first if both were drawn. With nothing to undo or redo the call fails, and
            // then the session only has to be sound.
            Result<EditOutcome, EditError> outcome = back ? session_undo(session_) : session_redo(session_);
            if (outcome) expect_changes(before, outcome->changes);
            return expect_sound(session_);
        }
        // Refused commands are tried again with other values.
        auto plan = random_.plan(before);
        // Tries the same operations with up to 20 sets of values. `before` stays right for all of
        // them, since a refused batch must leave the document as it was.
        for (size_t tries = 0; tries < 20 && !try_batch(before, random_.batch(plan)); ++tries) {
        }
    }

    bool try_batch(const Project& before, const std::string& text) {
        // Adds the request to the message of any failure below, so that it can be run again by
        // itself.
        SCOPED_TRACE(text);
        auto request = parse_command_request(text);
        EXPECT_TRUE(request) << fmt_load_error(request.error());
        // The failure is already noted; returning true keeps it from being repeated with 19 more
        // texts.
        if (!request) return true;

        // Copied so that a refusal can be checked: a batch is applied as a whole or not at all,
        // which goes for the document, the revision, the history and the retired IDs.
        EditSession old = session_;
        auto outcome = apply_request(session_, *request);
        // Comes before the return, because the commands ahead of the refused one have worked and
        // count too.
        count(*request, outcome);
        if (!outcome) {
            EXPECT_EQ(session_.current, old.current);
            EXPECT_EQ(session_.revision, old.revision);
            EXPECT_EQ(session_.undo.size(), old.undo.size());
            EXPECT_EQ(session_.redo.size(), old.redo.size());
            EXPECT_EQ(session_.retired, old.retired);
            return false;
        }
        expect_changes(before, outcome->changes);
        expect_sound(session_);
        return true;
    }

    // Undoes everything and compares with the first state, then redoes the same number of steps
    // and compares with the last. This ends where it began, so the session can go on.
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
        // The present state becomes the new first one and the undo list is emptied. These belong
        // together: undo must lead back exactly to `first_`.
        first_ = fresh_copy(session_.document());
        session_.undo.clear();
    }

    // Returns the operations that have never succeeded.
    std::vector<std::string_view> unused() const {
        std::vector<std::string_view> names;
        std::ranges::copy_if(op_names(), std::back_inserter(names),
                             [&](std::string_view name) { return !accepted_.contains(name); });
        return names;
    }

  private:
    void expect_changes(const Project& before, const std::vector<DocChange>& changes) {
        // The copies share no memory, so the expected list comes from comparing everything, while
        // the session may have skipped what it knew to be the same.
        EXPECT_EQ(changes, diff_documents(fresh_copy(before), fresh_copy(session_.document())));
    }
    void count(const Request& request, const Result<EditOutcome, BatchError>& outcome) {
        // The index of the refused command is also the number of those that worked before it: with
        // index 2, commands 0 and 1 count. An error without an index counts none.
        size_t good = outcome ? request.commands.size() : outcome.error().index.value_or(0);
        for (size_t i = 0; i < good; ++i) accepted_.insert(op_name(request.commands[i]));
    }

    RandomCommands random_;
    EditSession session_;
    Project first_;
    // Holds views and not copies, so `op_name` must return names that outlast the request.
    std::set<std::string_view> accepted_;
};

TEST(RandomSession, StaysSound) {
    const char* given = std::getenv("STAGE_EDITS");
    // Text that isn't a number gives 0; the loop then runs just until all operations have worked.
    size_t edits = given ? std::strtoul(given, nullptr, 10) : 1000;
    // The fixed seed makes a run repeatable, so a failure comes back with the same commands.
    RandomSession session(1);
    const size_t most = edits + 10'000;  // some operations seldom succeed
    // Makes all the steps that were asked for, then goes on for up to 10,000 more while some
    // operation has yet to succeed: with the default of 1000 it ends after 11,000 at the latest.
    for (size_t i = 1; i <= edits || (i <= most && !session.unused().empty()); ++i) {
        session.step();
        // The history holds a thousand steps.
        if (i % 900 == 0) session.expect_history();
        // Stops at the first failure, since the steps after it would build on a session that is
        // already wrong.
        if (testing::Test::HasFailure()) return;
    }
    // Checks the steps made since the last multiple of 900.
    session.expect_history();
    EXPECT_THAT(session.unused(), testing::IsEmpty());
}

}  // namespace
}  // namespace stage
