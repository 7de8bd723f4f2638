// An expression that is looked for in UTF-8 texts, with the properties that Unicode gives to characters.
// Threads may share it.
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
    // One that can't be read is found nowhere.
    explicit TextPattern(std::string_view expression, Case letters = AsWritten);
    TextPattern(TextPattern&&) noexcept;
    ~TextPattern();

    // Where the first place begins, in bytes.
    std::optional<size_t> find(std::string_view text) const;
    // The text without all the places.
    std::string remove_from(std::string_view text) const;

  private:
    template <class OnPlace>
    void each_place(std::string_view text, const OnPlace& on_place) const;

    std::unique_ptr<icu::RegexPattern> pattern_;
};

// What finds this text itself.
std::string escape_pattern(std::string_view text);

}  // namespace app
