#include "server/transport/QzUtil.h"

#include <iostream>
#include <iterator>
#include <sstream>

#include "foundation/Factory.h"
#include "foundation/util/Util.h"
#include "messages/server/ProtoGpsList.pb.h"
#include "messages/server/ProtoStop.pb.h"

namespace {

using Qz::Common::Util;

struct TestPlace {
  const char* label;
  int32_t latitude, longitude;  // in 1e-5 degree
};
constexpr TestPlace testPlaces[] = {{"Origin", 3'777'490, -12'241'940},
                                    {"Destination", 3'778'390, -12'241'940}};

std::string debugLine(QzUtil::Texts texts) {
  std::string line;
  for (const std::string_view text : texts) line += text;
  return line + " --- [Time] - " + std::to_string(Util::GetTimestamp());
}

}  // namespace

void QzUtil::StringToStream(const std::string& text, std::stringstream& stream) {
  stream.clear();
  stream.str(text);
}

bool QzUtil::IostreamToString(const std::shared_ptr<std::iostream>& stream, std::string& out) {
  if (stream) out.assign(std::istreambuf_iterator<char>(*stream), {});
  return stream != nullptr;
}

int64_t QzUtil::getTimeTicket() { return Util::GetTimeTicket(); }

void QzUtil::debug(Qz::Foundation::Logger_Priority priority, Texts texts) {
  Qz::Foundation::FoundationFactory::GetLoggerObj()->Log(priority, debugLine(texts),
                                                         Qz::Foundation::Logger_Console);
}

void QzUtil::debug(Texts texts) { std::cout << debugLine(texts) << '\n' << std::flush; }

void QzUtil::SetGPSList(Qz::protocol::ProtoGpsList& list) {
  for (int i = 0; i < 3; ++i) {
    Qz::protocol::ProtoGpsFix& fix = *list.add_gpsfix();
    fix.set_latitude(testPlaces[0].latitude);
    fix.set_lontitude(testPlaces[0].longitude);
  }
}

void QzUtil::SetStop(Qz::protocol::ProtoStop& stop, int kind) {
  if (kind != 1 && kind != 2) return;
  const TestPlace& place = testPlaces[kind - 1];
  stop.set_label(place.label);
  stop.set_lat(place.latitude);
  stop.set_lon(place.longitude);
}
