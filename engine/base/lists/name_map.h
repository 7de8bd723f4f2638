// A map in a single sorted vector, for the thousands of small maps from names to values in a document.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace stage {

// Keys are texts, sorted by their bytes. It has those members of std::map that our code uses.
template <class Value>
class NameMap {
  public:
    using value_type = std::pair<std::string, Value>;
    using iterator = typename std::vector<value_type>::iterator;
    using const_iterator = typename std::vector<value_type>::const_iterator;

    NameMap() = default;
    NameMap(std::initializer_list<value_type> entries) {
        for (const value_type& entry : entries) insert_or_assign(entry.first, entry.second);
    }

    bool operator==(const NameMap&) const = default;

    iterator begin() { return entries_.begin(); }
    iterator end() { return entries_.end(); }
    const_iterator begin() const { return entries_.begin(); }
    const_iterator end() const { return entries_.end(); }
    size_t size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }
    void clear() { entries_.clear(); }
    void reserve(size_t size) { entries_.reserve(size); }

    iterator find(std::string_view name) {
        iterator at = lower_bound(name);
        return at != end() && at->first == name ? at : end();
    }
    const_iterator find(std::string_view name) const { return const_cast<NameMap*>(this)->find(name); }
    bool contains(std::string_view name) const { return find(name) != end(); }

    // The value with that name, or nullptr.
    Value* get(std::string_view name) {
        iterator at = find(name);
        return at == end() ? nullptr : &at->second;
    }
    const Value* get(std::string_view name) const { return const_cast<NameMap*>(this)->get(name); }

    Value& operator[](std::string_view name) {
        iterator at = lower_bound(name);
        if (at == end() || at->first != name) at = entries_.emplace(at, std::string(name), Value{});
        return at->second;
    }
    // Returns true if the name is new.
    bool insert_or_assign(std::string_view name, Value value) {
        iterator at = lower_bound(name);
        if (at != end() && at->first == name) {
            at->second = std::move(value);
            return false;
        }
        entries_.emplace(at, std::string(name), std::move(value));
        return true;
    }
    bool erase(std::string_view name) {
        iterator at = find(name);
        if (at == end()) return false;
        entries_.erase(at);
        return true;
    }
    iterator erase(iterator at) { return entries_.erase(at); }

  private:
    iterator lower_bound(std::string_view name) {
        // Files keep their names in order, so most insertions are at the end.
        if (entries_.empty() || entries_.back().first < name) return entries_.end();
        return std::lower_bound(entries_.begin(), entries_.end(), name,
                                [](const value_type& entry, std::string_view n) { return entry.first < n; });
    }

    std::vector<value_type> entries_;
};

}  // namespace stage
