import { firstOf } from '@/base/known-entries'
import { decibelsToGain } from '../gains'
import { applyGainCurve } from './control-curve'
import type { AudioDecoderPool } from './decoder-pool'
import { duckingDbAt } from './ducking'
import { MIX_RATE } from './mix-format'
import type { AudioSegment, DuckingVoice, SoundPath } from './sound-plan'
import { applyStage, type SoundStage } from './sound-stage'
import { equalised, playedSource, type SoundStream, stretched, withEffects } from './sound-stream'

/** Frames become samples a little early rather than one late by a rounding. */
const ROUNDING = 1e-6

/** The output samples of a segment; `end` lies behind them, where the next clip begins. */
export function segmentSamples(segment: AudioSegment, fps: number): { start: number; end: number } {
  return { start: frameToSample(segment.startFrame, fps), end: frameToSample(segment.endFrame, fps) }
}

/** A segment's sound from its first output sample on, as it goes into the mix. */
export async function openSegment(
  segment: AudioSegment,
  pool: AudioDecoderPool,
  voices: readonly DuckingVoice[],
  fps: number,
): Promise<SoundStream> {
  const first = segmentSamples(segment, fps).start
  const clip = firstOf(segment.stages)
  const pitch = 2 ** (segment.pitchShiftSemitones / 12)
  const secondsIn = first / MIX_RATE - clip.startFrame / fps

  let sound = await playedSource(segment, pool, secondsIn * segment.speed, pitch)
  if (segment.speed !== pitch) sound = stretched(sound, segment.speed / pitch)
  sound = equalised(sound, segment.audioEqStages)
  for (const stage of segment.stages) {
    const frameAt = (sample: number) => ((sample * fps) / MIX_RATE - stage.startFrame) * stage.pace
    sound = throughStage(withEffects(sound, stage, frameAt, first), stage, frameAt, first)
  }
  return ducked(sound, voicesFor(segment, voices), fps, first)
}

function frameToSample(frame: number, fps: number): number {
  return Math.floor((frame * MIX_RATE) / fps + ROUNDING)
}

function throughStage(
  source: SoundStream,
  stage: SoundStage,
  frameAt: (sample: number) => number,
  firstSample: number,
): SoundStream {
  let at = firstSample
  return async (left, right) => {
    await source(left, right)
    applyStage(stage, frameAt, at, left, right)
    at += left.length
  }
}

function ducked(
  source: SoundStream,
  voices: readonly DuckingVoice[],
  fps: number,
  firstSample: number,
): SoundStream {
  if (voices.length === 0) return source
  const gainAt = (sample: number) => {
    const frame = (sample * fps) / MIX_RATE
    return decibelsToGain(Math.min(0, ...voices.map(({ span }) => duckingDbAt(span, frame))))
  }
  let at = firstSample
  return async (left, right) => {
    await source(left, right)
    applyGainCurve(left, at, gainAt)
    applyGainCurve(right, at, gainAt)
    at += left.length
  }
}

/** The voices that lower a segment. */
export function voicesFor(segment: AudioSegment, voices: readonly DuckingVoice[]): DuckingVoice[] {
  const trackIds = segment.path.map(({ trackId }) => trackId)
  return voices.filter(({ span, path }) => {
    const isTarget = span.targetTrackIds?.some((id) => trackIds.includes(id)) ?? true
    return isTarget && !areOnOneLine(path, segment.path)
  })
}

/** Clips of one track follow each other: a voice must not dip the next piece of itself. */
function areOnOneLine(first: SoundPath, second: SoundPath): boolean {
  const parting = first.findIndex(({ itemId }, depth) => itemId !== second[depth]?.itemId)
  return parting < 0 || first[parting]!.trackId === second[parting]?.trackId
}
