/*
 * Checks the bit layout of single horizon messages, the thinning of a message list for a reader
 * that falls behind, and the trace log written from messages. Single messages are filled with
 * Set() and turned into 64 bits by Pack(), while the list test works on raw EHMessageIndi records.
 * The log test depends on an order of calls: the path is set first, then the file is created, then
 * messages are written, and the log is destroyed before its text is read.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "positioning/horizon/MppMessage.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/horizon/QzMppLogWriter.h"
#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/NAVLogWriter.h"
#include "support/TemporaryFolder.h"

namespace CPNL {

namespace {

TEST(MppMessage, PacksFieldsFromTheMostSignificantBit) {
  MppMessage message(MPPMESSAGE_POSITION);
  message.Set(MppField::Offset, 8191).Set(MppField::PathIndex, 2).Set(MppField::Speed, 511);
  // The seventh field, 000010100, comes out as 20 although the test doesn't set it, so a new
  // message already holds that value.
  message.Set(MppField::RelativeHeading, 254).Set(MppField::CyclicCounter, 1);
  // 001 1111111111111 01 000010 00 00000 000010100 0 000 000 111111111 11111110
  EXPECT_EQ(message.Pack(), 0x3FFF42001401FFFEU);

  // Values that don't fit lose their upper bits.
  MppMessage metadata(MPPMESSAGE_METADATA);
  metadata.Set(MppField::MapProvider, -1);
  // The shift leaves the top six bits: the message type 110 and the provider, where -1 keeps only
  // its lowest three bits, 111.
  EXPECT_EQ(metadata.Pack() >> 58, 0b110'111U);
}

TEST(MppMessage, LateReadersKeepTheNewestAndWholeCounters) {
  const auto message = [](int type, int qualifier, uint64_t counter) {
    // The cyclic counter fills bits 16 and 17 from the top, so 46 bits lie below it. The other
    // bits stay 0, which lets the check below read it back with a plain shift.
    return EHMessageIndi{type, qualifier, counter << 46};
  };
  std::vector<EHMessageIndi> list = {
      message(MPPMESSAGE_POSITION, 1, 3), message(MPPMESSAGE_SEGMENT, 1, 2),
      message(MPPMESSAGE_POSITION, 1, 0), message(MPPMESSAGE_SEGMENT, 2, 0),
      message(MPPMESSAGE_METADATA, 2, 1), message(MPPMESSAGE_SEGMENT, 2, 1),
      message(MPPMESSAGE_POSITION, 1, 1),
  };
  MppMessageList::ResetDropped();
  QzMpp::FilterEHMessage(list);
  QzMpp::UpdateEHMessageCycleCount(list);
  std::vector<std::array<int, 3>> left;
  for (const EHMessageIndi& kept : list)
    left.push_back({kept.m_nType, kept.m_nQualifier, static_cast<int>(kept.m_nMessage >> 46)});
  // Only the last of the three positions is left, while every segment and the metadata stay in
  // order. The position's counter changes from 1 to 3, the value of the first position in the
  // list, so the reader finds no gap in the count.
  EXPECT_EQ(left, (std::vector<std::array<int, 3>>{{MPPMESSAGE_SEGMENT, 1, 2},
                                                   {MPPMESSAGE_SEGMENT, 2, 0},
                                                   {MPPMESSAGE_METADATA, 2, 1},
                                                   {MPPMESSAGE_SEGMENT, 2, 1},
                                                   {MPPMESSAGE_POSITION, 1, 3}}));
}

TEST(MppMessage, TraceLogHasItsHeadAndReadableLines) {
  const support::TemporaryFolder folder;
  {
    QzMppLogWriter log;
    // No file is open yet, so this message must not turn up in the text.
    log.Write(MppMessage(MPPMESSAGE_POSITION), "lost");
    NAVLogWriter::GetInstance().SetNavlog_Path(folder.path());
    log.CreateLogFile("trace.xml");
    MppMessage point(MPPMESSAGE_PROFILELONG);
    // The log is expected to show -3350000 for this value: it writes a converted number, not the
    // stored one.
    point.Set(MppField::ProfileType, 2).Set(MppField::Value, 565000000);
    log.Write(point, "");
    log.Write(MppMessage(MPPMESSAGE_PROFILESHORT), "why");
  }
  // Read only after the inner scope has ended, because the closing MPP tag is expected to be
  // there.
  const std::string text = support::readFile(folder.path() + "/MppLog/trace.xml");
  const std::string head =
      "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>"
      "\n<!--  format description\n\t<MPP>\n\t\t<PO  POsition> Message Type,Offset,Cyclic "
      "Counter,Path Index,Position Index,Position Probability,Position Age,Reserved,Position "
      "Confidence,Current Lane,Speed,Relative Heading</PO>\n\t\t<PS  ProfileShort> Message "
      "Type,Offset,Cyclic Counter,Path Index,Profile Type,Control "
      "Point,Retransmission,Update,Accuracy,Distance1,Value0,Value1</PS>\n\t\t<ST  STub> Message "
      "Type,Offset,Cyclic Counter,Path Index,Sub-Path Index,Retransmission,Update,Relative "
      "Probability,FunctionRC,,PartOfCalcRoute,Complex Intersection,Form of Way,Turn "
      "Angle,LastStubAtOffset,Right of Way,NumOfLansInOpp,NumOfLansInDir</ST>\n\t\t<SG  SeGment> "
      "Message Type,Offset,Cyclic Counter,Path Index,Tunnel,Bridge,Build-up "
      "Area,Retransmission,Update,RelativeProbablility,FunctionRC,PartOfCalRoute,"
      "ComplexIntersection,Form of Way,EffSpeedLimit,,EffSpeedLimitType,Reserved,Divided "
      "Road,NumOfLansInOpp,NumOfLansInDir</SG>\n\t\t<PL  ProfileLong> Message Type,Offset,Cyclic "
      "Counter,Path Index,Profile Type,Control Point,Retransmisson,Update,Value</PL>\n\t\t<MD  "
      "MetaData> Message Type,Map Provider,Country Code,Cyclic Counter,Major ProtocalV,Minor "
      "ProtocalSubV,Hardware Version,Driving Side,Region Code,Map Version(YQ),Map "
      "Version(Y),Reserved,Speed Units,Minor ProtocalV</MD>\n\t\t<KMLInfo> "
      "timetag,tickCount,navStatus,mmLat,mmLon,ehLat,ehLon,speed,horizon,mppCount "
      "</KMLInfo>\n\t</MPP>\n-->\n<!--\nAsc:date: ";
  EXPECT_EQ(text.substr(0, head.size()), head);
  // The date and the tick times differ from run to run, so this part is matched by a pattern. It
  // has to match to the end, so nothing may follow the closing tag.
  EXPECT_THAT(text.substr(head.size()),
              testing::MatchesRegex(
                  "[^>]*Asc:0.0000 Start of measurement\n-->\n<MPP>\n"
                  "  <PL TC=\"[0-9]+[.][0-9][0-9][0-9]\">5,0,0,0,2,0,0,0,-3350000</PL>\n"
                  "  <PS TC=\"[0-9.]+\">4,0,0,0,0,0,0,0,3,0,0,0</PS><!-- why -->\n</MPP>"));
}

}  // namespace

}  // namespace CPNL
