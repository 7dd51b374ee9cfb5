import Qz.DerUvo.Events.Impl.NavigationData.RouteSummary;
import Qz.DerUvo.Events.Impl.NavigationData.RouteTurn;
import Qz.DerUvo.Events.Impl.PointOfInterestData.Address;
import Qz.DerUvo.Events.Impl.PointOfInterestData.PointOfInterest;
import java.util.Locale;
import java.util.stream.Collectors;
import java.util.stream.Stream;

/** What the host prints. */
final class Words {
  static void say(String step, String text) {
    System.out.printf("%-9s %s%n", step, text);
  }

  static String of(PointOfInterest place) {
    Address address = place.getAddress();
    String street = (address.getDoorNumber() + " " + address.getStreetName()).strip();
    String point =
        String.format(
            Locale.ROOT,
            "(%.5f, %.5f)",
            place.getLocation().getLatitude(),
            place.getLocation().getLongitude());
    return Stream.of(place.getName(), street, address.getCity(), point)
        .filter(part -> !part.isBlank())
        .distinct()
        .collect(Collectors.joining(", "));
  }

  static String of(RouteSummary route) {
    long seconds = route.getTotalTimeInSeconds();
    return String.format(
        "%.0f m, %d:%02d min, %d legs",
        route.getTotalDistanceInMeters(), seconds / 60, seconds % 60, route.getTurnCount() - 1);
  }

  static String of(RouteTurn turn) {
    String exit = turn.getExitNumber() > 0 ? ", exit " + turn.getExitNumber() : "";
    String street = turn.getDisplayStreetName().strip();
    String maneuver = maneuver(turn.getTurnType().getNumber()) + exit;
    return street.isEmpty() ? maneuver : maneuver + ": " + street;
  }

  private static String maneuver(int type) {
    return switch (type) {
      case 0 -> "continue";
      case 1 -> "bear right";
      case 2 -> "turn right";
      case 3 -> "turn sharp right";
      case 4, 100 -> "make a U-turn";
      case 5 -> "turn sharp left";
      case 6 -> "turn left";
      case 7 -> "bear left";
      case 10, 11 -> "enter the highway";
      case 12 -> "exit left";
      case 13 -> "exit right";
      case 14, 15, 16 -> "change highways";
      case 17 -> "destination on the left";
      case 18 -> "destination on the right";
      case 19 -> "destination ahead";
      case 20, 101 -> "enter the roundabout";
      case 21, 102 -> "leave the roundabout";
      case 26, 76 -> "keep left";
      case 27, 77 -> "keep right";
      case 50 -> "take the ferry";
      case 51 -> "leave the ferry";
      case 61 -> "keep to the middle";
      case 67 -> "take the ramp on the left";
      case 70 -> "take the ramp on the right";
      default -> "maneuver " + type;
    };
  }

  private Words() {}
}
