// A list whose copies share their memory. Copying costs nothing, and a change only copies one block of
// elements and the list of blocks. So many similar versions of a long list take little memory.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

namespace stage {

// The elements [begin, end) of one list that replace those of another.
struct ListDifference {
    size_t old_begin = 0, old_end = 0, new_begin = 0, new_end = 0;
};

// Elements can't be changed in place: set() replaces them.
template <class T>
class SharedList {
    using Block = std::vector<T>;
    struct Piece {
        std::shared_ptr<const Block> block;  // never empty
        size_t end = 0;                      // the index after its last element
    };
    using Pieces = std::vector<Piece>;

  public:
    static constexpr size_t block_size = 128;

    using value_type = T;
    using size_type = size_t;
    using difference_type = ptrdiff_t;
    using reference = const T&;
    using const_reference = const T&;

    // Valid as long as the list isn't changed, moved or destroyed.
    class const_iterator {
      public:
        using iterator_concept = std::random_access_iterator_tag;
        using iterator_category = std::random_access_iterator_tag;
        using value_type = T;
        using difference_type = ptrdiff_t;
        using pointer = const T*;
        using reference = const T&;

        const_iterator() = default;
        reference operator*() const { return *at_; }
        pointer operator->() const { return at_; }
        reference operator[](ptrdiff_t n) const { return *(*this + n); }

        const_iterator& operator++() {
            ++index_;
            if (++at_ == block_end_) find();
            return *this;
        }
        const_iterator& operator--() { return *this -= 1; }
        const_iterator operator++(int) { return std::exchange(*this, *this + 1); }
        const_iterator operator--(int) { return std::exchange(*this, *this - 1); }
        const_iterator& operator+=(ptrdiff_t n) {
            index_ += n;
            find();
            return *this;
        }
        const_iterator& operator-=(ptrdiff_t n) { return *this += -n; }
        friend const_iterator operator+(const_iterator a, ptrdiff_t n) { return a += n; }
        friend const_iterator operator+(ptrdiff_t n, const_iterator a) { return a += n; }
        friend const_iterator operator-(const_iterator a, ptrdiff_t n) { return a -= n; }
        friend ptrdiff_t operator-(const const_iterator& a, const const_iterator& b) {
            return ptrdiff_t(a.index_ - b.index_);
        }
        bool operator==(const const_iterator& other) const { return index_ == other.index_; }
        auto operator<=>(const const_iterator& other) const { return index_ <=> other.index_; }

      private:
        friend SharedList;
        const_iterator(const SharedList* list, size_t index) : list_(list), index_(index) { find(); }
        void find() {
            at_ = block_end_ = nullptr;
            if (index_ >= list_->size()) return;
            const Piece& piece = (*list_->pieces_)[list_->piece_at(index_)];
            block_end_ = piece.block->data() + piece.block->size();
            at_ = block_end_ - (piece.end - index_);
        }

        const SharedList* list_ = nullptr;
        size_t index_ = 0;
        const T* at_ = nullptr;
        const T* block_end_ = nullptr;
    };
    using iterator = const_iterator;

    SharedList() = default;
    SharedList(std::initializer_list<T> elements) : SharedList(std::vector<T>(elements)) {}
    SharedList(std::vector<T> elements) {
        auto pieces = std::make_shared<Pieces>();
        for (size_t at = 0; at < elements.size(); at += block_size) {
            auto first = std::make_move_iterator(elements.begin() + ptrdiff_t(at));
            size_t count = std::min(block_size, elements.size() - at);
            pieces->push_back({std::make_shared<const Block>(first, first + ptrdiff_t(count)), at + count});
        }
        if (!pieces->empty()) pieces_ = std::move(pieces);
    }

    size_t size() const { return pieces_ ? pieces_->back().end : 0; }
    bool empty() const { return !pieces_; }
    const_iterator begin() const { return {this, 0}; }
    const_iterator end() const { return {this, size()}; }
    const T& operator[](size_t index) const { return *const_iterator(this, index); }
    const T& front() const { return pieces_->front().block->front(); }
    const T& back() const { return pieces_->back().block->back(); }

    // Skips blocks that both lists share.
    bool operator==(const SharedList& other) const requires std::equality_comparable<T> {
        return equal(other, std::equal_to<>());
    }
    template <class Same>
    bool equal(const SharedList& other, Same&& same) const {
        if (size() != other.size()) return false;
        auto changed = differences(*this, other);
        // If shared blocks are at other positions in the two lists, every element must be compared.
        if (std::ranges::any_of(changed, [](auto& at) { return at.old_begin != at.new_begin; })) {
            return std::equal(begin(), end(), other.begin(), same);
        }
        return std::ranges::all_of(changed, [&](const ListDifference& at) {
            return at.old_end == at.new_end &&
                   std::equal(begin() + ptrdiff_t(at.old_begin), begin() + ptrdiff_t(at.old_end),
                              other.begin() + ptrdiff_t(at.new_begin), same);
        });
    }

    void clear() { pieces_.reset(); }
    void set(size_t index, T element) {
        change_block(index, [&](Block& block, size_t at) { block[at] = std::move(element); });
    }
    // Sets several elements at once, by index.
    void set(std::vector<std::pair<size_t, T>> elements);
    // Replaces each element with change(element). Blocks in which nothing changes stay shared.
    template <class Change>
    void change_each(Change&& change);
    void push_back(T element) { insert(size(), std::move(element)); }
    // Inserts before the element at that index.
    void insert(size_t index, T element) {
        if (empty()) {
            *this = SharedList(std::vector<T>{std::move(element)});
            return;
        }
        change_block(index, [&](Block& block, size_t at) {
            block.insert(block.begin() + ptrdiff_t(at), std::move(element));
        });
    }
    void erase(size_t index) {
        change_block(index, [](Block& block, size_t at) { block.erase(block.begin() + ptrdiff_t(at)); });
    }

    // The places where two lists don't share their blocks, in order. Everything between two differences is
    // the same.
    static std::vector<ListDifference> differences(const SharedList& old_list, const SharedList& new_list);

  private:
    size_t piece_at(size_t index) const {
        auto at = std::ranges::upper_bound(*pieces_, index, {}, &Piece::end);
        return size_t(at - pieces_->begin());
    }

    // Changes a copy of the block that contains `index`. The index after the last element belongs to the last
    // block.
    template <class Change>
    void change_block(size_t index, Change&& change) {
        auto pieces = std::make_shared<Pieces>(*pieces_);
        size_t at = std::min(piece_at(index), pieces->size() - 1);
        const Block& old_block = *(*pieces)[at].block;
        size_t begin = (*pieces)[at].end - old_block.size();
        auto block = std::make_shared<Block>();
        block->reserve(old_block.size() + 1);
        *block = old_block;
        change(*block, index - begin);
        put_block(*pieces, at, std::move(block));
        for (size_t i = at == 0 ? 0 : at - 1; i < pieces->size(); ++i) {
            (*pieces)[i].end = (i == 0 ? 0 : (*pieces)[i - 1].end) + (*pieces)[i].block->size();
        }
        pieces_ = pieces->empty() ? nullptr : std::move(pieces);
    }
    // Splits blocks that have become too large, and joins small ones with the one before.
    static void put_block(Pieces& pieces, size_t at, std::shared_ptr<Block> block) {
        auto here = pieces.begin() + ptrdiff_t(at);
        if (block->size() > block_size) {
            // Most lists grow at the end, so the last block is cut at its full size, not in half.
            ptrdiff_t half = ptrdiff_t(at + 1 == pieces.size() ? block_size : block_size / 2);
            auto rest = std::make_shared<const Block>(block->begin() + half, block->end());
            block->resize(size_t(half));
            here->block = std::move(block);
            pieces.insert(here + 1, {std::move(rest), 0});
        } else if (at > 0 && block->size() + (here - 1)->block->size() <= block_size / 2) {
            auto joined = std::make_shared<Block>(*(here - 1)->block);
            joined->insert(joined->end(), block->begin(), block->end());
            (here - 1)->block = std::move(joined);
            pieces.erase(here);
        } else if (block->empty()) {
            pieces.erase(here);
        } else {
            here->block = std::move(block);
        }
    }

    std::shared_ptr<const Pieces> pieces_;  // null if the list is empty
};

template <class T>
void SharedList<T>::set(std::vector<std::pair<size_t, T>> elements) {
    if (elements.empty()) return;
    auto pieces = std::make_shared<Pieces>(*pieces_);
    for (auto at = elements.begin(); at != elements.end();) {
        Piece& piece = (*pieces)[piece_at(at->first)];
        auto block = std::make_shared<Block>(*piece.block);
        for (; at != elements.end() && at->first < piece.end; ++at) {
            (*block)[block->size() - (piece.end - at->first)] = std::move(at->second);
        }
        piece.block = std::move(block);
    }
    pieces_ = std::move(pieces);
}

template <class T>
template <class Change>
void SharedList<T>::change_each(Change&& change) {
    std::shared_ptr<Pieces> pieces;
    for (size_t i = 0; pieces_ && i < pieces_->size(); ++i) {
        const Block& old_block = *(*pieces_)[i].block;
        std::shared_ptr<Block> block;
        for (size_t at = 0; at < old_block.size(); ++at) {
            T element = change(old_block[at]);
            if (element == old_block[at]) continue;
            if (!block) block = std::make_shared<Block>(old_block);
            (*block)[at] = std::move(element);
        }
        if (!block) continue;
        if (!pieces) pieces = std::make_shared<Pieces>(*pieces_);
        (*pieces)[i].block = std::move(block);
    }
    if (pieces) pieces_ = std::move(pieces);
}

template <class T>
std::vector<ListDifference> SharedList<T>::differences(const SharedList& old_list,
                                                       const SharedList& new_list) {
    static const Pieces none;
    const Pieces& olds = old_list.pieces_ ? *old_list.pieces_ : none;
    const Pieces& news = new_list.pieces_ ? *new_list.pieces_ : none;
    if (&olds == &news) return {};
    auto end_before = [](const Pieces& pieces, size_t at) { return at == 0 ? 0 : pieces[at - 1].end; };

    size_t same = 0, old_end = olds.size(), new_end = news.size();
    while (same < old_end && same < new_end && olds[same].block == news[same].block) ++same;
    while (old_end > same && new_end > same && olds[old_end - 1].block == news[new_end - 1].block) {
        --old_end, --new_end;
    }

    std::vector<ListDifference> out;
    auto add = [&](size_t old_first, size_t old_last, size_t new_first, size_t new_last) {
        if (old_first == old_last && new_first == new_last) return;
        out.push_back({end_before(olds, old_first), end_before(olds, old_last), end_before(news, new_first),
                       end_before(news, new_last)});
    };
    // Between the first and the last change, blocks found in both lists separate the differences.
    std::unordered_map<const Block*, size_t> places;
    for (size_t at = same; at < old_end; ++at) places.emplace(olds[at].block.get(), at);
    size_t old_from = same, new_from = same;
    for (size_t at = same; at < new_end; ++at) {
        auto place = places.find(news[at].block.get());
        if (place == places.end() || place->second < old_from) continue;
        add(old_from, place->second, new_from, at);
        old_from = place->second + 1;
        new_from = at + 1;
    }
    add(old_from, old_end, new_from, new_end);
    return out;
}

}  // namespace stage
