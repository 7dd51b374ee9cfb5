#include <gtest/gtest.h>

#include "mapdb/codecs/BitSpan.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using support::bytes;

TEST(BitSpan, ReadsFieldsFromTheLeastSignificantBitOn) {
  const std::string data = bytes("b5 34 12 ff ff ff 7f 80 01");
  BitSpan in(data);
  EXPECT_EQ(in.read(3), 5u);
  EXPECT_EQ(in.read(0), 0u);
  EXPECT_EQ(in.peek(5), 0x16u);
  EXPECT_EQ(in.read(21), 0x24696u);
  EXPECT_EQ(in.position(), 24u);
  EXPECT_EQ(in.readSigned(32), 0x7FFFFFFF);
  EXPECT_EQ(in.readSigned(8), -128);
  EXPECT_EQ(in.left(), 8u);
  EXPECT_EQ(in.ahead(), 1u);
  EXPECT_FALSE(in.failed());
}

TEST(BitSpan, ReadsWordsAcrossBytesAtAnyBit) {
  const std::string data = bytes("08 91 a2 b3 c4 d5 e6 f7 78");
  BitSpan in(data);
  in.skip(3);
  EXPECT_EQ(in.read(32), 0x96745221u);  // (0xc4b3a29108 >> 3) & 0xffffffff
  EXPECT_EQ(in.at(3, 32), 0x96745221u);
  EXPECT_EQ(in.at(41, 32), 0u);
  char copied[2] = {};
  EXPECT_TRUE(in.copy(copied, 2));
  EXPECT_EQ(std::string(copied, 2), bytes("b8 da"));
  EXPECT_TRUE(in.align());
  EXPECT_EQ(in.position(), 56u);
}

TEST(BitSpan, StaysFailedAndEmptyOnceAReadGoesPastTheEnd) {
  const std::string data = bytes("ff ff");
  BitSpan in(data);
  const size_t start = in.position();
  EXPECT_EQ(in.read(17), 0u);
  EXPECT_TRUE(in.failed());
  EXPECT_EQ(in.read(1), 0u);
  EXPECT_EQ(in.passedSince(start), BitSpan::noSize);

  BitSpan other(data);
  EXPECT_FALSE(other.skip(BitSpan::noSize));
  EXPECT_EQ(BitSpan(data).bytes(3), nullptr);
  EXPECT_EQ(BitSpan().read(1), 0u);
}

TEST(BitSpan, CutsSpansOutOfASpan) {
  const std::string data = bytes("ff 00 ff");
  BitSpan in(data);
  BitSpan part = in.sub(10);
  EXPECT_EQ(part.read(10), 0xFFu);
  EXPECT_EQ(part.ahead(), 0u);
  EXPECT_EQ(part.read(1), 0u);
  EXPECT_TRUE(part.failed());
  EXPECT_EQ(in.read(14), 0x3FC0u);
  EXPECT_FALSE(in.failed());
}

TEST(Bits, CopiesKeepWhatLiesBelowAndClearWhatLiesAbove) {
  std::string target = bytes("ff ff ff");
  const std::string source = bytes("35 02");
  WriteBits(target.data(), 5, source.data(), 10);
  EXPECT_EQ(target, bytes("bf 46 ff"));
  std::string back = bytes("ff ff");
  ReadBits(back.data(), target.data(), 5, 10);
  EXPECT_EQ(back, source);

  BitWriter out;
  out.write(5, 3);
  out.writeBytes(bytes("12 34"));
  out.align();
  out.write(0xFFFFFFFF, 32);
  EXPECT_EQ(out.bytes(), bytes("95 a0 01 ff ff ff ff"));
  EXPECT_EQ(out.position(), 56u);
}

}  // namespace
}  // namespace Qz::MapDb
