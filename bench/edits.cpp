// link: stage-engine
// Edits an open document in batches, including checks, commit, list of changes and snapshot. Changing a
// property in 5,000 layers must take less than a millisecond, and in 50,000 at most three times as long. So
// must the check that the film can still be drawn, which people's edits need. Adding a thousand parts to
// 5,000 layers must take less than a second.
#include "best_time.h"
#include "stage-doc/check/check.h"
#include "stage-doc/session/apply.h"
#include "stage-engine/support/edit_issues.h"
#include "stage-kinds/registry.h"

using namespace stage;

namespace {

// A shape with some values, an animated one and an effect. Every tenth is the parent of the next nine.
DocLayer make_layer(size_t number) {
    DocLayer layer;
    layer.id = "layer-" + std::to_string(number);
    layer.name = "제목 " + std::to_string(number);
    layer.range = {0, 10};
    if (number % 10 != 0) layer.parent = "layer-" + std::to_string(number / 10 * 10);
    layer.props = {{"opacity", 0.75},
                   {"position.x", 30.0},
                   {"position.y", 40.0},
                   {"size.height", 180.0},
                   {"size.width", 320.0}};
    for (int i = 0; i < 4; ++i)
        layer.channels["rotation"].keys.push_back({.time = i * 0.4, .value = i * 10.0});
    Part& blur = layer.parts[PartList::Effects].emplace_back();
    blur.id = "part-" + std::to_string(number);
    blur.kind = "gaussian_blur";
    return layer;
}

Project make_project(size_t layers) {
    Project project;
    project.width = project.height = 1000;
    project.next_id = 10'000'000;
    std::vector<LayerPtr> made;
    for (size_t i = 0; i < layers; ++i) made.push_back(std::make_shared<const DocLayer>(make_layer(i)));
    project.artboards = {{"board", "", 1000, 1000, std::move(made)}};
    project.scenes = {{"scene", 0, "", {0, 10}, "board"}};
    return project;
}

struct Times {
    double prop = 0, drawable = 0, parts = 0;
};

Times measure(size_t count) {
    const PartKindRegistry& registry = **part_kind_registry();
    const Project project = make_project(count);
    std::printf("%zu layers\n", count);
    auto tell = [](const char* what, double time) {
        std::printf("  %-28s %8.3f ms\n", what, time);
        return time;
    };

    EditSession session = *new_edit_session(project, registry);
    tell("open", best_time([&] { return !new_edit_session(project, registry); }));
    tell("whole check",
         best_time([&] { return !collect_check_errors(check_document(project, registry)).empty(); }));

    // Changes another layer each time, since a user's next edit usually hits one that no cache holds.
    size_t edits = 0;
    auto next = [&] { return "layer-" + std::to_string(++edits * 7919 % count); };
    auto failed = [&](std::vector<Command> commands) {
        Request request;
        request.commands = std::move(commands);
        auto outcome = apply_request(session, request);
        return !outcome || outcome->changes.empty();
    };
    auto times_in_one_batch = [&](size_t times, auto&& make) {
        return best_time([&] {
            std::vector<Command> commands;
            for (size_t i = 0; i < times; ++i) commands.push_back(make());
            return failed(std::move(commands));
        });
    };

    // A single edit is too short to be measured.
    constexpr int repeats = 100;
    Times times;
    times.prop =
        tell("set a property",
             best_time([&] {
                 bool any_failed = false;
                 for (int i = 0; i < repeats; ++i) {
                     std::string layer = next();
                     any_failed |= failed({command::SetProp{{layer, "opacity", {}}, double(edits) / 1e6}});
                 }
                 return any_failed;
             }) / repeats);
    const auto check = [&](size_t times, Command command) {
        const VersionPtr before = session.current;
        if (failed({std::move(command)})) std::abort();
        return best_time([&] {
                   bool any = false;
                   for (size_t i = 0; i < times; ++i)
                       any |= !find_edit_issues(*before, *session.current, [](const Project&) {
                                   return nullptr;
                               }).empty();
                   return any;
               }) /
               double(times);
    };
    times.drawable = tell("can it be drawn", check(repeats, command::SetProp{{next(), "opacity", {}}, 0.1}));
    tell("can it after a longer time", check(1, command::SetLayerRange{next(), {0, 9}}));
    tell("undo and redo", best_time([&] { return !session_undo(session) || !session_redo(session); }));
    times.parts = tell("1,000 parts in one batch", times_in_one_batch(1000, [&] {
                           command::AddPart part;
                           part.layer = next();
                           part.kind = "gaussian_blur";
                           return part;
                       }));
    tell("1,000 layers in one batch", times_in_one_batch(1000, [&] {
             command::AddLayer layer;
             layer.artboard = "board";
             layer.kind = layer_kind::Solid();
             layer.range = {0, 10};
             return layer;
         }));
    return times;
}

}  // namespace

int main() {
    const Times small = measure(5000), large = measure(50000);
    const bool in_time = compare("a property in 50,000 layers", large.prop, 3, small.prop);
    const bool checks = compare("its check", large.drawable, 3, small.drawable);
    return !(small.prop < 1 && small.drawable < 1 && small.parts < 1000 && in_time && checks);
}
