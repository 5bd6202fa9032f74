import type { GpuEffectDefinition } from '@/document/records'

export const GENERATE_EFFECTS: readonly GpuEffectDefinition[] = []
