import { PlaybackStore } from '@/document/core/playback-store'
import { meterPercent } from '../gains'
import { MIX_RATE } from '../mixdown/mix-format'
import { ScrubGrainStore } from './scrub-player'
import { SoundOutput } from './sound-output'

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
  if (output && PlaybackStore.getState().isPlaying) {
    return { left: output.levelOf(0), right: output.levelOf(1), active: true }
  }
  const { left, right, endsAtMs } = ScrubGrainStore.getState()
  if (performance.now() >= endsAtMs) return { left: 0, right: 0, active: false }
  return { left: meterPercent(left), right: meterPercent(right), active: true }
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
