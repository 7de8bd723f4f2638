// Checks names that become part of an address at the product's own service.
#pragma once

#include "backend/session.h"

namespace app {

// The name in a knowledge server's address.
BackendAnswer<void> check_mcp_slug(std::string_view slug);
// The ID of a server in the store.
BackendAnswer<void> check_store_mcp_id(std::string_view id);

}  // namespace app
