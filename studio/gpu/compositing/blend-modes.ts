import { PAINT_BLEND_MODES } from '@quobrix/agent-core/catalogue/paint-blend-modes'
import type { BlendMode } from '@/document/records'

/** In the order of their codes. */
export const BLEND_MODES = [
  ...PAINT_BLEND_MODES,
  'stencil-alpha',
  'stencil-luma',
  'silhouette-alpha',
  'silhouette-luma',
  'alpha-add',
  'luminescent-premul',
] as const satisfies readonly BlendMode[]

const CODES = new Map<BlendMode, number>(BLEND_MODES.map((mode, code) => [mode, code]))

/** The number that every shader switches on; an unknown name blends as `normal`. */
export function blendModeCode(mode: BlendMode): number {
  return CODES.get(mode) ?? 0
}
