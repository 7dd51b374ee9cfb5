import Qz.DerUvo.Events.Impl.AudioPlayerData.AudioPlayState;
import Qz.DerUvo.Events.Impl.AudioPlayerEvents.OnPlayerStateChangeRequest;
import Qz.DerUvo.Events.Impl.AudioPlayerEvents.PlayAudio;
import Qz.DerUvo.Events.Impl.AudioPlayerEvents.StopPlaying;
import com.google.protobuf.ByteString;
import java.io.ByteArrayInputStream;
import java.io.ByteArrayOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;
import java.util.concurrent.ExecutionException;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.Future;
import javax.sound.sampled.AudioFileFormat;
import javax.sound.sampled.AudioFormat;
import javax.sound.sampled.AudioInputStream;
import javax.sound.sampled.AudioSystem;
import javax.sound.sampled.UnsupportedAudioFileException;

/**
 * The host's audio player, with a recording in place of a loudspeaker. It plays what it is given in
 * order and at its real pace, and tells the SDK when it begins and when it has nothing left.
 */
final class Player implements AutoCloseable {
  private static final int samplesASecond = 16_000;
  private static final AudioFormat format = new AudioFormat(samplesASecond, 16, 1, true, false);
  private static final int bytesASecond = 2 * samplesASecond;

  private final Host host;
  private final ExecutorService thread = Executors.newSingleThreadExecutor();
  private final ByteArrayOutputStream recording = new ByteArrayOutputStream();
  private final List<Future<?>> sounds = new ArrayList<>(); // guarded by this, as are the next two
  private int waiting;
  private int stops;

  Player(Host host) {
    this.host = host;
    host.listen(PlayAudio.class, audio -> queue(audio.getByteStream()));
    host.listen(StopPlaying.class, event -> stop());
  }

  /** Waits until all is played, and fails if something could not be. */
  void finish() throws InterruptedException, ExecutionException {
    for (Future<?> sound : soundsSoFar()) sound.get();
  }

  /** Writes all that was played, and gives its length in seconds. */
  double save(Path file) throws IOException {
    byte[] samples = recording.toByteArray();
    AudioSystem.write(
        new AudioInputStream(new ByteArrayInputStream(samples), format, samples.length / 2),
        AudioFileFormat.Type.WAVE,
        file.toFile());
    return (double) samples.length / bytesASecond;
  }

  @Override
  public void close() {
    thread.shutdownNow();
  }

  private synchronized List<Future<?>> soundsSoFar() {
    return List.copyOf(sounds);
  }

  private synchronized void queue(ByteString sound) {
    if (waiting++ == 0) report(AudioPlayState.AudioPlayState_Playing);
    int stopsBefore = stops;
    sounds.add(thread.submit(() -> play(sound, stopsBefore)));
  }

  private synchronized void stop() {
    ++stops;
    notifyAll();
  }

  private Void play(ByteString sound, int stopsBefore) throws Exception {
    try {
      byte[] samples = decode(sound);
      recording.write(samples, 0, letSound(samples.length, stopsBefore));
      return null;
    } finally {
      endSound();
    }
  }

  /** Takes the time that so many bytes take, or until a stop; gives how many were heard. */
  private synchronized int letSound(int bytes, int stopsBefore) throws InterruptedException {
    int bytesAMillisecond = bytesASecond / 1000;
    long start = System.nanoTime();
    long heard = 0;
    while (heard < bytes && stops == stopsBefore) {
      wait((bytes - heard) / bytesAMillisecond + 1);
      heard = (System.nanoTime() - start) / 1_000_000 * bytesAMillisecond;
    }
    return (int) Math.min(heard, bytes);
  }

  private synchronized void endSound() {
    if (--waiting > 0) return;
    recording.writeBytes(new byte[bytesASecond]); // a pause between the prompts
    report(AudioPlayState.AudioPlayState_1);
  }

  private void report(AudioPlayState state) {
    host.send(OnPlayerStateChangeRequest.newBuilder().setState(state));
  }

  /** Clips come as MP3 and street names as WAVE; only their bytes tell which. */
  private static byte[] decode(ByteString sound) throws Exception {
    return sound.startsWith(ByteString.copyFromUtf8("RIFF")) ? decodeWave(sound) : decodeMp3(sound);
  }

  private static byte[] decodeWave(ByteString sound)
      throws IOException, UnsupportedAudioFileException {
    InputStream file = new ByteArrayInputStream(sound.toByteArray());
    return AudioSystem.getAudioInputStream(format, AudioSystem.getAudioInputStream(file))
        .readAllBytes();
  }

  private static byte[] decodeMp3(ByteString sound) throws IOException, InterruptedException {
    Path file = Files.write(Files.createTempFile("clips", ".mp3"), sound.toByteArray());
    try {
      String rate = "-r" + samplesASecond;
      Process decoder =
          new ProcessBuilder("mpg123", "-q", "--no-gapless", "--mono", rate, "-s", file.toString())
              .start();
      byte[] samples = decoder.getInputStream().readAllBytes();
      if (decoder.waitFor() != 0 || samples.length == 0)
        throw new IOException("a prompt is neither WAVE nor MP3");
      return samples;
    } finally {
      Files.delete(file);
    }
  }
}
