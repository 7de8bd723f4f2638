/*
 * Tests an edited document group by group and stops at the first group that fails. Settings come
 * first, then effects on unchanged layers, new IDs, and finally the changed layers with their
 * references and nesting. The layer tests rely on the document having been valid before, so they
 * look at the changed layers and follow links from there. Issues are collected only to decide the
 * answer and are then dropped. A false result can also mean that a case is too broad or too costly
 * to decide here.
 */
#include "stage-doc/edit/recheck.h"

#include <atomic>
#include <set>
#include <unordered_set>

#include "base/parallel.h"
#include "stage-doc/check/annotations.h"
#include "stage-doc/check/camera.h"
#include "stage-doc/check/files.h"
#include "stage-doc/check/layers.h"
#include "stage-doc/check/project.h"
#include "stage-doc/check/references.h"

namespace stage {
namespace {

bool has_error(std::span<const Issue> issues) {
    return std::ranges::any_of(issues, [](const Issue& issue) { return issue.severity == Severity::Error; });
}

// The returned function keeps a reference to the index, so the index must outlive it. An unknown
// ID gives false.
std::function<bool(std::string_view)> names_a(const DocIndex& index, ObjectKind kind) {
    return [&index, kind](std::string_view id) {
        const IdEntry* entry = index.ids.get(id);
        return entry && entry->label.kind == kind;
    };
}

bool has_good_settings(const EditToCheck& edit) {
    // These names follow the order of the fields in EditToCheck, so `index` is the new index.
    const auto& [before, after, layers, old_index, index, registry] = edit;
    Issues issues;
    if (after.annotations != before.annotations) {
        check_annotations(issues, after.annotations,
                          {names_a(index, ObjectKind::Layer), names_a(index, ObjectKind::Scene),
                           names_a(index, ObjectKind::Media)});
    }
    if (after.camera) check_camera(issues, after, *after.camera);
    check_project_settings(issues, after);
    if (after.fonts != before.fonts || after.media != before.media || after.soundtrack != before.soundtrack) {
        check_file_references(issues, after);
    }
    // The scene check is repeated for a new frame rate or a changed set of artboards too, even if
    // the scenes themselves are the same.
    if (after.scenes != before.scenes || after.fps != before.fps ||
        !has_same_ids(after.artboards, before.artboards)) {
        check_scenes(issues, after);
    }
    for (const DocArtboard& artboard : after.artboards) check_artboard_size(issues, artboard);
    return !has_error(issues);
}

// Returns false if the edit could affect layers that it didn't change itself.
bool leaves_others_alone(const EditToCheck& edit) {
    auto is_there = [&](const DocFont& font) {
        return std::ranges::find(edit.after.fonts, font.family, &DocFont::family) != edit.after.fonts.end();
    };
    // An unchanged layer may use a font that was removed, and the layer tests wouldn't visit it.
    // Added fonts do no harm.
    if (!std::ranges::all_of(edit.before.fonts, is_there)) return false;
    if (!edit.after.overlay) return true;
    // An overlay passes only if it is an artboard that nothing in the new index uses. Otherwise
    // the full check has to decide.
    return names_a(edit.new_index, ObjectKind::Artboard)(*edit.after.overlay) &&
           count_users(edit.new_index, *edit.after.overlay) == 0;
}

bool has_good_new_ids(const EditToCheck& edit) {
    // A counter that went back could hand out an ID that is already taken.
    if (edit.after.next_id < edit.before.next_id) return false;
    Issues issues;
    edit.new_index.ids.for_each_difference(edit.old_index.ids, [&](const auto& entry) {
        check_auto_id_number(issues, entry.name, edit.after.next_id);
    });
    // Stricter than has_error: an issue of any severity sends the document to the full check.
    return issues.empty();
}

bool has_good_layers(const EditToCheck& edit) {
    // `is_layer` stays empty because has_good_references tests the links between layers, together
    // with the artboard that they must share.
    const LayerSurroundings around = {
        .registry = edit.registry,
        .fonts = edit.after.fonts,
        .is_media = names_a(edit.new_index, ObjectKind::Media),
        .is_artboard = names_a(edit.new_index, ObjectKind::Artboard),
        .is_layer = {},
    };
    // Several threads may clear this flag, so it is atomic. Each range collects its issues in a
    // list of its own and needs no lock.
    std::atomic<bool> good = true;
    parallel_ranges(edit.layers.after.size(), 64, [&](size_t begin, size_t end) {
        Issues issues;
        for (size_t i = begin; i < end; ++i) check_layer(issues, around, **edit.layers.after[i].layer);
        if (has_error(issues)) good = false;
    });
    return good;
}

// ---- References between layers

void visit_references(const DocLayer& layer, auto&& visit) {
    if (layer.parent) visit(*layer.parent);
    if (layer.mask) visit(layer.mask->layer);
    for (const Clip& clip : layer.clips) visit(clip.layer);
}

bool has_same_references(const DocLayer& a, const DocLayer& b) {
    return a.parent == b.parent && a.mask == b.mask && a.clips == b.clips;
}

// Tells whether a layer's references may lead back to it. Also true if following them takes more than
// `steps`.
bool may_lead_back(const EditToCheck& edit, const DocLayer& layer, size_t& steps) {
    // The views point to IDs stored in the edited project's layers, which don't change during the
    // search.
    std::unordered_set<std::string_view> visited;
    std::vector<const DocLayer*> waiting = {&layer};
    bool leads_back = false;
    while (!waiting.empty() && !leads_back) {
        const DocLayer* at = waiting.back();
        waiting.pop_back();
        visit_references(*at, [&](const std::string& id) {
            // With no steps left, the answer is true, which makes the caller give up instead of
            // accepting an unfinished search. If A has parent B and B is masked by A, the search
            // visits B, then meets A and stops.
            leads_back |= id == layer.id || steps == 0;
            if (leads_back || !visited.insert(id).second) return;
            --steps;
            if (auto place = find_layer_place(edit.after, edit.new_index, id)) {
                waiting.push_back(edit.after.artboards[place->artboard].layers[place->layer].get());
            }
        });
    }
    return leads_back;
}

bool has_good_references(const EditToCheck& edit) {
    const LayersById before(edit.layers.before);
    // All layers of the edit share this budget, so a large edit can't start a long search for each
    // layer.
    size_t steps = 10'000;  // beyond that, the full check is cheaper
    for (const PlacedLayer& placed : edit.layers.after) {
        const DocLayer& layer = **placed.layer;
        const PlacedLayer* old = before.find(layer.id);
        bool moved = old && old->artboard->id != placed.artboard->id;
        // Layers that use a moved layer may have stayed behind in the old artboard, and references
        // must not cross artboards.
        if (moved && count_users(edit.new_index, layer.id) > 0) return false;

        bool good = true;
        visit_references(layer, [&](const std::string& id) {
            const IdEntry* entry = edit.new_index.ids.get(id);
            good &= entry && entry->label.kind == ObjectKind::Layer && entry->owner == placed.artboard->id;
        });
        if (!good) return false;
        // A new loop needs at least one changed reference, and the layer that holds it is in this
        // list. Layers with the same references as before can therefore be skipped.
        if (old && has_same_references(**old->layer, layer)) continue;
        if (may_lead_back(edit, layer, steps)) return false;
    }
    return true;
}

// ---- Artboards within artboards

bool has_good_nesting(const EditToCheck& edit) {
    const LayersById before(edit.layers.before);
    std::set<std::pair<std::string_view, std::string_view>> tested;
    ArtboardNesting nesting(edit.after.artboards);
    for (const PlacedLayer& placed : edit.layers.after) {
        auto* kind = std::get_if<layer_kind::Artboard>(&(*placed.layer)->kind);
        if (!kind) continue;
        const std::string &shown = kind->artboard, &holder = placed.artboard->id;
        const PlacedLayer* old = before.find((*placed.layer)->id);
        // The same content in the same artboard adds no nesting that wasn't there before.
        if (old && old->artboard->id == holder && (*old->layer)->kind == (*placed.layer)->kind) continue;
        // Many layers can show the same artboard in the same holder, but each such pair needs only
        // one search.
        if (!tested.emplace(shown, holder).second) continue;
        // If `shown` already leads to `holder`, showing it there closes a loop: A can't show B
        // when B shows A, directly or through others.
        if (shown == holder || nesting.find_chain(shown, holder)) return false;
    }
    return true;
}

}  // namespace

bool stays_without_errors(const EditToCheck& edit) {
    return has_good_settings(edit) && leaves_others_alone(edit) && has_good_new_ids(edit) &&
           has_good_layers(edit) && has_good_references(edit) && has_good_nesting(edit);
}

}  // namespace stage
