import { deltaE2000, type Lab } from '@/base/color'
import { labTriple, type PaletteColor } from '@/storage/library/scene-search'

/** A colour that stands for others like it. */
export interface PaletteCluster extends PaletteColor {
  /** How many they are. */
  count: number
}

const MOST_PASSES = 20
/** Of CIELAB. */
const CELL = 3
/** Centres that move less have settled. */
const SETTLED = 0.5

/** Groups colours by how different they look. */
export function clusterPalette(
  palette: readonly PaletteColor[],
  count: number,
  mostPasses = MOST_PASSES,
): PaletteCluster[] {
  const colors = mergeAlike(palette)
  let centres = seedCentres(colors, count)
  for (let pass = 0; pass < mostPasses; pass++) {
    const clusters = assignColors(colors, centres).filter(({ weight }) => weight > 0)
    const next = clusters.map(labTriple)
    const isSettled =
      next.length === centres.length &&
      next.every((centre, index) => deltaE2000(centre, centres[index]!) < SETTLED)
    if (isSettled) return clusters
    centres = next
  }
  const members = assignColors(colors, centres)
  return members.map(({ weight, count: members }, index) => {
    const [l, a, b] = centres[index]!
    return { l, a, b, weight, count: members }
  })
}

/** Nobody can tell the colours of a cell apart, and comparing each with each takes long. */
function mergeAlike(palette: readonly PaletteColor[]): PaletteCluster[] {
  const cells = new Map<string, PaletteCluster>()
  for (const color of palette) {
    const key = labTriple(color)
      .map((value) => Math.round(value / CELL))
      .join()
    const known = cells.get(key) ?? { l: 0, a: 0, b: 0, weight: 0, count: 0 }
    cells.set(key, addColor(known, { ...color, count: 1 }))
  }
  return [...cells.values()].filter(({ weight }) => weight > 0).map(meanOf)
}

/** The heaviest colour, then those that are heavy and far from all before. */
function seedCentres(colors: readonly PaletteColor[], count: number): Lab[] {
  const centres: Lab[] = []
  while (centres.length < Math.min(count, colors.length)) {
    let best: { color: PaletteColor; worth: number } | null = null
    for (const color of colors) {
      const distance = centres.length > 0 ? distanceTo(color, centres) : 1
      const worth = color.weight * distance ** 2
      if (worth > (best?.worth ?? 0)) best = { color, worth }
    }
    if (!best) break
    centres.push(labTriple(best.color))
  }
  return centres
}

/** Each cluster with the weighted mean of its colours. */
function assignColors(colors: readonly PaletteCluster[], centres: readonly Lab[]): PaletteCluster[] {
  const sums = centres.map(() => ({ l: 0, a: 0, b: 0, weight: 0, count: 0 }))
  for (const color of colors) {
    const distances = centres.map((centre) => deltaE2000(labTriple(color), centre))
    const sum = sums[distances.indexOf(Math.min(...distances))]
    if (!sum) continue
    addColor(sum, color)
  }
  return sums.map(meanOf)
}

function addColor(sum: PaletteCluster, { l, a, b, weight, count }: PaletteCluster): PaletteCluster {
  sum.l += l * weight
  sum.a += a * weight
  sum.b += b * weight
  sum.weight += weight
  sum.count += count
  return sum
}

function meanOf({ l, a, b, weight, count }: PaletteCluster): PaletteCluster {
  const total = weight || 1
  return { l: l / total, a: a / total, b: b / total, weight, count }
}

function distanceTo(color: PaletteColor, centres: readonly Lab[]): number {
  return Math.min(...centres.map((centre) => deltaE2000(labTriple(color), centre)))
}
