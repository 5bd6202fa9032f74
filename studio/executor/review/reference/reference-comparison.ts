/*
 * Scores a render against a reference picture, as a whole, by layer, and where no layer lies. The
 * colour difference is worked out once for all pixels, and the later steps read their regions from
 * it. For a layer it also looks for the drawn content in both pictures, to tell a shift or another
 * size from a wrong colour. Measuring happens in rendered px; boxes, moves and sizes go back in
 * canvas px by way of the scale.
 */
import type { Point, Size } from '@/base/geometry'
import type { Picture } from '../../perception/backdrops'
import { canvasEdges, outsideBy, overlapOf } from '../../perception/layer-edges'
import type { LayerEdges } from '../../records'
import { connectedRegions } from './connected-regions'
import { contentBounds, growEdges } from './content-bounds'
import { comparePictures, mainColours, type PictureDifference, regionDifference } from './picture-difference'
import type { ComparedLayer, LayerComparison, ReferenceComparison, UncoveredDifference } from './records'

/** Two pictures of one size; `scale` is their px for each canvas px. */
interface PicturePair {
  render: Picture
  reference: Picture
  difference: PictureDifference
  scale: number
}

/**
 * Both limits must hold for a match: a small mean can hide a small part that is quite wrong.
 */
const LAYER_MATCH_DELTA_E = 2
const LAYER_MATCH_DIFFERING = 0.05

/** Of the render. What is larger is the surroundings rather than stands in them. */
const MAX_MEASURED_SHARE = 0.4

/** px of the render. Past its box a layer draws no more than a stroke or a shadow. */
const OWN_CONTENT_REACH = 8

const CELL_PIXELS = 16
const CELL_DIFFERING = 0.25
const MAX_UNCOVERED = 6

/** Holds a render against a reference picture of the same size. */
export function compareWithReference(
  canvas: Size,
  render: Picture,
  reference: Picture,
  layers: readonly ComparedLayer[],
): ReferenceComparison {
  const difference = comparePictures(render, reference)
  const scale = render.width / canvas.width
  const pair = { render, reference, difference, scale }
  // Null where the reference covers nothing, which then reads as zeros throughout.
  const whole = regionDifference(difference, canvasEdges(render))
  return {
    deltaE: whole?.deltaE ?? 0,
    differing: whole?.differing ?? 0,
    coverage: (whole?.pixels ?? 0) / (render.width * render.height),
    scale,
    layers: layers.map((layer) => compareLayer(layer, pair)),
    unexplained: uncoveredDifferences(layers, pair),
  }
}

function compareLayer(layer: ComparedLayer, pair: PicturePair): LayerComparison {
  const { render, reference, difference, scale } = pair
  const box = scaleEdges(layer.box, scale)
  const region = overlapOf(box, difference.covered)
  const measured = regionDifference(difference, region)
  // The zeros stand for nothing measured here, so the status has to be read before the numbers.
  if (!measured) return { ...layer, status: 'outside', deltaE: 0, differing: 0 }
  const { deltaE, differing } = measured
  // Gets the full box rather than the covered part, so that a cut does not pass for another size.
  const change = estimateMoveResize(box, pair)
  const isClose = deltaE < LAYER_MATCH_DELTA_E && differing < LAYER_MATCH_DIFFERING
  // A layer whose colours are close still differs when it has moved or changed size.
  if (isClose && !change.move && !change.resize) return { ...layer, status: 'match', deltaE, differing }
  const colours = {
    reference: mainColours(reference, difference, region),
    render: mainColours(render, difference, region),
  }
  return { ...layer, status: 'differs', deltaE, differing, ...change, colours }
}

function estimateMoveResize(
  region: LayerEdges,
  { render, reference, difference, scale }: PicturePair,
): { move?: Point; resize?: Size } {
  if (region.width * region.height > MAX_MEASURED_SHARE * render.width * render.height) return {}
  const drawn = contentBounds(render, region, difference.covered)
  // The reference is searched only if the render shows content. Both searches start from the same
  // region, so a wanted shape far from it is not found.
  const wanted = drawn && contentBounds(reference, region, difference.covered)
  // What reaches far out of the box is another layer's.
  if (!wanted || outsideBy(drawn, growEdges(region, OWN_CONTENT_REACH)) > 0) return {}
  // Math.round gives -0 for small negative values; `|| 0` makes that a plain 0.
  const inCanvas = (pixels: number) => Math.round(pixels / scale) || 0
  // Centres are compared, so growth by the same amount on both sides is a change of size and not a
  // move.
  const move = {
    x: inCanvas(wanted.left + wanted.width / 2 - drawn.left - drawn.width / 2),
    y: inCanvas(wanted.top + wanted.height / 2 - drawn.top - drawn.height / 2),
  }
  const resize = {
    width: inCanvas(wanted.width - drawn.width),
    height: inCanvas(wanted.height - drawn.height),
  }
  // One rendered pixel is 1 / scale canvas px: 2 at scale 0.5, 4 at 0.25. At full scale the limit
  // stays 2.
  const precision = Math.max(2, Math.ceil(1 / scale))
  // A move counts from the precision on, a size only beyond it, since one smoothed pixel at an
  // edge already changes a width by that much.
  return {
    ...(Math.max(Math.abs(move.x), Math.abs(move.y)) >= precision && { move }),
    ...(Math.max(Math.abs(resize.width), Math.abs(resize.height)) > precision && { resize }),
  }
}

function uncoveredDifferences(
  layers: readonly ComparedLayer[],
  { render, reference, difference, scale }: PicturePair,
): UncoveredDifference[] {
  const whole = canvasEdges(render)
  const columns = Math.ceil(render.width / CELL_PIXELS)
  const rows = Math.ceil(render.height / CELL_PIXELS)
  const boxes = layers.map(({ box }) => scaleEdges(box, scale))
  // Cells at the right and bottom are cut to the picture: at 200 px wide, the 13th column keeps 8
  // px.
  const toPixels = ({ left, top, width, height }: LayerEdges) => {
    const cells = { left: left * CELL_PIXELS, top: top * CELL_PIXELS }
    return overlapOf({ ...cells, width: width * CELL_PIXELS, height: height * CELL_PIXELS }, whole)
  }
  const differs = Array.from({ length: columns * rows }, (_, index) => {
    const cell = toPixels({ left: index % columns, top: Math.floor(index / columns), width: 1, height: 1 })
    // The centre decides whether a cell belongs to a layer, so a cell that a layer only grazes can
    // still be listed.
    const centre = { left: cell.left + cell.width / 2, top: cell.top + cell.height / 2, width: 0, height: 0 }
    if (boxes.some((box) => outsideBy(centre, box) <= 0)) return false
    // In a fully covered cell of 256 pixels, more than 64 must differ. A cell the reference
    // doesn't cover counts as the same.
    return (regionDifference(difference, cell)?.differing ?? 0) > CELL_DIFFERING
  })
  return connectedRegions(differs, columns)
    .map(toPixels)
    .sort((a, b) => b.width * b.height - a.width * a.height)
    .slice(0, MAX_UNCOVERED)
    .map((region) => ({
      box: scaleEdges(region, 1 / scale),
      deltaE: regionDifference(difference, region)?.deltaE ?? 0,
      colours: mainColours(reference, difference, region),
    }))
}

function scaleEdges({ left, top, width, height }: LayerEdges, scale: number): LayerEdges {
  // Edges are rounded, not sizes, so that boxes that adjoin still do: at 1.5, 0 to 1 becomes 0 to
  // 2 and 1 to 2 becomes 2 to 3.
  const [x, y] = [Math.round(left * scale), Math.round(top * scale)]
  return {
    left: x,
    top: y,
    width: Math.round((left + width) * scale) - x,
    height: Math.round((top + height) * scale) - y,
  }
}
