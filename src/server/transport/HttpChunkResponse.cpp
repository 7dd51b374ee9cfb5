#include "server/transport/HttpChunkResponse.h"

#include "http/HttpHeaders.h"
#include "server/transport/QzUtil.h"

namespace Qz::Network {

bool isHtml(const std::vector<std::string>& headers) {
  return Url::headerContains(headers, "content-type", "text/html");
}

unsigned HttpChunkResponse::ReadData(char* data, unsigned size) {
  if (m_state == State::BeforeBody) {
    const bool chunked = Url::headerContains(m_headers, "transfer-encoding", "chunk");
    m_state = chunked && !isHtml(m_headers) ? State::InUnits : State::Gathering;
  }
  if (m_state == State::Ended) return size;
  m_buffer.append(data, size);
  return m_state == State::Gathering || HandOnWholeUnits() ? size : 0;
}

bool HttpChunkResponse::HandOnWholeUnits() {
  constexpr size_t word = QzUtil::wordSize;
  constexpr size_t usualDelivery = 16 << 10;
  std::string_view rest = m_buffer;
  while (rest.size() >= word) {
    const size_t length = QzUtil::readInt(rest, 0);
    if (length == 0) {
      m_state = State::Ended;
      m_onEnd();
      return true;
    }
    if (length < word || length > largestUnit) return false;
    if (length > rest.size() - word) break;
    if (!m_onUnit(rest.substr(2 * word, length - word))) return false;
    rest.remove_prefix(word + length);
  }
  m_buffer.erase(0, m_buffer.size() - rest.size());
  // Room for the unit that has begun and for the rest of its last delivery, so that it never moves.
  const size_t room = QzUtil::readInt(m_buffer, 0) + usualDelivery + word;
  if (room > m_buffer.capacity()) m_buffer.reserve(room);
  return true;
}

}  // namespace Qz::Network
