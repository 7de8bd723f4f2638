// Values shared by all parts of the running program, one for each type. The shell and the drivers add them,
// and commands look up what they need.
#pragma once

#include <memory>
#include <mutex>
#include <typeindex>
#include <unordered_map>

namespace app {

class AppState {
  public:
    // Returns false and changes nothing if there is a value of that type already.
    template <class T>
    bool manage(std::shared_ptr<T> value) {
        std::lock_guard guard(lock_);
        return values_.try_emplace(typeid(T), std::move(value)).second;
    }
    // Returns null if there is none.
    template <class T>
    std::shared_ptr<T> find() const {
        std::lock_guard guard(lock_);
        auto at = values_.find(typeid(T));
        return at == values_.end() ? nullptr : std::static_pointer_cast<T>(at->second);
    }

  private:
    mutable std::mutex lock_;
    std::unordered_map<std::type_index, std::shared_ptr<void>> values_;
};

}  // namespace app
