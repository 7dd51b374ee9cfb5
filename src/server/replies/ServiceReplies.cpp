#include "foundation/util/TaggedLog.h"
#include "messages/Constants.h"
#include "messages/server/ProtoAudioResp.pb.h"
#include "messages/server/ProtoBillBoardAdsResp.pb.h"
#include "messages/server/ProtoClientLoggingResp.pb.h"
#include "messages/server/ProtoETAResp.pb.h"
#include "messages/server/ProtoTrafficAlertsMovingMapResp.pb.h"
#include "messages/server/ProtoTrafficSummaryResp.pb.h"
#include "server/common/CopyIfPresent.h"
#include "server/replies/CServerResponse.h"
#include "server/replies/GuidanceConversion.h"
#include "server/replies/ReplyHandlers.h"

// Replies about traffic, arrival times, clips, ads, crash logs and tracking.
namespace Qz::Offboard {
namespace {

using namespace Constants;
using namespace Internal;
using namespace protocol;

template <typename Message>
void logDelay(const std::string& where, const Message& message) {
  logReply(message.has_totaldelay()
               ? where + " totalDelay = " + std::to_string(message.totaldelay())
               : where);
}

void Convert(const ProtoTrafficSegment& message, TrafficSegment event) {
  TO_EVENT_IF_PRESENT(Length, length);
  TO_EVENT_IF_PRESENT(PostedSpeed, postedspeed);
  TO_EVENT_IF_PRESENT(Delay, delay);
  TO_EVENT_IF_PRESENT(TravelTime, traveltime);
  TO_EVENT_IF_PRESENT(AvgSpeed, avgspeed);
  TO_EVENT_IF_PRESENT(SlowestSpeed, slowestspeed);
  TO_EVENT_IF_PRESENT(JamTrend, jamtrend);
  TO_EVENT_IF_PRESENT(Time, time);
  TO_EVENT_IF_PRESENT(Name, name);
  for (const std::string& id : message.tmcids()) event.appendTmcIDs(id);
  for (const auto& incident : message.incidents()) ConvertIncident(incident, event.addIncidents());
}

class GetTrafficSummaryResp
    : public MessageResponse<GetTrafficSummary, ProtoTrafficSummaryResp, ACTION_TRAFFIC_SUMMARY> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoTrafficSummaryResp& reply) override {
    GetTrafficSummaryResponse event;
    event.setStatus(reply.status()).setErrorMessage(reply.errormessage());
    const ProtoTrafficSummary& message = reply.trafficsummary();
    TO_EVENT_IF_PRESENT(NumAlerts, numalerts);
    TO_EVENT_IF_PRESENT(TotalDelay, totaldelay);
    TO_EVENT_IF_PRESENT(TimeStamp, timestamp);
    for (const auto& segment : message.trafficsegments())
      Convert(segment, event.addTrafficSegments());
    if (reply.has_trafficsummary())
      logDelay("GetTrafficSummaryResp::HandleGetTrafficSummaryResp ", message);
    SuccessResponse(event);
  }

  void HandleError(QzUrl::ErrorCode) override { SuccessResponse({}); }
};

class GetTrafficAlertsResp
    : public MessageResponse<GetTrafficAlerts, ProtoTrafficAlertsMovingMapResp,
                             ACTION_TRAFFIC_ALERTS_MOVING_MAP> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoTrafficAlertsMovingMapResp& message) override {
    GetTrafficAlertsResponse event;
    event.setRoutePathId(Asked().getRoutePathId());
    TO_EVENT_IF_PRESENT(Status, status);
    TO_EVENT_IF_PRESENT(ErrorMessage, errormessage);
    TO_EVENT_IF_PRESENT(TotalDelay, totaldelay);
    TO_EVENT_IF_PRESENT(IsIncidentAvoidable, isincidentavoidable);
    for (const auto& incident : message.incidents())
      ConvertIncident(incident, event.addIncidents());
    logDelay("GetTrafficAlertsResp::HandleGetTrafficAlertsResp ", message);
    SuccessResponse(event);
  }

  void HandleError(QzUrl::ErrorCode code) override {
    SuccessResponse(GetTrafficAlertsResponse().setStatus(code));
  }
};

class GetETAResp : public MessageResponse<GetEta, ProtoETAResp, ACTION_GET_ETA> {
 public:
  using MessageResponse::MessageResponse;

 private:
  static constexpr Common::TaggedLog log{"GetETAResp"};

  void Answer(const ProtoETAResp& message) override {
    if (message.status() != 0)
      return FailureResponse(Error().setErrorString(message.errormessage()));
    log("HandleResponse Success");
    EtaResponse result;
    Public::EtaResponse times = result.mutableEtaResp();
    times.setRequestId(Asked().getRequestId())
        .setStatus(Public::NAVIGATION_STATUS_CODE_SUCCESS)
        .setStatusString(message.errormessage());
    for (int i = 0; i < message.etaresults_size(); ++i) {
      const ProtoETAResult& eta = message.etaresults(i);
      log("HandleResponse Success StaticEta:" + std::to_string(eta.staticeta()));
      log("HandleResponse Success DynamicEta:" + std::to_string(eta.dynamiceta()));
      Public::EtaResult time = times.addEtaResults();
      time.setDistance(eta.distance())
          .setStaticEta(eta.staticeta())
          .setDynamicEta(eta.dynamiceta());
      if (i < Asked().navCount()) time.setEtaParameters(Asked().getNav(i));
    }
    SuccessResponse(result);
  }

  void HandleError(QzUrl::ErrorCode) override {
    log("HandleError");
    FailureResponse(Error());
  }

  Public::EtaError Error() const {
    return Public::EtaError()
        .setError(Public::NAVIGATION_ERROR_CODE_FAILED)
        .setRequestId(Asked().getRequestId());
  }
};

class GetMissingAudioResp
    : public MessageResponse<GetMissingAudio, ProtoAudioResp, ACTION_GET_MISSING_AUDIO> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoAudioResp& message) override {
    GetMissingAudioResponse result;
    result.setStatus(message.status()).setStatusMessage(message.errormessage());
    if (message.status() == 0)
      for (const auto& clip : message.audiodata()) AudioDataConvert(clip, result.addAudioData());
    SuccessResponse(result);
  }

  void HandleError(QzUrl::ErrorCode code) override {
    SuccessResponse(GetMissingAudioResponse().setStatus(code));
  }
};

void Convert(const ProtoBillBoardAds& from, Public::BillBoardAds ad) {
  ad.setAdsId(from.adsid())
      .setInitialViewTime(from.initialviewtime())
      .setDetailViewTime(from.detailviewtime())
      .setPoiViewTime(from.poiviewtime())
      .setExpirationTime(from.expirationtime())
      .setAdsUrl(from.adsurl());
  if (const ProtoGeoFence& fence = from.geofence(); from.has_geofence())
    ad.setLat(fence.lat()).setLon(fence.lon()).setDistance(fence.distance());
}

class GetBillBoardAdsResp
    : public MessageResponse<GetBillBoardAdsRequest, ProtoBillBoardAdsResp, ACTION_BILLBOARD_ADS> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoBillBoardAdsResp& message) override {
    if (message.status() != 0)
      return FailureResponse(Public::GetBillBoardAdsError()
                                 .setError(Public::BILL_BOARD_ADS_ERROR_CODE_SERVER_ERROR)
                                 .setErrorString(message.errormessage()));
    logReply("GetBillBoardAdsResp, bill boards count is:" +
             std::to_string(message.billboardads_size()));
    Public::GetBillBoardAdsResponse result;
    for (const auto& ad : message.billboardads()) Convert(ad, result.addAds());
    SuccessResponse(result);
  }

  void HandleError(QzUrl::ErrorCode) override {
    FailureResponse(
        Public::GetBillBoardAdsError().setError(Public::BILL_BOARD_ADS_ERROR_CODE_TRANSPORT_ERROR));
  }
};

class CrashLogUploadResp
    : public MessageResponse<CrashLogUploadRequest, ProtoClientLoggingResp, anyPackage> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoClientLoggingResp& message) override {
    CrashLogUploadResponse event;
    if (message.has_status())
      event.setStatus(message.status() == 0 ? CrashLogUploadStatus_Accepted
                                            : CrashLogUploadStatus_Refused);
    TO_EVENT_IF_PRESENT(ErrorMessage, errormessage);
    SuccessResponse(event);
  }

  void HandleError(QzUrl::ErrorCode) override {
    SuccessResponse(CrashLogUploadResponse().setStatus(CrashLogUploadStatus_NoReply));
  }
};

// Without a new policy the old one holds, so a failure is not told.
class GetTrackingPoliciesResp : public CServerResponse<GetTrackingPolicies> {
 public:
  using CServerResponse::CServerResponse;

 private:
  void HandleResponse(std::string_view, std::string_view data) override {
    if (!data.empty()) SuccessResponse(TrackingPolicies().setPolicies(std::string(data)));
  }
  void HandleError(QzUrl::ErrorCode) override {}
};

}  // namespace

ReplyHandlerPtr makeReplyHandler(const Request<GetTrafficSummary>& request) {
  return std::make_shared<GetTrafficSummaryResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<GetTrafficAlerts>& request) {
  return std::make_shared<GetTrafficAlertsResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<GetEta>& request) {
  return std::make_shared<GetETAResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<GetMissingAudio>& request) {
  return std::make_shared<GetMissingAudioResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<GetBillBoardAdsRequest>& request) {
  return std::make_shared<GetBillBoardAdsResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<CrashLogUploadRequest>& request) {
  return std::make_shared<CrashLogUploadResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<GetTrackingPolicies>& request) {
  return std::make_shared<GetTrackingPoliciesResp>(request);
}

}  // namespace Qz::Offboard
