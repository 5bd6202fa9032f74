import type { BevelStyle, BlendMode, GlowStyle, LayerStyles, ShadowStyle } from '@/document/records'
import { gradientFillOf } from '@/document/values/paint'
import { fillGradientOverlay, fillPatternOverlay } from './overlay-pictures'
import { completeSatin, completeStroke, type SatinValues, type StrokeValues } from './style-values'

/** Drawn within a plane of the layer's size, or all over the layer. */
export interface StylePaint<Plane> {
  plane?: Plane
  /** Absent for a picture, which has colours of its own. */
  color?: string
  opacity: number
  mode: BlendMode
}

/** Makes what the styles of one layer are painted in, on canvases or on the GPU. */
export interface StylePlanes<Plane> {
  /** A soft silhouette of the layer, or of all around it for the styles within it. */
  silhouette(style: GlowStyle & Partial<Pick<ShadowStyle, 'distance' | 'angle'>>, isInner: boolean): Plane
  stroke(stroke: StrokeValues, side: 'outside' | 'inside'): Plane
  /** The light on its slopes, or the shade. */
  bevel(bevel: BevelStyle, part: 'highlight' | 'shadow'): Plane
  satin(satin: SatinValues): Plane
  picture(draw: (context: OffscreenCanvasRenderingContext2D) => void): Plane
}

export interface StylePlan<Plane> {
  /** Beneath the layer, the lowest first; a drop shadow comes before all others. */
  around: StylePaint<Plane>[]
  /** Over its own colour and within its alpha. */
  within: StylePaint<Plane>[]
}

/** In the order in which the styles lie over each other. */
export function planStyles<Plane>(
  styles: LayerStyles,
  planes: StylePlanes<Plane>,
  place: Parameters<typeof fillPatternOverlay>[2],
): StylePlan<Plane> {
  const { dropShadow, outerGlow, innerGlow, innerShadow, bevel } = styles
  const { patternOverlay, gradientOverlay, colorOverlay } = styles
  const stroke = styles.stroke && completeStroke(styles.stroke)
  const satin = styles.satin && completeSatin(styles.satin)
  const around: StylePaint<Plane>[] = []
  const within: StylePaint<Plane>[] = []

  for (const style of [dropShadow, outerGlow]) {
    if (style) around.push({ ...paintOf(style), plane: planes.silhouette(style, false) })
  }
  if (stroke && stroke.position !== 'inside') {
    around.push({ ...paintOf(stroke), plane: planes.stroke(stroke, 'outside') })
  }

  if (patternOverlay) {
    const { opacity = 0.5, blendMode: mode = 'normal' } = patternOverlay
    const plane = planes.picture((context) => fillPatternOverlay(context, patternOverlay, place))
    within.push({ plane, opacity, mode })
  }
  const gradient = gradientOverlay && gradientFillOf(gradientOverlay)
  if (gradient) {
    const { opacity = 1, blendMode: mode = 'normal' } = gradientOverlay
    const plane = planes.picture((context) => fillGradientOverlay(context, gradient, place))
    within.push({ plane, opacity, mode })
  }
  if (colorOverlay) within.push(paintOf(colorOverlay))
  if (satin) within.push({ ...paintOf(satin), plane: planes.satin(satin) })
  for (const style of [innerGlow, innerShadow]) {
    if (style) within.push({ ...paintOf(style), plane: planes.silhouette(style, true) })
  }
  if (stroke && stroke.position !== 'outside') {
    within.push({ ...paintOf(stroke), plane: planes.stroke(stroke, 'inside') })
  }

  if (bevel && bevel.size > 0) {
    const { shadowColor, shadowOpacity, shadowMode, highlightColor, highlightOpacity, highlightMode } = bevel
    const shades = [
      { color: shadowColor, opacity: shadowOpacity, mode: shadowMode, plane: planes.bevel(bevel, 'shadow') },
      {
        color: highlightColor,
        opacity: highlightOpacity,
        mode: highlightMode,
        plane: planes.bevel(bevel, 'highlight'),
      },
    ]
    if (bevel.style !== 'inner') around.push(...shades)
    if (bevel.style !== 'outer') within.push(...shades)
  }
  return { around, within }
}

function paintOf({
  color,
  opacity = 1,
  blendMode = 'normal',
}: {
  color: string
  opacity?: number
  blendMode?: BlendMode
}): StylePaint<never> {
  return { color, opacity, mode: blendMode }
}
