import type { GpuEffectDefinition } from '@/document/records'

export const TRANSITION_EFFECTS: readonly GpuEffectDefinition[] = []
