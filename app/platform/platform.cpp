/*
 * Holds the state of file questions and of shown pages, each group under its own lock. A question
 * is settled by the first source that has something: a queued answer, then a recent offer of a
 * kept file, then the dialog. Files must be kept before one of them can be offered by its index.
 */
#include "platform/platform.h"

namespace app {

using Files = std::vector<std::filesystem::path>;

void Platform::keep_files(Files files) {
    std::lock_guard guard(answers_lock_);
    if (!files.empty()) folder_ = files[0].parent_path();
    kept_ = std::move(files);
}

std::filesystem::path Platform::folder() const {
    std::lock_guard guard(answers_lock_);
    return folder_;
}

void Platform::set_folder(std::filesystem::path folder) {
    std::lock_guard guard(answers_lock_);
    folder_ = std::move(folder);
}

bool Platform::offer_kept(size_t index) {
    std::lock_guard guard(answers_lock_);
    if (index >= kept_.size()) return false;
    offered_ = {kept_[index]};
    offered_at_ = std::chrono::steady_clock::now();
    return true;
}

void Platform::answer_next_question(Files files) {
    std::lock_guard guard(answers_lock_);
    answers_.push_back(std::move(files));
}

Files Platform::ask_for_files(const FileQuestion& question) {
    {
        std::lock_guard guard(answers_lock_);
        if (!answers_.empty()) {
            Files files = std::move(answers_.front());
            answers_.pop_front();
            return files;
        }
        const bool opens = question.kind == FileQuestion::Open || question.kind == FileQuestion::OpenMany;
        const bool is_soon = std::chrono::steady_clock::now() - offered_at_ < std::chrono::seconds(10);
        // The exchange runs before the conditions, so even a question for saving, or one after 10
        // s, uses up the offer and goes on to the dialog.
        if (Files files = std::exchange(offered_, {}); opens && is_soon && !files.empty()) return files;
    }
    // The lock is released by now, as the dialog waits for the user while other threads may need
    // these members.
    return show_file_dialog(question);
}

std::string Platform::shown_page(const std::string& window) const {
    std::lock_guard guard(pages_lock_);
    const auto at = pages_.find(window);
    return at == pages_.end() ? "" : at->second;
}

void Platform::note_page(const std::string& window, std::string page) {
    std::lock_guard guard(pages_lock_);
    pages_[window] = std::move(page);
}

}  // namespace app
