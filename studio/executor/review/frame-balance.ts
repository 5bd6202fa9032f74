/*
 * Weighs the visible content of one frame by area and returns at most one finding about where its
 * vertical centre lies. Layers are filtered and cut to the canvas first; a wide canvas then goes
 * to the strip test and other shapes to the top-heavy test. Both compare the weighted centre with
 * a point 45 % down the safe area and give up with undefined when there is nothing to say.
 * Geometry stays in canvas pixels until the message turns it into percent of the canvas height.
 */
import { bottomOf, canvasEdges, fillsCanvas, overlapOf } from '../perception/layer-edges'
import type { InspectedLayer, LayerEdges, LayoutFinding, LayoutFrame } from '../records'

interface ContentBox {
  layer: InspectedLayer
  box: LayerEdges
}

/** Width by height. */
const WIDE_ASPECT = 1.2
/** Where in the safe area the eye looks for the middle, from its top. */
const OPTICAL_CENTRE = 0.45

/** Of the canvas height. */
const LOWER_BAND_TOP = 0.6
/** Of the safe height. */
const TOP_HEAVY_MARGIN = 0.12
const LOWER_BAND_SHARE = 0.05
const STRIP_MAX_SHARE = 0.5
const CENTRE_TOLERANCE = 0.12
const EMPTY_BAND_SHARE = 0.4

const FOOTAGE = ['video', 'image', 'graphic']

/** Whether what shows hangs at the top of the frame, or in a strip away from its middle. */
export function checkBalance(
  layers: readonly InspectedLayer[],
  frame: LayoutFrame,
): Omit<LayoutFinding, 'category'>[] {
  const { canvas } = frame
  // A layer on its way in is judged at `rest` if it has one. Cutting to the canvas keeps parts
  // beyond the edge from pulling the centre.
  const boxes = layers.filter(isContent).map((layer) => ({
    layer,
    box: overlapOf(layer.rest ?? layer.bounds, canvasEdges(canvas)),
  }))
  // A full-canvas shape would drag the centre to the middle, so it is dropped. Footage stays even
  // then, because tellUnbalanced must find it to stand down.
  const content = boxes.filter(({ layer, box }) => {
    return areaOf(box) > 0 && (FOOTAGE.includes(layer.type) || !fillsCanvas(box, canvas))
  })
  const message =
    canvas.width / canvas.height > WIDE_ASPECT ? tellUnbalanced(content, frame) : tellTopHeavy(content, frame)
  const largest = largestOf(content)
  if (!message || !largest) return []
  return [{ ...message, itemId: largest.layer.id }]
}

function tellTopHeavy(content: readonly ContentBox[], { canvas, safeArea }: LayoutFrame) {
  const { rect, name } = safeArea
  const centre = centreOf(content)
  const optical = rect.top + OPTICAL_CENTRE * rect.height
  // With a safe area 1210 px high from 230, the optical centre is 774.5 and the limit 629.3: a
  // title centred at 380 goes on to the band test.
  if (centre === undefined || centre > optical - TOP_HEAVY_MARGIN * rect.height) return undefined
  const bandTop = LOWER_BAND_TOP * canvas.height
  // Keeps the band's height at zero or more when the safe area ends above 60 % of the canvas.
  const bandBottom = Math.max(bandTop, bottomOf(rect))
  const band = { left: 0, top: bandTop, width: canvas.width, height: bandBottom - bandTop }
  const inBand = totalArea(content.map(({ box }) => overlapOf(box, band)))
  if (inBand > LOWER_BAND_SHARE * totalArea(content.map(({ box }) => box))) return undefined
  const percent = (y: number) => Math.round((100 * y) / canvas.height)
  return {
    code: 'top_heavy',
    message: `the frame is top-heavy: what shows is centred ${percent(centre)} % down, above the optical centre of the ${name} safe area (${percent(optical)} %), and the lower band (${percent(bandTop)}–${percent(bandBottom)} % down) is empty. Centre the content there: move the block down, build a stack from the centre (each new line lands there and lifts the ones before), or give the lower band the supporting line, the attribution or the call to action (above the platform's UI).`,
  }
}

function tellUnbalanced(all: readonly ContentBox[], { canvas, safeArea }: LayoutFrame) {
  const { rect, name } = safeArea
  if (all.some(({ layer, box }) => FOOTAGE.includes(layer.type) && fillsCanvas(box, canvas))) return undefined
  const centre = centreOf(all)
  if (centre === undefined) return undefined
  const optical = rect.top + OPTICAL_CENTRE * rect.height
  const top = Math.min(...all.map(({ box }) => box.top))
  const bottom = Math.max(...all.map(({ box }) => bottomOf(box)))
  // The empty part is measured on the side away from the content: below it when the centre is
  // high, above it when the centre is low.
  const [emptyTop, emptyBottom] = centre < optical ? [bottom, bottomOf(rect)] : [rect.top, top]
  const isStrip = bottom - top < STRIP_MAX_SHARE * rect.height
  const isOffCentre = Math.abs(centre - optical) > CENTRE_TOLERANCE * rect.height
  // All three must hold: a thin strip, well off centre, with a large gap beside it.
  if (!isStrip || !isOffCentre || emptyBottom - emptyTop < EMPTY_BAND_SHARE * rect.height) return undefined
  const percent = (y: number) => Math.round((100 * y) / canvas.height)
  return {
    code: 'unbalanced',
    message: `the frame is unbalanced: what shows sits in a strip ${percent(top)}–${percent(bottom)} % down, centred ${percent(centre)} % down against the optical centre of the ${name} safe area (${percent(optical)} %), and ${percent(emptyTop)}–${percent(emptyBottom)} % of the height is empty. Spread the layout over the frame (a larger visual, the supporting line or the call to action in the empty band), or centre the block there; leave it if the space is meant.`,
  }
}

function isContent({ type, faint, transitioning }: InspectedLayer): boolean {
  return type !== 'subtitle' && !faint && !transitioning
}

/** Weighted by area. */
function centreOf(content: readonly ContentBox[]): number | undefined {
  const area = totalArea(content.map(({ box }) => box))
  // No content means no centre; this also avoids a division by zero.
  if (area === 0) return undefined
  const moment = content.reduce((sum, { box }) => sum + areaOf(box) * (box.top + box.height / 2), 0)
  return moment / area
}

function largestOf(content: readonly ContentBox[]): ContentBox | undefined {
  // Sorts a copy, as the input is readonly. An empty list gives undefined, and of equal areas the
  // earlier layer wins.
  return content.toSorted((a, b) => areaOf(b.box) - areaOf(a.box))[0]
}

function totalArea(boxes: readonly LayerEdges[]): number {
  return boxes.reduce((sum, box) => sum + areaOf(box), 0)
}

function areaOf({ width, height }: LayerEdges): number {
  return width * height
}
