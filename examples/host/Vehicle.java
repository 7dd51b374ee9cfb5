import Qz.DerUvo.Events.Impl.LocationData.Position;
import Qz.DerUvo.Events.Impl.LocationData.ProviderType;
import Qz.DerUvo.Events.Impl.LocationEvents.LocationUpdatedRequest;
import Qz.DerUvo.Events.Impl.NavigationData.RouteSummary;
import Qz.DerUvo.Events.Impl.PointOfInterestData.Location;
import java.util.ArrayDeque;
import java.util.Deque;
import java.util.Timer;
import java.util.TimerTask;

/**
 * A car and its satellite receiver, which sends a fix each second. It drives straight from turn to
 * turn, so it needs a town without bends. Any thread may steer it.
 */
final class Vehicle implements AutoCloseable {
  static final int metresASecond = 14;
  private static final double metresADegree = 111_195;

  private final Host host;
  private final Timer receiver = new Timer("receiver", true);
  private final Deque<Location> way = new ArrayDeque<>();
  private Location place;
  private double heading;

  /** The heading is -1 where it is not known. */
  Vehicle(Host host, Location start, double heading) {
    this.host = host;
    this.heading = heading;
    place = start;
    receiver.scheduleAtFixedRate(
        new TimerTask() {
          @Override
          public void run() {
            sendFix();
          }
        },
        0,
        1000);
  }

  static Location at(double latitude, double longitude) {
    return Location.newBuilder().setLatitude(latitude).setLongitude(longitude).build();
  }

  synchronized void follow(RouteSummary route) {
    way.clear();
    // The first entry is where the route began.
    route.getTurnList().stream().skip(1).forEach(turn -> way.add(turn.getTurnLocation()));
  }

  /** Drives straight on where the route first turns. */
  synchronized void missFirstTurnOf(RouteSummary route) {
    way.clear();
    way.add(between(place, route.getTurn(1).getTurnLocation(), 2));
  }

  @Override
  public void close() {
    receiver.cancel();
  }

  private synchronized void sendFix() {
    double speed = driveASecond();
    Position.Builder fix =
        Position.newBuilder()
            .setLatitude(place.getLatitude())
            .setLongitude(place.getLongitude())
            .setHeading((float) heading)
            .setSpeedInMS((float) speed)
            .setHorAccuracy(5)
            .setTimestamp(System.currentTimeMillis())
            .setValid(true);
    host.send(
        LocationUpdatedRequest.newBuilder()
            .setProvider(ProviderType.ProviderType_7)
            .setLocation(fix));
  }

  /** Gives the metres driven. */
  private double driveASecond() {
    double left = metresASecond;
    while (left > 0 && !way.isEmpty()) {
      Location goal = way.peek();
      double north = goal.getLatitude() - place.getLatitude();
      double east =
          (goal.getLongitude() - place.getLongitude())
              * Math.cos(Math.toRadians(place.getLatitude()));
      double metres = Math.hypot(north, east) * metresADegree;
      if (metres > 1) heading = (Math.toDegrees(Math.atan2(east, north)) + 360) % 360;
      place = metres <= left ? way.remove() : between(place, goal, left / metres);
      left -= Math.min(metres, left);
    }
    return metresASecond - left;
  }

  private static Location between(Location from, Location to, double share) {
    return at(
        from.getLatitude() + share * (to.getLatitude() - from.getLatitude()),
        from.getLongitude() + share * (to.getLongitude() - from.getLongitude()));
  }
}
