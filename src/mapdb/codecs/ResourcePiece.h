#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace Qz::MapDb {

// A byte buffer with shared ownership: copies hold the same bytes, in any thread.
class BufferedResource {
 public:
  // A fresh buffer of zeros, none for size 0.
  void Reset(size_t size) {
    bytes_ = size > 0 ? std::make_shared<uint8_t[]>(size) : nullptr;
    size_ = size;
  }

  uint8_t* data() const { return bytes_.get(); }
  size_t size() const { return size_; }

 private:
  std::shared_ptr<uint8_t[]> bytes_;
  size_t size_ = 0;
};

// Some bytes of a shared buffer, which it keeps alive. The default holds none.
class ResourcePiece {
 public:
  ResourcePiece() = default;
  ResourcePiece(const BufferedResource& resource, size_t offset, size_t length) {
    Reset(resource, offset, length);
  }

  // Empty when the buffer does not hold these bytes.
  void Reset(const BufferedResource& resource, size_t offset, size_t length) {
    *this = ResourcePiece();
    if (length == 0 || offset > resource.size() || length > resource.size() - offset) return;
    resource_ = resource;
    offset_ = offset;
    length_ = length;
  }

  const uint8_t* data() const { return length_ > 0 ? resource_.data() + offset_ : nullptr; }
  size_t length() const { return length_; }

 private:
  BufferedResource resource_;
  size_t offset_ = 0;
  size_t length_ = 0;
};

}  // namespace Qz::MapDb
