// Removes whatever the checks refuse, so that most documents get as far as being drawn.
#include "stage-doc/check/check.h"
#include "stage-engine/fuzz/documents.h"
#include "stage-engine/support/support.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

// Only errors count, since a warning that no mending removes would keep the rounds going. The
// second check needs an edit session, whose value() is taken without a test, so it is reached only
// once the first check finds no errors.
Issues find_faults(const Project& project, const std::filesystem::path& folder) {
    const PartKindRegistry& registry = **part_kind_registry();
    Issues issues = check_document(project, registry);
    std::erase_if(issues, [](const Issue& issue) { return issue.severity != Severity::Error; });
    if (!issues.empty()) return issues;
    return list_unsupported_features(*new_edit_session(project, registry).value().current, folder);
}

// Removes the whole group of properties (time.speed, time.loop_start and so on) if removing a single one
// wasn't enough or wasn't possible.
template <class Owner>
bool forget_prop(Owner& owner, const std::string& name, bool with_group) {
    // The group includes the dot: "time.speed" gives "time.", which doesn't match a name such as
    // "timeline".
    const std::string group = name.substr(0, name.find('.')) + '.';
    const auto is_meant = [&](const auto& entry) {
        return with_group ? entry.first.starts_with(group) : entry.first == name;
    };
    const size_t before = owner.props.size() + owner.channels.size();
    for (auto at = owner.props.begin(); at != owner.props.end();)
        at = is_meant(*at) ? owner.props.erase(at) : at + 1;
    for (auto at = owner.channels.begin(); at != owner.channels.end();)
        at = is_meant(*at) ? owner.channels.erase(at) : at + 1;
    // Tells the caller whether anything was removed, so that it can go on to a stronger step if
    // not.
    return owner.props.size() + owner.channels.size() < before;
}

// Searches depth first and stops at the part with the issue's target, which must be set. If two
// issues name the same property, the first removes it and the second, finding nothing left, erases
// the part together with its children.
bool mend_part(std::vector<Part>& parts, const Issue& issue) {
    for (size_t i = 0; i < parts.size(); ++i) {
        if (parts[i].id != *issue.target) {
            if (mend_part(parts[i].children, issue)) return true;
            continue;
        }
        if (!issue.prop || !forget_prop(parts[i], *issue.prop, false))
            parts.erase(parts.begin() + ptrdiff_t(i));
        return true;
    }
    return false;
}

// Settings that aren't properties are removed step by step.
void mend_layer(DocLayer& layer, const Issue& issue, size_t round) {
    // Removing a property ends the step for this issue. Otherwise the simple settings go at once,
    // references to other layers from the third round, and from the fifth one whole list of parts
    // for each issue.
    if (issue.prop && forget_prop(layer, *issue.prop, round > 0)) return;
    layer.continuous_raster = layer.adjustment = layer.isolate = false;
    layer.text_styles.clear();
    layer.blend = BlendMode::Normal;
    forget_prop(layer, "time.", true);
    if (round < 2) return;
    layer.mask.reset();
    layer.clips.clear();
    layer.parent.reset();
    if (round > 3 && !layer.parts.empty()) layer.parts.erase(layer.parts.begin());
}

}  // namespace

void mend_document(Project& project, const std::filesystem::path& folder) {
    // The limit ends documents that can't be mended. Nothing is checked after the eighth round, so
    // the result may still have errors.
    for (size_t round = 0; round < 8; ++round) {
        const Issues issues = find_faults(project, folder);
        if (issues.empty()) return;
        if (project.overlay == issues.front().target) project.overlay.reset();
        for (DocArtboard& artboard : project.artboards) {
            SharedList<LayerPtr> mended;
            for (const LayerPtr& from : artboard.layers) {
                // Layers are shared and const, so each is copied, changed and put into a new list.
                DocLayer layer = *from;
                for (const Issue& issue : issues) {
                    if (!issue.target) continue;
                    if (issue.target == layer.id) mend_layer(layer, issue, round);
                    // A target may be a layer or a part at any depth, so every list is searched.
                    for (auto& [list, parts] : layer.parts) mend_part(parts, issue);
                }
                mended.push_back(std::make_shared<const DocLayer>(std::move(layer)));
            }
            artboard.layers = std::move(mended);
        }
    }
}

}  // namespace stage
