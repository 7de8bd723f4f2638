// Keeps what was read from the database, by key, until it is written again. Reading it again for each
// question would take most of the answer's time.
#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "video_store/query.h"

namespace app {

template <class Value>
class Kept {
  public:
    using Values = std::unordered_map<std::string, std::shared_ptr<const Value>>;

    // `read` returns values for the keys that aren't known yet. Some may have none.
    template <class Read>
    VideoAnswer<Values> get(Database& database, const std::vector<std::string>& keys, const Read& read) {
        const std::string file = TRY(database_file(database));
        Values known;
        std::vector<std::string> missing;
        uint64_t writes = 0;
        {
            const std::lock_guard guard(lock_);
            if (file != file_) values_.clear();
            file_ = file;
            writes = writes_;
            for (const std::string& key : keys) {
                const auto at = values_.find(key);
                at == values_.end() ? missing.push_back(key) : void(known.insert(*at));
            }
        }
        if (missing.empty()) return known;
        const Values found = TRY(read(missing));
        known.insert(found.begin(), found.end());
        const std::lock_guard guard(lock_);
        // If something was written meanwhile, what was read may be out of date.
        if (file == file_ && writes == writes_) values_.insert(found.begin(), found.end());
        return known;
    }

    // Call it after the change is committed, or a reader might keep the old value.
    void forget(const std::string& key) {
        const std::lock_guard guard(lock_);
        ++writes_;
        values_.erase(key);
    }

  private:
    static VideoAnswer<std::string> database_file(Database& database) {
        const auto rows =
            TRY(query_videos(database, "SELECT file FROM pragma_database_list WHERE name = 'main'"));
        std::string file;
        TRY(read_row(rows[0], file));
        return file;
    }

    std::mutex lock_;
    std::string file_;  // tests open several databases
    uint64_t writes_ = 0;
    Values values_;
};

}  // namespace app
