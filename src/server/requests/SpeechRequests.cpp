#include "messages/server/ProtoDSRReq.pb.h"
#include "server/OffboardDataReformatter.h"
#include "server/requests/Positions.h"

namespace Qz::Offboard {
namespace {

using Internal::DsrInitializeRecognitionEngine;

protocol::ProtoDSRReq Convert(const DsrInitializeRecognitionEngine& event) {
  constexpr int32_t serverTypes[] = {5, 6, 11, 9, 10};  // by RecType
  protocol::ProtoDSRReq message;
  message.set_rectype(serverTypes[event.getRecType()]);
  message.set_audioformat(event.getAudioFormat());
  return message;
}

Proxies::GpsListPtr standingAt(const Public::Location& location) {
  auto list = std::make_shared<protocol::ProtoGpsList>();
  protocol::ProtoGpsFix& fix = *list->add_gpsfix();
  fix.set_latitude(latitudeOf(location));
  fix.set_lontitude(longitudeOf(location));
  fix.set_timetag(Common::Util::GetTimestamp());
  fix.set_speed(0);
  fix.set_heading(0);
  fix.set_errorsize(100);
  return list;
}

}  // namespace

ReplyHandlerPtr OffboardDataReformatter::ExchangeDsrResponse(ReplyHandlerPtr next) {
  const std::lock_guard guard(m_stateLock);
  return std::exchange(m_dsrResponse, std::move(next));
}

// The handler goes last: a new start that finds none must find the upload gone too.
void OffboardDataReformatter::ClearDsrConnect() {
  m_offboardRequest.CancelDsrRequest();
  ExchangeDsrResponse(nullptr);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<DsrInitializeRecognitionEngine>& request) {
  logSpeech("OffboardDataReformatter :: initialize recognition engine");
  // Once the former is cancelled, no callback of it can clear the new one.
  if (const auto former = ExchangeDsrResponse(nullptr)) former->Cancel();
  const ReplyHandlerPtr handler = makeReplyHandler(request);
  ExchangeDsrResponse(handler);
  m_offboardRequest.StartDsrRequest(GetUrlByKey(Constants::SERVICE_DSR), Convert(request.event),
                                    standingAt(request.event.getLocation()), handler);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Internal::AddEncodedAudio>& request) {
  if (request.event.getAudioData().empty())
    return logSpeech("OffboardDataReformatter :: something wrong and try to send empty audio data");
  m_offboardRequest.SendDsrAudio(request.event.getAudioData());
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<Internal::EndOfSpeech>&) {
  logSpeech("OffboardDataReformatter :: end audio signal");
  m_offboardRequest.SendDsrEndOfAudio();
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<Public::DsrCancelRequest>&) {
  logSpeech("OffboardDataReformatter :: cancel request signal");
  const ReplyHandlerPtr handler = ExchangeDsrResponse(nullptr);
  if (!handler) return;
  handler->Cancel();
  logSpeech("OffboardDataReformatter :: cancel request signal sent");
  m_offboardRequest.SendDsrCancel();
}

}  // namespace Qz::Offboard
