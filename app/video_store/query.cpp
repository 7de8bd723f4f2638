#include "video_store/query.h"

#include "base/message.h"

namespace app {

using namespace stage;

namespace {

template <class T>
VideoAnswer<T> for_users(Result<T, std::string> answer) {
    if (!answer) return fail(video_db_error(answer.error()));
    return answer;
}

}  // namespace

std::string video_db_error(std::string_view text) {
    return fill("DB 오류: {}", text);
}

VideoAnswer<std::vector<SqlRow>> query_videos(Database& database, std::string_view statement,
                                              const std::vector<SqlValue>& values) {
    return for_users(database.query(statement, values));
}

VideoAnswer<void> in_video_transaction(Database& database, const std::function<VideoAnswer<void>()>& change) {
    Transaction transaction = TRY(for_users(Transaction::begin(database)));
    TRY(change());
    return for_users(transaction.commit());
}

bool read_value(const SqlValue& value, std::string& to) {
    const auto* text = std::get_if<std::string>(&value);
    if (text) to = *text;
    return text;
}
bool read_value(const SqlValue& value, int64_t& to) {
    const auto* whole = std::get_if<int64_t>(&value);
    if (whole) to = *whole;
    return whole;
}
bool read_value(const SqlValue& value, double& to) {
    if (const auto* whole = std::get_if<int64_t>(&value)) return to = double(*whole), true;
    const auto* number = std::get_if<double>(&value);
    if (number) to = *number;
    return number;
}
bool read_value(const SqlValue& value, bool& to) {
    int64_t whole = 0;
    if (!read_value(value, whole)) return false;
    to = whole != 0;
    return true;
}

std::string wrong_column(size_t index) {
    return video_db_error(fill("column {} has a value of another type", index));
}

}  // namespace app
