// Statements about the video library's tables. Errors are texts for users.
#pragma once

#include <functional>
#include <optional>

#include "system/database.h"

namespace app {

template <class T>
using VideoAnswer = stage::Result<T, std::string>;

std::string video_db_error(std::string_view text);

VideoAnswer<std::vector<SqlRow>> query_videos(Database& database, std::string_view statement,
                                              const std::vector<SqlValue>& values = {});

// What `change` reads stays true until it has written. Of a change that fails nothing stays. It can't hold
// another one.
VideoAnswer<void> in_video_transaction(Database& database, const std::function<VideoAnswer<void>()>& change);

// A value of just that type, where a whole number may stand for a fraction. Only an optional takes NULL.
bool read_value(const SqlValue& value, std::string& to);
bool read_value(const SqlValue& value, int64_t& to);
bool read_value(const SqlValue& value, double& to);
bool read_value(const SqlValue& value, bool& to);  // a number
template <class T>
bool read_value(const SqlValue& value, std::optional<T>& to) {
    if (!std::holds_alternative<std::monostate>(value)) return read_value(value, to.emplace());
    to.reset();
    return true;
}

std::string wrong_column(size_t index);

// The first columns of a row, in their order.
template <class... T>
VideoAnswer<void> read_row(const SqlRow& row, T&... to) {
    size_t index = 0;
    if ((read_value(row[index++], to) && ...)) return {};
    return stage::fail(wrong_column(index - 1));
}

}  // namespace app
