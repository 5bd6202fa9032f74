import type { AudioPulse } from '@/document/records'

export interface BeatPulse {
  strength: number
  chroma: number
  /** Through the pulse, 0 to 1. */
  phase: number
  /** 24 bits, red first. */
  glowColor: number
}

/** The share of a pulse in which it rises. */
export const PULSE_RISE = 0.15

const WHITE = 0xffffff

/** The strongest pulse at a frame of the clip; null for a pulse that is off or has no beats. */
export function beatPulseAt(pulse: AudioPulse | undefined, frame: number): BeatPulse | null {
  if (!pulse?.enabled || pulse.beats.length === 0) return null
  const { durationFrames, glowColorBase } = pulse
  let strongest: { height: number; progress: number; amplitude: number } | undefined
  for (const beat of pulse.beats) {
    const progress = (frame - beat.frame) / Math.max(1, durationFrames)
    if (progress < 0 || progress >= 1) continue
    const rise = progress < PULSE_RISE ? progress / PULSE_RISE : (1 - progress) / (1 - PULSE_RISE)
    const height = rise * (0.5 + 0.5 * beat.amplitude)
    if (!strongest || height > strongest.height) strongest = { height, progress, amplitude: beat.amplitude }
  }
  if (!strongest) return { strength: 0, chroma: 0, phase: 0, glowColor: glowColorBase }
  const { height, progress, amplitude } = strongest
  const bright = mix24(glowColorBase, WHITE, 0.18 + 0.28 * amplitude)
  return {
    strength: pulse.strength * height,
    chroma: pulse.chroma * (1 - progress) * (0.5 + 0.5 * amplitude),
    phase: progress,
    glowColor: mix24(glowColorBase, bright, height),
  }
}

function mix24(from: number, to: number, amount: number): number {
  const channel = (shift: number) => {
    const start = (from >> shift) & 255
    return Math.round(start + (((to >> shift) & 255) - start) * amount) << shift
  }
  return channel(16) | channel(8) | channel(0)
}
