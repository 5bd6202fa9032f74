/*
 * Finds how far the content in a region of a picture really reaches, whatever box it was given.
 * The commonest colour along the border of a wider window counts as the surroundings, and pixels
 * that differ from it are content. The window is cut into cells, cells with content are joined
 * into groups, and the groups that meet the region are united. Content that reaches the rim of the
 * window has no known end, so it gives null.
 */
import type { Picture } from '../../perception/backdrops'
import { bottomOf, meets, outsideBy, overlapOf, rightOf } from '../../perception/layer-edges'
import type { LayerEdges } from '../../records'
import { connectedRegions } from './connected-regions'
import { colourAt, commonColours } from './picture-difference'

/** px. How far around its box a layer's content is looked for at least. */
const MIN_REACH = 16

/** Of a channel, 0 to 1. */
const BACKGROUND_TOLERANCE = 0.06

/** px. Content that lies nearer together belongs together, as the words of a line do. */
const MIN_GAP = 2
const MAX_GAP = 12

/**
 * The bounds of what stands out from its surroundings in and around a region; null where nothing does, or where it runs
 * on. Regions are in px of the picture, of which `covered` counts.
 */
export function contentBounds(picture: Picture, region: LayerEdges, covered: LayerEdges): LayerEdges | null {
  // A region of 40x20 px is searched 20 px further on all sides, one of 10x10 px still 16.
  const reach = Math.max(MIN_REACH, Math.round(Math.max(region.width, region.height) / 2))
  const around = growEdges(region, reach)
  const window = overlapOf(around, covered)
  const [surroundings] = commonColours(picture, borderPixels(window, picture.width))
  // A window without area has no border pixels and thus no colour.
  if (!surroundings) return null
  const isContent = (x: number, y: number) =>
    colourAt(picture, y * picture.width + x).some(
      (channel, index) => Math.abs(channel - surroundings.colour[index]!) > BACKGROUND_TOLERANCE,
    )

  // A quarter of the shorter side: 20 px gives cells of 5 px, 100 px is held at 12. Larger cells
  // bridge wider spaces between parts.
  const gap = Math.min(MAX_GAP, Math.max(MIN_GAP, Math.round(Math.min(region.width, region.height) / 4)))
  const columns = Math.ceil(window.width / gap)
  const cells = Array.from({ length: columns * Math.ceil(window.height / gap) }, (_, cell) => {
    const left = window.left + (cell % columns) * gap
    const top = window.top + Math.floor(cell / columns) * gap
    return boundsWhere(overlapOf({ left, top, width: gap, height: gap }, window), isContent)
  })
  const groups = connectedRegions(
    cells.map((bounds) => bounds !== null),
    columns,
  )
  const found = groups
    .map(({ left, top, width, height }) => {
      // Takes the cells within the bounds of the group, which can include cells of another group
      // that lies inside them.
      const inGroup = cells.filter((_, cell) => {
        const [x, y] = [cell % columns, Math.floor(cell / columns)]
        return x >= left && x < left + width && y >= top && y < top + height
      })
      return uniteEdges(inGroup.filter((bounds) => bounds !== null))
    })
    .filter((bounds) => meets(bounds, region))
  if (found.length === 0) return null
  const content = uniteEdges(found)
  // Content must stay 1 px inside the window, except where the covered area ends sooner: there it
  // may touch the edge, since nothing beyond could continue it.
  const runsOn = outsideBy(content, overlapOf(growEdges(around, -1), growEdges(covered, 1))) > 0
  return runsOn ? null : content
}

export function growEdges({ left, top, width, height }: LayerEdges, by: number): LayerEdges {
  return { left: left - by, top: top - by, width: width + 2 * by, height: height + 2 * by }
}

function boundsWhere(region: LayerEdges, isContent: (x: number, y: number) => boolean): LayerEdges | null {
  // Starts inside out, so that a region without content keeps right at or below left and gives
  // null.
  let [left, top, right, bottom] = [rightOf(region), bottomOf(region), region.left, region.top]
  for (let y = region.top; y < bottomOf(region); y++) {
    for (let x = region.left; x < rightOf(region); x++) {
      if (!isContent(x, y)) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = y + 1
    }
  }
  return right > left ? { left, top, width: right - left, height: bottom - top } : null
}

/**
 * Needs at least one box, as reduce has no start value. Both callers see to that: a group has a
 * marked cell, and an empty `found` returns before.
 */
function uniteEdges(boxes: readonly LayerEdges[]): LayerEdges {
  return boxes.reduce((a, b) => {
    const left = Math.min(a.left, b.left)
    const top = Math.min(a.top, b.top)
    const width = Math.max(rightOf(a), rightOf(b)) - left
    return { left, top, width, height: Math.max(bottomOf(a), bottomOf(b)) - top }
  })
}

function borderPixels(window: LayerEdges, pictureWidth: number): number[] {
  const { left, top, width, height } = window
  // Without this, a window with height but no width would still list pixels down its sides.
  if (width === 0 || height === 0) return []
  const across = Array.from({ length: width }, (_, index) => left + index)
  const along = Array.from({ length: height }, (_, index) => top + index)
  // Corner pixels are listed twice, which hardly shifts the shares.
  return [
    ...across.flatMap((x) => [top * pictureWidth + x, (bottomOf(window) - 1) * pictureWidth + x]),
    ...along.flatMap((y) => [y * pictureWidth + left, y * pictureWidth + rightOf(window) - 1]),
  ]
}
