/*
 * Lends out query iterators and takes them back for reuse. GetIterator draws from the free pool
 * that poolOf picks for the kind and builds a new object only when that pool is empty;
 * FreeIterator resets a returned one and files it by its own GetKind. Ownership passes as a raw
 * pointer both ways, so an iterator on loan is the caller's alone.
 */
#include "mapdb/query/IteratorManager.h"

#include "mapdb/query/IIterator.h"
#include "mapdb/query/IteratorPolygon.h"
#include "mapdb/query/IteratorPolyline.h"

namespace Qz::MapDb {

namespace {

size_t poolOf(uint8_t kind) {
  return kind <= IIterator::BoundingBox ? kind : kind == IIterator::NoneKey ? 4 : 5;
}

std::unique_ptr<IIterator> make(uint8_t kind) {
  switch (kind) {
    case IIterator::Point:
      return std::make_unique<IteratorPoint>();
    case IIterator::Polyline:
      return std::make_unique<IteratorPolyline>();
    case IIterator::Polygon:
      return std::make_unique<IteratorPolygon>();
    case IIterator::BoundingBox:
      return std::make_unique<IteratorBoundingBox>();
    case IIterator::NoneKey:
      return std::make_unique<IteratorNoneKey>();
    default:
      return std::make_unique<IteratorNullQuery>();
  }
}

}  // namespace

IteratorManager::IteratorManager() = default;
IteratorManager::~IteratorManager() = default;

IIterator* IteratorManager::GetIterator(uint8_t kind) {
  auto& pool = free_[poolOf(kind)];
  if (pool.empty()) return make(kind).release();
  IIterator* const iterator = pool.back().release();
  pool.pop_back();
  return iterator;
}

void IteratorManager::FreeIterator(IIterator* iterator) {
  // Owned from here on, so an iterator that finds five already waiting in its pool is destroyed on
  // return.
  std::unique_ptr<IIterator> freed(iterator);
  if (!freed) return;
  auto& pool = free_[poolOf(freed->GetKind())];
  if (pool.size() == mostFree) return;
  freed->Reset();
  pool.push_back(std::move(freed));
}

}  // namespace Qz::MapDb
