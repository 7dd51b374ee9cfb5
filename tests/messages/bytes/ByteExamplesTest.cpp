// Pins field numbers and types of the schemas to what peers and stored files hold: a handful of
// messages of every family beside their bytes.
#include <google/protobuf/message_lite.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "messages/car/CarConnectEvents.pb.h"
#include "messages/car/ConnectorEvents.pb.h"
#include "messages/internal/Navigation.pb.h"
#include "messages/map/map.traffic.pb.h"
#include "messages/map/map.vector.pb.h"
#include "messages/public/NavigationSDKBase/AudioPlayerEvents.pb.h"
#include "messages/public/NavigationSDKBase/LocationEvents.pb.h"
#include "messages/public/NavigationSDKBase/MapDownloadData.pb.h"
#include "messages/public/NavigationSDKBase/MapViewEvents.pb.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.pb.h"
#include "messages/public/NavigationSDKBase/SensorEvents.pb.h"
#include "messages/public/NavigationSDKBase/SystemEvents.pb.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.pb.h"
#include "messages/server/ProtoAudioReq.pb.h"
#include "messages/server/ProtoBillBoardAdsReq.pb.h"
#include "messages/server/ProtoCheckSelectedDeviationReq.pb.h"
#include "messages/server/ProtoDSRReq.pb.h"
#include "messages/server/ProtoDSRResp.pb.h"
#include "messages/server/ProtoPoiDetail.pb.h"
#include "messages/server/ProtoPoiSearchReq.pb.h"
#include "messages/server/ProtoReverseGeocodingReq.pb.h"
#include "messages/server/ProtoSelectionRouteReq.pb.h"
#include "messages/server/ProtoValidateAddressReq.pb.h"
#include "support/Bytes.h"

namespace {

namespace car = Qz::CarConnect::Events::Impl;
namespace core = Qz::Events::Internal::Impl;
namespace host = Qz::DerUvo::Events::Impl;
namespace map = com::quilfex::proto;
namespace server = com::quilfex::framework::protocol;
using support::bytes;

struct Example {
  std::string bytes;
  std::shared_ptr<google::protobuf::MessageLite> message;
};

template <typename Message>
Example example(const std::string& bytes, void (*fill)(Message&)) {
  const auto message = std::make_shared<Message>();
  fill(*message);
  return {bytes, message};
}

std::string hex(const std::string& text) {
  std::string result;
  for (const unsigned char byte : text)
    for (const int digit : {byte >> 4, byte & 15}) result += "0123456789abcdef"[digit];
  return result;
}

void check(const std::vector<Example>& examples) {
  for (const Example& example : examples) {
    const std::string name = example.message->GetTypeName();
    EXPECT_EQ(hex(example.message->SerializePartialAsString()), hex(example.bytes)) << name;
    const std::unique_ptr<google::protobuf::MessageLite> read(example.message->New());
    EXPECT_TRUE(read->ParseFromString(example.bytes)) << name;
    EXPECT_EQ(hex(read->SerializeAsString()), hex(example.bytes)) << name;
  }
}

const std::string minusOne = bytes("ff ff ff ff ff ff ff ff ff 01");
const std::string mainView = bytes("0a 04") + "main";

TEST(ByteExamples, Map) {
  check({
      example<map::VectorMapTile>("", [](auto&) {}),
      example<map::LatLon>(bytes("09 0000000000000000 11 0000000000000000"),
                           [](auto& m) {
                             m.set_lat(0);
                             m.set_lon(0);
                           }),
      example<map::Polyline>(bytes("0a 07 c801 9003 64 c701"),
                             [](auto& m) {
                               for (const int value : {100, 200, 50, -100}) m.add_latlon(value);
                             }),
      example<map::PointFeature>(bytes("3a 01 05 70 01 70 02 78 03"),
                                 [](auto& m) {
                                   m.add_rdnameori(5);
                                   m.add_pfeatureid(1);
                                   m.add_pfeatureid(2);
                                   m.set_featureid(3);
                                 }),
      example<map::ServiceStatus>(bytes("50") + minusOne, [](auto& m) { m.set_status(-1); }),
      example<map::map::TrafficIncident>(
          bytes("18") + minusOne,
          [](auto& m) { m.set_incident_severity(map::map::Severity_BlockRouting); }),
  });
}

TEST(ByteExamples, Navigation) {
  check({
      example<host::RoutePlanResponse>(bytes("20 00"), [](auto& m) { m.set_requestid(0); }),
      example<host::NavigateUsingRouteRequest>(bytes("20 01"),
                                               [](auto& m) { m.set_acceptnewroute(true); }),
      example<host::NavigateUsingRouteResponse>(bytes("18 07"),
                                                [](auto& m) { m.set_requestid(7); }),
      example<host::StartNavigationResponse>(bytes("20 07"), [](auto& m) { m.set_requestid(7); }),
      example<host::CheckForBetterRouteRequest>(bytes("08 01 08 02 08 03"),
                                                [](auto& m) {
                                                  for (const unsigned segment : {1, 2, 3})
                                                    m.add_segmentstoavoid(segment);
                                                }),
      example<host::Guidance>(bytes("0a 00"), [](auto& m) { m.set_ttsstring(""); }),
      example<host::NavigationStatus>(bytes("35 00004842 50 3c"),
                                      [](auto& m) {
                                        m.set_currentspeedlimit(50);
                                        m.set_timetogoinseconds(60);
                                      }),
      example<host::VehiclePosition>(bytes("30") + minusOne, [](auto& m) { m.set_time(-1); }),
      example<core::SegmentAudio>(bytes("1a 02 10 01 22 02 10 02 2a 02 10 03 32 02 10 04"),
                                  [](auto& m) {
                                    m.add_data()->set_audioid(1);
                                    m.add_actiondata()->set_audioid(2);
                                    m.add_prepdata()->set_audioid(3);
                                    m.add_infodata()->set_audioid(4);
                                  }),
  });
}

TEST(ByteExamples, MapView) {
  check({
      example<host::MapViewOpenRequest>(bytes("18 0a"), [](auto& m) { m.set_x(10); }),
      example<host::MapViewResizeRequest>(bytes("10 0a"), [](auto& m) { m.set_x(10); }),
      example<host::MapViewSetPropertiesRequest>(bytes("75 00004041 a0 01 01"),
                                                 [](auto& m) {
                                                   m.set_zoomlevel(12);
                                                   m.set_enablecoarseanimation(true);
                                                 }),
      example<host::MapViewZoomInRequest>(mainView, [](auto& m) { m.set_viewname("main"); }),
      example<host::MapViewFollowVehicleRequest>(mainView + bytes("15 cdcccc3d"),
                                                 [](auto& m) {
                                                   m.set_viewname("main");
                                                   m.set_margin(0.1f);
                                                 }),
      example<host::MapViewLookAtViewpointRequest>(bytes("19 0000000000805640"),
                                                   [](auto& m) { m.set_heading(90); }),
      example<host::MapViewLookAtRegionRequest>(bytes("28 01 35 00004041"),
                                                [](auto& m) {
                                                  m.set_preferhighzoom(true);
                                                  m.set_preferredzoomlevel(12);
                                                }),
      example<host::MapViewLookAtRoutesRequest>(bytes("12 01 61 12 01 62"),
                                                [](auto& m) {
                                                  m.add_routenames("a");
                                                  m.add_routenames("b");
                                                }),
      example<host::MapViewEnableTurnArrowsRequest>(
          mainView + bytes("12 0a") + "r1Selected" + bytes("18 03 18") + minusOne,
          [](auto& m) {
            m.set_viewname("main");
            m.set_routename("r1Selected");
            m.add_segmentindexes(3);
            m.add_segmentindexes(-1);
          }),
      example<host::MapViewLoadAssetRequest>(mainView + bytes("12 03") + "pin" + bytes("22 10") +
                                                 std::string(16, '\0') +
                                                 bytes("2d 00000040 35 00000040"),
                                             [](auto& m) {
                                               m.set_viewname("main");
                                               m.set_assetname("pin");
                                               m.set_assetdata(std::string(16, '\0'));
                                               m.set_imagewidth(2);
                                               m.set_imageheight(2);
                                             }),
      example<host::MapViewUpdateAnnotationRequest>(
          bytes("3a 04") + "flag" + bytes("6d 0000003f 80 01 05"),
          [](auto& m) {
            m.set_assetname("flag");
            m.set_pivotx(0.5f);
            m.set_type(static_cast<host::AnnotationType>(5));
          }),
      example<host::MapViewAddAnnotationRequest>(
          bytes("3a 04") + "flag" + bytes("7d 0000003f 90 01 05"),
          [](auto& m) {
            m.set_assetname("flag");
            m.set_pivotx(0.5f);
            m.set_type(static_cast<host::AnnotationType>(5));
          }),
      example<host::MapViewOperateAnnotationsRequest>(
          mainView + bytes("1a 01 61 1a 01 62 20 04"),
          [](auto& m) {
            m.set_viewname("main");
            m.add_annotationnames("a");
            m.add_annotationnames("b");
            m.set_operation(static_cast<host::AnnotationOperation>(4));
          }),
  });
}

TEST(ByteExamples, Platform) {
  check({
      example<host::DayNightModeStatusResponse>(
          bytes("08 02"), [](auto& m) { m.set_mode(static_cast<host::DayNightMode>(2)); }),
      example<host::Feature>(bytes("0a 09") + "FE_HYBRID" + bytes("10 02"),
                             [](auto& m) {
                               m.set_name("FE_HYBRID");
                               m.set_status(host::FeatureStatus_Available);
                             }),
      example<host::DownloadableMapRegion>(bytes("18") + minusOne + bytes("35 0000003f"),
                                           [](auto& m) {
                                             m.set_regionsizeinbytes(-1);
                                             m.set_percentdownloaded(0.5f);
                                           }),
      example<host::Position>(bytes("48 00"), [](auto& m) { m.set_valid(false); }),
      example<host::LocationUpdatedRequest>(
          bytes("10 01"), [](auto& m) { m.set_provider(static_cast<host::ProviderType>(1)); }),
      example<host::StartAccelerometerUpdate>(bytes("08 01 10 c8 01"),
                                              [](auto& m) {
                                                m.set_listenerid(1);
                                                m.set_frequency(200);
                                              }),
      example<host::AccelerometerUpdateRequest>(bytes("12 00"), [](auto& m) { m.mutable_data(); }),
      example<host::OnPlayerStateChangeRequest>(
          bytes("08 02"), [](auto& m) { m.set_state(static_cast<host::AudioPlayState>(2)); }),
      example<host::PlayAudio>(bytes("12 03 00 01 02"),
                               [](auto& m) { m.set_bytestream(bytes("00 01 02")); }),
      example<host::RegisterNetworkStatusUpdate>(bytes("08 00"),
                                                 [](auto& m) { m.set_registerforupdates(false); }),
  });
}

TEST(ByteExamples, Car) {
  check({
      example<car::PacketReceived>(bytes("0a 11 0a 01 61 12 01 00 20 fdffffffffffffffff01"),
                                   [](auto& m) {
                                     m.mutable_packet()->set_eventname("a");
                                     m.mutable_packet()->set_eventdata(std::string(1, '\0'));
                                     m.mutable_packet()->set_seenbyflag(-3);
                                   }),
      example<car::ConnectionStateChanged>(bytes("08") + minusOne + bytes("1a 00 30 06"),
                                           [](auto& m) {
                                             m.set_timestamp(-1);
                                             m.mutable_peerdeviceinfo();
                                             m.set_projectionstate(
                                                 static_cast<car::ProjectionState>(6));
                                           }),
      example<car::PeerDeviceInfo>(bytes("1a 01 61 2a 01 62 32 01 63"),
                                   [](auto& m) {
                                     m.set_peerdevicetype("a");
                                     m.set_peerdeviceid("b");
                                     m.set_peerdevicedescription("c");
                                   }),
      example<car::CarConnectError>(
          bytes("10 00"),
          [](auto& m) { m.set_errorcode(static_cast<car::CarConnectErrorCode>(0)); }),
  });
}

TEST(ByteExamples, ServerRoutesAndAudio) {
  check({
      example<server::ProtoCheckSelectedDeviationReq>(bytes("38 00"),
                                                      [](auto& m) { m.set_getspt(false); }),
      example<server::ProtoSelectionRouteReq>(bytes("12 00 28 01"),
                                              [](auto& m) {
                                                m.mutable_dest();
                                                m.set_routetype(1);
                                              }),
      example<server::ProtoAudioReq>(bytes("0a 06 08 00 10 f1a204 0a 06 08 00 10 f2a204"),
                                     [](auto& m) {
                                       for (const int id : {70001, 70002}) {
                                         auto* clip = m.add_missingaudio();
                                         clip->set_type(0);
                                         clip->set_id(id);
                                       }
                                     }),
      example<server::ProtoBillBoardAdsReq>(
          bytes("08 f9ffffffffffffffff01 12 01 73 1a 10 08 f0f0e401 10 98ec95faffffffffff01"),
          [](auto& m) {
            m.set_routeid(-7);
            m.set_navsessionid("s");
            m.add_points()->set_lat(3750000);
            m.mutable_points(0)->set_lon(-12225000);
          }),
  });
}

TEST(ByteExamples, ServerSearch) {
  check({
      example<server::ProtoValidateAddressReq>(bytes("4a 01 74 52 01 74 62 01 61"),
                                               [](auto& m) {
                                                 m.set_addrsearchid("t");
                                                 m.set_transactionid("t");
                                                 m.set_addressline("a");
                                               }),
      example<server::ProtoReverseGeocodingReq>(bytes("08 f0f0e401 10 98ec95faffffffffff01"),
                                                [](auto& m) {
                                                  m.set_latitude(3750000);
                                                  m.set_longitude(-12225000);
                                                }),
      example<server::ProtoPoiSearchReq>(
          bytes("0a 01 71 10") + minusOne +
              bytes("18 05 20 01 30 00 38 c801 40 00 48 be38 50 00 60 01 6a 00"),
          [](auto& m) {
            m.set_searchstring("q");
            m.set_categoryid(-1);
            m.set_searchtype(5);
            m.set_searchfromtype(1);
            m.set_pagenumber(0);
            m.set_maxresult(200);
            m.set_ismostpopular(false);
            m.set_distanceunit(7230);
            m.set_radiusinmeter(0);
            m.set_sponsorlistingnumber(1);
            m.set_transactionid("");
          }),
      example<server::ProtoPoiDetail>(bytes("08 01 a2 01 03 0a 01 6b"),
                                      [](auto& m) {
                                        m.set_poiid(1);
                                        m.add_extraproperties()->set_key("k");
                                      }),
      example<server::ProtoCoupon>(bytes("31 0000000000000440"),
                                   [](auto& m) { m.set_urlppe(2.5); }),
  });
}

TEST(ByteExamples, ServerSpeech) {
  check({
      example<server::ProtoDSRReq>(bytes("1a 0b 0a 09") + "END_AUDIO",
                                   [](auto& m) { m.mutable_signal()->set_signal("END_AUDIO"); }),
      example<server::ProtoDSRReq>(bytes("08 0b 10 03 1a 11 0a 0f") + "INIT_RECOGNIZER",
                                   [](auto& m) {
                                     m.set_rectype(11);
                                     m.set_audioformat(3);
                                     m.mutable_signal()->set_signal("INIT_RECOGNIZER");
                                   }),
      example<server::ProtoDSRResp>(bytes("08 c8 01 2a 10 1a 0e 08 07 3a 0a 0a 08") + "map home",
                                    [](auto& m) {
                                      m.set_status(200);
                                      auto* parse = m.add_results()->add_parses();
                                      parse->set_parsetype(server::ProtoParse::TYPE_COMMAND);
                                      parse->mutable_commandparse()->set_command("map home");
                                    }),
      example<server::ProtoDSRResult>(bytes("09 000000000000e03f"),
                                      [](auto& m) { m.set_confidence(0.5); }),
  });
}

}  // namespace
