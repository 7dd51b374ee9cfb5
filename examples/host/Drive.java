import Qz.DerUvo.Events.Impl.PointOfInterestData.Address;
import Qz.DerUvo.Events.Impl.PointOfInterestData.Location;
import Qz.DerUvo.Events.Impl.PointOfInterestData.PointOfInterest;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.HashMap;
import java.util.List;
import java.util.Map;
import java.util.Set;

/**
 * Runs one trip. Arguments: the build folder, an empty folder for the SDK, the folder for what the
 * trip leaves, and the options of scripts/drive.
 */
final class Drive {
  /** On Main Street in town.txt. */
  static final Location startInTown = Vehicle.at(37.39685, -121.9981);

  private static final String usage =
      "usage: scripts/drive [--data FOLDER --from LAT,LON --to TEXT|LAT,LON [--speed M/S]]";
  private static final String point = "-?\\d+(\\.\\d+)?, ?-?\\d+(\\.\\d+)?";

  public static void main(String[] arguments) {
    Build build = new Build(Path.of(arguments[0]).toAbsolutePath());
    Path folder = Path.of(arguments[1]).toAbsolutePath();
    Path output = Path.of(arguments[2]);
    List<String> words = List.of(arguments).subList(3, arguments.length);
    try {
      if (words.isEmpty()) throughTown(build, folder, output);
      else onRegion(build, folder, output, options(words));
    } catch (Exception failure) {
      Words.say("FAILED", failure.getMessage());
      failure.printStackTrace();
      System.exit(1);
    }
  }

  static Trip startInTown(Build build, Path folder, Path output) throws Exception {
    return new Trip(build, build.town(), folder, output, startInTown, 90);
  }

  /** With the fixes of a driver who misses the first turn. */
  static Trip throughTown(Build build, Path folder, Path output) throws Exception {
    Trip trip = startInTown(build, folder, output);
    find(trip, "120 Garden Street", whereAmI(trip, startInTown));
    PointOfInterest cafe = find(trip, "cafe", null);
    trip.drive(trip.plan(cafe), trip.vehicle::missFirstTurnOf);
    if (trip.reroutes.isEmpty()) throw new IllegalStateException("there was no reroute");
    trip.stop();
    return trip;
  }

  /** A host is not told the route's shape, so here the SDK moves the vehicle itself. */
  private static void onRegion(Build build, Path folder, Path output, Map<String, String> options)
      throws Exception {
    Path region = Path.of(options.get("--data"));
    if (Files.isDirectory(region.resolve("microdata"))) region = region.resolve("microdata");
    Location start = pointOf(options.get("--from"));
    Trip trip = new Trip(build, region, folder, output, start, -1);
    var route = trip.plan(find(trip, options.get("--to"), whereAmI(trip, start)));
    trip.simulate(Integer.parseInt(options.get("--speed")));
    trip.drive(route, started -> {});
    trip.stop();
  }

  private static Address whereAmI(Trip trip, Location place) throws InterruptedException {
    PointOfInterest here = trip.search.addressAt(place);
    Words.say("here", Words.of(here));
    return here.getAddress();
  }

  /** A point, an address if it begins with a house number or names its city, or else a place. */
  private static PointOfInterest find(Trip trip, String text, Address here)
      throws InterruptedException {
    if (text.matches(point)) return PointOfInterest.newBuilder().setLocation(pointOf(text)).build();
    boolean isAddress = text.matches("\\d+ .*|.*,.*");
    PointOfInterest found = isAddress ? trip.search.address(text, here) : trip.search.place(text);
    Words.say(isAddress ? "address" : "place", "\"" + text + "\" is " + Words.of(found));
    return found;
  }

  private static Location pointOf(String text) {
    String[] degrees = text.split(",");
    return Vehicle.at(Double.parseDouble(degrees[0]), Double.parseDouble(degrees[1]));
  }

  private static Map<String, String> options(List<String> words) {
    Map<String, String> options = new HashMap<>(Map.of("--speed", "" + Vehicle.metresASecond));
    for (int i = 0; i + 1 < words.size(); i += 2) options.put(words.get(i), words.get(i + 1));
    if (words.size() % 2 != 0
        || !options.keySet().equals(Set.of("--data", "--from", "--to", "--speed"))
        || !options.get("--from").matches(point)
        || !options.get("--speed").matches("[1-9]\\d?")) throw new IllegalArgumentException(usage);
    return options;
  }
}
