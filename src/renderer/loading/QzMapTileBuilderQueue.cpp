/*
 * Keeps a list of entries and an index from each tile's address to its place in that list; both
 * change together under one lock. An entry owns its tile, so an indexed address stays valid while
 * the entry waits.
 */
#include "renderer/loading/QzMapTileBuilderQueue.h"

#include "renderer/tiles/QzMapTile.h"

QzMapTileBuilderQueue::Entry* QzMapTileBuilderQueue::Find(const QzMapTile& tile) {
  const auto found = m_lookup.find(&tile);
  return found == m_lookup.end() ? nullptr : &*found->second;
}

void QzMapTileBuilderQueue::Withdraw(const QzMapTile& tile) {
  if (const auto place = m_lookup.extract(&tile)) m_queue.erase(place.mapped());
}

void QzMapTileBuilderQueue::Push(Entry entry) {
  // The old entry must go first: emplace leaves an existing key alone, and the index would miss
  // the new place.
  Withdraw(*entry.tile);
  m_queue.push_front(std::move(entry));
  m_lookup.emplace(m_queue.front().tile.get(), m_queue.begin());
}

void QzMapTileBuilderQueue::PushRequest(const QzMapTilePtr& tile, ViewShowConfigMask mask) {
  if (!tile || !tile->StyleParamsFactory()) return;
  const std::lock_guard lock(m_mutex);
  if (Entry* waiting = Find(*tile); waiting && waiting->isRequest) {
    waiting->mask |= mask;
  } else {
    Push({tile, true, mask});
  }
}

void QzMapTileBuilderQueue::PushCancel(const QzMapTilePtr& tile) {
  if (!tile || !tile->StyleParamsFactory()) return;
  const bool underWay = tile->HasPendingData();
  const std::lock_guard lock(m_mutex);
  const Entry* waiting = Find(*tile);
  if (!waiting || (waiting->isRequest && underWay)) {
    Push({tile});
  } else if (waiting->isRequest) {
    Withdraw(*tile);
  }
}

std::optional<QzMapTileBuilderQueue::Entry> QzMapTileBuilderQueue::Pop() {
  const std::lock_guard lock(m_mutex);
  if (m_queue.empty()) return std::nullopt;
  // A copy, because Withdraw destroys the list element while its tile's address is still needed.
  Entry entry = m_queue.front();
  Withdraw(*entry.tile);
  return entry;
}
