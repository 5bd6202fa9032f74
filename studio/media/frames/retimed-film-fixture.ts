/*
 * Repacks a film without decoding or encoding anything: the packets of its main video track, then
 * those of its main sound track if there is one, go into a new MP4 held in memory. Times,
 * durations and rotation change on the way, while the pictures stay as they were encoded.
 */
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  Mp4OutputFormat,
  Output,
  type Rotation,
} from 'mediabunny'

/** For tests: the frames of an MP4 without B-frames at other times, or turned; its sound stays in place, or begins later. */
export async function retimeFilm(
  film: Blob,
  changes: { times?: readonly number[]; rotation?: Rotation; soundDelay?: number },
): Promise<File> {
  const input = new Input({ source: new BlobSource(film), formats: ALL_FORMATS })
  const track = (await input.getPrimaryVideoTrack())!
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() })
  const packets = new EncodedVideoPacketSource((await track.getCodec())!)
  output.addVideoTrack(packets, { rotation: changes.rotation })
  const soundTrack = await input.getPrimaryAudioTrack()
  const sound = soundTrack && new EncodedAudioPacketSource((await soundTrack.getCodec())!)
  if (sound) output.addAudioTrack(sound)
  await output.start()
  const meta = { decoderConfig: (await track.getDecoderConfig())! }
  let frame = 0
  for await (const packet of new EncodedPacketSink(track).packets()) {
    const timestamp = changes.times?.[frame] ?? packet.timestamp
    // A frame lasts until the next time in the list: with [0, 0.5, 2] the first lasts 0.5 s and
    // the second 1.5 s, while the last keeps the duration of its packet. Counting packets works
    // since without B-frames they come in the order in which they are shown.
    const end = changes.times?.[++frame] ?? timestamp + packet.duration
    await packets.add(packet.clone({ timestamp, duration: end - timestamp }), meta)
  }
  if (sound) {
    const decoderConfig = (await soundTrack.getDecoderConfig())!
    for await (const packet of new EncodedPacketSink(soundTrack).packets()) {
      const timestamp = packet.timestamp + (changes.soundDelay ?? 0)
      await sound.add(packet.clone({ timestamp }), { decoderConfig })
    }
  }
  await output.finalize()
  input.dispose()
  return new File([(output.target as BufferTarget).buffer!], 'film.mp4', { type: 'video/mp4' })
}
