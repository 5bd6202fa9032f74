import type { GradientGeometry, GradientStop, GradientType } from './shapes'

export type PaintBlendMode =
  | 'normal'
  | 'dissolve'
  | 'dancing-dissolve'
  | 'darken'
  | 'multiply'
  | 'color-burn'
  | 'classic-color-burn'
  | 'linear-burn'
  | 'darker-color'
  | 'lighten'
  | 'screen'
  | 'color-dodge'
  | 'classic-color-dodge'
  | 'linear-dodge'
  | 'lighter-color'
  | 'overlay'
  | 'soft-light'
  | 'hard-light'
  | 'vivid-light'
  | 'linear-light'
  | 'pin-light'
  | 'hard-mix'
  | 'difference'
  | 'classic-difference'
  | 'exclusion'
  | 'subtract'
  | 'divide'
  | 'hue'
  | 'saturation'
  | 'color'
  | 'luminosity'

export type BlendMode =
  | PaintBlendMode
  | 'stencil-alpha'
  | 'stencil-luma'
  | 'silhouette-alpha'
  | 'silhouette-luma'
  | 'alpha-add'
  | 'luminescent-premul'

export interface LayerStyles {
  backgroundBlur?: { enabled?: boolean; size: number }
  dropShadow?: ShadowStyle & { knocksOut?: boolean }
  innerShadow?: ShadowStyle
  outerGlow?: GlowStyle
  innerGlow?: GlowStyle
  colorOverlay?: { enabled?: boolean; color: string; opacity?: number; blendMode?: PaintBlendMode }
  gradientOverlay?: GradientOverlayStyle
  patternOverlay?: PatternOverlayStyle
  satin?: SatinStyle
  stroke?: LayerStrokeStyle
  bevel?: BevelStyle
  /** Of the layer's own picture, its styles excepted. */
  fillOpacity?: number
  knockout?: 'shallow' | 'deep'
}

/** Sizes in px, `spread` in percent. */
export interface GlowStyle {
  enabled?: boolean
  color: string
  opacity: number
  size: number
  spread: number
}

/** `angle` is where the light comes from, anticlockwise from the right. */
export interface ShadowStyle extends GlowStyle {
  distance: number
  angle: number
}

export interface GradientOverlayStyle extends GradientGeometry {
  enabled?: boolean
  fillType: GradientType
  gradientStops: GradientStop[]
  opacity?: number
  blendMode?: PaintBlendMode
}

export interface PatternOverlayStyle {
  enabled?: boolean
  pattern: 'dots' | 'lines' | 'checks' | 'grid' | 'noise'
  color: string
  opacity?: number
  blendMode?: PaintBlendMode
  /** Percent of a tile of 24 px. */
  scale?: number
  angle?: number
}

export interface SatinStyle {
  enabled?: boolean
  color: string
  opacity?: number
  blendMode?: PaintBlendMode
  angle?: number
  distance?: number
  size?: number
  invert?: boolean
}

export interface LayerStrokeStyle {
  enabled?: boolean
  color: string
  opacity?: number
  size?: number
  position?: 'outside' | 'inside' | 'center'
}

export interface BevelStyle {
  enabled?: boolean
  style: 'inner' | 'outer' | 'emboss' | 'pillow'
  technique: 'smooth' | 'chisel-hard' | 'chisel-soft'
  direction: 'up' | 'down'
  depth: number
  size: number
  soften: number
  angle: number
  altitude: number
  highlightColor: string
  highlightOpacity: number
  highlightMode: PaintBlendMode
  shadowColor: string
  shadowOpacity: number
  shadowMode: PaintBlendMode
}
