#pragma once

namespace Qz::DerUvo::Events {
class PointOfInterest;
class VehiclePosition;
}  // namespace Qz::DerUvo::Events

namespace com::quilfex::framework::protocol {
class ProtoGpsFix;
class ProtoStop;
}  // namespace com::quilfex::framework::protocol

// Places and fixes between the host's records and the servers' messages. Pure functions; the
// caller includes the headers of the messages that it uses.
namespace Qz::Messages {

// A place as an origin or an anchor of a search.
com::quilfex::framework::protocol::ProtoStop stopOfPlace(
    const DerUvo::Events::PointOfInterest& place);

// A place as a destination, whose type the host gives beside it.
com::quilfex::framework::protocol::ProtoStop destinationOfPlace(
    const DerUvo::Events::PointOfInterest& place, int destinationType);

// A place of a reply. It always has a location and an address, empty where the stop is.
DerUvo::Events::PointOfInterest placeOfStop(
    const com::quilfex::framework::protocol::ProtoStop& stop);

com::quilfex::framework::protocol::ProtoGpsFix gpsFixOfPosition(
    const DerUvo::Events::VehiclePosition& position);

}  // namespace Qz::Messages
