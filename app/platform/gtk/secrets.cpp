#include "platform/gtk/secrets.h"

#include <libsecret/secret.h>

#include "base/message.h"
#include "base/unicode.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

const std::string service(app_identifier);

const SecretSchema schema = {
    service.c_str(),
    SECRET_SCHEMA_NONE,
    {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}, {}},
    0, {}, {}, {}, {}, {}, {}, {}};

std::string error_text(GError* error) {
    const std::string text = fill("Platform secure storage failure: {}", error->message);
    g_error_free(error);
    return text;
}

Result<void, std::string> check(const std::string& account) {
    if (!account.empty()) return {};
    return fail(std::string("Attribute account is invalid: cannot be empty"));
}

class SecretService final : public SecretStore {
  public:
    Result<void, std::string> store(const std::string& account, const std::string& secret) override {
        TRY(check(account));
        GError* error = nullptr;
        SecretValue* value = secret_value_new(secret.data(), gssize(secret.size()), "text/plain");
        secret_password_store_binary_sync(&schema, SECRET_COLLECTION_DEFAULT, account.c_str(), value, nullptr, &error,
                                          "service", service.c_str(), "account", account.c_str(), nullptr);
        secret_value_unref(value);
        if (error) return fail(error_text(error));
        return {};
    }
    Result<std::optional<std::string>, std::string> read(const std::string& account) override {
        TRY(check(account));
        GError* error = nullptr;
        SecretValue* value = secret_password_lookup_binary_sync(
            &schema, nullptr, &error, "service", service.c_str(), "account", account.c_str(), nullptr);
        if (error) return fail(error_text(error));
        if (!value) return std::nullopt;
        gsize size = 0;
        const char* bytes = secret_value_get(value, &size);
        std::string secret(bytes, size);
        secret_value_unref(value);
        if (!is_utf8(secret)) return fail(std::string("Data is not UTF-8 encoded"));
        return secret;
    }
    Result<void, std::string> remove(const std::string& account) override {
        TRY(check(account));
        GError* error = nullptr;
        secret_password_clear_sync(&schema, nullptr, &error, "service", service.c_str(), "account", account.c_str(),
                                   nullptr);
        if (error) return fail(error_text(error));
        return {};
    }
};

}  // namespace

std::shared_ptr<SecretStore> create_secret_service() { return std::make_shared<SecretService>(); }

}  // namespace app
