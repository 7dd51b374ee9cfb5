#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "renderer/config/ViewShowConfig.h"

class QzMapTile;

// The drawing thread's decisions on their way to the build thread: at most one for each tile, the
// newest first, since that tile is the nearest to what the camera shows now. Any thread may call
// it. A tile without styles is ignored.
class QzMapTileBuilderQueue {
 public:
  struct Entry {
    std::shared_ptr<QzMapTile> tile;
    bool isRequest = false;  // else a cancellation
    ViewShowConfigMask mask = 0;
  };

  // Withdraws a cancellation. A request that waits keeps its place and widens its mask.
  void PushRequest(const std::shared_ptr<QzMapTile>& tile, ViewShowConfigMask mask);
  // Withdraws a request that waits, and that is all unless an earlier one is under way.
  void PushCancel(const std::shared_ptr<QzMapTile>& tile);
  std::optional<Entry> Pop();

 private:
  // These need the lock.
  Entry* Find(const QzMapTile& tile);
  void Withdraw(const QzMapTile& tile);
  void Push(Entry entry);

  std::mutex m_mutex;
  std::list<Entry> m_queue;
  std::unordered_map<const QzMapTile*, std::list<Entry>::iterator> m_lookup;
};
