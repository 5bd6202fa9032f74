import { BLEND_MODES } from '@quobrix/agent-core/catalogue/paint-blend-modes'
import type { BlendMode } from '@/document/records'

const CODES = new Map<BlendMode, number>(BLEND_MODES.map((mode, code) => [mode, code]))

/** The number that every shader switches on; an unknown name blends as `normal`. */
export function blendModeCode(mode: BlendMode): number {
  return CODES.get(mode) ?? 0
}
