// Logs tests in at a stand-in for the product's own service.
#pragma once

#include "backend/services.h"
#include "backend/session.h"
#include "backend/stand_in.h"
#include "platform/secrets.h"
#include "system/markers.h"

namespace app {

inline void log_in_for_test(App& app, const StandInService& service) {
    service_addresses().backend = service.address();
    if (!app.state.find<SecretStore>()) app.state.manage(create_secret_memory());
    const stage::JsonValue session = stage::JsonValue::Object{{"token", "t"}, {"address", service.address()}};
    app.state.find<SecretStore>()->store(backend_session_account, stage::json_text(session)).value();
    put_marker(backend_session_marker).value();
}

}  // namespace app
