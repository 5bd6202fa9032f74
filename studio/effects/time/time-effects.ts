import type { GpuEffectDefinition } from '@/document/records'

export const TIME_EFFECTS: readonly GpuEffectDefinition[] = []
