import type { Matrix2D, Point } from '@/base/geometry'

export interface ItemTransform {
  /** Centre of the box from the centre of the canvas, px. */
  x: number
  y: number
  /** px away from the viewer. */
  z?: number
  width: number
  height: number
  depth?: number
  /** px from the top left corner of the box; its centre when absent. */
  anchorX?: number
  anchorY?: number
  anchorZ?: number
  rotation: number
  opacity: number
  cornerRadius?: number
  skew?: number
  skewAxis?: number
  layerScale?: number
  flipHorizontal?: boolean
  flipVertical?: boolean
  aspectRatioLocked?: boolean
  orientationX?: number
  orientationY?: number
  orientationZ?: number
  rotationX?: number
  rotationY?: number
  pointOfInterestX?: number
  pointOfInterestY?: number
  pointOfInterestZ?: number
  /** In source pixels; only while the layer is drawn. */
  sourceWarp?: { warp: Matrix2D; width: number; height: number }
}

/** A bond to a parent layer with the poses at the moment of binding. */
export interface TransformParent {
  parentItemId: string
  childLocalReference: ItemTransform
  childWorldReference: ItemTransform
  parentReference: ItemTransform
  /** A 4 × 4 matrix. */
  parentReference3D?: number[]
}

export interface Rig {
  parents?: RigParent[]
  /** Stands on the root of its chain. */
  ik?: RigIk
}

export interface RigParent {
  id: string
  weight: number
  binding: TransformParent
}

export interface RigIk {
  tipItemId: string
  targetItemId: string
  bend: 'clockwise' | 'counterclockwise'
  weight: number
}

export interface Constraints {
  horizontal?: 'left' | 'right' | 'center' | 'stretch' | 'scale'
  vertical?: 'top' | 'bottom' | 'center' | 'stretch' | 'scale'
}

/** [x, y] in fractions of the layer's box; handles are offsets from the position. */
export type FractionPair = [x: number, y: number]

export interface PathVertex {
  position: FractionPair
  inHandle: FractionPair
  outHandle: FractionPair
  /** px, of masks only. */
  feather?: number
  tangentMode?: TangentMode
}

export type TangentMode = 'corner' | 'smooth' | 'continuous' | 'broken'

export interface Mask {
  id: string
  path: PathVertex[]
  mode: 'add' | 'subtract' | 'intersect' | 'lighten' | 'darken' | 'difference' | 'none'
  name?: string
  /** px. */
  feather?: number
  /** 0 to 100. */
  opacity?: number
  /** px. */
  expansion?: number
  inverted?: boolean
  enabled?: boolean
}

export interface TrackMatte {
  itemId: string
  mode: 'alpha' | 'alpha-inverted' | 'luma' | 'luma-inverted'
}

/** Fractions of the source. */
export interface Crop {
  top?: number
  right?: number
  bottom?: number
  left?: number
  softness?: number
}

/** Offsets of the corners in px at the reference size. */
export interface CornerPin {
  topLeft: Point
  topRight: Point
  bottomRight: Point
  bottomLeft: Point
  referenceWidth: number
  referenceHeight: number
}

/** How the subject of a clip below covers this layer. */
export interface Occlusion {
  mode: 'front' | 'behind' | 'inside' | 'around' | 'partial'
  /** The clip with the subject; absent for the top-most one below that has a subject matte. */
  sourceId?: string
  /** px, as `expand` and `width`. */
  feather?: number
  expand?: number
  width?: number
  /** 0 to 1. */
  split?: number
  part?: 'lower' | 'upper'
  splitFeather?: number
}

export interface SubjectMatte {
  kind: 'person' | 'subject' | 'object'
  /** Only the subject is drawn. */
  cutOut?: boolean
  /** The subject is taken out of the shot. */
  erase?: boolean
  /** Share of the clip's picture, as `box`. */
  point?: FractionPair
  /** Source seconds. */
  at?: number
  box?: [left: number, top: number, right: number, bottom: number]
  candidate?: number
  strokes?: MatteStroke[]
}

export interface MatteStroke {
  mode: 'add' | 'subtract'
  /** Share of the picture's width. */
  radius: number
  points: FractionPair[]
}
