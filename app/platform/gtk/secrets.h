#pragma once

#include "platform/secrets.h"

namespace app {

// Uses the desktop's Secret Service. If none is running, every call returns its error.
std::shared_ptr<SecretStore> create_secret_service();

}  // namespace app
