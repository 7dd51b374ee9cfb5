#include <gmock/gmock.h>

#include <string>

#include "hybrid/TimedHandler.h"
#include "support/QuickClock.h"

namespace {

using namespace Qz::Hybrid;
using Internal::Reroute;

// "S" and "D" are a piece of a route from the server and the device, "s" and "d" their errors; "t"
// is the time-out and "c" a cancel. What is heard has "?" where the device is asked.
TEST(TimedHandler, HearsTheWinnerToItsEndOrElseTheSecondError) {
  const std::string cases[][2] = {
      {"SStS", "SSS"}, {"Sst", "Ss"},    {"stDD", "?DD"},  {"sd", "?d"},    {"tds", "?s"},
      {"tdSS", "?SS"}, {"tSDdS", "?SS"}, {"tDSsD", "?DD"}, {"tDdS", "?Dd"}, {"sDDdD", "?DDd"},
      {"sSsD", "?D"},  {"cstS", ""},     {"tDcD", "?D"},
  };
  support::QuickClock& clock = support::QuickClock::get();
  constexpr uint32_t timeoutMs = 700;
  for (const auto& [steps, expected] : cases) {
    std::string heard;
    Request<Reroute> server, device;
    const auto handler = std::make_shared<HybridRerouteHandler>(
        Request<Reroute>{
            {},
            [&](auto& piece) { heard += piece->getStatusMessage(); },
            [&](auto& error, auto&) { heard += error->getNavError().getErrorString(); }},
        [&](const Request<Reroute>& asked) {
          heard += '?';
          device = asked;
        });
    handler->start([&](const Request<Reroute>& asked) { server = asked; },
                   Qz::Foundation::FoundationFactory::GetTaskManagerObj().get(), timeoutMs);

    for (const char step : steps) {
      const std::string name(1, step);
      Internal::NavigationDeviationError error;
      error.mutableNavError().setErrorString(name);
      const Request<Reroute>& source = step == 'S' || step == 's' ? server : device;
      if (step == 't') clock.pass(timeoutMs);
      if (step == 'c') handler->cancel();
      if (step == 's' || step == 'd') source.fail(error);
      if (step == 'S' || step == 'D')
        source.succeed(Internal::NavigationResponse().setStatusMessage(name));
    }
    EXPECT_EQ(heard, expected) << steps;
  }
}

}  // namespace
