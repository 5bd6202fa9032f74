/*
 * Draws the ranges that a proposed removal would cut from a clip, with a chip for each overlay
 * that names it. Ranges are shares of the clip, drawn in a box 100 wide that stretches with it, so
 * zooming needs no new path.
 */
import { clampUnit } from '@/base/clamp'
import { useStore } from '@/base/use-store'
import { type RemovalOverlay, useRemovalOverlayStore } from '@/text/speech/removal'

/** What a removal that is being looked over would take out of the clip. */
export function RemovalOverlays({ itemId }: { itemId: string }) {
  const overlays = useStore(useRemovalOverlayStore, ({ overlaysByItemId }) => overlaysByItemId[itemId])
  if (!overlays) return null
  return (
    <span className="quobrix-removal-overlays">
      <svg viewBox="0 0 100 1" preserveAspectRatio="none" aria-hidden="true">
        <path
          className="quobrix-removal-ranges"
          d={overlays.flatMap(({ ranges }) => ranges.map(boxOf)).join('')}
        />
      </svg>
      <span className="quobrix-removal-chips">
        {overlays.map(({ id, label, tone, progress }) => {
          // Progress is a share of 1: 0.42 adds "42 %" to the label, and 0 still shows, as only
          // undefined leaves it out.
          const text = progress === undefined ? label : `${label} ${Math.round(progress * 100)} %`
          return (
            <span key={id} className="quobrix-removal-chip" data-tone={tone} title={text}>
              {text}
            </span>
          )
        })}
      </span>
    </span>
  )
}

/** An hour of speech has hundreds: all are one shape. */
function boxOf({ startRatio, endRatio }: RemovalOverlay['ranges'][number]): string {
  // A range from 0.25 to 0.5 becomes M25 0H50V1H25Z, a closed box over the full height.
  const [left, right] = [100 * clampUnit(startRatio), 100 * clampUnit(endRatio)]
  return `M${left} 0H${right}V1H${left}Z`
}
