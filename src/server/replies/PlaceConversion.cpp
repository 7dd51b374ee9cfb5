#include "server/replies/PlaceConversion.h"

#include "foundation/util/Util.h"
#include "messages/Constants.h"
#include "messages/conversions/Places.h"
#include "messages/conversions/RouteOptions.h"
#include "messages/conversions/Units.h"
#include "messages/server/ProtoBasePoi.pb.h"
#include "messages/server/ProtoPoiDetail.pb.h"
#include "server/common/CopyIfPresent.h"

namespace Qz::Offboard {
namespace {

using namespace Constants;
using Public::PointOfInterest;

void addAttribute(PointOfInterest& place, const std::string& key, const std::string& value) {
  place.addExtraAttributes().setKey(key).setValue(value);
}

PointOfInterest BizPoiToInterest(const protocol::ProtoBizPoi& message) {
  PointOfInterest event;
  if (message.has_address()) event = Messages::placeOfStop(message.address());
  event.setPhone(message.phonenumber()).setName(message.brand()).setNavigable(message.navigable());
  TO_EVENT_IF_PRESENT(PriceRange, price);
  if (message.has_categoryid()) event.appendCategoryIds(Messages::idOfText(message.categoryid()));
  return event;
}

// What ordinary and sponsored places have in common.
template <typename Poi>
PointOfInterest ratedPlace(const Poi& poi) {
  PointOfInterest place = poi.has_bizpoi() ? BizPoiToInterest(poi.bizpoi()) : PointOfInterest();
  place.setPoiId(poi.poiid())
      .setRating(static_cast<float>(poi.avgrating()))
      .setPopularity(static_cast<float>(poi.popularity()));
  return place;
}

void addRatingSwitch(PointOfInterest& place, bool on) {
  addAttribute(place, POI_ATTR_IS_RATING_ENABLE, on ? POI_ATTR_VALUE_TRUE : POI_ATTR_VALUE_FALSE);
}

template <typename Result>
void AppendExtraInfo(const PointOfInterest& place, Result& result) {
  result.setPoi(place).setHasMenu(false).setHasCoupon(false);
  for (const auto& attribute : place.allExtraAttributes()) {
    if (attribute.getValue() != POI_ATTR_VALUE_TRUE) continue;
    const std::string& key = attribute.getKey();
    if (key == POI_ATTR_HAS_ADS_MENU || key == POI_ATTR_HAS_POI_MENU) result.setHasMenu(true);
    if (key == POI_ATTR_HAS_DEALS) result.setHasCoupon(true);
  }
}

}  // namespace

PointOfInterest BasePoiToInterest(const protocol::ProtoBasePoi& poi) {
  PointOfInterest event = ratedPlace(poi);
  if (poi.has_basepoiextrainfo()) {
    const protocol::ProtoBasePoiExtraInfo& message = poi.basepoiextrainfo();
    for (const auto& extra : message.extraproperties())
      addAttribute(event, extra.key(), extra.value());
    if (message.has_shortmessage())
      addAttribute(event, POI_ATTR_SHORT_MESSAGE, message.shortmessage());
    addAttribute(event, POI_ATTR_RATING_NUMBER, std::to_string(message.ratingnumber()));
    TO_EVENT_IF_PRESENT(Description, message);
    event.setAdID(message.sourceadid());
  }
  addRatingSwitch(event, poi.isratingenable());
  return event;
}

Public::PoiSearchResult searchResultOf(const protocol::ProtoBasePoi& poi) {
  Public::PoiSearchResult result;
  AppendExtraInfo(BasePoiToInterest(poi), result);
  return result;
}

Public::SponsoredResult PoiDetailToInterest(const protocol::ProtoPoiDetail& detail) {
  Public::SponsoredResult result;
  PointOfInterest place = ratedPlace(detail);
  if (detail.has_businesshour()) place.setBusinessHours(detail.businesshour());
  if (detail.has_ad()) {
    const protocol::ProtoAdvertisement& ad = detail.ad();
    int64_t id = 0;
    Common::Util::StrToInt64(ad.sourceadid(), id);
    result.setAdId(id).setAdSource(ad.adsource()).setShortMessage(ad.shortmessage());
    place.setAdID(ad.sourceadid());
    if (!ad.message().empty()) place.setDescription(ad.message());
  }
  for (const auto& extra : detail.extraproperties())
    addAttribute(place, extra.key(), extra.value());
  addAttribute(place, POI_ATTR_RATING_NUMBER, std::to_string(detail.ratingnumber()));
  addRatingSwitch(place, detail.isratingenable());
  AppendExtraInfo(place, result);
  return result;
}

protocol::ProtoBasePoi basePoiOfPlace(const PointOfInterest& place) {
  protocol::ProtoBasePoi poi;
  poi.set_poiid(place.getPoiId());
  poi.set_popularity(Messages::cutToInt(place.getPopularity()));
  poi.set_avgrating(Messages::cutToInt(place.getRating()));
  protocol::ProtoBizPoi& business = *poi.mutable_bizpoi();
  business.set_brand(place.getName());
  business.set_phonenumber(place.getPhone());
  if (place.hasAddress() && place.hasLocation())
    *business.mutable_address() = Messages::stopOfPlace(place);
  return poi;
}

}  // namespace Qz::Offboard
