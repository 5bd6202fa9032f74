import type { ShaderStep } from './records'

export type FrameSize = readonly [width: number, height: number]

const MAX_EXTENT = 8192
const LEAST_SIDE = 8
/** Larger frames show more races, smaller ones cost less. */
const CHECK_SIZES: readonly FrameSize[] = [
  [320, 180],
  [128, 72],
]

/**
 * The frames that would show whether compute passes depend on the order of their workgroups, the preferred first. Each
 * needs two workgroups at least of every compute pass. Answers the name of a pass whose region covers them all.
 */
export function planOrderCheck(steps: readonly ShaderStep[]): readonly FrameSize[] | { pass: string } | null {
  const computed = steps.filter(({ kind }) => kind === 'compute')
  if (computed.length === 0) return null
  const spans = computed.map(({ region: [width, height], scale }) => ({
    x: Math.floor(width / scale) + 1,
    y: Math.floor(height / scale) + 1,
  }))
  const endless = spans.findIndex(({ x, y }) => x > MAX_EXTENT && y > MAX_EXTENT)
  if (endless >= 0) return { pass: computed[endless]!.name }

  const across = Math.max(LEAST_SIDE, ...spans.map(({ x }) => x))
  const down = Math.max(LEAST_SIDE, ...spans.map(({ y }) => y))
  const narrow = spans.filter(({ x, y }) => x <= y).map(({ x }) => x)
  const flat = spans.filter(({ x, y }) => x > y).map(({ y }) => y)
  const candidates: FrameSize[] = [
    ...(across <= MAX_EXTENT ? [[across, LEAST_SIDE] as const] : []),
    ...(down <= MAX_EXTENT ? [[LEAST_SIDE, down] as const] : []),
    [Math.max(LEAST_SIDE, ...narrow), Math.max(LEAST_SIDE, ...flat)],
  ]
  const smallest = candidates.reduce((least, size) => (areaOf(size) < areaOf(least) ? size : least))
  const suits = ([width, height]: FrameSize) => spans.every(({ x, y }) => width >= x || height >= y)
  return [...CHECK_SIZES.filter(suits), smallest]
}

function areaOf([width, height]: FrameSize): number {
  return width * height
}
