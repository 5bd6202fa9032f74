import type { GpuEffectDefinition } from '@/document/records'
import { differenceKey } from './difference-key'

export const KEYING_EFFECTS: readonly GpuEffectDefinition[] = [differenceKey]
