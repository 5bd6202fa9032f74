import type { GpuEffectDefinition } from '@/document/records'
import { gradientWipe } from './gradient-wipe'

export const TRANSITION_EFFECTS: readonly GpuEffectDefinition[] = [gradientWipe]
