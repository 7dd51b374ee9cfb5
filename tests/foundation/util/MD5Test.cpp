/*
 * Checks MD5 against the published digests, and then checks its other ways of taking input, in
 * pieces or from a stream, against the digest of the whole message.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "foundation/util/MD5.h"
#include "support/TemporaryFolder.h"

namespace {

TEST(MD5, DigestsTheSuiteOfRfc1321) {
  // The message of 62 characters leaves no room in its 64-byte block for the padding and the
  // length, so it needs a second one.
  const struct {
    const char *message, *digest;
  } cases[] = {
      {"", "d41d8cd98f00b204e9800998ecf8427e"},
      {"a", "0cc175b9c0f1b6a831c399e269772661"},
      {"abc", "900150983cd24fb0d6963f7d28e17f72"},
      {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
      {"abcdefghijklmnopqrstuvwxyz", "c3fcd3d76192e4007dfb496cca67e13b"},
      {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789",
       "d174ab98d277d9f5a5611c2c9f419d9f"},
      {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
       "57edf4a22be3c955ac49da2e2107b67a"},
  };
  for (const auto& c : cases) EXPECT_EQ(MD5(std::string(c.message)).toString(), c.digest);
}

TEST(MD5, PiecesAndDigestsInBetweenDontMatter) {
  std::string message;
  MD5 pieces;
  for (size_t length = 0; length < 150; ++length) {
    const std::string piece(length, static_cast<char>(length));
    pieces.update(piece);
    message += piece;
    // Taking a digest must leave the running state as it was, or the next piece would give a wrong
    // result.
    ASSERT_EQ(pieces.toString(), MD5(message).toString()) << length;
  }
  pieces.reset();
  EXPECT_EQ(pieces.toString(), MD5().toString());
}

TEST(MD5, ReadsFiles) {
  const support::TemporaryFolder folder;
  // 100,001 is 1562 blocks of 64 bytes and 33 bytes more, so the last block is partly filled.
  const std::string content(100'001, 'x');
  support::writeFile(folder.path("file"), content);
  std::ifstream file(folder.path("file"), std::ios::binary);
  EXPECT_EQ(MD5(file).toString(), MD5(content).toString());
  // The constructor closes the stream it was given.
  EXPECT_FALSE(file.is_open());
  std::ifstream missing(folder.path("missing"));
  // A file that cannot be opened gives the digest of an empty message, so the digest alone does
  // not reveal the failure.
  EXPECT_EQ(MD5(missing).toString(), MD5().toString());
}

}  // namespace
