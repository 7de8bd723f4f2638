// Secrets of the user, like keys of outside services: each has a name, the account. They wait for the
// desktop, which may ask the person, so never on the main thread. Errors are texts for users.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/result.h"

namespace app {

class SecretStore {
  public:
    virtual ~SecretStore() = default;

    // Takes the place of an earlier one.
    virtual stage::Result<void, std::string> store(const std::string& account, const std::string& secret) = 0;
    // None when nothing was stored.
    virtual stage::Result<std::optional<std::string>, std::string> read(const std::string& account) = 0;
    virtual stage::Result<void, std::string> remove(const std::string& account) = 0;
};

// In memory only, for programs without windows.
std::shared_ptr<SecretStore> create_secret_memory();

}  // namespace app
