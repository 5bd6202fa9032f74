import type { GpuEffectDefinition } from '@/document/records'

export const STYLIZE_EFFECTS: readonly GpuEffectDefinition[] = []
