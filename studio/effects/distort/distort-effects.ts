import type { GpuEffectDefinition } from '@/document/records'

export const DISTORT_EFFECTS: readonly GpuEffectDefinition[] = []
