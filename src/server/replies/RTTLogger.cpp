#include "server/replies/RTTLogger.h"

namespace Qz::Offboard {

using namespace DerUvo::Events;

RTTLogger::RTTLogger() : MisLogRecorder(MISLogType_ServerRoundTrip, MISLogPriority_3) {}

void RTTLogger::StartAction(const std::string& action, size_t size) {
  RecordMISLog(MISLogAttr_ServerAction, action);
  RecordMISLog(MISLogAttr_RequestSize, size);
  startInMs_ = Common::Util::GetTimestampInMs();
  action_ = action;
}

void RTTLogger::EndAction(size_t size) {
  RecordMISLog(MISLogAttr_ReplySize, size);
  RecordMISLog(MISLogAttr_RoundTripTime, Common::Util::GetTimestampInMs() - startInMs_);
  action_.clear();
}

}  // namespace Qz::Offboard
