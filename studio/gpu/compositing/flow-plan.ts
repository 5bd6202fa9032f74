import type { Size } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'

/** Motion is measured on a small copy: finer detail costs much and adds noise. */
export const FLOW_MAX_SIDE = 512
const MIN_LEVEL_SIDE = 12
const SEARCH_RADIUS = 3
const REFINEMENTS = 4

/** One size of the grey pyramid; the levels lie one behind the other. */
export interface PyramidLevel extends Size {
  /** In texels, behind all finer levels. */
  offset: number
}

export interface FlowStep {
  entryPoint: 'grayMain' | 'downMain' | 'upMain' | 'searchMain' | 'lkMain' | 'smoothMain'
  level: PyramidLevel
  /** What the shader's `Step` begins with. */
  parameters: readonly number[]
  searchRadius?: number
  /** The picture of a gray step. */
  picture?: 0 | 1
}

export function flowWorkingSize(width: number, height: number, maxSide: number): Size {
  const scale = Math.min(1, maxSide / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** From the working size down by halves, as long as there is something left to match. */
export function flowPyramidLevels(width: number, height: number): PyramidLevel[] {
  const levels = [{ width, height, offset: 0 }]
  for (;;) {
    const finer = lastOf(levels)
    const next = { width: Math.ceil(finer.width / 2), height: Math.ceil(finer.height / 2) }
    if (Math.min(next.width, next.height) < MIN_LEVEL_SIDE) return levels
    levels.push({ ...next, offset: finer.offset + finer.width * finer.height })
  }
}

export function pyramidTexelCount(levels: readonly PyramidLevel[]): number {
  const coarsest = lastOf(levels)
  return coarsest.offset + coarsest.width * coarsest.height
}

/** Both pictures as grey pyramids, that of the later one behind that of the earlier. */
export function planGraySteps(levels: readonly PyramidLevel[]): FlowStep[] {
  const second = pyramidTexelCount(levels)
  const [finest, ...coarser] = levels as [PyramidLevel, ...PyramidLevel[]]
  const gray = (picture: 0 | 1): FlowStep => ({
    entryPoint: 'grayMain',
    level: finest,
    parameters: [finest.width, finest.height, 0, 0, picture * second, 0, 0, 0],
    picture,
  })
  const down = coarser.map((level, index): FlowStep => {
    const finer = levels[index]!
    const offsets = [level.offset, second + level.offset, finer.offset, second + finer.offset]
    const parameters = [level.width, level.height, finer.width, finer.height, ...offsets]
    return { entryPoint: 'downMain', level, parameters }
  })
  return [gray(0), gray(1), ...down]
}

/** The motion from one picture to the other, from coarse to fine. */
export function planFlowSteps(
  levels: readonly PyramidLevel[],
  direction: 'forward' | 'backward',
): FlowStep[] {
  const second = pyramidTexelCount(levels)
  const [from, to] = direction === 'forward' ? [0, second] : [second, 0]
  return levels.toReversed().flatMap((level, index, order) => {
    const coarser = order[index - 1]
    const size = [level.width, level.height, coarser?.width ?? 0, coarser?.height ?? 0]
    const parameters = [...size, from + level.offset, to + level.offset, 0, 0]
    const step = (entryPoint: FlowStep['entryPoint']): FlowStep => ({ entryPoint, level, parameters })
    return [
      step('upMain'),
      ...(coarser ? [] : [{ ...step('searchMain'), searchRadius: SEARCH_RADIUS }]),
      ...Array.from({ length: REFINEMENTS }, () => step('lkMain')),
      step('smoothMain'),
    ]
  })
}
