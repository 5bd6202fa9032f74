/*
 * Draws four lines around the area that platformSafeArea gives for the project size. Lines are
 * placed in px of the screen, while their labels tell the margin in px of the project and so don't
 * change with the zoom.
 */
import { translate } from '@/base/translate'
import { platformSafeArea } from '@/document/values/caption-box'
import { type OverlayView, overlayViewScale } from './overlay-mapping'

/** The edges of what platform buttons leave free, each with its margin. */
export function SafeAreaGuides({ view }: { view: OverlayView }) {
  const { width, height } = view.projectSize
  const scale = overlayViewScale(view)
  const safe = platformSafeArea(width, height)
  // The far margins are what is left beyond these edges: with a height of 1920 and a bottom of
  // 1500, the label says 420px.
  const [right, bottom] = [safe.left + safe.width, safe.top + safe.height]
  const margin = (px: number) => `${Math.round(px)}px`
  // The 16 is added after scaling, so the side labels keep that distance below the top line at any
  // zoom.
  const labelTop = safe.top * scale + 16
  const top = translate('preview.captions.safeTop')
  const below = translate('preview.captions.safeBottom')
  return (
    <>
      <div className="quobrix-safe-guide" data-direction="horizontal" style={{ top: safe.top * scale }}>
        <span>{`${top} ${margin(safe.top)}`}</span>
      </div>
      <div className="quobrix-safe-guide" data-direction="horizontal" style={{ top: bottom * scale }}>
        <span>{`${below} ${margin(height - bottom)}`}</span>
      </div>
      <div className="quobrix-safe-guide" data-direction="vertical" style={{ left: safe.left * scale }}>
        <span style={{ top: labelTop, left: 4 }}>{margin(safe.left)}</span>
      </div>
      <div className="quobrix-safe-guide" data-direction="vertical" style={{ left: right * scale }}>
        <span style={{ top: labelTop, right: 4, left: 'auto' }}>{margin(width - right)}</span>
      </div>
    </>
  )
}
