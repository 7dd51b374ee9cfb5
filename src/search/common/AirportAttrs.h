#pragma once

#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrAirport.h"
#include "mapdb/attributes/AttrBrandName.h"
#include "search/common/FeatureAttr.h"

namespace micro {

// What every search for airports reads of them.
struct AirportAttrs {
  static constexpr const char* type = Symbol::RECORD_TYPE_AIRPORT;

  explicit AirportAttrs(OrvikReader& reader)
      : code(reader, type, Symbol::ATTRNAME_AIRPORT_CODE),
        name(reader, type, Symbol::ATTRNAME_AIRPORT_NAME),
        point(reader, type, Symbol::ATTRNAME_AIRPORT_POINT),
        admin(reader, type, Symbol::ATTRNAME_ADMIN_INFO) {
    if (!admin.exists()) admin = {reader, type, Symbol::ATTRNAME_ADMIN};  // maps differ in this
  }

  bool exist() const { return code.exists() && name.exists() && point.exists() && admin.exists(); }
  std::string codeOf(const FeatureId& airport) const {
    const Db::AttrAirport* const value = code(airport);
    return value && value->GetName() ? value->GetName() : "";
  }

  FeatureAttr<Db::AttrAirport> code;
  FeatureAttr<Db::AttrBrandName> name;
  FeatureAttr<Db::AttrPoint> point;
  FeatureAttr<Db::AttrAdminArea> admin;
};

}  // namespace micro
