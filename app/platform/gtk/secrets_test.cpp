/*
 * Checks the keyring store twice: without a bus, where each call must fail with a readable error,
 * and against a real service, where it must behave like the store in memory.
 */
#include "platform/gtk/secrets.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace app {
namespace {

TEST(Secrets, WithoutASecretServiceNothingIsKept) {
    // Has to happen before the first call, since GLib keeps its connection to the session bus once
    // it has one.
    setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent", 1);
    const auto secrets = create_secret_service();
    const auto error = testing::StartsWith("Platform secure storage failure: ");
    EXPECT_THAT(secrets->store("key", "secret").error(), error);
    EXPECT_THAT(secrets->read("key").error(), error);
    EXPECT_THAT(secrets->remove("key").error(), error);
    // The account is checked before the bus is needed, hence the different text.
    EXPECT_EQ(secrets->read("").error(), "Attribute account is invalid: cannot be empty");
}

// Needs a real service that is unlocked: secrets_test --gtest_also_run_disabled_tests
TEST(Secrets, DISABLED_KeepsOneSecretForEachAccount) {
    for (const auto& secrets : {create_secret_service(), create_secret_memory()}) {
        ASSERT_EQ(secrets->store("test-a", "first"), (stage::Result<void, std::string>()));
        ASSERT_TRUE(secrets->store("test-a", "zwei 비밀"));
        ASSERT_TRUE(secrets->store("test-b", "other"));
        EXPECT_EQ(secrets->read("test-a").value(), "zwei 비밀");
        EXPECT_TRUE(secrets->remove("test-a"));
        // Removing a secret that is already gone counts as success.
        EXPECT_TRUE(secrets->remove("test-a"));
        EXPECT_EQ(secrets->read("test-a").value(), std::nullopt);
        EXPECT_EQ(secrets->read("test-b").value(), "other");
        EXPECT_TRUE(secrets->remove("test-b"));
    }
}

}  // namespace
}  // namespace app
