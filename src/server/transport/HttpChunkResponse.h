#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "http/QzUrl.h"

namespace Qz::Network {

// Cuts one streamed reply into its units while it arrives. A unit is a length, a word that means
// nothing and packages; a length of 0 ends the reply. A reply that does not come in HTTP's chunks
// has no units and is only gathered. For the thread of its transfer.
class HttpChunkResponse : public ReadHttpChunkListener {
 public:
  static constexpr size_t largestUnit = 64 << 20;

  // Takes the packages of a unit; false ends the transfer, as an impossible length does.
  using OnUnit = std::function<bool(std::string_view packages)>;

  HttpChunkResponse(OnUnit onUnit, std::function<void()> onEnd)
      : m_onUnit(std::move(onUnit)), m_onEnd(std::move(onEnd)) {}

  unsigned ReadData(char* data, unsigned size) override;

  bool HasUnits() const { return m_state == State::InUnits || m_state == State::Ended; }
  // Of a reply without units.
  std::string_view WholeBody() const { return m_buffer; }

  std::vector<std::string> m_headers;  // for the transfer to fill

 private:
  enum class State { BeforeBody, Gathering, InUnits, Ended };

  bool HandOnWholeUnits();

  const OnUnit m_onUnit;
  const std::function<void()> m_onEnd;
  State m_state = State::BeforeBody;
  std::string m_buffer;
};

// Such as the log-in page of a public network, which comes with status 200.
bool isHtml(const std::vector<std::string>& headers);

}  // namespace Qz::Network
