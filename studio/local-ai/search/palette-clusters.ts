import { deltaE2000, type Lab } from '@/base/color'
import { labTriple, type PaletteColor } from '@/storage/library/scene-search'

/** A colour that stands for others like it. */
export interface PaletteCluster extends PaletteColor {
  /** How many they are. */
  count: number
}

const MOST_PASSES = 20
/** Centres that move less have settled. */
const SETTLED = 0.5

/** Groups colours by how different they look. */
export function clusterPalette(
  colors: readonly PaletteColor[],
  count: number,
  mostPasses = MOST_PASSES,
): PaletteCluster[] {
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
function assignColors(colors: readonly PaletteColor[], centres: readonly Lab[]): PaletteCluster[] {
  const sums = centres.map(() => ({ l: 0, a: 0, b: 0, weight: 0, count: 0 }))
  for (const color of colors) {
    const distances = centres.map((centre) => deltaE2000(labTriple(color), centre))
    const sum = sums[distances.indexOf(Math.min(...distances))]
    if (!sum) continue
    sum.l += color.l * color.weight
    sum.a += color.a * color.weight
    sum.b += color.b * color.weight
    sum.weight += color.weight
    sum.count++
  }
  return sums.map(({ l, a, b, weight, count }) => {
    const total = weight || 1
    return { l: l / total, a: a / total, b: b / total, weight, count }
  })
}

function distanceTo(color: PaletteColor, centres: readonly Lab[]): number {
  return Math.min(...centres.map((centre) => deltaE2000(labTriple(color), centre)))
}
