/*
 * Gives plugins two ready-made value types, a small number and a text, each with its decoding, its
 * binary output and its conversion from and to text. Walk moves the span past the field and stores
 * the content only if it gets a value, so the same code serves for decoding and for passing over.
 * The other methods work on the one protected member, which derived plugins can read for their
 * getters.
 */
#pragma once

#include <cstdint>
#include <string>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/plugins/Stored.h"

// Values of one field that several families have; a plugin adds its encoding and its getters.
namespace Qz::MapDb {

// A number of 8 bits.
template <typename Value, typename Family>
class ByteValue : public AttrValueOf<Value, Family> {
 public:
  // The result is true even if the bits run out; such a failure shows in the state of the span.
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, ByteValue* value) {
    const uint32_t number = bits.read(8);
    if (value) value->number_ = static_cast<uint8_t>(number);
    return true;
  }
  void Clear() { number_ = 0; }

  int32_t ToOrvik(OutputStream* out) override {
    return out && out->WriteBits(&number_, 8) ? 8 : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    // Only the low 8 bits are kept, so 300 would become 44.
    number_ = static_cast<uint8_t>(ReadPlombInt({text, length}));
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return this->WriteText(out, std::to_string(number_)); }

 protected:
  uint8_t number_ = 0;
};

// A text with an ending zero, from a whole byte on.
template <typename Value, typename Family>
class ZeroEndedText : public AttrValueOf<Value, Family> {
 public:
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, ZeroEndedText* value) {
    const std::string_view text = ReadZeroEnded(bits);
    // The view points into the bytes of the span, so the text is copied here to outlive them. A
    // failed read gives an empty view and thus an empty text.
    if (value) value->text_ = text;
    return true;
  }
  void Clear() { text_.clear(); }

  int32_t ToOrvik(OutputStream* out) override {
    // The extra byte is the ending zero that ReadZeroEnded looks for. "ab" takes 24 bits plus any
    // padding; an empty text is refused with -1.
    return out && !text_.empty() ? WriteAligned(*out, {text_.c_str(), text_.size() + 1}) : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    text_.assign(text, length);
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return this->WriteText(out, text_); }

 protected:
  std::string text_;
};

}  // namespace Qz::MapDb
