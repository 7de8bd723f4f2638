/*
 * Keeps secrets in a map that lives only as long as the store object, with each operation under
 * one mutex.
 */
#include "platform/secrets.h"

#include <map>
#include <mutex>

namespace app {

using namespace stage;

namespace {

class SecretMemory final : public SecretStore {
  public:
    Result<void, std::string> store(const std::string& account, const std::string& secret) override {
        std::lock_guard guard(lock_);
        // Storing again for the same account replaces the earlier secret.
        secrets_[account] = secret;
        return {};
    }
    Result<std::optional<std::string>, std::string> read(const std::string& account) override {
        std::lock_guard guard(lock_);
        const auto at = secrets_.find(account);
        // An unknown account is a success without a value, not an error; a found secret is
        // returned as a copy.
        return at == secrets_.end() ? std::nullopt : std::optional(at->second);
    }
    Result<void, std::string> remove(const std::string& account) override {
        std::lock_guard guard(lock_);
        // Removing an account that isn't there succeeds too.
        secrets_.erase(account);
        return {};
    }

  private:
    std::mutex lock_;
    std::map<std::string, std::string> secrets_;
};

}  // namespace

std::shared_ptr<SecretStore> create_secret_memory() {
    return std::make_shared<SecretMemory>();
}

}  // namespace app
