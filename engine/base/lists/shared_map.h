// An unordered map with text keys whose copies share their memory: copying costs nothing, and a change only
// copies a few small nodes.
#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace stage {

// A trie over the hash of the names: each level picks one of 16 branches by the next four bits,
// and a leaf holds up to 12 entries. Nodes never change once a map holds them, so copies can share
// them, and a change makes new nodes only from the root down to one leaf. A node has either
// entries or branches, an empty subtree is null, and `size_` counts distinct names.
template <class Value>
class SharedMap {
  public:
    struct Entry {
        std::string name;
        Value value;
        bool operator==(const Entry&) const = default;
    };

    SharedMap() = default;
    // If several entries have the same name, the last one is kept.
    explicit SharedMap(std::vector<Entry> entries) {
        std::vector<Hashed> hashed(entries.size());
        // The pointers lead into the parameter, which outlives the build, so entries are moved
        // into their leaves and never copied.
        for (size_t i = 0; i < entries.size(); ++i) hashed[i] = {hash_of(entries[i].name), &entries[i]};
        root_ = build(hashed, 0, size_);
    }

    size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }

    // The value with that name, or nullptr.
    const Value* get(std::string_view name) const {
        // Each level uses up the lowest four bits: a hash ending in 0x2a3 takes branch 3, then 10,
        // then 2. The result points into a node, so it lasts only as long as some map keeps that
        // node; changing this map may release it.
        size_t hash = hash_of(name);
        const Node* node = root_.get();
        for (; node && node->branches; hash >>= bits) node = (*node->branches)[hash % width].get();
        if (!node) return nullptr;
        auto at = std::ranges::find(node->entries, name, &Entry::name);
        return at == node->entries.end() ? nullptr : &at->value;
    }
    bool contains(std::string_view name) const { return get(name) != nullptr; }

    void set(std::string_view name, Value value) {
        Entry entry = {std::string(name), std::move(value)};
        // The old root stays in place until the new one is complete, so the nodes being copied
        // can't vanish meanwhile.
        root_ = with(root_.get(), hash_of(name), 0, entry, size_);
    }
    void erase(std::string_view name) {
        // `without` follows the branches without checking for null, so the name must be there.
        // This also keeps all nodes shared when there is nothing to erase.
        if (!contains(name)) return;
        root_ = without(*root_, hash_of(name), name);
        --size_;
    }

    template <class Visit>
    void for_each(Visit&& visit) const {
        visit_all(root_.get(), visit);
    }
    // Visits the entries of this map whose value is different or missing in the other one. Skips everything
    // that both share.
    template <class Visit>
    void for_each_difference(const SharedMap& other, Visit&& visit) const {
        visit_different(root_.get(), other.root_.get(), other, visit);
    }

    bool operator==(const SharedMap& other) const {
        bool same = size_ == other.size_;
        // One direction is enough: names are unique, so with equal sizes an extra entry in the
        // other map implies one here that it lacks.
        if (same) for_each_difference(other, [&](const Entry&) { same = false; });
        return same;
    }

  private:
    static constexpr size_t bits = 4, width = size_t(1) << bits, leaf_size = 12;
    // After 16 levels of four bits a 64-bit hash is used up.
    static constexpr size_t max_depth = 64 / bits;

    struct Node;
    using NodePtr = std::shared_ptr<const Node>;
    using Branches = std::array<NodePtr, width>;
    struct Node {
        std::vector<Entry> entries;  // for a leaf
        std::unique_ptr<Branches> branches;
    };
    struct Hashed {
        size_t hash;
        Entry* entry;
    };

    static size_t hash_of(std::string_view name) { return std::hash<std::string_view>()(name); }

    // Expects full hashes and skips the digits of the levels above by itself. Adds the number of
    // distinct names to `size`.
    static NodePtr build(std::span<Hashed> entries, size_t depth, size_t& size) {
        if (entries.empty()) return nullptr;
        auto node = std::make_shared<Node>();
        // At the last level the hashes are equal in all bits, so no split could separate the
        // entries and the leaf may exceed 12. Shifting by 64 bits would also be undefined.
        if (entries.size() <= leaf_size || depth == max_depth) {
            for (Hashed& hashed : entries) put(node->entries, std::move(*hashed.entry), size);
            return node;
        }
        node->branches = std::make_unique<Branches>();
        auto digit = [&](const Hashed& hashed) { return (hashed.hash >> depth * bits) % width; };
        // Stable, so that entries with the same name reach `put` in their given order and the last
        // one wins.
        std::ranges::stable_sort(entries, {}, digit);
        for (auto rest = entries; !rest.empty();) {
            size_t branch = digit(rest.front());
            // The entries are sorted by digit now, so each branch gets one unbroken run that
            // starts at the front of the rest.
            auto end = std::ranges::upper_bound(rest, branch, {}, digit);
            size_t count = size_t(end - rest.begin());
            (*node->branches)[branch] = build(rest.first(count), depth + 1, size);
            rest = rest.subspan(count);
        }
        return node;
    }
    static void put(std::vector<Entry>& entries, Entry entry, size_t& size) {
        auto at = std::ranges::find(entries, entry.name, &Entry::name);
        if (at != entries.end()) {
            at->value = std::move(entry.value);
            return;
        }
        entries.push_back(std::move(entry));
        ++size;
    }

    static std::shared_ptr<Node> copy(const Node& node) {
        auto out = std::make_shared<Node>();
        // Reserved before the assignment, so that `put` can usually append its entry without
        // moving the others.
        out->entries.reserve(node.entries.size() + 1);
        out->entries = node.entries;
        // Copies 16 pointers; the subtrees below stay shared.
        if (node.branches) out->branches = std::make_unique<Branches>(*node.branches);
        return out;
    }
    // Here the hash arrives already shifted for this level, and the depth only tells when
    // splitting must stop.
    static NodePtr with(const Node* node, size_t hash, size_t depth, Entry& entry, size_t& size) {
        auto out = node ? copy(*node) : std::make_shared<Node>();
        if (out->branches) {
            NodePtr& branch = (*out->branches)[hash % width];
            branch = with(branch.get(), hash >> bits, depth + 1, entry, size);
            return out;
        }
        put(out->entries, std::move(entry), size);
        if (out->entries.size() <= leaf_size || depth == max_depth) return out;
        // The thirteenth entry splits the leaf. `build` needs the full hashes, so they are
        // computed anew, and its count is dropped because `put` has already updated `size`.
        std::vector<Hashed> hashed;
        for (Entry& each : out->entries) hashed.push_back({hash_of(each.name), &each});
        size_t counted = 0;
        return build(hashed, depth, counted);
    }
    static NodePtr without(const Node& node, size_t hash, std::string_view name) {
        auto out = copy(node);
        if (out->branches) {
            NodePtr& branch = (*out->branches)[hash % width];
            branch = without(*branch, hash >> bits, name);
            // A node whose last branch has gone becomes null itself, so that no empty nodes
            // remain. Branches with few entries aren't merged back into a leaf.
            bool empty = std::ranges::none_of(*out->branches, [](const NodePtr& each) { return bool(each); });
            return empty ? nullptr : out;
        }
        std::erase_if(out->entries, [&](const Entry& entry) { return entry.name == name; });
        return out->entries.empty() ? nullptr : out;
    }

    template <class Visit>
    static void visit_all(const Node* node, Visit& visit) {
        if (!node) return;
        for (const Entry& entry : node->entries) visit(entry);
        if (!node->branches) return;
        for (const NodePtr& branch : *node->branches) visit_all(branch.get(), visit);
    }
    template <class Visit>
    static void visit_different(const Node* node, const Node* other_node, const SharedMap& other,
                                Visit& visit) {
        // The same node on both sides means equal contents, so the whole subtree is skipped.
        if (!node || node == other_node) return;
        if (node->branches) {
            bool both = other_node && other_node->branches;
            for (size_t i = 0; i < width; ++i) {
                // If the other map has no branches here, its side becomes null, and the entries
                // below are all looked up.
                const Node* branch = both ? (*other_node->branches)[i].get() : nullptr;
                visit_different((*node->branches)[i].get(), branch, other, visit);
            }
            return;
        }
        for (const Entry& entry : node->entries) {
            // Looks from the other map's root, since the same entry may lie at another depth
            // there: the shape depends on earlier changes too.
            const Value* value = other.get(entry.name);
            if (!value || !(*value == entry.value)) visit(entry);
        }
    }

    NodePtr root_;
    size_t size_ = 0;
};

}  // namespace stage
