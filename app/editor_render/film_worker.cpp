/*
 * Shares a film's drawing among several windows while one thread writes the frames in order. Work
 * is counted in pieces: piece = the frame's index in the film * samples + sample, so with one
 * sample a piece is just a frame. A window asks next_task, draws, and hands the pixels to
 * deliver_frame; finish stores the completed frame, and take_frame releases it to the writer,
 * which makes room for new pieces. Both sides meet under `lock_` and wake each other through
 * `changed_`, while the slow pixel work runs outside that lock.
 */
#include "editor_render/film_worker.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

// `work` has been moved from by the time `activity_` is set, so that reads `work_`, which is
// declared first.
FilmWorker::FilmWorker(FilmWork work) : work_(std::move(work)), activity_(optics_activity(work_.optics)) {}

// ---- Called by the thread that writes the film

FilmWorker::Frame FilmWorker::take_frame(std::chrono::milliseconds wait) {
    std::unique_lock guard(lock_);
    changed_.wait_for(guard, wait, [&] { return failure_ || finished_.contains(taken_); });
    if (failure_) return stage::fail(*failure_);
    auto frame = finished_.extract(taken_);
    if (!frame) return std::nullopt;
    ++taken_;
    changed_.notify_all();
    return std::move(frame.mapped());
}

void FilmWorker::give_back(CapturedPixels pixels) {
    std::lock_guard guard(lock_);
    spares_.push_back(std::move(pixels));
}

void FilmWorker::stop() {
    std::lock_guard guard(lock_);
    stopped_ = true;
    changed_.notify_all();
}

std::vector<std::string> FilmWorker::take_silent() {
    constexpr auto max_loading = 10s, max_drawing = 30s;
    const auto now = Clock::now();
    std::lock_guard guard(lock_);
    std::vector<std::string> silent;
    for (auto& [label, window] : windows_) {
        // A window that waits has nothing to draw and isn't counted as silent. Resetting `heard`
        // gives a reported one another full limit before it is named again.
        if (window.waits || now - window.heard < (window.mounted ? max_drawing : max_loading)) continue;
        silent.push_back(label);
        window.heard = now;
    }
    return silent;
}

// ---- Called for the windows

// Returns nothing while the windows are too far ahead of the film.
std::optional<uint32_t> FilmWorker::next_piece() {
    // Lost pieces go first and skip the limit below, because the writer can't get past their frame
    // until they are drawn.
    if (!again_.empty()) {
        const uint32_t piece = again_.back();
        again_.pop_back();
        return piece;
    }
    // With 8 samples, 5 frames taken and `ahead` at 2, pieces below 8 * 7 = 56 may be given out,
    // which is frames 0 to 6 of a longer film. The product is 64 bits wide so that it can't
    // overflow.
    const uint64_t end = uint64_t(activity_.samples) * std::min(work_.frames.count, taken_ + work_.ahead);
    return next_piece_ < end ? std::optional(next_piece_++) : std::nullopt;
}

// With several samples, the frame's number would be the same for each of them, so the piece itself
// tells them apart.
uint32_t FilmWorker::task_number(uint32_t piece) const {
    return activity_.samples > 1 ? piece : work_.frames[piece];
}

WorkerTask FilmWorker::next_task(const std::string& label) {
    std::unique_lock guard(lock_);
    const uint64_t call = ++last_call_;
    Window& begun = windows_[label];
    // This forgets an undelivered piece, so a window whose page was lost must go through reset()
    // first, which puts the piece back.
    begun.call = call, begun.heard = Clock::now(), begun.piece.reset();
    if (!begun.mounted) {
        begun.mounted = true;
        return {.kind = WorkerTask::Kind::Mount, .scene = work_.scene};
    }
    while (true) {
        if (stopped_) return {.kind = WorkerTask::Kind::Exit};
        Window& window = windows_[label];
        // The page was reloaded meanwhile and has made a new call.
        if (window.call != call || !window.mounted) return {.kind = WorkerTask::Kind::Again};
        window.piece = next_piece();
        if (!window.piece) {
            window.waits = true;
            changed_.wait(guard);
            window.waits = false;
            continue;
        }
        window.heard = Clock::now();
        const uint32_t piece = *window.piece, samples = activity_.samples;
        WorkerTask task = {.kind = WorkerTask::Kind::Frame, .frame = task_number(piece)};
        if (samples > 1) task.at = work_.frames[piece / samples] + sample_time(work_.optics, piece % samples);
        return task;
    }
}

FrameSize FilmWorker::capture_size(const std::string&) {
    return work_.size;
}

void FilmWorker::deliver_frame(const std::string& label, uint32_t done, CapturedPixels pixels) {
    std::unique_lock guard(lock_);
    Window& window = windows_[label];
    const auto piece = std::exchange(window.piece, std::nullopt);
    window.heard = Clock::now();
    // A picture from before a reset, or for another task, is dropped and its buffer kept for
    // reuse. give_back() would lock `lock_` a second time here.
    if (!piece || task_number(*piece) != done) return spares_.push_back(std::move(pixels));

    const uint32_t samples = activity_.samples, place = *piece / samples;
    if (samples == 1) {
        guard.unlock();
        return finish(place, std::move(pixels), nullptr);
    }
    auto& found = blurs_[place];
    if (!found) found = std::make_shared<Blur>(work_);
    // The copy keeps the Blur alive after finish() erases it from the map. `lock_` is released
    // first: fail() and finish() take it below while blur->lock is held, so the opposite order
    // could deadlock.
    const std::shared_ptr<Blur> blur = found;
    guard.unlock();
    std::unique_lock blurring(blur->lock);
    if (const auto added = blur->sums.push(pixels.data()); !added) return fail(label, added.error());
    blur->samples.insert(*piece % samples);
    if (blur->samples.size() < samples) {
        blurring.unlock();
        return give_back(std::move(pixels));
    }
    // The last sample's buffer isn't given back, because it receives the finished frame.
    finish(place, std::move(pixels), blur.get());
}

void FilmWorker::finish(uint32_t place, CapturedPixels pixels, Blur* blur) {
    const uint32_t seed = work_.frames[place];
    const OpticsResult done =
        blur ? blur->sums.finish(pixels.data(), work_.optics, seed)
             : apply_optics_single_frame(work_.size, pixels.data(), work_.optics, seed, work_.device);
    std::lock_guard guard(lock_);
    blurs_.erase(place);
    if (!done && !failure_) failure_ = done.error();
    if (place >= taken_) finished_[place] = std::move(pixels);
    changed_.notify_all();
}

void FilmWorker::fail(const std::string&, const std::string& message) {
    std::lock_guard guard(lock_);
    if (!failure_) failure_ = message;
    changed_.notify_all();
}

void FilmWorker::reset(const std::string& label) {
    std::lock_guard guard(lock_);
    Window& window = windows_[label];
    // Returns the piece for any window to draw. Clearing `mounted` makes the next call start with
    // Mount and ends an older call that still waits.
    if (const auto piece = std::exchange(window.piece, std::nullopt)) again_.push_back(*piece);
    window.mounted = false;
    window.heard = Clock::now();
    changed_.notify_all();
}

CapturedPixels FilmWorker::take_frame_buffer() {
    std::lock_guard guard(lock_);
    if (spares_.empty()) return {};
    CapturedPixels pixels = std::move(spares_.back());
    spares_.pop_back();
    return pixels;
}

}  // namespace app
