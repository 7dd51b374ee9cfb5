import java.awt.image.BufferedImage;
import java.nio.file.Path;
import java.util.List;
import javax.imageio.ImageIO;
import javax.sound.sampled.AudioFileFormat;
import javax.sound.sampled.AudioSystem;

/** The trip of scripts/drive at its real pace, judged by the drawing in town.txt. */
final class TripScenario {
  static void run(Build build, Path folder) throws Exception {
    Path output = folder.resolve("output");
    Trip trip = Drive.throughTown(build, folder, output);

    Scenarios.check(trip.reroutes.size() == 1, trip.reroutes);
    List<String> detour = trip.reroutes.get(0).getTurnList().stream().map(Words::of).toList();
    Scenarios.check(
        detour.equals(
            List.of(
                "continue: MAIN STREET",
                "turn left: CHURCH STREET",
                "turn left: GARDEN STREET",
                "destination on the right: 237 GARDEN STREET")),
        detour);
    // On a busy machine a prompt for a short leg may find the player still at the one before.
    List<String> told = trip.prompts.stream().map(Words::of).toList();
    Scenarios.check(
        told.get(0).equals("turn left: PARK AVENUE") && told.contains("turn left: GARDEN STREET"),
        told);

    AudioFileFormat sound = AudioSystem.getAudioFileFormat(output.resolve("prompts.wav").toFile());
    double seconds = sound.getFrameLength() / sound.getFormat().getFrameRate();
    Scenarios.check(seconds > 2 * trip.prompts.size(), seconds + " seconds of sound");

    BufferedImage overview = ImageIO.read(output.resolve("overview.png").toFile());
    Pixels planned = Pixels.of(Pixels.plannedRoute, overview);
    Pixels marker = Pixels.of(Pixels.marker, overview);
    Scenarios.check(planned.count() > 2000 && marker.count() > 200, planned + " " + marker);
    Scenarios.check(
        marker.middle().x > planned.middle().x && marker.middle().y > planned.middle().y,
        "the destination is not at the route's north-east");

    BufferedImage turn = ImageIO.read(output.resolve("turn.png").toFile());
    Scenarios.check(Pixels.of(Pixels.route, turn).count() > 1000, "no route before the turn");
    Scenarios.check(Pixels.of(Pixels.turnArrow, turn).count() > 100, "no arrow at the turn");
  }

  private TripScenario() {}
}
