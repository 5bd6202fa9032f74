import { audioMixProperty } from '@quobrix/agent-core/catalogue/audio-effects'
import { evaluateLane, propertyKeysOf } from '@/animation/values/interpolation'
import type { AudioEffectStage, ItemKeyframes, Keyframe, TimelineItem } from '@/document/records'
import { fadeGainAtFrame } from '@/document/values/fades'
import { stereoGains, volumeGain } from '../gains'
import { applyGainCurve } from './control-curve'
import type { FadeRun } from './fade-runs'

/** What one clip does to the sound that passes it. A compound clip does it to all that it holds. */
export interface SoundStage {
  item: TimelineItem
  keyframes?: ItemKeyframes
  /** Of the timeline that holds the clip. */
  fps: number
  /** The top-level frame at which the clip begins, fractional within compound clips. */
  startFrame: number
  /** Frames of the clip that pass in one top-level frame. */
  pace: number
  /** The frames of the clip that sound; under a transition they reach past its ends. */
  from: number
  to: number
  /** Frames over which a transition brings the sound in and takes it out. */
  crossfadeIn: number
  crossfadeOut: number
  /** Where the clip's fades reach over cuts. */
  fadeRun?: FadeRun
  /** Linear gain of the clip's track. */
  trackGain: number
}

/** Tells the frame of a stage's clip at an output sample. */
export type FrameAtSample = (sample: number) => number

export function heardEffects(item: TimelineItem): AudioEffectStage[] {
  return (item.audioEffects ?? []).filter((effect) => effect.enabled !== false)
}

/** The keyed mix of each effect, at a frame of the clip; nothing where the effect's own mix holds. */
export function keyedMixes(
  effects: readonly AudioEffectStage[],
  { keyframes, fps }: Pick<SoundStage, 'keyframes' | 'fps'>,
): (((frame: number) => number) | undefined)[] {
  return effects.map(({ id, params }) => {
    const keys = propertyKeysOf(keyframes, audioMixProperty(id))
    if (keys.length === 0) return undefined
    return (frame) => Math.max(0, Math.min(1, evaluateLane(keys, frame, params.mix ?? 1, fps)))
  })
}

/** Applies volume, balance and fades in place. A sound that they leave alone stays exact. */
export function applyStage(
  stage: SoundStage,
  frameAt: FrameAtSample,
  firstSample: number,
  left: Float32Array,
  right: Float32Array,
): void {
  const { item, keyframes, fps, trackGain } = stage
  const volume = keyedValue(keyframes, 'volume', item.volume, fps)
  const pan = keyedValue(keyframes, 'audioPan', item.audioPan, fps)
  const gainLeft = keyedValue(keyframes, 'audioGainLeft', item.audioGainLeft, fps)
  const gainRight = keyedValue(keyframes, 'audioGainRight', item.audioGainRight, fps)

  const isKeyed = [volume, pan, gainLeft, gainRight].some(({ keys }) => keys.length > 0)
  const gainOf = (side: 0 | 1, frame: number) =>
    volumeGain(volume.at(frame)) *
    stereoGains(pan.at(frame), gainLeft.at(frame), gainRight.at(frame))[side] *
    trackGain
  if (isKeyed) {
    applyGainCurve(left, firstSample, (sample) => gainOf(0, frameAt(sample)))
    applyGainCurve(right, firstSample, (sample) => gainOf(1, frameAt(sample)))
  } else {
    multiply(left, gainOf(0, 0))
    multiply(right, gainOf(1, 0))
  }
  applyFades(stage, frameAt, firstSample, left, right)
}

/** What it does to both sides at a frame of its clip. */
export function stageGains(stage: SoundStage, stageFrame: number): [left: number, right: number] {
  const left = Float32Array.of(1)
  const right = Float32Array.of(1)
  applyStage(stage, () => stageFrame, 0, left, right)
  return [left[0]!, right[0]!]
}

interface KeyedValue {
  keys: readonly Keyframe[]
  at(frame: number): number
}

function keyedValue(
  keyframes: ItemKeyframes | undefined,
  property: string,
  value = 0,
  fps: number,
): KeyedValue {
  const keys = propertyKeysOf(keyframes, property)
  return { keys, at: keys.length > 0 ? (frame) => evaluateLane(keys, frame, value, fps) : () => value }
}

function multiply(samples: Float32Array, gain: number): void {
  if (gain === 1) return
  for (let i = 0; i < samples.length; i++) samples[i]! *= gain
}

/** The clip's own fades times those of its transitions. */
function applyFades(
  stage: SoundStage,
  frameAt: FrameAtSample,
  firstSample: number,
  left: Float32Array,
  right: Float32Array,
): void {
  const { fps, from, to, crossfadeIn, crossfadeOut, fadeRun } = stage
  const { clip: item, offset } = fadeRun ?? { clip: stage.item, offset: 0 }
  const durationInFrames = to - from
  const fadedFrames = fadeRun ? item.durationInFrames : durationInFrames
  const fadeInFrames = (item.audioFadeIn ?? 0) * fps
  const fadeOutFrames = (item.audioFadeOut ?? 0) * fps
  const headEnd = Math.max(fadeInFrames - offset, crossfadeIn)
  const tailStart = Math.min(fadedFrames - offset - fadeOutFrames, durationInFrames - crossfadeOut)
  if (headEnd === 0 && tailStart === durationInFrames) return

  const start = frameAt(firstSample) - from
  const step = frameAt(1) - frameAt(0)
  for (let i = 0; i < left.length; i++) {
    const frame = start + i * step
    if (frame >= headEnd && frame < tailStart) continue
    const gain =
      fadeGainAtFrame({
        frame: frame + offset,
        durationInFrames: fadedFrames,
        fadeInFrames,
        fadeOutFrames,
        fadeInCurve: item.audioFadeInCurve,
        fadeOutCurve: item.audioFadeOutCurve,
        fadeInCurveX: item.audioFadeInCurveX,
        fadeOutCurveX: item.audioFadeOutCurveX,
      }) *
      fadeGainAtFrame({
        frame,
        durationInFrames,
        fadeInFrames: crossfadeIn,
        fadeOutFrames: crossfadeOut,
        useEqualPower: true,
      })
    left[i]! *= gain
    right[i]! *= gain
  }
}
