import { propertyKeysOf } from '@/animation/values/interpolation'
import { sourceMoment, sourceTimeRequest } from '@/animation/values/source-time'
import { linkedAudioItemOf } from '@/document/core/linked-clips'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { SoundStage } from './sound-stage'

/** A stretch of a clip with speed or time-remap keys, at one speed. */
export interface TimedPiece {
  /** Fades it over into its neighbours, and tells its place as a clip does. */
  stage: SoundStage
  /** Frames of the clip. */
  from: number
  to: number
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

/** Cuts the heard frames of a clip where its speed changes. */
export function timedPieces(
  { item, fps, startFrame, pace }: SoundStage,
  heard: { from: number; to: number },
  timed: TimedClip,
): TimedPiece[] {
  const { maxSourceTimeSeconds: _, ...request } = sourceTimeRequest(timed.item, timed.keyframes, 0, fps)
  const { timeRemapKeyframes = [], speedRampKeyframes = [], sourceFps } = request
  const keys = timeRemapKeyframes.length > 0 ? timeRemapKeyframes : speedRampKeyframes
  const offset = item.from - timed.item.from
  const sourceAt = (localFrame: number) => sourceMoment({ ...request, localFrame: localFrame + offset })

  const inside = keys
    .map(({ frame }) => frame - offset)
    .filter((frame) => frame > heard.from && frame < heard.to)
  const bounds = [heard.from, ...inside, heard.to]
  const cuts = bounds.slice(1).flatMap((end, at) => evenStretches(sourceAt, bounds[at]!, end, fps))
  const crossing = (CROSSING_SECONDS * fps) / 2

  return cuts.flatMap((start, at): TimedPiece[] => {
    const end = cuts[at + 1] ?? heard.to
    const last = end - BEFORE_JUMP
    const distance = sourceAt(last) - sourceAt(start)
    const speed = (distance / (last - start)) * fps
    if (Math.abs(speed) < SLOWEST) return []
    // The even run lies halfway between the ends and the middle of what it stands for.
    const bow = sourceAt((start + last) / 2) - sourceAt(start) - distance / 2
    // Backward, the sound of the frame that shows begins at its end.
    const first = sourceAt(start) + bow / 2 + (speed < 0 ? 1 / sourceFps : 0)
    const from = at === 0 ? start : start - crossing
    const to = at === cuts.length - 1 ? end : end + crossing
    const entry = first + ((from - start) / fps) * speed
    const exit = first + ((to - start) / fps) * speed
    // There is nothing before the first sample of a source.
    const begin = Math.max(0, Math.min(entry, exit))
    const fades: TimelineItem = {
      id: item.id,
      trackId: item.trackId,
      type: 'audio',
      label: item.label,
      src: '',
      from: 0,
      durationInFrames: to - from,
      sourceStart: 0,
      audioFadeIn: at === 0 ? 0 : CROSSING_SECONDS,
      audioFadeOut: at === cuts.length - 1 ? 0 : CROSSING_SECONDS,
    }
    const stage: SoundStage = {
      item: fades,
      fps,
      startFrame: startFrame + from / pace,
      pace,
      from: 0,
      to: to - from,
      crossfadeIn: 0,
      crossfadeOut: 0,
      trackGain: 1,
    }
    const source = { start: begin, end: begin + Math.abs(exit - entry) }
    const runUp = at === 0 ? 0 : Math.min(from - heard.from, RUN_UP_SECONDS * fps)
    return [{ stage, from: from - runUp, to, source, speed: Math.abs(speed), isReversed: speed < 0 }]
  })
}

/** Where stretches begin that one speed fits well enough. */
function evenStretches(sourceAt: (frame: number) => number, from: number, to: number, fps: number): number[] {
  const length = to - from - BEFORE_JUMP
  const [first, last] = [sourceAt(from), sourceAt(from + length)]
  const isEven = [0.25, 0.5, 0.75].every((share) => {
    const distance = sourceAt(from + length * share) - (first + (last - first) * share)
    return Math.abs(distance) * fps <= TOLERANCE_FRAMES
  })
  if (isEven || to - from < 2 * SHORTEST_SECONDS * fps) return [from]
  const middle = (from + to) / 2
  return [...evenStretches(sourceAt, from, middle, fps), ...evenStretches(sourceAt, middle, to, fps)]
}
