import type { GpuEffectDefinition } from '@/document/records'
import { texturize } from './texturize'

export const STYLIZE_EFFECTS: readonly GpuEffectDefinition[] = [texturize]
