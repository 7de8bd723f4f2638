// A regular expression for UTF-8 texts that knows Unicode's character properties. Threads may share it.
#pragma once

#include <unicode/uversion.h>

#include <memory>
#include <optional>
#include <string>
#include <string_view>

U_NAMESPACE_BEGIN
class RegexPattern;
U_NAMESPACE_END

namespace app {

class TextPattern {
  public:
    enum Case : uint8_t { AsWritten, AnyCase };
    // An invalid expression never matches.
    explicit TextPattern(std::string_view expression, Case letters = AsWritten);
    TextPattern(TextPattern&&) noexcept;
    ~TextPattern();

    // Returns the first match, which is a part of `text`.
    std::optional<std::string_view> find(std::string_view text) const;
    // Returns the text without all matches.
    std::string remove_from(std::string_view text) const;

  private:
    template <class OnPlace>
    void each_place(std::string_view text, const OnPlace& on_place) const;

    std::unique_ptr<icu::RegexPattern> pattern_;
};

// Returns an expression that matches exactly this text.
std::string escape_pattern(std::string_view text);

}  // namespace app
