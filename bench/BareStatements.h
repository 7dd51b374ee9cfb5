/*
 * Stores and looks up 20,000-byte tiles in an SQLite file with statements that are prepared once
 * and rerun for each call. The constructor first lets FileCache open the path, then opens it
 * directly and prepares the statements, so insert and find only bind, step and reset. Both hold
 * the mutex for the whole call, because the statements and their bindings are shared state.
 */
#pragma once

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstring>
#include <ctime>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "storage/FileCache.h"

namespace bench {

inline const std::vector<uint8_t> tile(20'000, 0x5a);

// The reference of the caches: the statements that keep and find a tile, behind a plain lock.
class BareStatements {
 public:
  explicit BareStatements(const std::string& path) {
    // This class never creates the table itself, and preparing the statements below needs it. The
    // temporary is destroyed at the end of this line, before SQLite opens the path again.
    Qz::Common::FileCache(path).Open({}, {}, {}, {});  // the same table and the same kind of file
    sqlite3_open(path.c_str(), &database_);
    sqlite3_exec(database_, "PRAGMA SYNCHRONOUS=OFF; PRAGMA JOURNAL_MODE=OFF", nullptr, nullptr,
                 nullptr);
    begin_ = prepare("begin");
    commit_ = prepare("commit");
    // The literal 20000 equals the length of tile, so the two must change together.
    insert_ = prepare("INSERT OR REPLACE INTO entries VALUES (?,1,1,2147483647,0,0,20000,1,?)");
    read_ = prepare("SELECT expireTime,crc,size,data FROM entries WHERE name = ?");
    touch_ = prepare("UPDATE entries SET accessTime = ?, usecount = usecount + 1 WHERE name = ?");
  }
  ~BareStatements() {
    // Finalizing comes first, since sqlite3_close refuses to close a connection that still has
    // statements.
    for (sqlite3_stmt* statement : {begin_, commit_, insert_, read_, touch_})
      sqlite3_finalize(statement);
    sqlite3_close(database_);
  }

  void insert(const std::string& key) {
    const std::lock_guard guard(lock_);
    bind(insert_, 1, key);
    sqlite3_bind_blob(insert_, 2, tile.data(), static_cast<int>(tile.size()), SQLITE_STATIC);
    run(insert_);
  }
  // The read and the update share one transaction. A miss takes the same way: the UPDATE then
  // matches no row, and false is returned.
  bool find(const std::string& key) {
    const std::lock_guard guard(lock_);
    run(begin_);
    bind(read_, 1, key);
    // Stepped without run, which would reset the statement while its row is still to be read.
    const bool found = sqlite3_step(read_) == SQLITE_ROW;
    if (found) {
      const auto size = static_cast<size_t>(sqlite3_column_bytes(read_, 3));
      const std::unique_ptr<uint8_t[]> data(new uint8_t[size]);
      std::memcpy(data.get(), sqlite3_column_blob(read_, 3), size);
      benchmark::DoNotOptimize(data.get());
    }
    // The column's memory is valid only up to here, hence the copy above.
    sqlite3_reset(read_);
    sqlite3_bind_int(touch_, 1, static_cast<int>(std::time(nullptr)));
    bind(touch_, 2, key);
    run(touch_);
    run(commit_);
    return found;
  }

 private:
  sqlite3_stmt* prepare(const char* text) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database_, text, -1, &statement, nullptr);
    return statement;
  }
  // SQLITE_STATIC makes SQLite keep the pointer and not a copy, so key must live until the
  // statement has run. Parameters count from 1.
  static void bind(sqlite3_stmt* statement, int parameter, const std::string& key) {
    sqlite3_bind_text(statement, parameter, key.data(), static_cast<int>(key.size()),
                      SQLITE_STATIC);
  }
  static void run(sqlite3_stmt* statement) {
    sqlite3_step(statement);
    sqlite3_reset(statement);
  }

  sqlite3* database_ = nullptr;
  sqlite3_stmt *begin_, *commit_, *insert_, *read_, *touch_;
  std::mutex lock_;
};

}  // namespace bench
