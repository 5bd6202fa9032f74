/*
 * Runs voice recording in a real page, with an oscillator as the microphone and a test workspace
 * as the disk. Most cases drive the recorder's commands and read the outcome from the stores:
 * where the clip lands, what playback does, which message is shown. The last case leaves the
 * recorder out and decodes an extracted stretch of speech to check its timing. The project is made
 * once, while the timeline, the playhead and the microphone are set anew before each case.
 */
import { ALL_FORMATS, AudioSampleSink, BlobSource, Input } from 'mediabunny'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { encodeWav } from '@/base/wav'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { extractTranscriptionAudio } from './speech-audio'
import {
  cancelVoiceRecording,
  saveUnsavedTake,
  startMicMonitor,
  startVoiceRecording,
  stopVoiceRecording,
  togglePause,
  VoiceRecorderStore,
} from './voice-recording'

const RATE = 16_000

beforeAll(async () => {
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 1920, height: 1080, fps: 30 }, 'film')
})

let microphone: AudioContext

beforeEach(() => {
  // Each take is said to last one second, however long it really ran, so its clip has 30 frames in
  // this project of 30 fps.
  libraryPorts.processMedia = async () => ({ metadata: { type: 'audio', duration: 1, codec: 'opus' } })
  MediaLibraryStore.getState().setCurrentProject('film')
  CurrentProjectStore.setState({ currentProject: { id: 'film' } as Project })
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 90)] })
  PlaybackStore.setState({ currentFrame: 45, isPlaying: false, muted: false })
  microphone = new AudioContext()
  // Every call makes a fresh stream, because closing a microphone stops its tracks for good, and
  // the monitor and the recording each open one.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    const voice = microphone.createOscillator()
    const output = microphone.createMediaStreamDestination()
    voice.connect(output)
    voice.start()
    return output.stream
  })
})

afterEach(async () => {
  vi.restoreAllMocks()
  await microphone.close()
})

const state = () => VoiceRecorderStore.getState()
/**
 * A full sine has a root mean square of about 0.71, so 0.3 is passed soon once the meter runs.
 */
const levelRises = () => vi.waitFor(() => expect(state().inputLevel).toBeGreaterThan(0.3))

it('places a take on a new track where it began, earlier by the offset', async () => {
  VoiceRecorderStore.setState({ muteWhileRecording: true, syncOffsetMs: -200 })
  const stopMonitor = await startMicMonitor()
  await levelRises()
  await startVoiceRecording()
  stopMonitor()
  expect(state()).toMatchObject({ status: 'recording', recordStartFrame: 45 })
  expect(PlaybackStore.getState()).toMatchObject({ isPlaying: true, muted: true })
  await levelRises()
  // Pausing the take has to halt playback as well, or picture and voice would drift apart.
  togglePause()
  expect([state().isPaused, PlaybackStore.getState().isPlaying]).toEqual([true, false])
  togglePause()
  await vi.waitFor(() => expect(state().elapsedMs).toBeGreaterThan(200))
  await stopVoiceRecording()

  expect(state()).toMatchObject({ status: 'idle', error: null })
  expect(PlaybackStore.getState()).toMatchObject({ isPlaying: false, muted: false })
  const { items, tracks } = ItemsStore.getState()
  const clip = items.at(-1)!
  // The offset of -200 ms is 6 frames at 30 fps, so a take begun at frame 45 lands at 39.
  expect(clip).toMatchObject({ type: 'audio', from: 39, durationInFrames: 30 })
  expect(clip.label).toMatch(/-\d{4}-\d\d-\d\d_\d\d-\d\d-\d\d\.webm$/)
  expect(tracks.find(({ id }) => id === clip.trackId)).toMatchObject({ kind: 'audio', order: 1 })
  expect(SelectionStore.getState().selectedItemIds).toEqual([clip.id])
  expect(MediaLibraryStore.getState().mediaById[clip.mediaId!]).toMatchObject({ tags: ['voiceover'] })
})

it('keeps a take that cannot be saved until it can', async () => {
  // Recording itself still works, as the pieces are held in memory; it is opening a file for
  // writing that fails.
  const writing = vi
    .spyOn(FileSystemFileHandle.prototype, 'createWritable')
    .mockRejectedValue(new DOMException('The disk is full.', 'QuotaExceededError'))
  await startVoiceRecording()
  await vi.waitFor(() => expect(state().elapsedMs).toBeGreaterThan(200))
  await stopVoiceRecording()
  expect(state()).toMatchObject({ status: 'idle', error: 'The recording could not be saved.' })
  expect(state().unsavedTake!.file.size).toBeGreaterThan(0)
  // A second recording is refused while a take waits to be saved, so the waiting one is not
  // replaced.
  await startVoiceRecording()
  expect(state().status).toBe('idle')

  writing.mockRestore()
  await saveUnsavedTake()
  expect(state()).toMatchObject({ status: 'idle', error: null, unsavedTake: null })
  // `beforeEach` leaves `syncOffsetMs` alone, so the -200 ms set by the first case still move this
  // take from 45 to 39.
  expect(ItemsStore.getState().items.at(-1)).toMatchObject({ type: 'audio', from: 39 })
})

it('starts over behind the end, and leaves nothing of a take that is given up', async () => {
  // The only clip covers frames 0 to 89, so 90 is already behind the end and the recording starts
  // from 0.
  PlaybackStore.setState({ currentFrame: 90 })
  await startVoiceRecording()
  expect(state().recordStartFrame).toBe(0)
  cancelVoiceRecording()
  expect(state().status).toBe('idle')
  expect(ItemsStore.getState().items).toHaveLength(1)
})

it.each([
  ['NotAllowedError', 'The microphone is blocked. Allow it in the browser and try again.'],
  ['NotFoundError', 'No microphone was found. Connect one and try again.'],
  ['NotReadableError', 'Another application is using the microphone.'],
  ['TypeError', 'The recording could not start. Try again.'],
])('tells the person of a %s', async (name, error) => {
  // The exception has an empty message, so the text shown can depend on its name alone.
  vi.mocked(navigator.mediaDevices.getUserMedia).mockRejectedValue(new DOMException('', name))
  await startVoiceRecording()
  expect(state()).toMatchObject({ status: 'idle', error })
})

it('puts the speech of a range into a small file', async () => {
  // Silence for 4.5 seconds, then a tone. In the range from 4 to 6 the tone must therefore begin
  // 0.5 seconds after the start.
  const samples = Float32Array.from({ length: 10 * RATE }, (_, at) =>
    at < 4.5 * RATE ? 0 : 0.5 * Math.sin((at * 2 * Math.PI * 440) / RATE),
  )
  const sound = { sampleRate: RATE, numberOfChannels: 1, length: samples.length, duration: 10 }
  const file = encodeWav({ ...sound, getChannelData: () => samples })
  const audio = await extractTranscriptionAudio(file, 10, { start: 4, end: 6 })
  expect(audio).toMatchObject({ durationSeconds: 2, sourceStartSeconds: 4, truncated: false })
  // Two seconds of plain 16-bit samples at this rate would take 64,000 bytes, so the limit holds
  // only for compressed sound.
  expect([audio.blob.type, audio.blob.size < 20_000]).toEqual(['audio/ogg', true])

  const input = new Input({ source: new BlobSource(audio.blob), formats: ALL_FORMATS })
  const track = (await input.getPrimaryAudioTrack())!
  let loudFrom: number | undefined
  let end = 0
  for await (const sample of new AudioSampleSink(track).samples()) {
    const heard = new Float32Array(sample.numberOfFrames)
    sample.copyTo(heard, { planeIndex: 0, format: 'f32-planar' })
    // The tone peaks at 0.5, so 0.2 finds its beginning and passes over faint noise from the
    // compression. Only the first hit is kept.
    const at = heard.findIndex((value) => Math.abs(value) > 0.2)
    if (at >= 0) loudFrom ??= sample.timestamp + at / sample.sampleRate
    end = sample.timestamp + sample.duration
    sample.close()
  }
  // One decimal place allows a deviation of up to 0.05 seconds.
  expect(loudFrom).toBeCloseTo(0.5, 1)
  expect(end).toBeCloseTo(2, 1)

  const silent = new Blob(['nothing'], { type: 'video/mp4' })
  await expect(extractTranscriptionAudio(silent, 10)).rejects.toThrow()
  const stop = new AbortController()
  const stopped = extractTranscriptionAudio(file, 10, undefined, stop.signal)
  // The abort comes after the call has begun, so a check of the signal at the entry alone would
  // miss it.
  stop.abort()
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' })
})
