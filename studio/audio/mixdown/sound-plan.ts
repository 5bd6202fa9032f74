import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { hasOwnSound } from '@/document/core/linked-clips'
import {
  clipSourceSeconds,
  clipSourceTiming,
  timelineFramesToSourceFrames,
} from '@/document/core/source-window'
import { visibleTracks } from '@/document/core/tracks'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { AudioEqSettings, ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import { audioEqStages } from '@/document/values/audio-eq'
import type { ExportComposition } from '@/media/records'
import { volumeGain } from '../gains'
import type { DuckingSpan } from '../records'
import { soundCrossings } from './crossings'
import { duckingSpansFor } from './ducking'
import { fadeRuns } from './fade-runs'
import type { SoundStage } from './sound-stage'
import { playInPieces } from './timed-compounds'
import { nearlyOne, type TimedClip, timedClips, timedPieces } from './timed-pieces'

/** One audible clip, placed on the top-level timeline. */
export interface AudioSegment {
  itemId: string
  type: 'audio' | 'video'
  mediaId?: string
  /** Empty when the address of its media is not known. */
  src: string
  /** Where it sounds, in top-level frames; fractional within compound clips. */
  startFrame: number
  endFrame: number
  /** The part of the source that the clip plays, in seconds; it enters there at `entryFrame`. */
  source: { start: number; end: number }
  entryFrame: number
  /** Seconds of the source that pass in one second. */
  speed: number
  isReversed: boolean
  pitchShiftSemitones: number
  /** How it crosses over into what its clip plays before and after, at another speed. */
  fades: readonly SoundStage[]
  audioEqStages: readonly AudioEqSettings[]
  /** What the clip, then each compound clip around it, does to the sound. */
  stages: readonly SoundStage[]
  /** The clip in its timeline, after the compound clips that hold it. */
  path: SoundPath
}

/** Pieces of one clip have the same origin. */
export type SoundPath = readonly { itemId: string; originId: string; trackId: string }[]

/** A voice that lowers other sounds while it speaks; top-level frames. */
export interface DuckingVoice {
  span: DuckingSpan
  path: SoundPath
}

/** What a mix reads of a composition. */
export type HeardComposition = Pick<
  ExportComposition,
  | 'tracks'
  | 'transitions'
  | 'keyframes'
  | 'fps'
  | 'firstFrame'
  | 'durationInFrames'
  | 'busAudioEq'
  | 'compositionById'
>

export interface SoundPlan {
  segments: AudioSegment[]
  voices: DuckingVoice[]
}

/** A timeline as it is heard from the top-level one. */
interface HeardTimeline {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  transitions: readonly Transition[]
  keyframes: readonly ItemKeyframes[]
  fps: number
  busAudioEq?: AudioEqSettings
  /** The top-level frame at which its frame 0 lies, and its frames that pass in one top-level frame. */
  startFrame: number
  pace: number
  /** Its frames that are heard. */
  from: number
  to: number
  stages: readonly SoundStage[]
  eqStages: readonly AudioEqSettings[]
  path: SoundPath
  /** The compositions that hold it, so that none plays within itself. */
  compositionIds: readonly string[]
}

/**
 * Everything that sounds in a composition, compound clips and the compositions of transitions included. In a part of a
 * timeline also what sounded before it, at frames below 0: effects, voices and stretched sounds run on from there.
 */
export function planSound(composition: HeardComposition): SoundPlan {
  return runAtOnce(planSoundInSteps(composition))
}

/** As `planSound`, clip by clip. */
export function* planSoundInSteps(composition: HeardComposition): Generator<void, SoundPlan> {
  const segments: AudioSegment[] = []
  yield* addTimeline(
    segments,
    {
      tracks: composition.tracks,
      items: composition.tracks.flatMap((track) => track.items),
      transitions: composition.transitions,
      keyframes: composition.keyframes,
      fps: composition.fps,
      busAudioEq: composition.busAudioEq,
      startFrame: 0,
      pace: 1,
      from: -(composition.firstFrame ?? 0),
      to: composition.durationInFrames,
      stages: [],
      eqStages: [],
      path: [],
      compositionIds: [],
    },
    composition,
  )
  return { segments: heardSegments(segments), voices: duckingSpansFor(segments, composition.fps) }
}

/** What ended before the first frame matters where its medium goes on. */
function heardSegments(segments: AudioSegment[]): AudioSegment[] {
  const isHeard = ({ endFrame }: AudioSegment) => endFrame > 0
  if (segments.every(isHeard)) return segments
  const mediumOf = ({ mediaId, src }: AudioSegment) => mediaId ?? src
  const heard = new Set(segments.filter(isHeard).map(mediumOf))
  return segments.filter((segment) => heard.has(mediumOf(segment)))
}

function* addTimeline(
  segments: AudioSegment[],
  timeline: HeardTimeline,
  composition: HeardComposition,
): Generator<void, void> {
  const itemById = new Map(timeline.items.map((item) => [item.id, item]))
  const windows = buildTransitionWindows(timeline.transitions, itemById)
  const crossings = soundCrossings(windows, timeline.items, timeline.fps)
  const keyframesOf = new Map(timeline.keyframes.map((container) => [container.itemId, container]))
  const fades = fadeRuns(timeline.items, timeline.fps)
  const timed = timedClips(itemById, timeline.items, timeline.keyframes)
  const heardTracks = new Map(
    soundingTracks(timeline.tracks).map((track) => [
      track.id,
      {
        gain: volumeGain(track.volume),
        eqStagesOf: audioEqStages(track, timeline.tracks, timeline.busAudioEq, timeline.eqStages),
      },
    ]),
  )
  const transitionSounds = windows.flatMap((window) => transitionSound(window, timeline.fps, composition))

  yield
  for (const item of [...timeline.items, ...transitionSounds]) {
    const track = heardTracks.get(item.trackId)
    if (!track || !hasOwnSound(item, timeline.items)) continue
    const { id, from, originId = id, trackId } = item
    const crossing = crossings.get(id)
    const stage: SoundStage = {
      item,
      keyframes: keyframesOf.get(id),
      fps: timeline.fps,
      startFrame: toTopLevel(timeline, from),
      pace: timeline.pace,
      from: (crossing?.startFrame ?? from) - from,
      to: (crossing?.endFrame ?? itemEnd(item)) - from,
      crossfadeIn: crossing?.fadeIn ?? 0,
      crossfadeOut: crossing?.fadeOut ?? 0,
      fadeRun: fades.get(id),
      trackGain: track.gain,
    }
    const heard = {
      from: Math.max(timeline.from, from + stage.from),
      to: Math.min(timeline.to, from + stage.to),
    }
    if (heard.from >= heard.to) continue
    const path = [...timeline.path, { itemId: id, originId, trackId }]
    const clip = { stage, heard, path, eqStages: track.eqStagesOf(item), timed: timed.get(id) }
    if (item.compositionId) yield* addCompoundClip(segments, clip, timeline, composition)
    else segments.push(...clipSegments(clip, timeline, composition.fps))
    yield
  }
}

interface HeardClip {
  stage: SoundStage
  /** Frames of its timeline. */
  heard: { from: number; to: number }
  path: SoundPath
  eqStages: readonly AudioEqSettings[]
  timed?: TimedClip
}

/** One, or several that follow the clip's speed or time-remap keys. */
function clipSegments(clip: HeardClip, timeline: HeardTimeline, topLevelFps: number): AudioSegment[] {
  const { stage, heard, timed } = clip
  const whole = clipSegment(clip, timeline, topLevelFps)
  if (!timed) return [whole]
  const { from } = stage.item
  const pieces = timedPieces(stage, { from: heard.from - from, to: heard.to - from }, timed)
  const pace = (timeline.pace * topLevelFps) / timeline.fps
  return pieces.map((piece) => ({
    ...whole,
    startFrame: piece.startFrame,
    endFrame: piece.endFrame,
    source: piece.source,
    entryFrame: piece.stage.startFrame,
    speed: nearlyOne(piece.speed * pace),
    isReversed: piece.isReversed,
    fades: [piece.stage],
  }))
}

function clipSegment(
  { stage, heard, path, eqStages }: HeardClip,
  timeline: HeardTimeline,
  topLevelFps: number,
): AudioSegment {
  const { item } = stage
  const speed = ((item.speed ?? 1) * timeline.pace * topLevelFps) / timeline.fps
  return {
    itemId: item.id,
    type: item.type === 'video' ? 'video' : 'audio',
    mediaId: item.mediaId,
    src: item.audioSrc || item.src || '',
    startFrame: toTopLevel(timeline, heard.from),
    endFrame: toTopLevel(timeline, heard.to),
    source: clipSourceSeconds(item, timeline.fps),
    entryFrame: stage.startFrame,
    speed: nearlyOne(speed),
    isReversed: item.isReversed ?? false,
    pitchShiftSemitones: (item.audioPitchSemitones ?? 0) + (item.audioPitchCents ?? 0) / 100,
    fades: [],
    audioEqStages: eqStages,
    stages: [stage, ...timeline.stages],
    path,
  }
}

function* addCompoundClip(
  segments: AudioSegment[],
  clip: HeardClip,
  timeline: HeardTimeline,
  composition: HeardComposition,
): Generator<void, void> {
  const { stage, heard } = clip
  const { item } = stage
  // Backward it goes as with keys that take it there.
  const timed = clip.timed ?? (item.isReversed && { item, keyframes: { itemId: item.id, properties: [] } })
  const inner = item.compositionId && composition.compositionById.get(item.compositionId)
  if (!inner || timeline.compositionIds.includes(inner.id)) return
  const content = {
    tracks: inner.tracks,
    items: inner.items,
    transitions: inner.transitions ?? [],
    keyframes: inner.keyframes ?? [],
    fps: inner.fps,
    busAudioEq: inner.busAudioEq,
    eqStages: clip.eqStages,
    path: clip.path,
    compositionIds: [...timeline.compositionIds, inner.id],
  }
  if (timed) {
    const whole: AudioSegment[] = []
    const timing = { startFrame: 0, pace: 1, from: 0, to: inner.durationInFrames, stages: [] }
    yield* addTimeline(whole, { ...content, ...timing }, { ...composition, fps: inner.fps })
    const { sourceFps = inner.fps } = timed.item
    const pieces = timedPieces(
      stage,
      { from: heard.from - item.from, to: heard.to - item.from },
      { ...timed, item: patchItem(timed.item, { sourceFps }) },
    )
    const rates = { fps: composition.fps, innerFps: inner.fps }
    segments.push(...playInPieces(whole, pieces, [stage, ...timeline.stages], rates))
    return
  }
  const { sourceStart, sourceEnd, sourceFps = inner.fps, speed } = clipSourceTiming(item)
  const innerFrames = (frames: number) => timelineFramesToSourceFrames(frames, speed, sourceFps, timeline.fps)
  const pace = timeline.pace * innerFrames(1)
  const playedEnd = sourceStart + innerFrames(heard.to - item.from)
  // A transition shows more of the composition than the clip does, and a cut rounds the end to a whole frame.
  const isCutShort = stage.crossfadeOut === 0 && sourceEnd !== undefined && playedEnd - sourceEnd >= 1
  yield* addTimeline(
    segments,
    {
      ...content,
      startFrame: stage.startFrame - sourceStart / pace,
      pace,
      from: sourceStart + innerFrames(heard.from - item.from),
      to: isCutShort ? sourceEnd : playedEnd,
      stages: [stage, ...timeline.stages],
    },
    composition,
  )
}

function toTopLevel(timeline: HeardTimeline, frame: number): number {
  return timeline.startFrame + frame / timeline.pace
}

export function soundingTracks(tracks: readonly Track[]): Track[] {
  const mutedGroups = new Set(tracks.filter((track) => track.isGroup && track.muted).map((track) => track.id))
  return visibleTracks(tracks).filter(
    (track) => !track.muted && !track.guide && !mutedGroups.has(track.parentTrackId ?? ''),
  )
}

/** A transition that plays a composition is heard like a clip that shows it whole. */
function transitionSound(
  { transition, startFrame, durationInFrames }: TransitionWindow,
  fps: number,
  composition: HeardComposition,
): TimelineItem[] {
  const played = transition.compositionId && composition.compositionById.get(transition.compositionId)
  if (!played) return []
  return [
    {
      id: `transition-audio-${transition.id}`,
      type: 'composition',
      trackId: transition.trackId,
      from: startFrame,
      durationInFrames,
      label: played.name,
      compositionId: played.id,
      sourceStart: 0,
      sourceEnd: played.durationInFrames,
      sourceFps: played.fps,
      speed: played.durationInFrames / played.fps / (durationInFrames / fps),
    },
  ]
}
