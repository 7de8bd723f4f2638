#pragma once

#include "platform/secrets.h"

namespace app {

// The desktop's Secret Service. Where none runs, each call gives its error.
std::shared_ptr<SecretStore> create_secret_service();

}  // namespace app
