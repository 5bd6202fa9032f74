import { firstOf } from '@/base/known-entries'
import { decibelsToGain } from '../gains'
import { duckingDbAt } from '../mixdown/ducking'
import type { AudioSegment, DuckingVoice } from '../mixdown/sound-plan'
import { applyStage, type SoundStage } from '../mixdown/sound-stage'

/** The second of the source that a segment plays at a top-level frame. */
export function sourceSecondAt(
  { stages, source, speed, isReversed }: AudioSegment,
  frame: number,
  fps: number,
): number {
  const seconds = ((frame - firstOf(stages).startFrame) / fps) * speed
  return isReversed ? source.end - seconds : source.start + seconds
}

export function stageFrameAt(stage: SoundStage, frame: number): number {
  return (frame - stage.startFrame) * stage.pace
}

/** What the mixdown does to both sides at a frame of the stage's clip: volume, balance and fades. */
export function stageGains(stage: SoundStage, stageFrame: number): [left: number, right: number] {
  const left = Float32Array.of(1)
  const right = Float32Array.of(1)
  applyStage(stage, () => stageFrame, 0, left, right)
  return [left[0]!, right[0]!]
}

export function duckingGain(voices: readonly DuckingVoice[], frame: number): number {
  return decibelsToGain(Math.min(0, ...voices.map(({ span }) => duckingDbAt(span, frame))))
}
