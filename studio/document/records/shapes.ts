import type { Rect } from '@/base/geometry'
import type { PictureFields } from './items'
import type { FractionPair, PathVertex } from './placement'
import type { BlendMode } from './styles'

export type GradientType = 'linear' | 'radial' | 'conic' | 'diamond'

export interface GradientStop {
  /** 0 to 100. */
  position: number
  color: string
  opacity?: number
}

/** Centres and radius in percent of the box. */
export interface GradientGeometry {
  gradientAngle?: number
  gradientCenterX?: number
  gradientCenterY?: number
  gradientFocalX?: number
  gradientFocalY?: number
  gradientRadius?: number
}

export type ShapeType =
  'rectangle' | 'circle' | 'ellipse' | 'triangle' | 'star' | 'polygon' | 'heart' | 'path'

/** The paint of a shape. */
export interface ShapeStyle extends GradientGeometry {
  fillEnabled?: boolean
  fillColor?: string
  fillType?: 'solid' | GradientType
  gradientStops?: GradientStop[]
  gradientStartColor?: string
  gradientEndColor?: string
  fillRule?: 'nonzero' | 'evenodd'
  strokeEnabled?: boolean
  strokeColor?: string
  strokeWidth?: number
  strokeLineCap?: 'butt' | 'round' | 'square'
  strokeLineJoin?: 'miter' | 'round' | 'bevel'
  strokeMiterLimit?: number
  /** Up to three pairs of dash and gap, px; a gap left unset is as long as its dash. */
  strokeDash?: number
  strokeGap?: number
  strokeDash2?: number
  strokeGap2?: number
  strokeDash3?: number
  strokeGap3?: number
  strokeDashOffset?: number
  extraFills?: ExtraFill[]
  extraStrokes?: ExtraStroke[]
}

export interface ExtraFill extends GradientGeometry {
  color: string
  opacity?: number
  enabled?: boolean
  fillType?: 'solid' | GradientType
  gradientStops?: GradientStop[]
}

export interface ExtraStroke {
  color: string
  width: number
  opacity?: number
  enabled?: boolean
  behindFill?: boolean
  dash?: number
  gap?: number
  dashOffset?: number
}

/** What gives a shape its outline. */
export interface ShapeGeometry {
  shapeType: ShapeType
  cornerRadius?: number
  cornerTopLeft?: number
  cornerTopRight?: number
  cornerBottomRight?: number
  cornerBottomLeft?: number
  /** Points of a star, sides of a polygon. */
  points?: number
  /** Of a star, as a share of the outer radius. */
  innerRadius?: number
  /** Percent. */
  starOuterRoundness?: number
  starInnerRoundness?: number
  /** Where a triangle points. */
  direction?: 'up' | 'down' | 'left' | 'right'
  pathVertices?: PathVertex[]
  pathSubpaths?: PathSubpath[]
  /** Closed unless false. */
  pathClosed?: boolean
  shapeOperators?: ShapeOperator[]
  shapeRepeater?: ShapeRepeater
  shapeBooleans?: ShapeBoolean[]
}

export interface PathSubpath {
  vertices: PathVertex[]
  closed?: boolean
}

/** px, degrees and percent. */
export type ShapeOperator = { enabled?: boolean } & (
  | { type: 'offset'; amount: number; join?: 'miter' | 'round' | 'bevel'; miterLimit?: number }
  | { type: 'roundCorners'; radius: number }
  | { type: 'zigZag'; size: number; ridges: number; smooth?: boolean }
  | { type: 'puckerBloat'; amount: number }
  | { type: 'twist'; angle: number; centerX?: number; centerY?: number }
  | {
      type: 'wiggle'
      size: number
      detail: number
      speed: number
      correlation?: number
      seed?: number
      smooth?: boolean
    }
)

export interface ShapeRepeater {
  copies: number
  offset?: number
  positionX?: number
  positionY?: number
  rotation?: number
  /** Percent. */
  scale?: number
  anchorX?: number
  anchorY?: number
  startOpacity?: number
  endOpacity?: number
  stack?: 'above' | 'below'
  enabled?: boolean
}

/** A shape inside another; place and size in percent of the parent's box. */
export interface ShapePart extends ShapeGeometry {
  x?: number
  y?: number
  width?: number
  height?: number
  rotation?: number
  /** The bare corners of a path without handles. */
  vertices?: FractionPair[]
}

export interface ShapeBoolean extends ShapePart {
  operation: 'union' | 'subtract' | 'intersect' | 'exclude'
  enabled?: boolean
}

export type ShapeFields = PictureFields &
  ShapeStyle &
  ShapeGeometry & {
    shapeMorph?: ShapePart
    /** 0 to 100. */
    morphProgress?: number
    trimPathMode?: 'individually'
    /** Percent of the outline, as `trimPathEnd`. */
    trimPathStart?: number
    trimPathEnd?: number
    trimPathOffset?: number
    taperStartLength?: number
    taperEndLength?: number
    taperStartWidth?: number
    taperEndWidth?: number
    /** A graphic layer whose picture fills the shape. */
    htmlPaint?: { itemId: string }
    /** In a composition that plays as a transition: the clip that fills the shape. */
    transitionSource?: 'outgoing' | 'incoming'
    isMask?: boolean
    maskType?: 'clip' | 'alpha'
    maskFeather?: number
    maskOpacity?: number
    maskInvert?: boolean
  }

/** One shape layer to be, made of text, of a drawing or of a traced picture. */
export interface ShapeDraft {
  label: string
  paths: ShapePath[]
  opacity: number
  /** For a layer with this box, in pixels of the space that the paths were drawn in. */
  style(box: Rect): ShapeStyle & Pick<PictureFields, 'masks' | 'layerStyles'>
  /** Width over height of the box in which the paint looks as it was drawn. */
  boxRatio?: number
  /** The groups around it, outermost first. */
  groups?: { key: string; label: string; opacity: number; blendMode?: BlendMode }[]
  blendMode?: BlendMode
}

/** In pixels of the box that it was drawn in. */
export interface ShapePath {
  vertices: PathVertex[]
  closed: boolean
}
