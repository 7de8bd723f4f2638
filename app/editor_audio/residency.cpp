/*
 * Works out which stretches of the film are about to be heard, brings the mapped samples of the
 * voices in them into memory, and publishes how far the callback may read. `ranges_to_hold` turns
 * the playhead into ranges, and `Residency::hold` visits the voices in them, one slot per range. A
 * voice's samples are loaded before its entry is stored, and the entry goes back to 0 when the
 * voice leaves the range.
 */
#include "editor_audio/residency.h"

#include <sys/mman.h>
#include <unistd.h>

#include "base/saturate.h"

namespace app {

using stage::saturate;

namespace {

void read_pages(std::span<const PcmFrame> frames) {
    static const uintptr_t page = uintptr_t(::sysconf(_SC_PAGESIZE));
    if (frames.empty()) return;
    const uintptr_t from = reinterpret_cast<uintptr_t>(frames.data());
    const uintptr_t to = reinterpret_cast<uintptr_t>(frames.data() + frames.size());
    // `madvise` needs an address at the start of a page. With pages of 4096 bytes, 10000 becomes
    // 8192, and the length is counted from there.
    const uintptr_t first_page = from / page * page;
    ::madvise(reinterpret_cast<void*>(first_page), to - first_page, MADV_WILLNEED);
    // The advice above merely starts the reading, while touching a byte waits until its page is
    // there. From 10000 the steps are 12288, 16384 and so on, one byte per page, and `volatile`
    // keeps the compiler from dropping the reads.
    for (uintptr_t at = from; at < to; at = (at / page + 1) * page) {
        (void)*reinterpret_cast<const volatile uint8_t*>(at);
    }
}

// Loads a voice's samples within the range. Returns the entry of `ResidencyWindows` that lets the callback
// read them, or 0 if there are none.
uint64_t make_resident(const PlayVoice& voice, FilmRange range) {
    // Both are counted from the voice's start. A voice at 1000 to 5000 and a range of 3000 to 9000
    // give 2000 and 4000.
    const int64_t first = std::max<int64_t>(range.from - voice.start, 0);
    const int64_t end = std::min(voice.end(), range.to) - voice.start;
    if (first >= end) return 0;
    const auto& frames = voice.pcm->frames;
    const auto within = [&](int64_t frame) { return std::clamp<int64_t>(frame, 0, int64_t(frames.size())); };
    const int64_t offset = voice.source_offset;
    // A reversed voice plays source frame `offset - k` at its frame `k`, so the bounds swap. With
    // an offset of 99, frames 0 to 10 are source frames 90 to 100, end excluded.
    const int64_t from = within(voice.reverse ? offset + 1 - end : offset + first);
    const int64_t to = within(voice.reverse ? offset + 1 - first : offset + end);
    read_pages(frames.subspan(size_t(from), size_t(to - from)));
    const auto half = [](int64_t frame) { return uint64_t(std::clamp<int64_t>(frame, 0, UINT32_MAX)); };
    // The lower half is above 0 here, since `first < end`, so the result can't be mistaken for
    // "none". Clamping keeps one half from spilling into the other.
    return half(first) << 32 | half(range.to - voice.start);
}

}  // namespace

HeldRanges ranges_to_hold(const Transport& transport, double position, std::optional<double> fading_position,
                          double latency) {
    // Slow playback still gets the reach of normal speed. At a rate of 2 and a latency of 0.5 s,
    // `ahead` covers 6 s of film and `behind` 0.6 s.
    const double speed = transport.playing ? std::clamp(std::abs(transport.rate), 1.0, 8.0) : 1;
    const double behind = speed * 0.3 * mix_rate, ahead = (latency + 2.5) * speed * mix_rate;
    const auto range = [](double from, double to) {
        return FilmRange{saturate<int64_t>(std::floor(from)), saturate<int64_t>(std::ceil(to))};
    };
    HeldRanges ranges;
    const bool is_backwards = transport.playing && transport.rate < 0;
    ranges[0] = is_backwards ? range(position - ahead, position + behind)
                             : range(position - behind, position + ahead);
    if (transport.playing && transport.looped) {
        const double start = double(transport.start), end = double(transport.end);
        ranges[1] =
            is_backwards ? range(end - ahead, end + cut_fade) : range(start - cut_fade, start + ahead);
    }
    if (fading_position) ranges[2] = range(*fading_position - behind, *fading_position + ahead);
    return ranges;
}

void Residency::hold(const VoiceListPtr& list, const HeldRanges& ranges) {
    // The indices belong to the old list and would name other voices in the new one.
    if (list != list_) held_ = {};
    list_ = list;
    for (size_t slot = 0; slot < ranges.size(); ++slot) {
        std::vector<size_t> held;
        list->each_between(ranges[slot].from, ranges[slot].to, [&](size_t i) {
            const PlayVoice& voice = list->voices[i];
            if (!voice.pcm || !voice.pcm->is_mapped) return;
            const uint64_t frames = make_resident(voice, ranges[slot]);
            list->windows[i][slot].store(frames, std::memory_order_release);
            held.push_back(i);
        });
        // The binary search needs `held` in ascending order, so `each_between` has to visit
        // indices that way.
        for (const size_t i : held_[slot]) {
            if (!std::ranges::binary_search(held, i))
                list->windows[i][slot].store(0, std::memory_order_release);
        }
        held_[slot] = std::move(held);
    }
}

}  // namespace app
