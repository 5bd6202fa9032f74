/*
 * Draws snap lines over the canvas, scaled to the overlay: position 200 at scale 0.5 lies at
 * 100px.
 */
import type { SnapLine } from '@/editing/interaction/layer-snapping'
import { type OverlayView, overlayViewScale } from './overlay-mapping'

/** The lines that hold a dragged layer. */
export function SnapLines({ snapLines, view }: { snapLines: readonly SnapLine[]; view: OverlayView }) {
  // The type is the React key, so there may be one line of each type.
  const scale = overlayViewScale(view)
  return snapLines.map(({ type, position, label }) => (
    <div
      key={type}
      className="quobrix-snap-line"
      data-direction={type}
      style={{ [type === 'vertical' ? 'left' : 'top']: position * scale }}
    >
      <span>{label}</span>
    </div>
  ))
}
