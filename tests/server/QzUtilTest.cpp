#include <gmock/gmock.h>

#include <deque>
#include <sstream>

#include "messages/server/ProtoGpsList.pb.h"
#include "messages/server/ProtoStop.pb.h"
#include "server/transport/QzUtil.h"
#include "server/transport/RunObject.h"
#include "support/Bytes.h"
#include "support/LogLines.h"

namespace {

using support::bytes;

TEST(QzUtil, WordsAreLittleEndianAndStayWithinTheirBytes) {
  std::deque<char> queue{'\xff', '\x02'};
  QzUtil::writeInt(queue, 341, 1);
  EXPECT_EQ(std::string(queue.begin(), queue.end()), bytes("ff 55010000 02"));
  EXPECT_EQ(QzUtil::readInt(queue, 1), 341u);
  EXPECT_EQ(QzUtil::readInt(queue, 0, 2), 0x55ffu);
  EXPECT_EQ(QzUtil::readInt(queue, 3), 0u);
}

TEST(QzUtil, AStreamGivesItsTextOnce) {
  const auto stream = std::make_shared<std::stringstream>("longer than the new one");
  QzUtil::StringToStream(bytes("61 00 20"), *stream);
  std::string text;
  EXPECT_TRUE(QzUtil::IostreamToString(stream, text));
  EXPECT_FALSE(QzUtil::IostreamToString(nullptr, text));
  EXPECT_EQ(text, bytes("61 00 20"));
  EXPECT_TRUE(QzUtil::IostreamToString(stream, text));
  EXPECT_EQ(text, "");
}

TEST(QzUtil, ADebugLineEndsWithTheTime) {
  testing::internal::CaptureStdout();
  QzUtil::debug({"a", "b"});
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::MatchesRegex("ab --- .Time. - [0-9]{10}\n"));
  support::LogLines log;
  QzUtil::debug(Qz::Foundation::Logger_Priority::Error, {"a", "b"});
  EXPECT_EQ(log.count("ab --- [Time] - "), 1);
}

TEST(QzUtil, TheMadeUpFixesStandAtTheFirstPlace) {
  Qz::protocol::ProtoGpsList list;
  QzUtil::SetGPSList(list);
  ASSERT_EQ(list.gpsfix_size(), 3);
  Qz::protocol::ProtoStop stop;
  for (const int kind : {1, 0, 3}) QzUtil::SetStop(stop, kind);
  EXPECT_EQ(stop.lat(), list.gpsfix(2).latitude());
  QzUtil::SetStop(stop, 2);
  EXPECT_NE(stop.lat(), list.gpsfix(2).latitude());
}

TEST(Datagram, IsTheDataOfItsPackagesAlone) {
  Qz::Proxies::CServerRequest request;
  request.m_packageList = {{"GPS_COLLECTION", "ab"}, {"empty", ""}, {"more", "c"}};
  EXPECT_EQ(Qz::Network::RunObject::BuildUDPRequest(request), "abc");
}

}  // namespace
