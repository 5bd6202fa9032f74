import type { GpuEffectDefinition } from '@/document/records'

export const KEYING_EFFECTS: readonly GpuEffectDefinition[] = []
