import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.stream.Stream;

/** Runs the SDK's main job, step by step. Arguments: the library and an empty folder. */
final class Drive {
  private interface Step {
    /** What came of it; an exception when it failed. */
    String run() throws Exception;
  }

  private static void step(String name, Step step) {
    try {
      System.out.printf("%-16s %s%n", name, step.run());
    } catch (Exception failure) {
      System.out.printf("%-16s FAILED: %s%n", name, failure.getMessage());
      System.exit(1);
    }
  }

  public static void main(String[] arguments) throws IOException {
    Path folder = Path.of(arguments[1]);
    Host host = new Host(arguments[0], folder, "\"MapDownloadDataPath\":\"" + folder + "/maps/\"");
    step("start", () -> start(host));
    step("arrival times", () -> askArrivalTimes(host));
    step("day and night", () -> askDayOrNight(host));
    step("debug settings", () -> switchLogOn(host));
    step("end", () -> end(host));
  }

  private static String start(Host host) {
    host.sdk.init();
    return "the SDK runs";
  }

  private static String askArrivalTimes(Host host) throws InterruptedException {
    long start = System.nanoTime();
    host.send("EtaRequest", new Message().number(2, 7));
    Host.Event answer = host.await("EtaResponse");
    double milliseconds = (System.nanoTime() - start) / 1e6;
    if (answer.number(1) != 1 || answer.number(4) != 7)
      throw new IllegalStateException("unexpected answer " + answer);
    return String.format("a request without trips is answered in %.1f ms", milliseconds);
  }

  private static String askDayOrNight(Host host) throws InterruptedException {
    Message berlin = new Message().real(1, 52.52).real(2, 13.4);
    host.send("VehiclePosition", new Message().message(1, berlin).number(4, 1));
    return "it is " + (host.await("DayNightModeStatusResponse").number(1) == 1 ? "day" : "night")
        + " in Berlin";
  }

  private static String switchLogOn(Host host) throws Exception {
    Message option = new Message().text(1, "EnableLog").text(2, "1");
    host.send("DebugSettingsRequest", new Message().message(1, option));
    host.send("EtaRequest", new Message());
    host.await("EtaResponse");
    try (Stream<Path> files = Files.list(host.folder)) {
      for (Path file : files.toList())
        if (file.toString().endsWith(".log") && Files.size(file) > 0)
          return "the log is on and writes " + file.getFileName();
    }
    throw new IllegalStateException("there is no log");
  }

  private static String end(Host host) {
    host.end();
    return "the SDK has stopped";
  }
}
