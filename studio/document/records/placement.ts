import { isRecord } from '@quobrix/agent-core/plain-data'
import type { Matrix2D, Size } from '@/base/geometry'
import {
  choiceOf,
  type Found,
  keptListOf,
  listOf,
  numbersOf,
  numberWithin,
  type Reader,
  readFlag,
  readNumber,
  readPoint,
  readPositive,
  readText,
  recordOf,
  withDefault,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'

export interface ItemTransform extends Size {
  /** Centre of the box from the centre of the canvas, px. */
  x: number
  y: number
  /** px away from the viewer. */
  z?: number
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

/** All that a stored one may hold. */
export const TRANSFORM_FIELDS: readonly string[] = Object.keys({
  width: 1,
  height: 1,
  x: 1,
  y: 1,
  z: 1,
  depth: 1,
  anchorX: 1,
  anchorY: 1,
  anchorZ: 1,
  rotation: 1,
  opacity: 1,
  cornerRadius: 1,
  skew: 1,
  skewAxis: 1,
  layerScale: 1,
  flipHorizontal: 1,
  flipVertical: 1,
  aspectRatioLocked: 1,
  orientationX: 1,
  orientationY: 1,
  orientationZ: 1,
  rotationX: 1,
  rotationY: 1,
  pointOfInterestX: 1,
  pointOfInterestY: 1,
  pointOfInterestZ: 1,
} satisfies Record<Exclude<keyof ItemTransform, 'sourceWarp'>, 1>)

/** Numbers and switches; the same record when nothing else is in it. */
export const readTransform: Reader<Partial<ItemTransform>> = (value) => {
  if (!isRecord(value)) return undefined
  const isUsable = (field: unknown) => isNumber(field) || typeof field === 'boolean'
  if (Object.values(value).every(isUsable)) return value
  return Object.fromEntries(Object.entries(value).filter(([, field]) => isUsable(field)))
}

/** A transform that places a box. */
const readPose: Reader<ItemTransform> = (value) => {
  const pose = readTransform(value)
  const places = pose && [pose.x, pose.y, pose.width, pose.height, pose.rotation, pose.opacity]
  return places?.every(isNumber) ? (pose as ItemTransform) : undefined
}

/**
 * A bond to a parent layer with the poses at the moment of binding, lost without the child's two. With an empty
 * parent's id they keep a freed layer in its place.
 */
export const readTransformParent = recordOf(
  {
    parentItemId: (value) => (typeof value === 'string' ? value : undefined),
    childLocalReference: readPose,
    childWorldReference: readPose,
    parentReference: readPose,
    /** A 4 × 4 matrix. */
    parentReference3D: numbersOf<number[]>(16),
  },
  ['parentItemId', 'childLocalReference', 'childWorldReference'],
)

export interface TransformParent extends Found<typeof readTransformParent> {}

/** Nothing without a layer to follow and the poses of its binding. */
export const normalizeRigParentEntry = recordOf(
  {
    id: readText,
    weight: withDefault(numberWithin(0, 1), 1),
    binding: (value) => {
      const binding = readTransformParent(value)
      return binding?.parentItemId ? binding : undefined
    },
  },
  ['id', 'binding'],
)

export interface RigParent extends Found<typeof normalizeRigParentEntry> {}

export const readRig = recordOf({
  parents: listOf(normalizeRigParentEntry),
  /** Stands on the root of its chain. */
  ik: recordOf(
    {
      tipItemId: readText,
      targetItemId: readText,
      bend: choiceOf('clockwise', 'counterclockwise'),
      weight: numberWithin(0, 1),
    },
    ['tipItemId', 'targetItemId', 'bend', 'weight'],
  ),
})

export interface Rig extends Found<typeof readRig> {}
export type RigIk = NonNullable<Rig['ik']>

export const readConstraints = recordOf({
  horizontal: choiceOf('left', 'right', 'center', 'stretch', 'scale'),
  vertical: choiceOf('top', 'bottom', 'center', 'stretch', 'scale'),
})

export interface Constraints extends Found<typeof readConstraints> {}

/** Where a layer lay on the canvas that it was last placed on by hand: other formats are laid out from there. */
export const readCanvasHome = recordOf(
  {
    canvas: recordOf({ width: readPositive, height: readPositive }, ['width', 'height']),
    x: readNumber,
    y: readNumber,
    width: readNumber,
    height: readNumber,
    anchorX: readNumber,
    anchorY: readNumber,
    transformParent: readTransformParent,
  },
  ['canvas', 'x', 'y', 'width', 'height'],
)

export interface CanvasHome extends Found<typeof readCanvasHome> {}

/** [x, y] in fractions of the layer's box; handles are offsets from the position. */
export type FractionPair = [x: number, y: number]

export const readPair = numbersOf<FractionPair>(2)

export const readTangentMode = choiceOf('corner', 'smooth', 'continuous', 'broken')

export type TangentMode = Found<typeof readTangentMode>

export const readVertex = recordOf(
  {
    position: readPair,
    inHandle: withDefault(readPair, [0, 0]),
    outHandle: withDefault(readPair, [0, 0]),
    /** px, of masks only. */
    feather: readNumber,
    tangentMode: readTangentMode,
  },
  ['position'],
)

export interface PathVertex extends Found<typeof readVertex> {}

export const readMask = recordOf(
  {
    id: readText,
    path: listOf(readVertex),
    mode: choiceOf('add', 'subtract', 'intersect', 'lighten', 'darken', 'difference', 'none'),
    name: readText,
    /** px. */
    feather: numberWithin(0, Number.POSITIVE_INFINITY),
    opacity: numberWithin(0, 100),
    /** px. */
    expansion: readNumber,
    inverted: readFlag,
    enabled: readFlag,
  },
  ['id', 'path', 'mode'],
)

export interface Mask extends Found<typeof readMask> {}

export const readTrackMatte = recordOf(
  {
    itemId: readText,
    mode: withDefault(choiceOf('alpha', 'alpha-inverted', 'luma', 'luma-inverted'), 'alpha'),
  },
  ['itemId'],
)

export interface TrackMatte extends Found<typeof readTrackMatte> {}

/** Fractions of the source. */
export const readCrop = recordOf({
  top: readNumber,
  right: readNumber,
  bottom: readNumber,
  left: readNumber,
  softness: readNumber,
})

export interface Crop extends Found<typeof readCrop> {}

/** Offsets of the corners in px at the reference size. */
export const readCornerPin = recordOf(
  {
    topLeft: readPoint,
    topRight: readPoint,
    bottomRight: readPoint,
    bottomLeft: readPoint,
    referenceWidth: readNumber,
    referenceHeight: readNumber,
  },
  ['topLeft', 'topRight', 'bottomRight', 'bottomLeft', 'referenceWidth', 'referenceHeight'],
)

export interface CornerPin extends Found<typeof readCornerPin> {}

/** px. */
const MAX_OCCLUSION_LENGTH = 500
const readOcclusionLength = numberWithin(0, MAX_OCCLUSION_LENGTH)

/** How the subject of a clip below covers this layer. */
export const readOcclusion = recordOf(
  {
    mode: choiceOf('front', 'behind', 'inside', 'around', 'partial'),
    /** The clip with the subject; absent for the top-most one below that has a subject matte. */
    sourceId: readText,
    feather: readOcclusionLength,
    expand: numberWithin(-MAX_OCCLUSION_LENGTH, MAX_OCCLUSION_LENGTH),
    width: readOcclusionLength,
    split: numberWithin(0, 1),
    part: choiceOf('lower', 'upper'),
    splitFeather: numberWithin(0, 1),
  },
  ['mode'],
)

export interface Occlusion extends Found<typeof readOcclusion> {}

const readMatteStroke = recordOf(
  {
    mode: choiceOf('add', 'subtract'),
    /** Share of the picture's width. */
    radius: readNumber,
    points: keptListOf(readPair),
  },
  ['mode', 'radius', 'points'],
)

export interface MatteStroke extends Found<typeof readMatteStroke> {}

export const readSubjectMatte = recordOf(
  {
    kind: choiceOf('person', 'subject', 'object'),
    /** Only the subject is drawn. */
    cutOut: readFlag,
    /** The subject is taken out of the shot. */
    erase: readFlag,
    /** Share of the clip's picture, as `box`. */
    point: readPair,
    /** Source seconds. */
    at: readNumber,
    box: numbersOf<[left: number, top: number, right: number, bottom: number]>(4),
    candidate: readNumber,
    strokes: listOf(readMatteStroke),
  },
  ['kind'],
)

export interface SubjectMatte extends Found<typeof readSubjectMatte> {}
