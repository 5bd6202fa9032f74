import type { GpuEffectDefinition } from '@/document/records'
import { displacementMap } from './displacement-map'

export const DISTORT_EFFECTS: readonly GpuEffectDefinition[] = [displacementMap]
