/*
 * Shows the pick overlay while the canvas is in its track picking mode, and starts the tracking
 * with what was drawn.
 */
import { useStore } from '@/base/use-store'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import type { OverlayView } from '@/ui/canvas/overlay-mapping'
import { useTranslate } from '@/ui/kit/use-translate'
import { trackOnClip } from './footage-actions'
import { PickOverlay } from './pick-overlay'

/** Lies over the picture while something in it is chosen to be tracked. */
export function TrackPicker(view: OverlayView) {
  const translate = useTranslate()
  const editing = useStore(CanvasEditingStore, (state) => state.editing)
  if (editing?.kind !== 'trackPick') return null
  // Both are part of the key below, so another clip or another kind of pick mounts a fresh overlay
  // without a half-drawn box.
  const { itemId, pick } = editing
  const { width, height } = view.projectSize
  return (
    <PickOverlay
      key={`${itemId} ${pick}`}
      pick={pick}
      label={translate(pick === 'point' ? 'editor.trackFollow.picking' : 'tracking.drawBox')}
      view={view}
      onPick={(drawn) => {
        // Moves the origin from the top left corner to the middle, as trackOnClip expects. On 1920
        // by 1080, a point at 1060, 440 becomes 100, -100. A box keeps its size, and its corner is
        // moved the same way.
        const place = { x: drawn.x - width / 2, y: drawn.y - height / 2 }
        if (pick === 'point') void trackOnClip(itemId, 'point', place)
        else void trackOnClip(itemId, 'object', { ...drawn, ...place })
      }}
    />
  )
}
