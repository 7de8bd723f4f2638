// Tests the change lists of documents, and compares random edits with simpler ways to check, compare and
// index them.
#include "stage-doc/session/changes.h"

#include <gmock/gmock.h>

#include <random>

#include "stage-doc/check/check.h"
#include "stage-doc/check/test_project.h"
#include "stage-doc/session/session.h"

namespace stage {
namespace {

// Puts a whole change list on one line: the sign of the operation, the target with a colon if
// there is one, then the field. An update of `name` on `scene` gives `~scene:name`; a new font,
// which has no target, gives `+fonts.A`.
std::string text(std::span<const DocChange> changes) {
    // Indexed by ChangeOp, so the signs must keep the order of its values: Created is 0 and gives
    // `+`, Removed is 1 and gives `-`, Updated is 2 and gives `~`.
    constexpr std::string_view signs = "+-~";
    std::string out;
    for (const DocChange& change : changes) {
        if (!out.empty()) out += ", ";
        out += signs[size_t(change.op)] + (change.target ? *change.target + ":" : "") + change.field;
    }
    return out;
}

// A part "a" with the children "b" and "c", and a part "d".
Project with_parts() {
    Project project = test_project();
    // A second media entry gives the cases something to remove and something to swap: "order of
    // media" exchanges entries 0 and 1.
    project.media.push_back({"picture", MediaKind::Image, "a.png"});
    edit_layer(project, "rect", [](DocLayer& l) {
        l.parts[PartList::Shapes] = {
            test_part("a", "shape_group", {}, {test_part("b", "shape_rect"), test_part("c", "shape_rect")}),
            test_part("d", "shape_rect")};
    });
    return project;
}

// Each case edits a copy of the same project and compares the complete text, so the order of the
// entries is tested along with their content, and an entry too many fails as well.
TEST(Changes, AreListedInOrder) {
    // Turns a change of the `Shapes` parts of `rect` into a change of a project. Both lambdas
    // capture by value: the returned one is called long after the parameter `change` is gone, so a
    // reference to it would dangle.
    auto shapes = [](auto change) {
        return [=](Project& p) {
            edit_layer(p, "rect", [=](DocLayer& l) { change(l.parts[PartList::Shapes]); });
        };
    };
    struct {
        const char* what;
        std::function<void(Project&)> change;
        std::string changes;
    } cases[] = {
        {"settings",
         [](Project& p) {
             // These fields belong to the project itself, so the entries have no target. A change
             // inside a nested record is listed under the outer field: `background.a` gives
             // `~background`, `optics.seed` gives `~optics`.
             p.next_id = 200, p.optics.seed = 1, p.background.a = 0, p.width = 7, p.soundtrack = "a";
         },
         "~width, ~background, ~soundtrack, ~optics, ~next_id"},
        {"fonts",
         [](Project& p) {
             // Fonts are told apart by their family name. `Sans` is in both versions with another
             // value, hence an update, and the entries come sorted by name although `Z` is given
             // first.
             p.fonts = {{"Z", "z"}, {"Sans", "b"}, {"A", "a"}};
         },
         "+fonts.A, ~fonts.Sans, +fonts.Z"},
        {"media",
         [](Project& p) {
             // `video` keeps its ID, so its new kind and path are two updates rather than a
             // removal and an addition. Putting `new` in front of it doesn't count as another
             // order.
             p.media = {{"new", MediaKind::Image, "n"}, {"video", MediaKind::Audio, "v"}};
         },
         "-picture:media, +new:media, ~video:kind, ~video:path"},
        {"scenes",
         [](Project& p) {
             // A scene that both versions have gets an entry for each changed field, while the
             // added one gets a single entry for the whole object.
             p.scenes[0].range.end = 5, p.scenes[0].name = "n";
             p.scenes.push_back({.id = "b", .name = "", .range = {5, 6}, .artboard = "board"});
         },
         "~scene:name, ~scene:range, +b:scene"},
        {"a layer on another artboard",
         [](Project& p) {
             // The new artboard goes in front, so the old one moves from index 0 to 1 before its
             // layer is taken. The layer is the same object in both versions; the move must be
             // noticed although its pointer hasn't changed.
             p.artboards.insert(p.artboards.begin(), test_artboard("new", {}));
             p.artboards[0].layers.push_back(p.artboards[1].layers[0]);
             p.artboards[1].layers.erase(0);
         },
         "+new:artboard, ~rect:artboard"},
        {"order of media", [](Project& p) { std::swap(p.media[0], p.media[1]); }, "~media"},
        {"order of layers",
         [](Project& p) {
             // Moves layer 1 to the end. This changes the order only if another layer follows it,
             // so the artboard needs at least three layers.
             auto& layers = p.artboards[0].layers;
             layers.push_back(layers[1]);
             layers.erase(1);
         },
         "~board:layers"},
        {"an added layer isn't another order",
         [](Project& p) { p.artboards[0].layers.insert(1, std::make_shared<DocLayer>(test_layer("new"))); },
         "+new:layer"},
        {"a layer",
         [](Project& p) {
             // Properties and channels are listed one by one by name, and a character channel also
             // by its range, as in `chars.scale[0..5]`. The mask and the text styles are listed as
             // wholes.
             edit_layer(p, "text", [](DocLayer& l) {
                 l.mask = Mask{"rect", {}};
                 l.isolate = true;
                 l.kind = layer_kind::Group{};
                 l.props = {{"b", 1.0}, {"text", "x"}};
                 l.channels = {{"a", {}}};
                 l.char_channels = {{"scale", 0, 5, {}}};
                 l.text_styles = {{0, 1, {}}};
             });
         },
         "~text:kind, ~text:isolate, ~text:mask, ~text:props.b, ~text:props.text, ~text:channels.a, "
         "~text:chars.scale[0..5], "
         "~text:text_styles"},
        {"a removed layer with its parts", [](Project& p) { p.artboards[0].layers.erase(0); },
         "-rect:layer, -a:part, -b:part, -c:part, -d:part, ~rect:parts.shapes, ~a:children"},
        {"a part in another list",
         [](Project& p) {
             // Copies `d` to the other list before removing it from the first; it is the last of
             // the two shapes, so pop_back takes out just that part. The move shows up at the part
             // and at both lists.
             edit_layer(p, "rect", [](DocLayer& l) {
                 l.parts[PartList::Masks] = {l.parts[PartList::Shapes][1]};
                 l.parts[PartList::Shapes].pop_back();
             });
         },
         "~d:list, ~rect:parts.shapes, ~rect:parts.masks"},
        {"order of children",
         shapes([](auto& parts) { std::swap(parts[0].children[0], parts[0].children[1]); }), "~a:children"},
        {"a part's properties", shapes([](auto& parts) {
             // The parts keep their IDs and places, so neither the list nor `rect` gets an entry
             // of its own.
             parts[1].enabled = false, parts[1].props["x"] = 1.0, parts[1].kind = "k";
         }),
         "~d:kind, ~d:enabled, ~d:props.x"},
        {"a part out of its group", shapes([](auto& parts) {
             // Copies `b` out before it is erased from its group. push_back may move the parts to
             // new memory, so `parts[0]` is looked up again afterwards instead of being held by
             // reference.
             parts.push_back(parts[0].children[0]);
             parts[0].children.erase(parts[0].children.begin());
         }),
         "~b:parent, ~rect:parts.shapes, ~a:children"},
    };
    for (const auto& [what, change, changes] : cases) {
        const Project before = with_parts();
        // The copy shares its layers with `before`. A case that wrote into a shared layer would
        // alter both versions, and the difference would go unnoticed.
        Project after = before;
        change(after);
        EXPECT_EQ(text(diff_documents(before, after)), changes) << what;
    }
}

// The same document, sharing nothing.
Project plain_copy(Project project) {
    // Replaces each layer by a new object with the same content. A comparison of such copies can't
    // skip layers for having the same pointer, which makes it the slow but simple check of the
    // quick one.
    for (DocArtboard& artboard : project.artboards) {
        std::vector<LayerPtr> layers;
        for (const LayerPtr& layer : artboard.layers) layers.push_back(std::make_shared<DocLayer>(*layer));
        artboard.layers = std::move(layers);
    }
    return project;
}

// Makes random edits, some of which break rules.
class Chance {
  public:
    explicit Chance(unsigned seed) : random_(seed) {}

    // `limit` must not be 0, as the remainder would be undefined; callers rule out empty lists
    // first or add 1 to the size. The plain remainder also keeps the numbers for a seed
    // independent of how a library implements its distributions.
    size_t below(size_t limit) { return random_() % limit; }

    void change(Project& project) {
        // Draws 0 to 17: the cases cover 0 to 16, and 17 falls to the default, which adds a layer.
        // A new case needs a higher limit here, or its number takes over the default's.
        switch (below(18)) {
            case 0:
                // Gives 0.0 to 1.1 in steps of 0.1, so one draw in twelve goes past 1.
                return edit(project, [&](DocLayer& l) { l.props["opacity"] = double(below(12)) / 10; });
            case 1:
                // The ID may be that of the layer itself, of one of its descendants, of a layer on
                // another artboard or of nothing, so this also makes cycles and broken references.
                return edit(project, [&](DocLayer& l) { l.parent = id(project); });
            case 2:
                return edit(project, [&](DocLayer& l) { l.mask = Mask{id(project), {}}; });
            case 3:
                return edit(project, [&](DocLayer& l) { l.clips.push_back({id(project), false}); });
            case 4:
                // Clears what the three cases above set; otherwise such references would pile up
                // during a run.
                return edit(project, [](DocLayer& l) { l.parent = {}, l.mask = {}, l.clips = {}; });
            case 5:
                // May pick the artboard that the layer itself is on, which makes the artboard
                // contain itself.
                return edit(project, [&](DocLayer& l) { l.kind = layer_kind::Artboard{board(project)}; });
            case 6:
                return edit(project, [&](DocLayer& l) {
                    // With just 30 different origins, several layers come to share one, so the
                    // counts in `index.origins` go above 1.
                    l.meta.origin = {"a", "b", std::to_string(below(30)), {}};
                });
            case 7:
                return edit(project, [&](DocLayer& l) { add_part(project, l.parts[PartList::Shapes]); });
            case 8:
                return edit(project, [](DocLayer& l) { l.parts.clear(); });
            case 9:
                return remove_layer(project);
            case 10:
                return move_layer(project);
            case 11:
                return add_scene(project);
            case 12:
                return project.artboards.push_back(test_artboard("board-" + new_id(project), {}));
            case 13:
                return project.media.push_back({"media-" + new_id(project), MediaKind::Image, "a"});
            case 14:
                return remove_record(project);
            case 15:
                return add_marker(project);
            case 16:
                project.overlay = board(project);
                return;
            default:
                return add_layer(project);
        }
    }

  private:
    // Takes the number from the draft's own counter. If the draft is refused, its counter is
    // dropped with it, and the next draft may give out the same number again.
    std::string new_id(Project& project) { return std::to_string(project.next_id++); }
    std::string board(const Project& project) {
        return project.artboards[below(project.artboards.size())].id;
    }
    // The ID of some layer, usually one that exists.
    std::string id(const Project& project) {
        // Mostly looks at the first artboard, the one whose layers `edit` changes, so that many
        // references stay within one artboard. One draw in four may go to any of them.
        const DocArtboard& artboard = project.artboards[below(4) == 0 ? below(project.artboards.size()) : 0];
        if (artboard.layers.empty() || below(20) == 0) return "none";
        return artboard.layers[below(artboard.layers.size())]->id;
    }
    template <class Change>
    void edit(Project& project, Change&& change) {
        // Puts a changed copy in place of the layer, because older versions still share the
        // original and must not change. An empty artboard is left alone, which makes a command
        // without any effect.
        auto& layers = project.artboards[0].layers;
        if (layers.empty()) return;
        size_t at = below(layers.size());
        auto layer = std::make_shared<DocLayer>(*layers[at]);
        change(*layer);
        layers.set(at, std::move(layer));
    }
    void add_part(Project& project, std::vector<Part>& parts) {
        // Half the time the new part goes into the first part's children, otherwise into the list
        // itself, so these parts are nested at most one level deep.
        auto& list = !parts.empty() && below(2) ? parts[0].children : parts;
        list.insert(list.begin() + ptrdiff_t(below(list.size() + 1)),
                    test_part("part-" + new_id(project), "shape_group"));
    }
    void add_layer(Project& project) {
        // One time in ten this takes an ID that is usually in use already, to make duplicates.
        // `this->` is needed since the new variable hides the method of the same name.
        std::string id = below(10) == 0 ? this->id(project) : "layer-" + new_id(project);
        if (below(30) == 0) id = "layer-999999";  // a number that hasn't been given out yet
        auto& layers = project.artboards[below(project.artboards.size())].layers;
        layers.insert(below(layers.size() + 1), std::make_shared<DocLayer>(test_layer(id)));
    }
    void remove_layer(Project& project) {
        // Parents, masks and clips that name the layer are left as they are, so a removal can
        // leave references to nothing.
        auto& layers = project.artboards[below(project.artboards.size())].layers;
        if (!layers.empty()) layers.erase(below(layers.size()));
    }
    void move_layer(Project& project) {
        // Both names may refer to the same list. The new position is therefore drawn after the
        // erase: with three layers, two are left and 0 to 2 are valid places.
        auto &from = project.artboards[0].layers,
             &to = project.artboards[below(project.artboards.size())].layers;
        if (from.empty()) return;
        size_t at = below(from.size());
        LayerPtr layer = from[at];
        from.erase(at);
        to.insert(below(to.size() + 1), layer);
    }
    void add_scene(Project& project) {
        // Starts are whole numbers from 0 to 29 and the scenes added here last 1, so two of them
        // clash only if they draw the same start.
        double start = double(below(30));
        project.scenes.push_back({"scene-" + new_id(project), 0, "", {start, start + 1}, board(project)});
        std::ranges::sort(project.scenes, {}, [](const DocScene& scene) { return scene.range.start; });
    }
    void remove_record(Project& project) {
        // Keeps the last entry of a list. `board` and `id` draw from the artboards without asking
        // whether there are any.
        auto remove = [&](auto& list) {
            if (list.size() > 1) list.erase(list.begin() + ptrdiff_t(below(list.size())));
        };
        switch (below(3)) {
            case 0:
                return remove(project.media);
            case 1:
                return remove(project.scenes);
            default:
                return remove(project.artboards);
        }
    }
    void add_marker(Project& project) {
        Marker marker = {"marker-" + new_id(project), {}, 0, 0, "a", "#000000", "", ""};
        if (below(2)) marker.owner = id(project);
        project.annotations.markers.push_back(marker);
    }

    std::mt19937 random_;
};

// Leaves out the places where searches begin, which may differ.
std::map<std::string, std::string> names(const DocIndex& index) {
    std::map<std::string, std::string> out;
    index.ids.for_each([&](const auto& entry) {
        out[entry.name] = id_label_text(entry.value.label) + " in " + entry.value.owner;
    });
    return out;
}

// Each step makes a draft, runs one or two commands on it and commits it if none was refused. What
// the session works out from the change alone is compared with a full check, a comparison of
// unshared copies and an index built from scratch.
TEST(Changes, EditsByChance) {
    size_t refused = 0, accepted = 0;
    for (unsigned seed = 0; seed < 20; ++seed) {
        Chance chance(seed);
        EditSession session = *new_edit_session(test_project(), test_registry());
        const Project start = session.document();
        for (int step = 0; step < 300; ++step) {
            // Holds on to the old version, which is compared with the new one after the commit has
            // replaced `session.current`.
            const VersionPtr before = session.current;
            Draft draft = begin_draft(session);
            Result<void, EditError> done;
            // `done` starts out as success, so the first command runs; a refusal ends the loop, as
            // nothing more can be built on that draft.
            for (size_t commands = 1 + chance.below(2); commands > 0 && done; --commands) {
                chance.change(draft.project);
                done = finish_command(draft);
                auto* check = done ? nullptr : std::get_if<edit_error::Check>(&done.error());
                // A refused command may have left marks without an object.
                Issues errors = collect_check_errors(check_document(draft.project, test_registry()));
                // With no check error in hand, whether the command passed or was refused for
                // another reason, the full check must find nothing either.
                ASSERT_EQ(check ? check->issues : Issues(), errors) << seed << " " << step;
            }
            done ? ++accepted : ++refused;
            // The refused draft is dropped, so the next step starts again from the last accepted
            // document.
            if (!done) continue;

            EditOutcome outcome = session_commit_document(session, "", std::move(draft));
            const Project now = plain_copy(session.document());
            ASSERT_EQ(text(outcome.changes), text(diff_documents(plain_copy(before->project), now)));
            // The reference points into the current version, so it is taken after the commit and
            // used up before the next one.
            const DocIndex &index = session.current->index, fresh = build_doc_index(now, test_registry());
            ASSERT_EQ(names(index), names(fresh));
            ASSERT_EQ(index.users, fresh.users);
            ASSERT_EQ(index.origins, fresh.origins);
            ASSERT_EQ(index.markers, fresh.markers);
        }
        for (const DocArtboard& artboard : session.document().artboards) {
            for (const LayerPtr& layer : artboard.layers) {
                // After up to 300 commits the noted positions may be out of date; the search must
                // still arrive at the very same layer object.
                auto place = find_layer_place(session.document(), session.current->index, layer->id);
                ASSERT_TRUE(place);
                ASSERT_EQ(session.document().artboards[place->artboard].layers[place->layer], layer);
            }
        }
        // Entry 0 is the state before the first commit. Going back doesn't take back the numbers
        // given out, so `next_id` is set by hand before comparing.
        ASSERT_TRUE(session_jump_history(session, 0));
        Project restored = session.document();
        restored.next_id = start.next_id;
        ASSERT_EQ(restored, start);
    }
    // Both outcomes must be common.
    EXPECT_GT(accepted, 1000u);
    // Of 6000 steps, 20 seeds with 300 each, over 1000 must go either way. Otherwise a change to
    // the edits could leave one of the two paths nearly untested without any failure.
    EXPECT_GT(refused, 1000u);
}

}  // namespace
}  // namespace stage
