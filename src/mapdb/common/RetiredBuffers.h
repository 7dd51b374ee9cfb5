#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace Qz::MapDb {

using Bytes = std::unique_ptr<uint8_t[]>;

// Decoding an attribute may read other features, and so make the caches let go of the very bytes
// that are being decoded. All buffers of a reader's caches pass through here when they leave: while
// anybody holds, they stay allocated.
class RetiredBuffers {
 public:
  class Hold {
   public:
    explicit Hold(RetiredBuffers& buffers) : buffers_(buffers) { ++buffers_.holds_; }
    ~Hold() {
      if (--buffers_.holds_ == 0) buffers_.retired_.clear();
    }
    Hold(const Hold&) = delete;
    Hold& operator=(const Hold&) = delete;

   private:
    RetiredBuffers& buffers_;
  };

  // The buffer again, to be reused, when nobody holds.
  Bytes retire(Bytes buffer) {
    ++generation_;
    if (holds_ == 0 || !buffer) return buffer;
    retired_.push_back(std::move(buffer));
    return nullptr;
  }

  bool isHeld() const { return holds_ > 0; }
  // Changes whenever bytes that were handed out may have gone.
  uint64_t generation() const { return generation_; }

 private:
  unsigned holds_ = 0;
  uint64_t generation_ = 0;
  std::vector<Bytes> retired_;
};

}  // namespace Qz::MapDb
