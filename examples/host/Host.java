import Qz.CarConnect.Events.Impl.ConnectorData.ConnectorPacket;
import com.google.protobuf.InvalidProtocolBufferException;
import com.google.protobuf.MessageLite;
import com.quilfex.deruvo.NavigationSDK;
import com.quilfex.modules.Foundation;
import com.quilfex.qzlink.jni.Connector;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.time.Duration;
import java.time.Instant;
import java.util.List;
import java.util.concurrent.BlockingQueue;
import java.util.concurrent.CopyOnWriteArrayList;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;
import java.util.function.Consumer;

/** What a host does with the SDK: loads it, starts it, sends it events and takes its events. */
final class Host {
  /** How long anything may take, on a busy machine too. */
  static final Duration patience = Duration.ofSeconds(40);

  /** One event from the SDK. It has the name of its message's class. */
  record Event(ConnectorPacket packet) {
    String name() {
      return packet.getEventName();
    }

    boolean is(Class<? extends MessageLite> type) {
      return name().equals(type.getSimpleName());
    }

    <T extends MessageLite> T as(Class<T> type) {
      byte[] data = packet.getEventData().toByteArray();
      try {
        return type.cast(type.getMethod("parseFrom", byte[].class).invoke(null, data));
      } catch (ReflectiveOperationException failure) {
        throw new IllegalStateException("cannot read a " + name(), failure);
      }
    }
  }

  final NavigationSDK sdk = new NavigationSDK();
  final Connector connector = new Connector(this::receive);
  private final BlockingQueue<Event> events = new LinkedBlockingQueue<>();
  private final List<Consumer<Event>> listeners = new CopyOnWriteArrayList<>();

  /**
   * Loads the library and links up with it. The SDK writes into the folder, and has its maps and
   * voice in "data" there. The settings are further members of a JSON object, each with a comma
   * behind it. Folders hold for the whole process, so it has one host.
   */
  Host(Build build, Path folder, String settings) throws IOException {
    Files.createDirectories(folder.resolve("config"));
    Files.writeString(
        folder.resolve("config/secretSettings.json"),
        "{" + settings + "\"MapDownloadDataPath\":\"" + folder.resolve("data") + "/\"}");
    System.load(build.library().toAbsolutePath().toString());
    Foundation.nativeSetDataCachePath(folder.toString());
    Foundation.nativeSetDataStoragePath(build.resources().toString());
    connector.initNative();
  }

  void send(MessageLite.Builder builder) {
    MessageLite event = builder.build();
    connector.sendToNativeBus(
        ConnectorPacket.newBuilder()
            .setEventName(event.getClass().getSimpleName())
            .setEventData(event.toByteString()) // even when empty, or the packet counts for nothing
            .build()
            .toByteArray());
  }

  /** The listener runs on the SDK's own thread and must return soon. */
  <T extends MessageLite> void listen(Class<T> type, Consumer<T> listener) {
    listeners.add(
        event -> {
          if (event.is(type)) listener.accept(event.as(type));
        });
  }

  /** The next event of one of these types; others that come before it are dropped. */
  @SafeVarargs
  final Event next(Class<? extends MessageLite>... types) throws InterruptedException {
    Instant end = Instant.now().plus(patience);
    for (; ; ) {
      long left = Duration.between(Instant.now(), end).toMillis();
      Event event = left > 0 ? events.poll(left, TimeUnit.MILLISECONDS) : null;
      if (event == null)
        throw new IllegalStateException("no " + types[0].getSimpleName() + " came");
      for (Class<? extends MessageLite> type : types) if (event.is(type)) return event;
    }
  }

  <T extends MessageLite> T await(Class<T> type) throws InterruptedException {
    return next(type).as(type);
  }

  /** Sends a request and gives its answer; its error becomes an exception. */
  <T extends MessageLite> T ask(
      MessageLite.Builder request, Class<T> answer, Class<? extends MessageLite> error)
      throws InterruptedException {
    send(request);
    Event event = next(answer, error);
    if (event.is(error)) throw failure(event.as(error));
    return event.as(answer);
  }

  static IllegalStateException failure(MessageLite error) {
    String fields = error.toString().replaceFirst("#.*", "").replaceAll("\\s+", " ");
    return new IllegalStateException(error.getClass().getSimpleName() + fields);
  }

  void end() {
    sdk.uninit();
    connector.destroyNative();
  }

  private boolean receive(byte[] packet) {
    try {
      Event event = new Event(ConnectorPacket.parseFrom(packet));
      listeners.forEach(listener -> listener.accept(event));
      return events.add(event);
    } catch (InvalidProtocolBufferException notAPacket) {
      return false;
    }
  }
}
