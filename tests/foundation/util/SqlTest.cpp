/*
 * Checks the SQLite wrapper, in which sqlite is the connection and sql a statement on it. A
 * statement is prepared, gets its parameters with <<, runs with Step and gives the columns of the
 * row with >>; both operators move on by one place with each use. The fixture opens a database in
 * memory for each test, so no table outlives its test. Much of what is checked concerns state:
 * when a statement starts over, when it runs by itself and how deep a transaction is.
 */
#include <gtest/gtest.h>

#include <limits>
#include <sstream>

#include "foundation/util/Sql.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::Common::sql;
using Qz::Common::sqlite;

class Sql : public testing::Test {
 protected:
  // The name is joined to the text because SQL takes no parameter for a table. A query that fails
  // gives -1, which can't be mistaken for an empty table.
  int64_t count(const char* table) {
    sql query(database_);
    query.Prepare(std::string("SELECT count(*) FROM ") + table);
    int64_t rows = -1;
    if (query.Step()) query >> rows;
    return rows;
  }

  sqlite database_{":memory:", 0};
};

// Sends a value through SQLite and back. A failed run gives T{}, so a check means something only
// for values other than zero or empty.
template <typename T>
T stored(sqlite& database, const T& value) {
  sql query(database);
  query.Prepare("SELECT ?");
  T result{};
  if ((query << value).Step()) query >> result;
  return result;
}

TEST_F(Sql, KeepsValuesOfEveryType) {
  EXPECT_TRUE(stored(database_, true));
  EXPECT_EQ(stored<unsigned char>(database_, 200), 200);
  EXPECT_EQ(stored<short>(database_, -5), -5);
  EXPECT_EQ(stored(database_, 4294967295u), 4294967295u);
  // SQLite's integers are signed with 64 bits, so this one is kept as -1 and turned back on
  // reading.
  EXPECT_EQ(stored(database_, std::numeric_limits<size_t>::max()), SIZE_MAX);
  EXPECT_EQ(stored(database_, std::numeric_limits<long long>::min()),
            std::numeric_limits<long long>::min());
  EXPECT_EQ(stored(database_, 0.1), 0.1);
  EXPECT_EQ(stored(database_, 0.1f), 0.1f);
  EXPECT_EQ(stored(database_, std::string("a\0'b", 4)), std::string("a\0'b", 4));
  EXPECT_EQ(stored(database_, std::vector<uint8_t>{0, 1, 2}), (std::vector<uint8_t>{0, 1, 2}));

  sql query(database_);
  query.Prepare("SELECT ?, ?");
  // The unsigned value is bound as a signed 32-bit one: read into 64 bits it is -1, while reading
  // it as unsigned, as above, restores it.
  query << 4294967295u << "text";
  ASSERT_TRUE(query.Step());
  int64_t number;
  std::string text;
  query >> number >> text;
  EXPECT_EQ(number, -1);
  EXPECT_EQ(text, "text");
}

TEST_F(Sql, TellsNullFromEmpty) {
  sql query(database_);
  query.Prepare("SELECT ?1 IS NULL, ?2 IS NULL, ?3 IS NULL, ?1");
  std::istringstream nothing;
  // An empty vector becomes a blob of no length, but a stream without content becomes NULL.
  query << sql::null() << std::vector<uint8_t>() << nothing;
  ASSERT_TRUE(query.Step());
  bool first, second, third;
  std::string text = "kept";
  query >> first >> second >> third >> text;
  EXPECT_TRUE(first);
  EXPECT_FALSE(second);
  EXPECT_TRUE(third);
  // Reading NULL into a string leaves the string as it was.
  EXPECT_EQ(text, "kept");
}

TEST_F(Sql, ReadsBlobsFromAndIntoStreams) {
  std::istringstream content(std::string("\0blob", 5));
  sql query(database_);
  // Selecting the one parameter twice lets the same blob be read in two ways.
  query.Prepare("SELECT ?1, ?1");
  query << content;
  ASSERT_TRUE(query.Step());
  std::ostringstream copy;
  sql::SharedBytes bytes;
  query >> copy >> bytes;
  EXPECT_EQ(copy.str(), content.str());
  ASSERT_EQ(bytes.second, 5u);
  EXPECT_EQ(bytes.first[4], 'b');
}

TEST_F(Sql, ANewBindingEndsARunThatGaveARow) {
  ASSERT_TRUE(
      database_.Execute("CREATE TABLE t (k TEXT, v INT); INSERT INTO t VALUES ('a', 1), ('b', 2)"));
  sql query(database_);
  query.Prepare("SELECT v FROM t WHERE k = ?");
  int value = 0;
  for (const auto& [key, expected] : {std::pair("a", 1), {"b", 2}}) {
    // SQLite refuses to bind to a statement in the middle of a run, so << has to reset it first
    // and begin again at the first parameter.
    ASSERT_TRUE((query << key).Step());
    query >> value;
    EXPECT_EQ(value, expected);
  }
  // One row matches "b", so this step meets the end; the next runs the query again with the same
  // binding.
  EXPECT_FALSE(query.Step());
  EXPECT_TRUE(query.Step()) << "the end makes it ready for another run";
}

TEST_F(Sql, ABoundStatementRunsAtTheLatestWhenItGoes) {
  database_.Execute("CREATE TABLE t (a INT, b INT)");
  // The statement is never stepped here: it runs when it is destroyed, provided both parameters
  // are bound.
  const auto insert = [&](int bindings) {
    sql statement(database_);
    statement.Prepare("INSERT INTO t VALUES (?, ?)");
    for (int i = 0; i < bindings; ++i) statement << i;
  };
  insert(1);
  EXPECT_EQ(count("t"), 0);
  insert(2);
  EXPECT_EQ(count("t"), 1);
  EXPECT_EQ(database_.LastRow(), 1);
}

TEST_F(Sql, NestedTransactionsAreOne) {
  database_.Execute("CREATE TABLE t (a INT)");
  EXPECT_TRUE(database_.Begin() && database_.Begin());
  database_.Execute("INSERT INTO t VALUES (1)");
  // This closes the inner of two levels. The outer one is still open, so the rollback takes the
  // row away.
  EXPECT_TRUE(database_.Commit());
  EXPECT_TRUE(database_.Rollback()) << "still open";
  EXPECT_EQ(count("t"), 0);

  EXPECT_TRUE(database_.Commit()) << "nothing to commit";
  EXPECT_TRUE(database_.Begin() && database_.Commit());
  EXPECT_FALSE(database_.Rollback());
}

TEST_F(Sql, FindsTablesAndViews) {
  // SQLite lists temporary tables apart from the others, hence "u".
  database_.Execute(
      "CREATE TABLE t (a INT); CREATE TEMP TABLE u (a INT); CREATE VIEW v AS SELECT 1");
  for (const char* name : {"t", "u", "v"}) EXPECT_TRUE(database_.Exists(name)) << name;
  // Tables do exist here, so a name read as part of the query would find them.
  EXPECT_FALSE(database_.Exists("' OR 1 --"));
}

TEST_F(Sql, ReportsErrors) {
  testing::internal::CaptureStderr();
  sqlite closed("/no/such/folder/file", 0);
  EXPECT_EQ(closed.Handle(), nullptr);
  EXPECT_FALSE(closed.Execute("SELECT 1") || closed.Exists("t") || closed.Begin());
  EXPECT_EQ(closed.LastRow(), 0);
  sql query(closed);
  EXPECT_FALSE(query.Prepare("SELECT 1") || query.Step());
  // Without a prepared statement these have nothing to act on; the test passes if they return.
  query << 1 << "text" << sql::end();

  sql wrong(database_);
  EXPECT_FALSE(wrong.Prepare("SELECT FROM"));
  const std::string text = testing::internal::GetCapturedStderr();
  EXPECT_NE(text.find("Invalid database\n"), std::string::npos);
  EXPECT_NE(text.find("SELECT FROM near"), std::string::npos);
}

}  // namespace
