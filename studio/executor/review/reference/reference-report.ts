/*
 * Turns a finished comparison into lines of text. The overall numbers come first, then the layers
 * that differ, then those that match or lie outside, and last the places without a layer. Sections
 * with nothing to tell are left out with their titles. Layers are named through the given lookup,
 * not by their raw id.
 */
import type { LayerEdges } from '../../records'
import type { LayerComparison, ReferenceComparison } from './records'

/** The comparison as the agent reads it, what is worst first. */
export function referenceReportText(
  { deltaE, differing, coverage, scale, layers, unexplained }: ReferenceComparison,
  handleOf: (id: string) => string,
): string {
  const withStatus = (status: LayerComparison['status']) => layers.filter((layer) => layer.status === status)
  // Ranks by strength times spread: ΔE 5 over half the layer (2.5) comes before ΔE 20 over a tenth
  // (2). The filter made a new array, so sorting leaves the comparison as it was.
  const worstFirst = withStatus('differs').sort((a, b) => b.deltaE * b.differing - a.deltaE * a.differing)
  // Gives a list of one line or none, so that it can be spread into the report.
  const named = (title: string, status: LayerComparison['status']) => {
    const handles = withStatus(status).map(({ id }) => handleOf(id))
    return handles.length > 0 ? [`${title}: ${handles.join(', ')}`] : []
  }
  return [
    `Overall: mean ΔE ${tellDeltaE(deltaE)}, ${tellShare(differing)} of compared pixels differ; the reference covers ${tellShare(coverage)} of the frame. Positions are canvas pixels, measured to about ${Math.max(1, Math.round(1 / scale))} px.`,
    ...(worstFirst.length > 0 ? ['Layers that differ, worst first:'] : []),
    ...worstFirst.map((layer) => tellLayer(layer, handleOf)),
    ...named('Match', 'match'),
    ...named('Outside the reference', 'outside'),
    ...(unexplained.length > 0 ? ['Differences no layer covers (missing or misplaced content):'] : []),
    ...unexplained.map(
      (place) =>
        `- ${tellBox(place.box)}: ΔE ${tellDeltaE(place.deltaE)}; reference colours ${tellColours(place.colours)}`,
    ),
  ].join('\n')
}

function tellLayer(layer: LayerComparison, handleOf: (id: string) => string): string {
  const { id, type, box, deltaE, differing, move, resize, colours } = layer
  // Optional parts drop out whole, which keeps the separators right.
  return [
    `- ${handleOf(id)} (${type}) ${tellBox(box)}: ΔE ${tellDeltaE(deltaE)}, ${tellShare(differing)} differ`,
    ...(move ? [`move ${signed(move.x)},${signed(move.y)}`] : []),
    ...(resize ? [`size ${signed(resize.width)},${signed(resize.height)}`] : []),
    ...(colours && colours.reference.length > 0
      ? [`colours reference ${tellColours(colours.reference)}, yours ${tellColours(colours.render)}`]
      : []),
  ].join('; ')
}

function tellBox({ left, top, width, height }: LayerEdges): string {
  return `${Math.round(left)},${Math.round(top)} ${Math.round(width)}x${Math.round(height)}`
}

function tellColours(colours: readonly string[]): string {
  // The dash stands where no colour filled enough of the place to be listed.
  return colours.join(' ') || '—'
}

function tellDeltaE(deltaE: number): string {
  return deltaE.toFixed(1)
}

function tellShare(share: number): string {
  const percent = share * 100
  // Shares under one percent keep a decimal, so 0.004 reads 0.4% and not 0%.
  return `${percent > 0 && percent < 1 ? percent.toFixed(1) : Math.round(percent)}%`
}

function signed(pixels: number): string {
  // Negative numbers bring their own sign, and 0 stays bare.
  return pixels > 0 ? `+${pixels}` : `${pixels}`
}
