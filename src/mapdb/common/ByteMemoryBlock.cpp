/*
 * Manages a zero-filled buffer that moves to a new allocation whenever its capacity changes.
 * Pointers into it end with that move, while offsets stay good.
 */
#include "mapdb/common/ByteMemoryBlock.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace Qz::MapDb {

void ByteMemoryBlock::ReleaseBuffer() {
  buffer_.reset();
  used_ = capacity_ = 0;
}

uint32_t ByteMemoryBlock::Resize(uint32_t size) {
  if (buffer_ && size == capacity_) return capacity_;
  std::unique_ptr<uint8_t[]> buffer(new (std::nothrow) uint8_t[size]());
  if (!buffer) return 0;
  used_ = std::min(size, used_);
  // Only the used bytes move; whatever was written above them is zero afterwards.
  if (used_ > 0) std::memcpy(buffer.get(), buffer_.get(), used_);
  buffer_ = std::move(buffer);
  capacity_ = size;
  return capacity_;
}

bool ByteMemoryBlock::BufferGrow(uint32_t n) {
  // With a step of 100, n = 100 adds 200. The sum has 64 bits so that an overflow is seen.
  const uint64_t size = capacity_ + uint64_t{growStep_} * (n / growStep_ + 1);
  return size <= UINT32_MAX && Resize(static_cast<uint32_t>(size)) != 0;
}

bool ByteMemoryBlock::Reserve(uint32_t n, uint32_t position) {
  const uint64_t end = uint64_t{position} + n;
  if (end <= capacity_) return true;
  return end <= UINT32_MAX && BufferGrow(static_cast<uint32_t>(end - capacity_));
}

bool ByteMemoryBlock::Allocate(uint32_t n, uint32_t& offset) {
  // An empty request takes one byte, so two successive allocations never share an offset.
  n = std::max(n, 1u);
  const uint32_t left = capacity_ - used_;
  if (left < n && !BufferGrow(n - left)) return false;
  offset = used_;
  used_ += n;
  return true;
}

}  // namespace Qz::MapDb
