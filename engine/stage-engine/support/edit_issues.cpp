#include "stage-engine/support/edit_issues.h"

#include <algorithm>
#include <map>

#include "base/parallel.h"
#include "stage-engine/scene/drawing/drawn.h"
#include "stage-engine/support/canvas_work.h"
#include "stage-engine/support/part_references.h"
#include "stage-engine/support/private_changes.h"
#include "stage-engine/support/rules.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

// What must be checked in each of the two versions.
struct Scope {
    bool others = true;        // unchanged layers may be affected
    bool combinations = true;  // what layers do to the canvas, or when they show
    bool fonts = true;         // the texts of unchanged layers, too
};

bool has_same_work(const DocLayer& a, const DocLayer& b) {
    return find_canvas_work(a) == find_canvas_work(b) && find_missing_textures(a).size() == 0 &&
           find_missing_textures(b).size() == 0;
}

// `own` are the changes if they concern no other layers.
Scope find_scope(const Project& before, const Project& after, const std::optional<LayerChanges>& own) {
    // Texts can't miss a font that has only been added.
    const bool has_all = before.fonts.size() <= after.fonts.size() &&
                         std::equal(before.fonts.begin(), before.fonts.end(), after.fonts.begin());
    Scope scope{.fonts = !has_all};
    if (!own) return scope;
    scope.others = scope.fonts;
    scope.combinations = !std::ranges::equal(
        own->before, own->after,
        [](const PlacedLayer& a, const PlacedLayer& b) { return has_same_work(**a.layer, **b.layer); });
    return scope;
}

// An unchanged layer is only checked for its references to others. Those of particles are among its parts.
LayerDraft unchanged_layer(const LayerPtr& layer, const PartKindRegistry& registry) {
    if (!find_texture_layers(*layer).empty()) return check_single_layer(layer, registry);
    auto checked = std::make_shared<CheckedLayer>();
    checked->layer = layer;
    return {.checked = std::move(checked), .is_known = true};
}

bool is_text(const LayerPtr& layer) {
    return layer_type(layer->kind) == LayerType::Text;
}

// Draws the layer on its own, as far as that needs no files. Some problems only turn out then.
Result<void, EngineError> check_drawing(const LayerDraft& draft, const DocumentFonts* fonts) {
    const LayerPtr& layer = draft.checked->layer;
    const auto shapes = layer->parts.find(PartList::Shapes);
    if (shapes != layer->parts.end() && std::ranges::any_of(shapes->second, &Part::enabled))
        return check_drawn_parts(draft);
    const LayerType type = layer_type(layer->kind);
    if (type == LayerType::Text && fonts) TRY(prepare_text_layer(*fonts, {&layer, 1}));
    if (type == LayerType::Shape || type == LayerType::Solid || (type == LayerType::Text && fonts))
        TRY(draw_plain_layer(fonts, {.layer = layer.get()}));
    return {};
}

class EditCheck {
  public:
    EditCheck(const DocVersion& document, std::span<const PlacedLayer> changed, const Scope& scope,
              const PartKindRegistry& registry)
        : document_(document), changed_(changed), scope_(scope), registry_(registry) {}

    Issues run(const FindFonts& find_fonts) {
        check_project_support(issues_, document_.project);
        // If a font's file is missing or broken, that isn't the edit's fault.
        if (needs_fonts()) fonts_ = find_fonts(document_.project).value_or(nullptr);
        add_all(parallel_map<Issues>(changed_.size(), [&](size_t i) { return check_changed(changed_[i]); }));
        if (scope_.others) check_others();
        if (scope_.combinations) check_combinations(issues_, document_);
        return std::move(issues_);
    }

  private:
    bool needs_fonts() const {
        return scope_.fonts || std::ranges::any_of(changed_, [](const PlacedLayer& placed) {
                   return is_text(*placed.layer);
               });
    }
    void add_all(std::vector<Issues> found) {
        for (Issues& issues : found) std::ranges::move(issues, std::back_inserter(issues_));
    }

    Issues check_changed(const PlacedLayer& placed) const {
        Issues issues;
        const LayerDraft draft = check_single_layer(*placed.layer, registry_);
        check_layer_support(issues, document_, *placed.artboard, draft);
        const auto add = [&](const EngineError& error) {
            push_error(issues, (*placed.layer)->id, {}, fmt_engine_error(error));
        };
        if (draft.channel_fault) add(*draft.channel_fault);
        if (!issues.empty()) return issues;
        if (auto drawn = check_drawing(draft, fonts_.get()); !drawn) add(drawn.error());
        return issues;
    }

    void check_others() {
        const LayersById changed(changed_);
        for (const DocArtboard& artboard : document_.project.artboards) {
            for (const LayerPtr& layer : artboard.layers) {
                if (changed.find(layer->id)) continue;
                check_layer_support(issues_, document_, artboard, unchanged_layer(layer, registry_));
                if (!scope_.fonts || !fonts_ || !is_text(layer)) continue;
                if (auto set = prepare_text_layer(*fonts_, {&layer, 1}); !set)
                    push_error(issues_, layer->id, {}, fmt_engine_error(set.error()));
            }
        }
        check_nesting_support(issues_, document_);
    }

    const DocVersion& document_;
    const std::span<const PlacedLayer> changed_;
    const Scope scope_;
    const PartKindRegistry& registry_;
    DocumentFontsPtr fonts_;
    Issues issues_;
};

}  // namespace

Issues find_edit_issues(const DocVersion& before, const DocVersion& after, const FindFonts& find_fonts) {
    const auto registry = part_kind_registry();
    if (!registry) return {};  // without it there is no document either
    std::optional<LayerChanges> own = find_private_changes(before.project, after.project);
    const Scope scope = find_scope(before.project, after.project, own);
    const LayerChanges changes = own ? *std::move(own) : find_layer_changes(before.project, after.project);
    Issues issues = EditCheck(after, changes.after, scope, **registry).run(find_fonts);
    if (issues.empty()) return {};

    // An edit that removes one problem may reveal the next one in the same place, so only their number
    // counts.
    std::map<std::optional<std::string>, size_t> known;
    for (const Issue& issue : EditCheck(before, changes.before, scope, **registry).run(find_fonts))
        ++known[issue.target];
    std::erase_if(issues, [&](const Issue& issue) {
        size_t& left = known[issue.target];
        return left > 0 && left--;
    });
    return issues;
}

}  // namespace stage
