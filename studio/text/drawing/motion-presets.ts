import { clampUnit } from '@/base/clamp'
import type { GlyphMotion } from '../records'

/** What a preset says of a unit; the rest of its letters' motion stays neutral. */
export type UnitMotion = Pick<GlyphMotion, 'dx' | 'dy' | 'scale' | 'rotation' | 'alpha' | 'soften'>

export interface UnitMoment {
  /** Eased; 0 hides an entering unit, 1 has it at rest. Leaving units run backwards. */
  presence: number
  /** Whether the unit's own motion has begun. */
  hasBegun: boolean
  /** Turns of a loop, the unit's own delay included. */
  cycle: number
  fontSize: number
  intensity: number
}

type UnitPose = (moment: UnitMoment) => Partial<UnitMotion>

const REST: Readonly<UnitMotion> = { dx: 0, dy: 0, scale: 1, rotation: 0, alpha: 1, soften: 0 }

const away = ({ presence }: UnitMoment) => 1 - presence
const fade = ({ presence }: UnitMoment) => clampUnit(presence)
/** A letter that moves far shows early, so that its way is seen. */
const earlyFade = (moment: UnitMoment) => Math.min(1, fade(moment) * 2.5)
const swing = ({ cycle }: UnitMoment) => Math.sin(cycle * 2 * Math.PI)

const POSES: Readonly<Record<string, UnitPose>> = {
  typewriter: ({ hasBegun }) => ({ alpha: hasBegun ? 1 : 0 }),
  'fade-up': (at) => ({ alpha: fade(at), dy: away(at) * 0.6 * at.fontSize * at.intensity }),
  rise: (at) => ({ alpha: earlyFade(at), dy: away(at) * 1.3 * at.fontSize * at.intensity }),
  cascade: (at) => ({
    alpha: earlyFade(at),
    dy: -away(at) * 0.9 * at.fontSize * at.intensity,
    rotation: -away(at) * 0.35 * at.intensity,
  }),
  pop: (at) => ({ alpha: earlyFade(at), scale: Math.max(0, 1 - away(at) * Math.min(1, at.intensity)) }),
  'blur-in': (at) => ({ alpha: fade(at), soften: Math.max(0, away(at)) * 0.3 * at.fontSize * at.intensity }),
  'slide-mask': (at) => ({ alpha: fade(at), dx: -away(at) * 1.1 * at.fontSize * at.intensity }),
  'wave-in': (at) => ({
    alpha: earlyFade(at),
    dy: Math.sin(away(at) * 1.5 * Math.PI) * 0.7 * at.fontSize * at.intensity,
  }),
  'fade-down': (at) => ({ alpha: fade(at), dy: away(at) * 0.6 * at.fontSize * at.intensity }),
  sink: (at) => ({ alpha: earlyFade(at), dy: away(at) * 1.3 * at.fontSize * at.intensity }),
  'pop-out': (at) => ({ alpha: earlyFade(at), scale: Math.max(0, 1 - away(at) * Math.min(1, at.intensity)) }),
  'blur-out': (at) => ({ alpha: fade(at), soften: Math.max(0, away(at)) * 0.3 * at.fontSize * at.intensity }),
  'typewriter-erase': ({ hasBegun }) => ({ alpha: hasBegun ? 0 : 1 }),
  pulse: (at) => ({ scale: 1 + 0.08 * swing(at) * at.intensity }),
  wave: (at) => ({ dy: -0.16 * swing(at) * at.fontSize * at.intensity }),
  shimmer: (at) => ({ alpha: 1 - 0.3 * (1 + swing(at)) * Math.min(1.5, at.intensity) }),
  swing: (at) => ({ rotation: 0.12 * swing(at) * at.intensity }),
}

export function hasUnitMotion(presetId: string): boolean {
  return Object.hasOwn(POSES, presetId)
}

export function unitMotionAt(presetId: string, moment: UnitMoment): UnitMotion {
  return { ...REST, ...POSES[presetId]?.(moment) }
}
