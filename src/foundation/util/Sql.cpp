#include "foundation/util/Sql.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstdio>

namespace Qz::Common {
namespace {

void report(const std::string& text) { std::fprintf(stderr, "%s\n", text.c_str()); }

// Reports a missing database and returns whether there is one.
bool isOpen(sqlite3* database) {
  if (!database) report("Invalid database");
  return database != nullptr;
}

}  // namespace

sqlite::sqlite(const std::string& path, int busyTimeoutInMs) {
  const int result = sqlite3_open(path.c_str(), &handle_);
  if (!handle_) {
    report("can't open database: " + path);
  } else if (result != SQLITE_OK) {
    report(sqlite3_errmsg(handle_));
    sqlite3_close(handle_);
    handle_ = nullptr;
  } else {
    sqlite3_busy_timeout(handle_, busyTimeoutInMs);
  }
}

sqlite::~sqlite() { sqlite3_close(handle_); }

bool sqlite::Execute(const std::string& sqlText) {
  if (!isOpen(handle_)) return false;
  const int result = sqlite3_exec(handle_, sqlText.c_str(), nullptr, nullptr, nullptr);
  if (result != SQLITE_OK) Failed(result);
  return result == SQLITE_OK;
}

void sqlite::Failed(int result) {
  if (result == SQLITE_CORRUPT || result == SQLITE_NOTADB) damaged_ = true;
  report(sqlite3_errmsg(handle_));
}

bool sqlite::Reset() {
  if (!isOpen(handle_)) return false;
  if (!sqlite3_get_autocommit(handle_)) Rollback();
  sqlite3_db_config(handle_, SQLITE_DBCONFIG_RESET_DATABASE, 1, nullptr);
  const bool emptied = Execute("VACUUM");
  sqlite3_db_config(handle_, SQLITE_DBCONFIG_RESET_DATABASE, 0, nullptr);
  damaged_ = !emptied;
  return emptied;
}

bool sqlite::Begin() { return ++depth_ > 1 || Execute("begin"); }

bool sqlite::Commit() {
  if (depth_ == 0) return true;
  return --depth_ > 0 || Execute("commit");
}

bool sqlite::Rollback() {
  depth_ = 0;
  return Execute("rollback");
}

bool sqlite::Exists(const std::string& name) {
  if (!isOpen(handle_)) return false;
  for (const char* text :
       {"select name from sqlite_master where type IN ('table','view') AND name=?",
        "select name from sqlite_temp_master where type IN ('table','view') AND name=?"}) {
    sql query(*this);
    if (query.Prepare(text) && (query << name).Step()) return true;
  }
  return false;
}

int64_t sqlite::LastRow() const { return isOpen(handle_) ? sqlite3_last_insert_rowid(handle_) : 0; }

sql::~sql() {
  if (inputs_ > 0 && bindPosition_ == inputs_) *this << end();
  Finalize();
}

bool sql::Prepare(const std::string& sqlText) {
  Finalize();
  sqlite3* const database = connection_.Handle();
  if (!isOpen(database)) return false;
  const int length = static_cast<int>(sqlText.size());
  if (sqlite3_prepare_v2(database, sqlText.c_str(), length, &statement_, nullptr) != SQLITE_OK) {
    report(sqlText + " " + sqlite3_errmsg(database));
    return false;
  }
  inputs_ = sqlite3_bind_parameter_count(statement_);
  outputs_ = sqlite3_column_count(statement_);
  return true;
}

bool sql::Step() {
  bindPosition_ = columnPosition_ = 0;
  if (!isOpen(connection_.Handle())) return false;
  const int result = sqlite3_step(statement_);
  if (result == SQLITE_ROW) return true;
  if (result == SQLITE_DONE)
    sqlite3_reset(statement_);
  else
    connection_.Failed(result);
  return false;
}

void sql::Reset() {
  sqlite3_reset(statement_);
  bindPosition_ = columnPosition_ = 0;
}

void sql::Finalize() {
  sqlite3_finalize(statement_);
  statement_ = nullptr;
  bindPosition_ = columnPosition_ = inputs_ = outputs_ = 0;
}

int sql::ColumnType(int column) const { return sqlite3_column_type(statement_, column); }

int sql::NextInput() {
  // SQLite refuses new values for a run that has given a row or failed, and would go on with the
  // old.
  if (bindPosition_ == 0) sqlite3_reset(statement_);
  return ++bindPosition_;
}

sql& sql::Bound(int result) {
  if (result != SQLITE_OK && statement_) report(sqlite3_errmsg(connection_.Handle()));
  return *this;
}

sql& sql::BindInteger(int64_t value) {
  const int input = NextInput();
  return Bound(sqlite3_bind_int64(statement_, input, value));
}

sql& sql::operator<<(double value) {
  const int input = NextInput();
  return Bound(sqlite3_bind_double(statement_, input, value));
}

sql& sql::operator<<(const std::string& text) {
  const int input = NextInput();
  return Bound(sqlite3_bind_text64(statement_, input, text.data(), text.size(), SQLITE_TRANSIENT,
                                   SQLITE_UTF8));
}

sql& sql::operator<<(const char* text) {
  const int input = NextInput();
  return Bound(sqlite3_bind_text(statement_, input, text, -1, SQLITE_TRANSIENT));
}

sql& sql::operator<<(const std::vector<uint8_t>& bytes) {
  static constexpr uint8_t nothing = 0;  // a null pointer would bind NULL
  const int input = NextInput();
  return Bound(sqlite3_bind_blob64(statement_, input, bytes.empty() ? &nothing : bytes.data(),
                                   bytes.size(), SQLITE_STATIC));
}

sql& sql::operator<<(const Bytes& bytes) {
  const int input = NextInput();
  return Bound(sqlite3_bind_blob64(statement_, input, bytes.first, bytes.second, SQLITE_STATIC));
}

sql& sql::operator<<(std::istream& stream) {
  stream.seekg(0, std::ios::end);
  const std::streamoff size = stream.tellg();
  stream.seekg(0);
  if (size <= 0) return *this << null();
  const auto length = static_cast<size_t>(size);
  auto* const content = static_cast<char*>(sqlite3_malloc64(length));
  if (!content) return *this << null();
  stream.read(content, size);
  const int input = NextInput();
  return Bound(sqlite3_bind_blob64(statement_, input, content, static_cast<size_t>(stream.gcount()),
                                   sqlite3_free));
}

sql& sql::operator<<(null) {
  const int input = NextInput();
  return Bound(sqlite3_bind_null(statement_, input));
}

sql& sql::operator<<(end) {
  while (Step()) {
  }
  return *this;
}

int64_t sql::ReadInteger() { return sqlite3_column_int64(statement_, columnPosition_++); }

sql& sql::operator>>(double& value) {
  value = sqlite3_column_double(statement_, columnPosition_++);
  return *this;
}

sql& sql::operator>>(float& value) {
  value = static_cast<float>(sqlite3_column_double(statement_, columnPosition_++));
  return *this;
}

sql& sql::operator>>(std::string& text) {
  const int column = columnPosition_++;
  const auto* const stored = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  if (stored) text.assign(stored, static_cast<size_t>(sqlite3_column_bytes(statement_, column)));
  return *this;
}

sql::Bytes sql::ReadBytes() {
  const int column = columnPosition_++;
  const auto* const stored = static_cast<const uint8_t*>(sqlite3_column_blob(statement_, column));
  return {stored, stored ? static_cast<uint32_t>(sqlite3_column_bytes(statement_, column)) : 0};
}

sql& sql::operator>>(std::vector<uint8_t>& bytes) {
  const auto [stored, length] = ReadBytes();
  bytes.assign(stored, stored + length);
  return *this;
}

sql& sql::operator>>(SharedBytes& bytes) {
  const auto [stored, length] = ReadBytes();
  if (length > 0) {
    bytes.first.reset(new uint8_t[length]);
    std::copy_n(stored, length, bytes.first.get());
  }
  bytes.second = length;
  return *this;
}

sql& sql::operator>>(std::ostream& stream) {
  const auto [stored, length] = ReadBytes();
  if (length > 0) stream.write(reinterpret_cast<const char*>(stored), length);
  return *this;
}

}  // namespace Qz::Common
