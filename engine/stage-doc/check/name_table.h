// A table from names to numbers, for a single pass over a document. It refers to the names, which must stay
// in memory.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace stage {

class NameTable {
  public:
    explicit NameTable(size_t expected = 0) { resize(expected); }

    std::optional<uint32_t> find(std::string_view name) const {
        const Slot& slot = slots_[place(name, hash_of(name))];
        return slot.used ? std::optional(slot.value) : std::nullopt;
    }
    bool contains(std::string_view name) const { return find(name).has_value(); }

    // Returns the number that the name had before.
    std::optional<uint32_t> put(std::string_view name, uint32_t value = 0) {
        uint32_t hash = hash_of(name);
        Slot& slot = slots_[place(name, hash)];
        if (slot.used) return std::exchange(slot.value, value);
        slot = {name, hash, value, true};
        if (++count_ * 2 > slots_.size()) resize(count_ * 2);
        return std::nullopt;
    }
    size_t size() const { return count_; }

  private:
    struct Slot {
        std::string_view name;
        uint32_t hash = 0, value = 0;
        bool used = false;
    };
    static uint32_t hash_of(std::string_view name) {
        return uint32_t(std::hash<std::string_view>()(name) >> 8);
    }
    // The slot that has this name, or the one where it belongs.
    size_t place(std::string_view name, uint32_t hash) const {
        size_t at = hash & (slots_.size() - 1);
        while (slots_[at].used && (slots_[at].hash != hash || slots_[at].name != name)) {
            at = (at + 1) & (slots_.size() - 1);
        }
        return at;
    }
    void resize(size_t expected) {
        size_t size = 16;
        while (size < expected * 2) size *= 2;
        std::vector<Slot> old = std::exchange(slots_, std::vector<Slot>(size));
        for (Slot& slot : old) {
            if (slot.used) slots_[place(slot.name, slot.hash)] = slot;
        }
    }

    std::vector<Slot> slots_;  // their number is a power of two, and at least half are empty
    size_t count_ = 0;
};

// The position of each record in its list, by ID.
template <class Record>
NameTable numbers_by_id(const std::vector<Record>& records) {
    NameTable numbers(records.size());
    for (size_t i = 0; i < records.size(); ++i) numbers.put(records[i].id, uint32_t(i));
    return numbers;
}

}  // namespace stage
