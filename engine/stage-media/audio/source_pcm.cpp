/*
 * Takes decoded sound from an ffmpeg child process and keeps it in a temporary file that is mapped
 * into memory, so that frames can be read in any order. SourcePcm::fill_to reads blocks from the
 * pipe, add checks them and applies the effects, and PcmSpool::append writes them to the file and
 * extends the mapping. Frames must be filled before they are read. Forgetting frames frees their
 * disk space but leaves the later ones at their places.
 */
#include "stage-media/audio/source_pcm.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cfloat>
#include <cmath>
#include <utility>

#include "stage-media/temp_dir.h"

namespace stage {

MediaResult<PcmSpool> PcmSpool::create() {
    TempMediaDir folder = TRY(make_system_temp_dir("pcm"));  // deleted at once: the open file stays usable
    PcmSpool spool;
    spool.fd_ = ::open((folder.path() / "pcm").c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (spool.fd_ < 0) return io_error(errno);
    return spool;
}

PcmSpool::PcmSpool(PcmSpool&& other) noexcept {
    *this = std::move(other);
}
// Swapping leaves the old file and mapping to the other object, whose destructor releases them.
PcmSpool& PcmSpool::operator=(PcmSpool&& other) noexcept {
    std::swap(fd_, other.fd_);
    std::swap(frames_, other.frames_);
    std::swap(size_, other.size_);
    std::swap(mapped_, other.mapped_);
    std::swap(forgotten_, other.forgotten_);
    return *this;
}
PcmSpool::~PcmSpool() {
    if (frames_) ::munmap(const_cast<PcmFrame*>(frames_), mapped_ * sizeof(PcmFrame));
    if (fd_ >= 0) ::close(fd_);
}

// Maps more than the file contains, but nothing reads beyond its end.
MediaResult<void> PcmSpool::map(size_t frames) {
    if (frames <= mapped_) return {};
    // Maps twice what is needed, and at least 8 MB, so that growing seldom needs a new call. The
    // mapping may move, so pointers into it do not outlast an append.
    size_t wanted = std::max<size_t>(frames * 2, 1 << 20);
    void* memory = frames_ ? ::mremap(const_cast<PcmFrame*>(frames_), mapped_ * sizeof(PcmFrame),
                                      wanted * sizeof(PcmFrame), MREMAP_MAYMOVE)
                           : ::mmap(nullptr, wanted * sizeof(PcmFrame), PROT_READ, MAP_SHARED, fd_, 0);
    if (memory == MAP_FAILED) return io_error(errno);
    frames_ = static_cast<const PcmFrame*>(memory);
    mapped_ = wanted;
    return {};
}

MediaResult<void> PcmSpool::append(std::span<const PcmFrame> frames) {
    const char* bytes = reinterpret_cast<const char*>(frames.data());
    size_t at = 0;
    while (at < frames.size_bytes()) {
        // A write may be cut short or interrupted, so the loop goes on from the bytes already
        // written.
        ssize_t written =
            ::pwrite(fd_, bytes + at, frames.size_bytes() - at, off_t(size_ * sizeof(PcmFrame) + at));
        if (written < 0 && errno != EINTR) return io_error(errno);
        if (written > 0) at += size_t(written);
    }
    TRY(map(size_ + frames.size()));
    // Raised last, so after a failure the size still covers only complete, mapped frames.
    size_ += frames.size();
    return {};
}

void PcmSpool::forget_before(size_t frame) {
    constexpr size_t worth_a_call = 1 << 19;  // frames, or 4 MB
    if (frame < forgotten_ + worth_a_call) return;
    // Frees whole steps only: frame 1300000 is rounded down to 1048576. The result of the call is
    // ignored, since a failure merely leaves the disk space in use.
    frame -= frame % worth_a_call;
    ::fallocate(fd_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, off_t(forgotten_ * sizeof(PcmFrame)),
                off_t((frame - forgotten_) * sizeof(PcmFrame)));
    forgotten_ = frame;
}

MediaResult<SourcePcm> SourcePcm::start(const PcmRequest& request, std::vector<AudioEffect> effects) {
    PcmSpool spool = TRY(PcmSpool::create());
    SourcePcm source(std::move(spool), TRY(start_child(request.command)));
    source.effects_ = std::move(effects);
    source.first_ = request.first;
    return source;
}

MediaResult<void> SourcePcm::add(std::span<const PcmFrame> frames) {
    if (effects_.empty()) {
        bool finite = std::ranges::all_of(
            frames, [](PcmFrame frame) { return std::isfinite(frame.left) && std::isfinite(frame.right); });
        if (!finite) return sound_error("유한하지 않은 PCM");
        return spool_.append(frames);
    }
    wide_.resize(frames.size());
    for (size_t i = 0; i < frames.size(); ++i) wide_[i] = {frames[i].left, frames[i].right};
    apply_effects(effects_, wide_);
    std::vector<PcmFrame> narrow(frames.size());
    for (size_t i = 0; i < frames.size(); ++i) {
        // Catches NaN as well as values that a float cannot hold.
        if (!(std::abs(wide_[i].left) <= FLT_MAX && std::abs(wide_[i].right) <= FLT_MAX)) {
            return sound_error("소리 효과 계산 범위 초과");
        }
        narrow[i] = {float(wide_[i].left), float(wide_[i].right)};
    }
    return spool_.append(narrow);
}

MediaResult<void> SourcePcm::fill_to(int64_t wanted) {
    if (failed_) return sound_error("앞선 PCM 디코딩 실패");
    // Each early return leaves this set, so later calls fail at once instead of reading on from a
    // broken stream.
    failed_ = true;  // until this call succeeds
    std::vector<PcmFrame> frames(4096);
    std::span<uint8_t> bytes(reinterpret_cast<uint8_t*>(frames.data()), frames.size() * sizeof(PcmFrame));
    // Once the process has ended this succeeds even if fewer frames than wanted exist.
    while (process_ && end() < wanted) {
        size_t got = TRY(process_->read_full(bytes));
        if (got % sizeof(PcmFrame) != 0) return sound_error(effects_.empty() ? "잘린 PCM" : "잘린 효과 입력");
        TRY(add(std::span(frames).first(got / sizeof(PcmFrame))));
        // A full block may be followed by more. A short or empty one means the output has ended,
        // so the process is finished and its result checked.
        if (got == bytes.size()) continue;
        ChildProcess ended = std::move(*process_);
        process_.reset();
        TRY(finish_ffmpeg(std::move(ended)));
    }
    failed_ = false;
    return {};
}

void SourcePcm::forget_before(int64_t frame) {
    // The spool counts from 0, while frame numbers here begin at first_.
    if (frame > first_) spool_.forget_before(size_t(frame - first_));
}

}  // namespace stage
