import type { LayerStyles } from '@/document/records'
import { activeLayerStyles } from '@/document/values/layer-styles'
import { completeSatin, completeStroke } from './style-values'

/** A blur has faded away this many times its size from the edge. */
const BLUR_REACH = 1.5

/** Px of the layer that its styles reach past its own pixels. */
export function layerStyleExtent(layerStyles: LayerStyles | undefined): number {
  const { dropShadow, outerGlow, bevel, ...styles } = activeLayerStyles(layerStyles) ?? {}
  const stroke = styles.stroke && completeStroke(styles.stroke)
  const satin = styles.satin && completeSatin(styles.satin)
  return Math.max(
    0,
    dropShadow ? dropShadow.distance + dropShadow.size * BLUR_REACH : 0,
    outerGlow ? outerGlow.size * BLUR_REACH : 0,
    stroke && stroke.position !== 'inside' ? stroke.size / (stroke.position === 'center' ? 2 : 1) + 1 : 0,
    bevel && bevel.style !== 'inner' ? bevel.size + bevel.soften * BLUR_REACH : 0,
    satin ? satin.distance / 2 + satin.size * BLUR_REACH : 0,
  )
}
