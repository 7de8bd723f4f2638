// The user's secrets, such as keys of outside services. Each has a name, the account. Calls wait for the
// desktop, which may ask the user, so never make them on the main thread. Errors are texts for users.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/result.h"

namespace app {

class SecretStore {
  public:
    virtual ~SecretStore() = default;

    // Replaces an earlier secret.
    virtual stage::Result<void, std::string> store(const std::string& account, const std::string& secret) = 0;
    // Returns nothing if none was stored.
    virtual stage::Result<std::optional<std::string>, std::string> read(const std::string& account) = 0;
    virtual stage::Result<void, std::string> remove(const std::string& account) = 0;
};

// Keeps secrets in memory only, for programs without windows.
std::shared_ptr<SecretStore> create_secret_memory();

}  // namespace app
