/*
 * Decides whether a layer may take a proposed parent, mask, shown artboard or meta, without
 * changing the project. Parents and masks must be on the layer's artboard, and check_chain follows
 * the links that start at the proposed target to see whether they lead back to the layer.
 * Artboards are tested for cycles as wholes, and meta for an origin that another layer on the
 * artboard already has. Operations call these checks before they store the change, so the proposed
 * link is taken from the argument and not from the layer.
 */
#include "stage-doc/edit/ops/layer_rules.h"

#include "base/message.h"
#include "stage-doc/check/cycles.h"
#include "stage-doc/check/references.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/edit/targets.h"

namespace stage {
namespace {

std::unexpected<edit_error::Cycle> refuse_cycle(const std::string& layer, std::string_view relation,
                                                std::span<const std::string> chain) {
    return fail(edit_error::Cycle{layer, std::string(relation), chain_text(chain)});
}

// Fails if the links from `first` on lead back to the layer. next(layer) returns the ID that a layer links
// to, or nullptr.
template <class Next>
EditResult check_chain(const CommandContext& context, const std::string& layer, LayerPlace first,
                       std::string_view relation, Next&& next) {
    const Project& project = context.project();
    // Collects the path for the error text. If b is proposed as the parent of a, b's parent is c
    // and c's is a, the chain ends up as a, b, c, a.
    std::vector<std::string> chain = {layer};
    // Also ends the search in a cycle that doesn't include the layer.
    size_t most = project.artboards[first.artboard].layers.size();
    // The chain starts with one entry and gains one for each link, so with three layers on the
    // artboard at most three links are followed. That covers any path without repeats.
    for (std::optional<LayerPlace> at = first; at && chain.size() <= most;) {
        const DocLayer& link = layer_at(project, *at);
        chain.push_back(link.id);
        const std::string* id = next(link);
        if (!id) break;
        if (*id == layer) {
            chain.push_back(layer);
            return refuse_cycle(layer, relation, chain);
        }
        // A link to an ID that can't be found ends the walk without an error, as does one that
        // leads to another artboard.
        at = find_layer_place(project, context.index(), *id);
        if (at && at->artboard != first.artboard) break;
    }
    return {};
}

}  // namespace

EditResult check_layer_parent(const CommandContext& context, const std::string& layer, size_t artboard,
                              const std::string& parent) {
    // Caught here because check_chain compares only the links that come after the first target.
    if (parent == layer) return refuse_cycle(layer, "부모", std::array{layer, layer});
    LayerPlace at = TRY(find_layer_target(context, parent));
    if (at.artboard != artboard) {
        return fail(edit_error::Invalid{
            layer, fill("부모 {}가 다른 그림판에 있다. 부모는 같은 그림판의 레이어여야 한다", parent)});
    }
    // A locked parent can't take on children. check_layer_mask makes no such demand of a mask.
    TRY(check_unlocked(context, parent, parent));
    return check_chain(context, layer, at, "부모",
                       [](const DocLayer& link) { return link.parent ? &*link.parent : nullptr; });
}

EditResult check_layer_mask(const CommandContext& context, const std::string& layer, size_t artboard,
                            const std::string& mask) {
    if (mask == layer) return refuse_cycle(layer, "마스크", std::array{layer, layer});
    LayerPlace at = TRY(find_layer_target(context, mask));
    if (at.artboard != artboard) {
        return fail(edit_error::Invalid{layer, fill("마스크 {}가 다른 그림판에 있다", mask)});
    }
    return check_chain(context, layer, at, "마스크",
                       [](const DocLayer& link) { return link.mask ? &link.mask->layer : nullptr; });
}

EditResult check_artboard_layer_target(const CommandContext& context, const std::string& layer,
                                       size_t artboard, const std::string& shown) {
    const std::vector<DocArtboard>& artboards = context.project().artboards;
    const std::string& own = artboards[artboard].id;
    // Only makes sure that the artboard exists; the index isn't needed.
    TRY(find_artboard_index(context, shown));
    if (shown == own) return refuse_cycle(layer, "그림판", std::array{own, own});
    // The new link would lead from `own` to `shown`, so any existing path from `shown` back to
    // `own` closes a cycle. Putting `own` in front adds the new link to the path shown in the
    // error.
    auto chain = find_layer_reference_cycle(artboards, shown, own);
    if (!chain) return {};
    chain->insert(chain->begin(), own);
    return refuse_cycle(layer, "그림판", *chain);
}

EditResult check_layer_meta_in_artboard(const CommandContext& context, const std::string& layer,
                                        size_t artboard, const LayerMeta& meta) {
    if (auto checked = check_layer_meta(meta); !checked) {
        return fail(edit_error::Invalid{layer, fill("meta: {}", checked.error())});
    }
    const DocArtboard& around = context.project().artboards[artboard];
    // The index answers the common case without a scan: no origin, or one that isn't known on this
    // artboard, can't clash.
    if (!meta.origin || !context.index().origins.contains(origin_key(around.id, *meta.origin))) return {};
    for (const LayerPtr& other : around.layers) {
        // The index may hold this origin because of the layer itself, which is no clash, so the
        // scan looks for a different layer.
        if (other->id == layer || other->meta.origin != meta.origin) continue;
        return fail(edit_error::Invalid{layer, fill("meta.origin이 같은 레이어 {}가 이미 있다", other->id)});
    }
    return {};
}

}  // namespace stage
