/*
 * Records the microphone while the timeline plays and turns the sound into an audio clip on a
 * track of its own. A take runs from `startVoiceRecording` through `stopVoiceRecording` to
 * `saveOrKeep`, which imports the file and places it, or keeps it in the store for another try
 * when that fails. Controls read `VoiceRecorderStore`, while the live recorder stays in the module
 * variable `take`. Opening a microphone takes time, so `attempt` and `monitorAttempt` tell a late
 * answer that it is no longer wanted.
 */
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import { createStore } from '@/base/store'
import { newReason, TextError } from '@/base/text-error'
import { type TextKey, translate } from '@/base/translate'
import { addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { createMediaClipItem } from '@/document/core/new-clips'
import { contentEndFrame } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createTrack } from '@/document/core/tracks'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { isSessionClosing } from '@/storage/session-switch'
import {
  canRecordVoice,
  type MicrophoneOptions,
  MicrophoneRecorder,
  openMicrophone,
  type VoiceTake,
} from './microphone'

/**
 * The status runs from `idle` through `requesting`, `recording` and `finalizing` back to `idle`; a
 * failure on the way also ends at `idle`, with `error` set.
 */
interface VoiceRecorderState {
  /** `recording` from the first sound to the stop, paused or not. */
  status: 'idle' | 'requesting' | 'recording' | 'finalizing'
  isPaused: boolean
  /** For the person. */
  error: string | null
  /** The system's default when null. */
  selectedDeviceId: string | null
  /**
   * Like the device and the gain control, read when a microphone is opened, by the level monitor
   * as well as by a take.
   */
  noiseSuppression: boolean
  autoGainControl: boolean
  muteWhileRecording: boolean
  /** Above 0 places the take later. */
  syncOffsetMs: number
  /**
   * Read after playback was started for the take, and used as its place on the timeline before
   * `syncOffsetMs` is added.
   */
  recordStartFrame: number
  elapsedMs: number
  /** Of the microphone, 0 to 1. */
  inputLevel: number
  /** Could not be saved, and is kept until the person says what becomes of it. */
  unsavedTake: UnsavedTake | null
}

/**
 * All that is needed to repeat the saving. The project is kept with it, because another one may be
 * open by the time of the next try.
 */
interface UnsavedTake {
  file: File
  durationMs: number
  startFrame: number
  projectId: string
}

/**
 * What `reset` puts back. The person's choices and `unsavedTake` are left out, so they outlast a
 * take and a cancel.
 */
const IDLE = {
  status: 'idle',
  isPaused: false,
  error: null,
  recordStartFrame: 0,
  elapsedMs: 0,
  inputLevel: 0,
} satisfies Partial<VoiceRecorderState>

const ELAPSED_TICK_MS = 100
/**
 * Types that are not listed here get `webm` in `nameTake`.
 */
const EXTENSIONS: Record<string, string> = { 'audio/mp4': 'm4a', 'audio/ogg': 'ogg', 'audio/wav': 'wav' }

const log = createLogger('VoiceRecording')

/** What the recorder's controls show and change. */
export const VoiceRecorderStore = createStore<VoiceRecorderState>(() => ({
  ...IDLE,
  selectedDeviceId: null,
  noiseSuppression: true,
  autoGainControl: true,
  muteWhileRecording: false,
  syncOffsetMs: 0,
  unsavedTake: null,
}))

interface CurrentTake {
  recorder: MicrophoneRecorder
  projectId: string
  /** The timeline was muted for it. */
  hasMuted: boolean
  /**
   * Undefined until the microphone has answered. `endTake` reads it to tell whether playback was
   * started for this take.
   */
  ticking: ReturnType<typeof setInterval> | undefined
}

/**
 * Set as soon as the microphone is asked for, so that a cancel can dispose of a recorder that is
 * still starting.
 */
let take: CurrentTake | null = null
/** Another number makes what was asked of the microphone before pointless. */
let attempt = 0
/**
 * Counted apart from `attempt`, as a monitor and a take are asked for independently.
 */
let monitorAttempt = 0
/**
 * Not null exactly while a monitor is open.
 */
let closeMonitor: (() => void) | null = null

/** The timeline plays while the person speaks. */
export async function startVoiceRecording(): Promise<void> {
  const { status, unsavedTake } = VoiceRecorderStore.getState()
  // A kept take blocks a new one: `unsavedTake` holds a single take, and a second failure would
  // overwrite it.
  if (isSessionClosing() || status !== 'idle' || unsavedTake) return
  const projectId = CurrentProjectStore.getState().currentProject?.id
  if (!canRecordVoice()) return reset('recording.errors.unsupported')
  if (!projectId) return reset('recording.errors.noProject')
  VoiceRecorderStore.setState({ status: 'requesting', error: null })
  // Ends the level monitor before the recorder opens the microphone for itself.
  closeMonitor?.()
  const own = ++attempt
  const recorder = new MicrophoneRecorder()
  const current: CurrentTake = { recorder, projectId, hasMuted: false, ticking: undefined }
  take = current
  try {
    await recorder.start(microphoneOptions())
  } catch (error) {
    recorder.dispose()
    // After a cancel a newer start may have put its own take here, which this late failure must
    // not clear.
    if (take === current) take = null
    // A cancelled start stays silent; its error would otherwise show up over whatever came after
    // it.
    if (own === attempt) reset(recordingStartErrorKey(error))
    return
  }
  // The microphone can be granted after the person has cancelled. The recorder is then let go
  // before it touches playback or the store.
  if (own !== attempt || isSessionClosing()) {
    recorder.dispose()
    return
  }
  // Must come before `recordStartFrame` is read, since it may send the playhead back to 0.
  playForTake(current)
  current.ticking = setInterval(
    () => VoiceRecorderStore.setState({ elapsedMs: recorder.elapsedMs }),
    ELAPSED_TICK_MS,
  )
  const recordStartFrame = PlaybackStore.getState().currentFrame
  VoiceRecorderStore.setState({ status: 'recording', recordStartFrame, elapsedMs: 0 })
}

/** Saves the take and places it where it began. */
export async function stopVoiceRecording(): Promise<void> {
  const { status, recordStartFrame } = VoiceRecorderStore.getState()
  if (status !== 'recording') return
  // From here this call owns the recorder; `take` is null, and the timeline is paused and unmuted
  // if the take had muted it.
  const ended = endTake()
  if (!ended) return reset()
  VoiceRecorderStore.setState({ status: 'finalizing', isPaused: false })
  let recorded: VoiceTake
  try {
    recorded = await ended.recorder.stop()
  } catch (error) {
    log.error('Failed to stop recording', error)
    ended.recorder.dispose()
    return reset('recording.errors.failed')
  }
  await saveOrKeep({
    file: nameTake(recorded),
    durationMs: recorded.durationMs,
    startFrame: recordStartFrame,
    projectId: ended.projectId,
  })
}

/** Tries again to save the take that is kept. */
export async function saveUnsavedTake(): Promise<void> {
  // The take stays in the store while it is being saved, so a second failure loses nothing.
  const { status, unsavedTake } = VoiceRecorderStore.getState()
  if (status !== 'idle' || !unsavedTake) return
  VoiceRecorderStore.setState({ status: 'finalizing', error: null })
  await saveOrKeep(unsavedTake)
}

/**
 * The error goes too, as it speaks of the take that is given up.
 */
export function forgetUnsavedTake(): void {
  VoiceRecorderStore.setState({ unsavedTake: null, error: null })
}

/** Gives up the take, or the wait for the microphone. */
export function cancelVoiceRecording(): void {
  // Makes a start that still waits for the microphone find another number and give up.
  attempt++
  endTake()?.recorder.dispose()
  reset()
}

/** Timeline and take wait for each other. */
export function togglePause(): void {
  const { status, isPaused } = VoiceRecorderStore.getState()
  if (status !== 'recording' || !take) return
  if (isPaused) {
    take.recorder.resume()
    PlaybackStore.getState().play()
  } else {
    take.recorder.pause()
    PlaybackStore.getState().pause()
  }
  VoiceRecorderStore.setState({ isPaused: !isPaused })
}

/** Shows the level of the microphone before a take; answers the stop. */
export async function startMicMonitor(): Promise<() => void> {
  if (isSessionClosing() || closeMonitor || VoiceRecorderStore.getState().status !== 'idle') return () => {}
  const own = ++monitorAttempt
  try {
    const { close } = await openMicrophone(microphoneOptions())
    // Opening may wait for the person's permission. Meanwhile a newer monitor or a take may have
    // begun, and this microphone has to be closed again.
    const isStale = own !== monitorAttempt || VoiceRecorderStore.getState().status !== 'idle'
    if (isStale || isSessionClosing()) {
      close()
      return () => {}
    }
    const stop = () => {
      // A stop that comes late or twice does nothing, so it can't set the level to 0 under a take
      // that is running.
      if (closeMonitor !== stop) return
      closeMonitor = null
      close()
      VoiceRecorderStore.setState({ inputLevel: 0 })
    }
    closeMonitor = stop
    return stop
  } catch (error) {
    log.warn('Failed to start mic monitor', error)
    return () => {}
  }
}

function microphoneOptions(): MicrophoneOptions {
  const { selectedDeviceId, noiseSuppression, autoGainControl } = VoiceRecorderStore.getState()
  // Spreading null adds nothing, so without a chosen device the options carry no `deviceId` at
  // all.
  return {
    ...(selectedDeviceId && { deviceId: selectedDeviceId }),
    noiseSuppression,
    autoGainControl,
    // Monitor and take both write to the same `inputLevel`.
    onLevel: (inputLevel) => VoiceRecorderStore.setState({ inputLevel }),
  }
}

function playForTake(current: CurrentTake): void {
  const { muted, isPlaying, currentFrame, setMuted, setCurrentFrame, play } = PlaybackStore.getState()
  // Sound that was already off is not noted in `hasMuted`, so `endTake` leaves it off.
  if (VoiceRecorderStore.getState().muteWhileRecording && !muted) {
    setMuted(true)
    current.hasMuted = true
  }
  if (isPlaying) return
  const end = contentEndFrame()
  // At or behind the end there is nothing left to play. With 300 frames of content and the
  // playhead at 300 the take begins at 0; an empty timeline keeps its playhead.
  if (end > 0 && currentFrame >= end) setCurrentFrame(0)
  play()
}

function endTake(): CurrentTake | null {
  const ended = take
  // Cleared first, so another call gets null and can't end the same take twice.
  take = null
  if (!ended) return null
  clearInterval(ended.ticking)
  // A take that was still waiting for the microphone had not started playback, so the timeline is
  // left as it is.
  if (ended.ticking !== undefined) PlaybackStore.getState().pause()
  if (ended.hasMuted) PlaybackStore.getState().setMuted(false)
  return ended
}

function reset(errorKey?: TextKey): void {
  VoiceRecorderStore.setState({ ...IDLE, error: errorKey === undefined ? null : translate(errorKey) })
}

/**
 * Both outcomes end at `idle`. On failure the take is put back into the store after `reset`,
 * beside the message.
 */
async function saveOrKeep(recorded: UnsavedTake): Promise<void> {
  try {
    await saveVoiceRecording(recorded)
    reset()
    VoiceRecorderStore.setState({ unsavedTake: null })
  } catch (error) {
    log.error('Failed to save recording', error)
    reset('recording.errors.saveFailed')
    // An empty file is not kept, since `saveVoiceRecording` would refuse it at every try.
    VoiceRecorderStore.setState({ unsavedTake: recorded.file.size > 0 ? recorded : null })
  }
}

function nameTake({ blob, mimeType }: VoiceTake): File {
  const type = mimeType || 'audio/webm'
  // UTC to the second, without the characters that some file systems refuse: a time of
  // 09:05:07.250 becomes 09-05-07, as the cut at 19 characters drops the rest.
  const stamp = new Date().toISOString().replace(/[:.]/g, '-').replace('T', '_').slice(0, 19)
  // Parameters are cut off for the lookup, so `audio/ogg;codecs=opus` gives `ogg`; the file itself
  // keeps the full type.
  const extension = EXTENSIONS[type.replace(/;.*/s, '')] ?? 'webm'
  return new File([blob], `${translate('recording.fileNamePrefix')}-${stamp}.${extension}`, { type })
}

async function saveVoiceRecording({ file, durationMs, startFrame, projectId }: UnsavedTake): Promise<void> {
  if (isSessionClosing()) return
  if (file.size === 0) throw new TextError(newReason('errors.recordingEmpty'))
  const { importRecordedAudio } = await import('@/storage/library/generated-media')
  const media = await importRecordedAudio(file, projectId, { fallbackDurationMs: durationMs })
  // Asked twice, because the project can change during the import and again while the URL is
  // resolved. The recording has been imported under its own project by then, and just the open
  // library and timeline are left alone.
  const isOpen = () => !isSessionClosing() && CurrentProjectStore.getState().currentProject?.id === projectId
  const blobUrl = isOpen() ? await resolveMediaUrl(media.id) : null
  if (!isOpen()) {
    log.info('Project changed during finalization; skipping timeline placement')
    return
  }
  MediaLibraryStore.getState().prependMediaItem(media)
  if (!blobUrl) throw new Error(`The recording ${media.fileName} cannot be read`)
  placeTake(media, blobUrl, startFrame)
}

function placeTake(media: MediaMetadata, blobUrl: string, startFrame: number): void {
  const { fps } = useTimelineStore.getState()
  const { tracks } = ItemsStore.getState()
  // 200 ms at 30 frames a second are 6 frames. A negative offset places the take earlier, but
  // never before frame 0.
  const offset = secondsToFrames(VoiceRecorderStore.getState().syncOffsetMs / 1000, fps)
  // One above the highest order: 0, 1 and 2 give 3, and a timeline without tracks gives 0.
  const order = Math.max(-1, ...tracks.map((track) => track.order)) + 1
  const track = createTrack({ tracks, kind: 'audio', order })
  const clip = createMediaClipItem({
    media,
    mediaId: media.id,
    mediaType: 'audio',
    label: media.fileName,
    blobUrl,
    projectFps: fps,
    canvasWidth: 0,
    canvasHeight: 0,
    originId: newId(),
    placement: {
      trackId: track.id,
      from: Math.max(0, startFrame + offset),
      durationInFrames: lengthInFrames(media.duration, fps),
    },
  })
  addItemOnNewTrack(clip, [...tracks, track])
  SelectionStore.getState().selectItems([clip.id])
}

/**
 * Tells apart the names of the errors that browsers give when a microphone is refused, absent or
 * in use; any other name becomes the general message.
 */
function recordingStartErrorKey(error: unknown): TextKey {
  const { name } = error as { name?: string }
  if (name === 'NotAllowedError' || name === 'SecurityError') return 'recording.errors.permissionDenied'
  if (name === 'NotFoundError' || name === 'OverconstrainedError') return 'recording.errors.noDevice'
  return name === 'NotReadableError' ? 'recording.errors.deviceBusy' : 'recording.errors.startFailed'
}
