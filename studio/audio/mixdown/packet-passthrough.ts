/*
 * Decides whether an export can take over the encoded sound of its single source instead of mixing
 * it. The composition's own settings are ruled out first, then the planned segment must cover the
 * whole export from the source's start, and finally its stages must leave the samples alone. A
 * single failed condition gives null.
 */
import { propertyKeysOf } from '@/animation/values/interpolation'
import { isAudioEqAudible } from '@/document/values/audio-eq'
import type { AudioPassthroughPlan, ExportComposition } from '@/media/records'
import { type AudioSegment, planSound } from './sound-plan'
import { heardEffects, type SoundStage } from './sound-stage'

/** The one file whose sound packets may be copied; null unless it sounds untouched from start to end. */
export function getAudioPacketPassthroughPlan(composition: ExportComposition): AudioPassthroughPlan | null {
  const { durationInFrames, fps, masterBusDb, loudness } = composition
  // Written as negations so that NaN is refused too. A master gain of 0 dB counts as none.
  if (!(durationInFrames > 0) || !(fps > 0) || masterBusDb || loudness) return null
  const [segment, ...others] = planSound(composition).segments
  if (!segment?.src || others.length > 0) return null
  const { startFrame, from, to, pace } = segment.stages[0]!
  // Pace converts stage frames to export frames: 60 stage frames at pace 2 fill 30.
  const isWhole = startFrame === 0 && (to - from) / pace === durationInFrames && segment.source.start === 0
  // A compound clip with time keys may play less of the sound than its own stage lasts.
  const isHeardWhole = segment.startFrame === 0 && segment.endFrame === durationInFrames
  if (!isWhole || !isHeardWhole || !isUntouched(segment)) return null
  return { src: segment.src, durationSeconds: durationInFrames / fps }
}

function isUntouched(segment: AudioSegment): boolean {
  return (
    segment.speed === 1 &&
    !segment.isReversed &&
    segment.pitchShiftSemitones === 0 &&
    !segment.audioEqStages.some(isAudioEqAudible) &&
    segment.stages.every(passesUnchanged)
  )
}

function passesUnchanged({ item, keyframes, trackGain, crossfadeIn, crossfadeOut }: SoundStage): boolean {
  // Zero and undefined both mean that nothing is changed.
  const values = [
    item.volume,
    item.audioPan,
    item.audioGainLeft,
    item.audioGainRight,
    item.audioFadeIn,
    item.audioFadeOut,
    crossfadeIn,
    crossfadeOut,
  ]
  // A key on one of these lanes rules copying out, even if its value is 0.
  const lanes = ['volume', 'audioPan', 'audioGainLeft', 'audioGainRight']
  return (
    trackGain === 1 &&
    values.every((value) => !value) &&
    lanes.every((lane) => propertyKeysOf(keyframes, lane).length === 0) &&
    heardEffects(item).length === 0
  )
}
