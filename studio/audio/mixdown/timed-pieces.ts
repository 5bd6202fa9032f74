import { propertyKeysOf } from '@/animation/values/interpolation'
import { sourceMoment, sourceTimeRequest } from '@/animation/values/source-time'
import { linkedAudioItemOf } from '@/document/core/linked-clips'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { SoundStage } from './sound-stage'

/** A stretch of a clip with speed or time-remap keys, at one speed. */
export interface TimedPiece {
  /** Fades it over into its neighbours, and tells its place as a clip does. */
  stage: SoundStage
  /** Where it sounds, in top-level frames. */
  startFrame: number
  endFrame: number
  source: { start: number; end: number }
  /** Source seconds a second of the clip's timeline. */
  speed: number
  isReversed: boolean
}

/** The sound may be this far from its picture. */
const TOLERANCE_FRAMES = 0.1
const SHORTEST_SECONDS = 0.1
const CROSSING_SECONDS = 0.01
/** Stretched sound is in step, and has all its beats, from here on. */
const RUN_UP_SECONDS = 0.07
/** A picture that stands has no sound. */
const SLOWEST = 0.01
/** Speeds this close to 1 are 1. */
const SAME_SPEED = 1e-4
/** Of a frame: where a held time jumps, the piece before ends just in front of it. */
const BEFORE_JUMP = 1e-3

/** A clip with speed or time-remap keys. */
export interface TimedClip {
  item: TimelineItem
  keyframes: ItemKeyframes
}

/** By the clip that sounds, which may be linked with the picture that has the keys. */
export function timedClips(
  itemById: ReadonlyMap<string, TimelineItem>,
  items: readonly TimelineItem[],
  lanes: Iterable<ItemKeyframes>,
): Map<string, TimedClip> {
  const clips = new Map<string, TimedClip>()
  for (const keyframes of lanes) {
    const item = itemById.get(keyframes.itemId)
    const isTimed = ['timeRemap', 'speedRamp'].some((lane) => propertyKeysOf(keyframes, lane).length > 0)
    if (!item || !isTimed) continue
    const sound = item.type === 'audio' ? undefined : linkedAudioItemOf(items, item)
    clips.set((sound ?? item).id, { item, keyframes })
  }
  return clips
}

export function nearlyOne(speed: number): number {
  return Math.abs(speed - 1) <= SAME_SPEED ? 1 : speed
}

/**
 * Cuts the heard frames of a clip where its speed changes. The places of the cuts hang on the keys alone, so that pieces
 * of one clip sound as it does.
 */
export function timedPieces(
  { item, fps, startFrame, pace }: SoundStage,
  heard: { from: number; to: number },
  timed: TimedClip,
): TimedPiece[] {
  const { maxSourceTimeSeconds: _, ...shown } = sourceTimeRequest(timed.item, timed.keyframes, 0, fps)
  const { timeRemapKeyframes = [], speedRampKeyframes = [], sourceFps, reverseSourceEnd = 0 } = shown
  // Backward, the sound of the frame that shows begins at its end.
  const request = { ...shown, reverseSourceEnd: reverseSourceEnd + 1 }
  const backwardLead = timeRemapKeyframes.length > 0 ? 1 / sourceFps : 0
  const keys = timeRemapKeyframes.length > 0 ? timeRemapKeyframes : speedRampKeyframes
  const offset = item.from - timed.item.from
  const sourceAt = (localFrame: number) => sourceMoment({ ...request, localFrame: localFrame + offset })

  const crossing = (CROSSING_SECONDS * fps) / 2
  const runUp = RUN_UP_SECONDS * fps
  const isHeard = (from: number, to: number) =>
    from - crossing - runUp < heard.to && to + crossing > heard.from
  const keyFrames = keys.map(({ frame }) => frame - offset)
  const first = Math.min(heard.from, ...keyFrames.slice(0, 1))
  const last = Math.max(heard.to, ...keyFrames.slice(-1))
  const bounds = [first, ...keyFrames.filter((frame) => frame > first && frame < last), last]
  const stretches = bounds
    .slice(1)
    .flatMap((end, at) => evenStretches({ sourceAt, isHeard, fps }, bounds[at]!, end))

  return stretches.flatMap(([start, end]): TimedPiece[] => {
    const beforeEnd = end - BEFORE_JUMP
    const distance = sourceAt(beforeEnd) - sourceAt(start)
    const speed = (distance / (beforeEnd - start)) * fps
    if (Math.abs(speed) < SLOWEST) return []
    // The even run lies halfway between the ends and the middle of what it stands for.
    const bow = sourceAt((start + beforeEnd) / 2) - sourceAt(start) - distance / 2
    const begin = sourceAt(start) + bow / 2 + (speed < 0 ? backwardLead : 0)
    const from = start === first ? start : start - crossing
    const to = end === last ? end : end + crossing
    const entry = begin + ((from - start) / fps) * speed
    const exit = begin + ((to - start) / fps) * speed
    // There is nothing before the first sample of a source.
    const sourceStart = Math.max(0, Math.min(entry, exit))
    const fades: TimelineItem = {
      id: item.id,
      trackId: item.trackId,
      type: 'audio',
      label: item.label,
      src: '',
      from: 0,
      durationInFrames: to - from,
      sourceStart: 0,
      audioFadeIn: start === first ? 0 : CROSSING_SECONDS,
      audioFadeOut: end === last ? 0 : CROSSING_SECONDS,
    }
    const placeOf = (frame: number) => startFrame + frame / pace
    const stage: SoundStage = {
      item: fades,
      fps,
      startFrame: placeOf(from),
      pace,
      from: 0,
      to: to - from,
      crossfadeIn: 0,
      crossfadeOut: 0,
      trackGain: 1,
    }
    const source = { start: sourceStart, end: sourceStart + Math.abs(exit - entry) }
    return [
      {
        stage,
        startFrame: placeOf(Math.max(heard.from, from - runUp)),
        endFrame: placeOf(Math.min(heard.to, to)),
        source,
        speed: Math.abs(speed),
        isReversed: speed < 0,
      },
    ]
  })
}

interface PlayedTime {
  sourceAt(frame: number): number
  isHeard(from: number, to: number): boolean
  fps: number
}

/** The heard stretches that one speed fits well enough. */
function evenStretches(time: PlayedTime, from: number, to: number): [from: number, to: number][] {
  const { sourceAt, fps } = time
  if (!time.isHeard(from, to)) return []
  const length = to - from - BEFORE_JUMP
  const [first, last] = [sourceAt(from), sourceAt(from + length)]
  const isEven = [0.25, 0.5, 0.75].every((share) => {
    const distance = sourceAt(from + length * share) - (first + (last - first) * share)
    return Math.abs(distance) * fps <= TOLERANCE_FRAMES
  })
  if (isEven || to - from < 2 * SHORTEST_SECONDS * fps) return [[from, to]]
  const middle = (from + to) / 2
  return [...evenStretches(time, from, middle), ...evenStretches(time, middle, to)]
}
