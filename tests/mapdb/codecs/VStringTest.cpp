/*
 * Tests numbers of variable length and the texts built on them. VarUInt32 writes groups of seven
 * bits, highest group first, with the top bit set on each byte but the last. VInt32 maps signed
 * values onto such numbers, and VString puts one in front of its bytes as their count.
 */
#include <gtest/gtest.h>

#include "mapdb/codecs/VString.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using support::bytes;

TEST(VString, CodesUnsignedNumbers) {
  // 300 is 2 * 128 + 44, so it becomes 82 2c: 2 with the top bit set, then 44.
  const std::pair<uint32_t, const char*> cases[] = {{5, "05"},
                                                    {127, "7f"},
                                                    {128, "81 00"},
                                                    {300, "82 2c"},
                                                    {0x0FFFFFFF, "ff ff ff 7f"},
                                                    {0xFFFFFFFF, "8f ff ff ff 7f"}};
  for (const auto& [value, code] : cases) {
    BitWriter out;
    VarUInt32(value).ToBits(out);
    EXPECT_EQ(out.bytes(), bytes(code));
    EXPECT_EQ(VarUInt32(value).BitsSize(), out.position());
    BitSpan in(out.bytes());
    VarUInt32 read;
    EXPECT_TRUE(read.FromBits(in));
    EXPECT_EQ(read.GetValue(), value);
  }
  // The fifth byte ends a number whatever it says.
  const std::string endless = bytes("ff ff ff ff ff ff");
  BitSpan in(endless);
  VarUInt32 read;
  EXPECT_TRUE(read.FromBits(in));
  EXPECT_EQ(in.left(), 8u);
}

TEST(VString, CodesSignedNumbers) {
  // A value n from 0 up is stored as 2n and a negative one as -2n - 1. So 64 becomes 128, -65
  // becomes 129, and INT32_MIN becomes the largest unsigned number.
  const std::pair<int32_t, const char*> cases[] = {
      {0, "00"}, {-1, "01"}, {64, "81 00"}, {-65, "81 01"}, {INT32_MIN, "8f ff ff ff 7f"}};
  for (const auto& [value, code] : cases) {
    BitWriter out;
    VInt32{value}.ToBits(out);
    EXPECT_EQ(out.bytes(), bytes(code));
    BitSpan in(out.bytes());
    VInt32 read;
    EXPECT_TRUE(read.FromBits(in));
    EXPECT_EQ(read.value, value);
  }
}

TEST(VString, CodesTextsAtAnyBit) {
  BitWriter out;
  out.write(5, 3);
  VString("AB").ToBits(out);
  VString("").ToBits(out);
  EXPECT_EQ(out.position(), 3u + 24 + 8);
  BitSpan in(out.bytes());
  EXPECT_EQ(in.read(3), 5u);
  EXPECT_EQ(VString::BitsSize(in), 24u);
  VString text;
  EXPECT_TRUE(text.FromBits(in));
  EXPECT_EQ(text, "AB");
  EXPECT_TRUE(text.FromBits(in));
  EXPECT_EQ(text, "");

  // The count of 3 covers 41 00 42. The text ends at the zero, but all three bytes are consumed,
  // so 07 is read next.
  const std::string withZero = bytes("03 41 00 42 07");
  BitSpan cut(withZero);
  EXPECT_TRUE(text.FromBits(cut));
  EXPECT_EQ(text, "A");
  EXPECT_EQ(cut.read(8), 7u);
}

TEST(VString, RefusesALengthThatTheDataDoNotHold) {
  // In turn: a count of 0xFFFFFFFF, whose size in bits does not fit in 32 bits; a count of 3 with
  // two bytes present; a number without its last byte; no data at all.
  for (const char* code : {"8f ff ff ff 7f 41", "03 41 42", "81", ""}) {
    const std::string data = bytes(code);
    BitSpan in(data);
    VString text("as it was");
    EXPECT_EQ(VString::BitsSize(in), BitSpan::noSize);
    EXPECT_FALSE(text.FromBits(in));
    EXPECT_EQ(text, "as it was");
  }
}

}  // namespace
}  // namespace Qz::MapDb
