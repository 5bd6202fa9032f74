import { evaluateLane, propertyKeysOf } from '@/animation/values/interpolation'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { AudioEffectStage, AudioEqSettings, ItemKeyframes, TimelineItem } from '@/document/records'
import { decibelsToGain, stereoGains } from '../gains'
import { duckingDbAt, duckingSpansFor } from '../mixdown/ducking'
import { MIX_RATE } from '../mixdown/mix-format'
import { heardEffects, keyedMixes } from '../mixdown/sound-stage'
import { ClipGraph } from './clip-graph'
import { SoundOutput } from './sound-output'

/** What one sounding clip plays through. */
export interface ClipAudioGraph {
  readonly sourceInputNode: AudioNode
  /** Starts at 0. */
  readonly outputGainNode: GainNode
  setEqStages(stages: readonly AudioEqSettings[]): void
  setEffects(stages: readonly AudioEffectStage[]): void
  setStereoGains(gains: readonly [left: number, right: number] | null): void
  dispose(): void
}

let output: SoundOutput | null = null

/** Everything that plays goes here; null where there is no sound. */
export function playbackOutput(): SoundOutput | null {
  if (typeof AudioContext === 'undefined') return null
  output ??= openOutput()
  return output
}

/** When it runs, its `currentTime` is the clock of everything that plays. */
export function playbackAudioContext(): AudioContext | null {
  return playbackOutput()?.context ?? null
}

/** 0 to 100 a side; cheap enough for every animation frame. */
export function outputLevels(): { left: number; right: number; active: boolean } {
  if (!output || !PlaybackStore.getState().isPlaying) return { left: 0, right: 0, active: false }
  return { left: output.levelOf(0), right: output.levelOf(1), active: true }
}

export function createClipAudioGraph(options: { eqStageCount: number }): ClipAudioGraph | null {
  const opened = playbackOutput()
  return opened && new ClipGraph(opened.input, Math.max(1, options.eqStageCount))
}

/** What to set on a clip's graph at a frame of the clip. `stereo` is null where nothing moves the sound. */
export function clipSoundAt(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): { effects: AudioEffectStage[]; mixes: (number | undefined)[]; stereo: [number, number] | null } {
  const effects = heardEffects(item)
  const mixes = keyedMixes(effects, { keyframes, fps }).map((mixAt) => mixAt?.(frame))
  const sides = (['audioPan', 'audioGainLeft', 'audioGainRight'] as const).map((property) => {
    const keys = propertyKeysOf(keyframes, property)
    const value = item[property] ?? 0
    return {
      isKeyed: keys.length > 0,
      value: keys.length > 0 ? evaluateLane(keys, frame, value, fps) : value,
    }
  })
  const isMoved = sides.some(({ isKeyed, value }) => isKeyed || value !== 0)
  const [pan, left, right] = sides.map(({ value }) => value) as [number, number, number]
  return { effects, mixes, stereo: isMoved ? stereoGains(pan, left, right) : null }
}

/** How far the others lower a clip of the open timeline, at a frame of the clip. */
export function liveDuckingGain(itemId: string, frame: number): number {
  const { itemById, items, tracks } = ItemsStore.getState()
  const item = itemById.get(itemId)
  if (!item) return 1
  const { fps } = useTimelineStore.getState()
  const mutedTracks = new Set(tracks.filter((track) => track.muted).map((track) => track.id))
  let db = 0
  for (const voice of items) {
    // Clips of one track follow each other: a voice must not dip the next piece of itself.
    if (voice.trackId === item.trackId || mutedTracks.has(voice.trackId)) continue
    const span = duckingSpansFor(voice, voice.trackId, fps)
    if (!span || span.targetTrackIds?.includes(item.trackId) === false) continue
    db = Math.min(db, duckingDbAt(span, item.from + frame))
  }
  return decibelsToGain(db)
}

/** Browsers hold a context back until the person has done something. */
function openOutput(): SoundOutput {
  const context = new AudioContext({ sampleRate: MIX_RATE, latencyHint: 'interactive' })
  const wake = () => {
    if (context.state === 'suspended') void context.resume()
  }
  for (const gesture of ['pointerdown', 'keydown']) {
    addEventListener(gesture, wake, { capture: true, passive: true })
  }
  return new SoundOutput(context)
}
