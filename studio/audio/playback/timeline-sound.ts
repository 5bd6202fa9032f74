/*
 * Keeps a `TimelinePlayer` in step with the clock and the open timeline. Clock events set a
 * `transport`, the pairing of a frame with a context time from which later positions are worked
 * out; it is null at rest. Edits are counted and planned anew, in slices while things go on and in
 * one go when a start needs the plan. While playing, a new plan goes to the player after a short
 * delay; at rest, the sound under the playhead is decoded in advance. Volume and mute act on the
 * output's gain without a new plan.
 */
import { runAtOnce, runInSlices } from '@quobrix/agent-core/event-loop'
import { allCompositions } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { itemGainOverride, subscribeItemGains } from '@/document/core/live-gains'
import { activeTimelineEnd, liveTimeline } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import { getMediaAudioCodecById, getMediaMetadataById } from '@/storage/library/media-lookup'
import { getMediaIdByUrl, resolveMediaUrl } from '@/storage/library/media-urls'
import { getDecodedAudioWindow } from '../decode/preview-audio'
import { decibelsToGain } from '../gains'
import { audioMixSignature } from '../mixdown/audio-mix-signature'
import { type AudioSegment, planSoundInSteps, type SoundPlan } from '../mixdown/sound-plan'
import { playbackOutput } from './playback-graph'
import type { LoadWindow } from './source-player'
import { TimelinePlayer } from './timeline-player'
import { frameAtTime, type Transport } from './transport'

/** What the sound reads of the clock that moves the playhead. */
interface SoundClock {
  readonly fps: number
  readonly isPlaying: boolean
  readonly playbackRate: number
  readonly currentFrame: number
  addEventListener(name: SoundClockEvent, listener: () => void): void
  removeEventListener(name: SoundClockEvent, listener: () => void): void
}

type SoundClockEvent = 'framechange' | 'play' | 'pause' | 'seek' | 'ratechange' | 'ended'

/** Edits while it plays are heard this late at most. */
const REFRESH_MS = 50
/** A playhead and a timeline that rest this long get their sound ready. */
const REST_MS = 150
/** The clock reports whole frames; when it is further off, it has jumped. */
const JUMP_FRAMES = 3
/**
 * A time constant, not a length: the gain covers about 63% of the way in this time and 95% in
 * three times as much.
 */
const MASTER_GLIDE_SECONDS = 0.01

let playedSegments: readonly AudioSegment[] = []

/** What the open timeline sounds like, as it was last planned for playing. */
export function segmentsThatPlay(): readonly AudioSegment[] {
  return playedSegments
}

/** Plays the open timeline's sound in step with a clock. The answer ends it. */
export function playTimelineSound(clock: SoundClock): () => void {
  // Without an output there is nothing to play, and the answer is a function that does nothing.
  const output = playbackOutput()
  if (!output) return () => {}
  const { context } = output
  const player = new TimelinePlayer(output.input, loadWindow, liveGainOf)
  let transport: Transport | null = null
  // The page's time at the last start, which `followContext` needs if the context was not running
  // then.
  let startedAt = 0
  /** Counted, and how many of them the plan knows. */
  let edits = 1
  // Starts one behind `edits`, so that a first plan is due before anything is edited.
  let plannedEdits = 0
  let refreshTimer: ReturnType<typeof setTimeout> | undefined
  let restTimer: ReturnType<typeof setTimeout> | undefined
  /** What is decoded for the next start: edits of the picture decode nothing anew. */
  let ready: string | null = null

  // A plan in slices can be overtaken. If it began at edit 3 and a start has since planned edit 4
  // at once, it comes back with 3 and is dropped instead of replacing the newer one.
  const setPlan = (plan: SoundPlan, knownEdits: number) => {
    if (knownEdits <= plannedEdits) return
    plannedEdits = knownEdits
    playedSegments = plan.segments
    player.setPlan(plan, clock.fps)
  }
  const planInSlices = async () => {
    // Read before planning: an edit made between slices may be missing from the plan and must
    // still count as unplanned.
    const knownEdits = edits
    setPlan(await runInSlices(planOpenTimeline()), knownEdits)
  }
  /** One after another, so that a long drag is heard as it goes on. */
  const refreshSoon = () => {
    // The timer stays set until planning is done, so edits meanwhile start no second round. If
    // planning throws, it is freed without a repeat and the next edit sets it again.
    refreshTimer ??= setTimeout(async () => {
      try {
        await planInSlices()
      } finally {
        refreshTimer = undefined
      }
      if (plannedEdits < edits) refreshSoon()
    }, REFRESH_MS)
  }
  /** Others have their turns meanwhile; what they change or start makes it pointless. */
  const getReady = async () => {
    // The timer serves as a token. Stopping or restarting the rest changes `restTimer`, and the
    // comparisons after the two waits then give up this round.
    const timer = restTimer
    const signature = await runInSlices(soundSignatureAt(clock.currentFrame))
    // With an unchanged signature even a pending edit is left unplanned here; the next start plans
    // it.
    if (restTimer !== timer || signature === ready) return
    if (plannedEdits < edits) await planInSlices()
    if (restTimer !== timer) return
    ready = signature
    player.prepare(clock.currentFrame, clock.fps)
  }
  const stopGettingReady = () => {
    clearTimeout(restTimer)
    restTimer = undefined
  }
  const getReadySoon = () => {
    stopGettingReady()
    restTimer = setTimeout(getReady, REST_MS)
  }
  const start = (frame: number, time = context.currentTime) => {
    stopGettingReady()
    // Playing moves on from what was prepared, so the next rest prepares anew even under the same
    // signature.
    ready = null
    const { playbackRate: rate, fps } = clock
    transport = { frame, time, rate, fps }
    startedAt = performance.now()
    // Done in one go and before `play`, whose first fill makes its voices from the lines of this
    // plan.
    if (plannedEdits < edits) setPlan(runAtOnce(planOpenTimeline()), edits)
    // A context that is not running yet is resumed, and its `statechange` leads to
    // `followContext`, which starts again from the right frame.
    if (context.state === 'running') player.play(transport)
    else void context.resume()
  }
  const rest = () => {
    // Cleared first, so that edits from here on lead to getting ready and not to a refresh.
    transport = null
    player.stop()
    getReadySoon()
  }

  const listeners: Record<SoundClockEvent, () => void> = {
    play: () => start(clock.currentFrame),
    pause: rest,
    ended: rest,
    seek: () => (clock.isPlaying ? start(clock.currentFrame) : rest()),
    ratechange() {
      if (!clock.isPlaying || !transport) return
      // The transport still holds the old rate while the clock has the new one, so the present
      // frame comes from the transport. Rate 1 from frame 30 at 30 frames a second is at 33 after
      // 0.1 seconds; from there the new rate counts. One reading of the time serves both steps, so
      // no moment is lost between them.
      const { currentTime } = context
      start(frameAtTime(transport, currentTime), currentTime)
    },
    // A loop begins anew without telling.
    framechange() {
      if (!clock.isPlaying || !transport || context.state !== 'running') return
      const off = Math.abs(frameAtTime(transport, context.currentTime) - clock.currentFrame)
      // The allowance grows with the rate: 6 frames at double rate, still 3 at half.
      if (off > JUMP_FRAMES * Math.max(1, Math.abs(transport.rate))) start(clock.currentFrame)
    },
  }
  /** The clock went by the page's time until the context ran. */
  const followContext = () => {
    if (context.state !== 'running' || !transport || !clock.isPlaying) return
    const seconds = (performance.now() - startedAt) / 1000
    // If the context took 0.2 seconds to run, a start at frame 30 with 30 frames a second and rate
    // 1 goes on from 36.
    start(transport.frame + seconds * transport.fps * transport.rate)
  }
  const markStale = () => {
    edits++
    if (transport) refreshSoon()
    else getReadySoon()
  }
  const setMaster = () => {
    const { muted, masterBusDb } = PlaybackStore.getState()
    const gain = muted ? 0 : decibelsToGain(masterBusDb)
    output.input.gain.setTargetAtTime(gain, context.currentTime, MASTER_GLIDE_SECONDS)
  }

  const names = Object.keys(listeners) as SoundClockEvent[]
  for (const name of names) clock.addEventListener(name, listeners[name])
  context.addEventListener('statechange', followContext)
  const subscriptions = [
    ...[ItemsStore, TransitionsStore, KeyframesStore, CompositionsStore].map((store) =>
      store.subscribe(markStale),
    ),
    subscribeItemGains(() => player.updateLiveGains()),
    PlaybackStore.subscribe((state, previous) => {
      // The equaliser is part of the plan, so a change of it counts as an edit.
      if (state.busAudioEq !== previous.busAudioEq) markStale()
      if (state.muted !== previous.muted || state.masterBusDb !== previous.masterBusDb) setMaster()
    }),
  ]
  setMaster()
  if (clock.isPlaying) start(clock.currentFrame)
  else rest()

  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
    for (const name of names) clock.removeEventListener(name, listeners[name])
    context.removeEventListener('statechange', followContext)
    clearTimeout(refreshTimer)
    // A plan still being made in slices now counts as outdated when it returns, and the refresh
    // after it finds nothing left to plan.
    plannedEdits = Number.POSITIVE_INFINITY
    player.stop()
    stopGettingReady()
  }
}

const loadWindow: LoadWindow = async ({ src, mediaId }, targetTimeSeconds, minReadySeconds) => {
  // The id known for the address goes before the segment's own, and `mayHaveSound` chooses in the
  // same order. Without either, the address is both source and key.
  const medium = getMediaIdByUrl(src) ?? mediaId
  const source = medium ? await resolveMediaUrl(medium) : src
  if (!source) throw new Error('The media has no address.')
  return getDecodedAudioWindow(medium ?? source, source, { targetTimeSeconds, minReadySeconds })
}

function liveGainOf({ path }: AudioSegment): number {
  // Overrides multiply along the path, so 0.5 on a clip inside a compound clip at 0.5 gives 0.25.
  return path.reduce((gain, { itemId }) => gain * itemGainOverride(itemId), 1)
}

function soundSignatureAt(frame: number): Generator<void, string> {
  const { items, tracks, transitions, keyframes } = liveTimeline()
  return audioMixSignature(items, tracks, transitions, keyframes, frame)
}

/** Guides are heard while one works, though not in an export. */
function* planOpenTimeline(): Generator<void, SoundPlan> {
  // The stores are read before the first step is given out, so edits between slices do not mix two
  // states in one plan.
  const { items, tracks, transitions, keyframes } = liveTimeline()
  const plan = yield* planSoundInSteps({
    tracks: rebuildTracksFromItems(items, tracks).map((track) => ({ ...track, guide: false })),
    transitions,
    keyframes,
    fps: useTimelineStore.getState().fps,
    durationInFrames: activeTimelineEnd(),
    busAudioEq: PlaybackStore.getState().busAudioEq,
    compositionById: new Map(allCompositions().map((composition) => [composition.id, composition])),
  })
  return { ...plan, segments: plan.segments.filter(mayHaveSound) }
}

function mayHaveSound({ src, mediaId }: AudioSegment): boolean {
  const medium = getMediaIdByUrl(src) ?? mediaId
  // A medium without metadata keeps its place, since it may have sound; one that is known and has
  // no audio codec is left out.
  return !getMediaMetadataById(medium) || getMediaAudioCodecById(medium) !== undefined
}
