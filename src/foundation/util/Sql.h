#pragma once

#include <cstdint>
#include <istream>
#include <memory>
#include <ostream>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace Qz::Common {

// One SQLite database. Nothing here throws: results tell what failed, and the reason goes to the
// standard error stream. A connection and its statements are for one thread at a time.
class sqlite {
 public:
  // Opens the file or makes it. Another connection's lock is waited for up to the time-out.
  sqlite(const std::string& path, int busyTimeoutInMs);
  ~sqlite();
  sqlite(const sqlite&) = delete;
  sqlite& operator=(const sqlite&) = delete;

  // Null when the database could not be opened.
  sqlite3* Handle() const { return handle_; }
  // Runs statements that give no results. Values never go into the text: bind them with sql.
  bool Execute(const std::string& sqlText);

  // Pairs may nest: the outermost make one transaction.
  bool Begin();
  bool Commit();
  bool Rollback();

  // Whether a statement has found the file damaged.
  bool IsDamaged() const { return damaged_; }
  // Makes an empty database of the file, whatever it holds. Its statements stay prepared, but none
  // may be giving rows.
  bool Reset();

  // Whether there is a table or view of that name.
  bool Exists(const std::string& name);
  // The row id of the last insert.
  int64_t LastRow() const;

 private:
  friend class sql;

  // Takes note of what SQLite answered when it failed, and reports its reason.
  void Failed(int result);

  sqlite3* handle_ = nullptr;
  int32_t depth_ = 0;
  bool damaged_ = false;
};

// One prepared statement. "<<" binds the next parameter and ">>" reads the next column of the row
// that Step found:
//
//   sql query(database);
//   query.Prepare("SELECT size FROM entries WHERE name = ?");
//   query << name;
//   while (query.Step()) query >> size;
//
// The first binding of a run ends a run that is still going on. A statement whose parameters are
// all bound but that never ran runs when it is destroyed. The connection must outlive it.
class sql {
 public:
  struct null {};  // binds NULL
  struct end {};   // runs the statement to its end

  // Bytes that are bound without a copy: they must stay until the statement has run.
  using Bytes = std::pair<const uint8_t*, uint32_t>;
  using SharedBytes = std::pair<std::shared_ptr<uint8_t[]>, uint32_t>;

  explicit sql(sqlite& connection) : connection_(connection) {}
  ~sql();
  sql(const sql&) = delete;
  sql& operator=(const sql&) = delete;

  bool Prepare(const std::string& sqlText);
  // True when there is a row. At the end the statement is ready for another run.
  bool Step();
  // Ready for another run; the bindings stay.
  void Reset();
  void Finalize();

  int Inputs() const { return inputs_; }
  int Outputs() const { return outputs_; }
  int ColumnType(int column) const;

  // Whole numbers are stored in 32 bits, an unsigned one by its two's complement, and those of a
  // 64-bit type in 64.
  template <typename T, std::enable_if_t<std::is_integral_v<T>, int> = 0>
  sql& operator<<(T value) {
    if constexpr (sizeof(T) > sizeof(int32_t))
      return BindInteger(static_cast<int64_t>(value));
    else
      return BindInteger(static_cast<int32_t>(value));
  }
  sql& operator<<(double value);
  sql& operator<<(const std::string& text);
  sql& operator<<(const char* text);
  // Not copied either.
  sql& operator<<(const std::vector<uint8_t>& bytes);
  sql& operator<<(const Bytes& bytes);
  // The whole stream from its start; NULL when it is empty.
  sql& operator<<(std::istream& stream);
  sql& operator<<(null);
  sql& operator<<(end);

  template <typename T, std::enable_if_t<std::is_integral_v<T>, int> = 0>
  sql& operator>>(T& value) {
    const int64_t stored = ReadInteger();
    if constexpr (std::is_same_v<T, bool>)
      value = static_cast<int32_t>(stored) != 0;
    else
      value = static_cast<T>(stored);
    return *this;
  }
  sql& operator>>(double& value);
  sql& operator>>(float& value);
  // NULL leaves the text as it was.
  sql& operator>>(std::string& text);
  sql& operator>>(std::vector<uint8_t>& bytes);
  // A new array of its own; without bytes the array stays and the length becomes 0.
  sql& operator>>(SharedBytes& bytes);
  sql& operator>>(std::ostream& stream);

 private:
  // The number of the parameter to bind next.
  int NextInput();
  sql& Bound(int result);
  sql& BindInteger(int64_t value);
  int64_t ReadInteger();
  Bytes ReadBytes();

  sqlite& connection_;
  sqlite3_stmt* statement_ = nullptr;
  int bindPosition_ = 0;
  int columnPosition_ = 0;
  int inputs_ = 0;
  int outputs_ = 0;
};

}  // namespace Qz::Common
