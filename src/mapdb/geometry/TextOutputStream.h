#pragma once

#include <string>

#include "mapdb/common/OutputStream.h"

namespace Qz::MapDb {

// Collects the text form of a value. Bytes and bits are passed over.
class TextOutputStream : public OutputStream {
 public:
  const std::string& Text() const { return text_; }
  void Resize(size_t length) { text_.resize(length); }

  uint32_t ByteAlign() override { return 0; }
  bool WriteBytes(const void*, size_t) override { return false; }
  // The number of characters, without an ending zero; a null text has none.
  int32_t WriteString(const char* text) override {
    const size_t before = text_.size();
    if (text) text_ += text;
    return static_cast<int32_t>(text_.size() - before);
  }
  bool WriteBits(const void*, size_t) override { return false; }
  void Clear() override { text_.clear(); }
  void Close() override { text_.clear(); }
  bool IsOpen() const override { return true; }

 private:
  std::string text_;
};

}  // namespace Qz::MapDb
