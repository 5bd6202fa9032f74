/*
 * Reads what picture analysis has stored about a medium: motion tracks, camera solves,
 * stabilisation paths, eye samples and depth settings. Each reader is built from small field
 * readers plus a list of required fields, and the exported types are mostly derived from the
 * readers, so the two change together. Where a list entry has nested parts, a hand-written check
 * decides whether the entry stays. The job types at the end describe the work to be done and are
 * plain data told apart by `op`.
 */
import {
  choiceOf,
  type Found,
  fileNameId,
  keptListOf,
  listOf,
  numbersOf,
  numberWithin,
  readColor,
  readFlag,
  readNumber,
  readPositive,
  readText,
  recordOf,
  withDefault,
  withNumbers,
} from '../values/field-readers'
import type { FractionPair, MatteStroke } from './placement'

type Triple = [number, number, number]

const readTriple = numbersOf<Triple>(3)

/** Source frames and source pixels. */
const readMotionTrack = recordOf(
  {
    id: readText,
    label: withDefault(readText, ''),
    kind: choiceOf('point', 'plane', 'object', 'face', 'hand'),
    samples: keptListOf(withNumbers<MotionTrackSample>('frame', 'x', 'y')),
    /** The track knows how its subject turns. */
    leans: readFlag,
    mediaId: fileNameId,
    sourceWidth: readPositive,
    sourceHeight: readPositive,
  },
  ['id', 'kind', 'samples'],
)

export const readMotionTracks = listOf(readMotionTrack)

export interface MotionTrack extends Found<typeof readMotionTrack> {}

/**
 * The reader asks for `frame`, `x` and `y` alone, so code that uses the size, the rotation or the
 * corners has to cope with their absence.
 */
export interface MotionTrackSample {
  frame: number
  /** Centre of the region. */
  x: number
  y: number
  width?: number
  height?: number
  rotation?: number
  /** Clockwise from the top left. */
  corners?: [FractionPair, FractionPair, FractionPair, FractionPair]
}

const readGround = recordOf(
  { frame: readNumber, scale: readPositive, origin: readTriple, normal: readTriple },
  ['frame', 'scale', 'origin', 'normal'],
)

export interface CameraGround extends Found<typeof readGround> {}

/** The path of the camera through a shot. */
export const readCameraSolve = recordOf(
  {
    sourceWidth: readPositive,
    sourceHeight: readPositive,
    /** Source px. */
    focal: readPositive,
    error: readNumber,
    frames: keptListOf((value) => {
      // The chain ends in `frame`, so a frame that passes is returned itself, with all it holds,
      // and one that fails yields a falsy value. The checks test for lists and not for their
      // content: a translation of [0, 0, 0] is still a truthy array, so a camera at the origin is
      // kept.
      const frame = withNumbers<CameraSolveFrame>('frame')(value)
      return numbersOf(9)(frame?.rotation) && readTriple(frame?.translation) && frame
    }),
    points: keptListOf(readTriple),
    ground: readGround,
    cameraItemId: readText,
  },
  ['sourceWidth', 'sourceHeight', 'focal', 'frames', 'points'],
)

export interface CameraSolve extends Found<typeof readCameraSolve> {}

/** From world to camera, the rotation row by row. */
export interface CameraSolveFrame {
  frame: number
  /**
   * Nine numbers, as the reader checks though the type does not say so; the second row starts at
   * index 3.
   */
  rotation: number[]
  translation: Triple
}

/** The settings and the camera as measured, frames at `fps`. */
export const readStabilisation = recordOf(
  {
    strength: readNumber,
    mode: choiceOf('smooth', 'locked'),
    crop: choiceOf('auto', 'none'),
    mediaId: fileNameId,
    sourceWidth: readPositive,
    sourceHeight: readPositive,
    fps: readPositive,
    path: keptListOf(
      withNumbers<Record<'frame' | 'x' | 'y' | 'angle' | 'scale', number>>(
        'frame',
        'x',
        'y',
        'angle',
        'scale',
      ),
    ),
  },
  ['strength', 'mode', 'crop', 'mediaId', 'sourceWidth', 'sourceHeight', 'fps', 'path'],
)

export interface StabilisationRecord extends Found<typeof readStabilisation> {}
/**
 * The part that is chosen; the remaining fields are the measurement and the medium it belongs to.
 */
export type StabilisationSettings = Pick<StabilisationRecord, 'strength' | 'mode' | 'crop'>

/**
 * Both the type and the reader are built from this list, so a name added here becomes a required
 * number of every stored eye.
 */
const EYE_NUMBERS = ['cx', 'cy', 'rx', 'ry', 'angle', 'px', 'py'] as const

/** The eye's opening and its pupil, source pixels and radians. */
export type EyeShape = Record<(typeof EYE_NUMBERS)[number], number>

const readEye = withNumbers<EyeShape>(...EYE_NUMBERS)

export interface EyeSample {
  /** Source seconds. */
  t: number
  eyes: [EyeShape, EyeShape] | null
}

export const readEyeContact = recordOf(
  {
    sourceWidth: readPositive,
    sourceHeight: readPositive,
    samples: keptListOf((value) => {
      const sample = withNumbers<EyeSample>('t')(value)
      // Null is a valid answer, a moment without eyes, and such a sample stays. Otherwise there
      // must be two eyes, and the comparison by identity demands that the filtered list is the
      // very one stored. A list of three with one bad entry would also come out with length 2, but
      // not as the same array.
      const eyes = keptListOf(readEye)(sample?.eyes)
      const isUsable = sample?.eyes === null || (eyes?.length === 2 && eyes === sample?.eyes)
      return isUsable ? sample : undefined
    }),
    /** 80 when unset. */
    strength: numberWithin(0, 100),
    lift: numberWithin(-100, 100),
  },
  ['sourceWidth', 'sourceHeight', 'samples'],
)

export interface EyeContactRecord extends Found<typeof readEyeContact> {}

/** Depths run from 0 farthest to 1 nearest. */
export const readDepthSettings = recordOf(
  {
    mode: choiceOf('blur', 'fog', 'matte'),
    focus: readNumber,
    range: readNumber,
    amount: readNumber,
    color: readColor,
    invert: readFlag,
  },
  ['mode'],
)

/** Complete but where it is stored. */
export interface DepthSettings extends Found<typeof readDepthSettings> {
  /**
   * The reader requires `mode` alone. These three are narrowed to plain numbers here, so a stored
   * record needs its gaps filled before it fits this type.
   */
  focus: number
  range: number
  amount: number
}

/** Work to do on a medium's pictures; its result is found by the key. */
export interface VisionJob {
  mediaId: string
  key: string
  job: VisionWork
}

/** Seconds of the source. */
export type VisionWork =
  | {
      op: 'sam'
      model: string
      start: number
      end: number
      fps: number
      /**
       * Required here, whereas a matte may leave out both its point and its time.
       */
      at: number
      box?: [number, number, number, number]
      point?: FractionPair
      candidate?: number
      strokes?: MatteStroke[]
    }
  | { op: 'depth'; model: string; start: number; end: number; fps: number }
  | {
      op: 'matte'
      kind: 'person' | 'subject'
      start: number
      end: number
      point?: FractionPair
      at?: number
    }
  | { op: 'landmarks'; start: number; end: number; fps?: number }
  | { op: 'still' }
