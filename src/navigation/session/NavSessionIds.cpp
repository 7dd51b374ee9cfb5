#include "navigation/session/NavSessionIds.h"

#include <algorithm>

#include "navigation/session/ServiceLog.h"

namespace Qz::Navigation {

void NavSessionIds::AddNavSessionId(const std::string& id) {
  if (id != none && std::ranges::count(m_navSessionIds, id) == 0) m_navSessionIds.push_back(id);
}

void NavSessionIds::ClearNavSessionId() const {
  if (m_navSessionIds.empty()) return;
  Events::Internal::ClearNavSessionIdRequest request;
  for (const std::string& id : m_navSessionIds) request.appendNavSessionIds(id);
  broadcast(request);
}

void NavSessionIds::handle(const Events::Internal::ClearNavSessionIdResponse& answer) {
  for (int i = 0; i < answer.navSessionIdsCount(); ++i)
    if (const std::string& id = answer.getNavSessionIds(i); std::erase(m_navSessionIds, id) == 0)
      ServiceLog::debug("handle Internal::ClearNavSessionIdResponse, session id not exist! ", id);
}

}  // namespace Qz::Navigation
