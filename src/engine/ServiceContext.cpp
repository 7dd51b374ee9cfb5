#include "engine/ServiceContext.h"

namespace micro {

OrvikReader* ServiceContext::GetOrvikReader() {
  for (auto& [reader, isBusy] : isBusy_) {
    if (isBusy) continue;
    isBusy = true;
    ++borrowed_;
    return reader;
  }
  return nullptr;
}

bool ServiceContext::ReleaseOrvikReader(OrvikReader* reader) {
  --borrowed_;
  const auto prepared = isBusy_.find(reader);
  if (prepared == isBusy_.end()) return false;
  prepared->second = false;
  return true;
}

int ServiceContext::CollectAllFreeOrvikReaders(std::vector<OrvikReader*>& readers) {
  readers.clear();
  for (const auto& [reader, isBusy] : isBusy_)
    if (!isBusy) readers.push_back(reader);
  for (OrvikReader* const reader : readers) isBusy_.erase(reader);
  return static_cast<int>(readers.size());
}

}  // namespace micro
