/*
 * Keeps secrets in the desktop's keyring through libsecret, where each is found by two attributes:
 * the program's identifier and an account name. An empty account is refused before libsecret is
 * called. The calls are synchronous, so the calling thread waits, also while the user is asked to
 * unlock the keyring. Reading and removing share one lookup, which tells a secret that doesn't
 * exist from one that stays locked.
 */
#include "platform/gtk/secrets.h"

#include <libsecret/secret.h>

#include "base/message.h"
#include "base/text/unicode.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

// Has to stand above the schema, which keeps a pointer into this string. Objects of one file are
// initialized from top to bottom.
const std::string service(app_identifier);

// The attribute names must be the same as in the calls below, and the empty entry ends their list.
// Without a flag, libsecret also compares the schema's name, so another identifier would no longer
// find what was stored before.
const SecretSchema schema = {
    service.c_str(),
    SECRET_SCHEMA_NONE,
    {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}, {}},
    0,
    {},
    {},
    {},
    {},
    {},
    {},
    {}};

// Frees the error, so the caller must not use it afterwards.
std::string error_text(GError* error) {
    const std::string text = fill("Platform secure storage failure: {}", error->message);
    g_error_free(error);
    return text;
}

Result<void, std::string> check(const std::string& account) {
    if (!account.empty()) return {};
    return fail(std::string("Attribute account is invalid: cannot be empty"));
}

const std::string no_access = "Couldn't access platform secure storage: the keyring is locked";

using SecretPtr =
    std::unique_ptr<SecretValue, decltype([](SecretValue* value) { secret_value_unref(value); })>;

// Asks the user to unlock it if necessary. So a null result means that there is no such secret; one that
// stays locked is an error.
Result<SecretPtr, std::string> look_up(const std::string& account) {
    GError* error = nullptr;
    SecretPtr value(secret_password_lookup_binary_sync(&schema, nullptr, &error, "service", service.c_str(),
                                                       "account", account.c_str(), nullptr));
    if (error) return fail(error_text(error));
    if (value) return value;
    // Asks only whether the item exists. This search neither unlocks anything nor loads the
    // secret, so a hit means that the call above met an item that it couldn't open.
    GList* locked = secret_password_search_sync(&schema, SECRET_SEARCH_NONE, nullptr, &error, "service",
                                                service.c_str(), "account", account.c_str(), nullptr);
    if (error) return fail(error_text(error));
    const bool is_there = locked != nullptr;
    g_list_free_full(locked, g_object_unref);
    if (is_there) return fail(no_access);
    return value;
}

class SecretService final : public SecretStore {
  public:
    Result<void, std::string> store(const std::string& account, const std::string& secret) override {
        TRY(check(account));
        GError* error = nullptr;
        // The length is given, so a secret may contain null bytes.
        SecretValue* value = secret_value_new(secret.data(), gssize(secret.size()), "text/plain");
        const bool stored = secret_password_store_binary_sync(
            &schema, SECRET_COLLECTION_DEFAULT, account.c_str(), value, nullptr, &error, "service",
            service.c_str(), "account", account.c_str(), nullptr);
        secret_value_unref(value);
        if (error) return fail(error_text(error));
        if (!stored) return fail(no_access);  // the user didn't unlock it
        return {};
    }
    Result<std::optional<std::string>, std::string> read(const std::string& account) override {
        TRY(check(account));
        const SecretPtr value = TRY(look_up(account));
        if (!value) return std::nullopt;
        gsize size = 0;
        const char* bytes = secret_value_get(value.get(), &size);
        // Copies the bytes, since they belong to the value, which is released when this function
        // returns.
        std::string secret(bytes, size);
        if (!is_utf8(secret)) return fail(std::string("Data is not UTF-8 encoded"));
        return secret;
    }
    Result<void, std::string> remove(const std::string& account) override {
        TRY(check(account));
        if (!TRY(look_up(account))) return {};  // a locked secret would otherwise stay without any error
        GError* error = nullptr;
        // Whether something was deleted doesn't matter here, only an error does.
        secret_password_clear_sync(&schema, nullptr, &error, "service", service.c_str(), "account",
                                   account.c_str(), nullptr);
        if (error) return fail(error_text(error));
        return {};
    }
};

}  // namespace

std::shared_ptr<SecretStore> create_secret_service() {
    return std::make_shared<SecretService>();
}

}  // namespace app
