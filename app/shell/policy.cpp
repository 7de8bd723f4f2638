/*
 * Joins a fixed table of directives into one policy, in the table's order and with "; " between
 * them, and adds the hashes of the page's scripts to script-src alone.
 */
#include "shell/policy.h"

#include <string_view>

namespace app {

namespace {

struct Directive {
    std::string_view name, sources;
};
// "http://127.0.0.1:*" allows the program's own servers. Frames run as inline documents, which need no
// source.
constexpr Directive directives[] = {
    {"default-src", "'self'"},
    {"script-src", "'self' 'unsafe-inline' 'unsafe-eval'"},
    {"style-src", "'self' 'unsafe-inline'"},
    {"img-src", "'self' asset: http://127.0.0.1:* data: blob: https:"},
    {"media-src", "'self' asset: http://127.0.0.1:* data: blob: https:"},
    {"font-src", "'self' http://127.0.0.1:* data:"},
    {"connect-src", "'self' ipc: http://127.0.0.1:* asset: data: blob: stage:"},
    {"worker-src", "'self' blob:"},
    {"frame-src", "'none'"},
    {"child-src", "'none'"},
    {"object-src", "'none'"},
    {"base-uri", "'self'"},
    {"form-action", "'self'"},
};

}  // namespace

std::string content_policy(std::span<const std::string> script_hashes) {
    std::string policy;
    for (const Directive& directive : directives) {
        if (!policy.empty()) policy += "; ";
        policy.append(directive.name).append(" ").append(directive.sources);
        // Hashes come after the sources in the table, each behind a space. Once one is listed,
        // browsers ignore 'unsafe-inline' for scripts, so every inline script of the page needs
        // its hash here.
        if (directive.name != "script-src") continue;
        for (const std::string& hash : script_hashes) policy += " " + hash;
    }
    return policy;
}

}  // namespace app
