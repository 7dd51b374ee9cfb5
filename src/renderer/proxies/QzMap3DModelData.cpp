/*
 * Passes the bytes of a complete request to the model, or logs a warning, before the base class
 * wakes whoever is in Wait.
 */
#include "renderer/proxies/QzMap3DModelData.h"

#include "foundation/log/TopicLog.h"

void QzMap3DModelData::SetRequestResult(eQzMapRequestResult result) {
  if (result == eQzMapRequestResult_Complete) {
    fillModel_(GetResource());
  } else {
    QZ_LOG(*Qz::Foundation::Topic::defaultTopic, Warning)
        << "QzMap3DModelData: Model cannot be found and will not be loaded.\nModel name:"
        << LoggedName();
  }
  QzMapResourceData::SetRequestResult(result);
}
