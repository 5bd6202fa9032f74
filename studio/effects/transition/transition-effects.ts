/*
 * Gathers the transition definitions of the neighbouring modules in one read-only list, in the
 * order in which they stand here.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { cardWipe } from './card-wipe'
import { gradientWipe } from './gradient-wipe'
import { blockDissolve, linearWipe, radialWipe, venetianBlinds } from './wipes'

export const TRANSITION_EFFECTS: readonly GpuEffectDefinition[] = [
  linearWipe,
  radialWipe,
  venetianBlinds,
  blockDissolve,
  cardWipe,
  gradientWipe,
]
