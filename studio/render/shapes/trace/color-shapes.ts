import { formatHexColor } from '@/base/color'
import { signedArea } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { ShapePath } from '@/document/records'
import { MAX_SHAPE_VERTICES } from '@/document/values/shape-path'
import { simplifyContour, smoothContour, traceContours } from './contours'
import { NO_COLOR, type PicturePixels, reduceToPalette } from './palette'

/** One colour of a flat picture, over all more common ones; px of the picture. */
export interface ColorShape {
  color: string
  paths: ShapePath[]
  /** How many have the colour. */
  pixels: number
}

/**
 * The most common colour first. Each shape reaches under all rarer ones, so that no gap opens where outlines were
 * simplified; the first is the silhouette of the picture.
 */
export function traceColorShapes(pixels: PicturePixels, colors: number, detail: number): ColorShape[] {
  const { width, height } = pixels
  const { palette, labels, others, shares } = reduceToPalette(pixels, colors)
  const counts = palette.map(() => 0)
  for (const label of labels) if (label !== NO_COLOR) counts[label]!++
  const ranked = palette
    .map((_, label) => label)
    .filter((label) => counts[label]! > 0)
    .sort((a, b) => counts[b]! - counts[a]! || a - b)
  const rankOf = new Uint8Array(NO_COLOR + 1).fill(NO_COLOR)
  for (const [rank, label] of ranked.entries()) rankOf[label] = rank
  return ranked.flatMap((label, rank) => {
    const covers = (other: number) => other !== NO_COLOR && rankOf[other]! >= rank
    const coverage = labels.map((own, at) => {
      const other = others[at]!
      if (other === NO_COLOR || covers(own) === covers(other)) return covers(own) ? 255 : 0
      return covers(own) ? shares[at]! : 255 - shares[at]!
    })
    const paths = traceMask(coverage, width, height, detail)
    const [red, green, blue] = mapTuple(palette[label]!, (channel) => channel / 255)
    return paths.length > 0
      ? { color: formatHexColor([red, green, blue]), paths, pixels: counts[label]! }
      : []
  })
}

function traceMask(coverage: Uint8Array, width: number, height: number, detail: number): ShapePath[] {
  const at = (coarse: number, fine: number) => coarse + ((fine - coarse) * detail) / 100
  const contours = traceContours(coverage, width, height)
  const corner = at(80, 40)
  let [tolerance, smallest] = [at(2, 0.5), at(64, 4)]
  while (true) {
    const paths = contours
      .filter((contour) => Math.abs(signedArea(contour)) >= smallest)
      .map((contour) => simplifyContour(contour, tolerance, corner))
      .filter((contour) => contour.length >= 3)
      .map(smoothContour)
    // A busy picture has more corners than a layer can draw.
    if (paths.reduce((sum, { vertices }) => sum + vertices.length, 0) <= MAX_SHAPE_VERTICES) return paths
    tolerance *= 1.5
    smallest *= 2
  }
}
