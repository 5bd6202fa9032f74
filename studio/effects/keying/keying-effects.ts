import type { GpuEffectDefinition } from '@/document/records'
import { chromaKey, linearColorKey, lumaKey, spillSuppressor } from './color-keys'
import { differenceKey } from './difference-key'
import { keyCleaner } from './key-cleaner'
import { matteChoker } from './matte-choker'
import { refineEdge } from './refine-edge'

export const KEYING_EFFECTS: readonly GpuEffectDefinition[] = [
  chromaKey,
  lumaKey,
  linearColorKey,
  differenceKey,
  spillSuppressor,
  matteChoker,
  keyCleaner,
  refineEdge,
]
