/*
 * Readers for what was worked out from footage or set on it: tracks, mattes, puppets, camera
 * solves, stabilisation, eye contact and depth. Each is put together from small field readers,
 * with a list of the fields that must be there. Long lists of samples are checked entry by entry
 * with a plain test, while short structures such as pins and strokes have record readers of their
 * own. The helpers at the end build the tests for numeric fields and for tuples of a fixed length.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type {
  CameraGround,
  CameraSolve,
  DepthSettings,
  EyeContactRecord,
  FractionPair,
  MatteStroke,
  MotionTrack,
  Puppet,
  PuppetMesh,
  StabilisationRecord,
  SubjectMatte,
  TrackFollow,
} from '../records'
import {
  choiceOf,
  fileNameId,
  listOf,
  listWhere,
  numberWithin,
  type Reader,
  readColor,
  readFlag,
  readNumber,
  readText,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'

/**
 * The range begins at the smallest number above zero, so zero lies outside it; there is no upper
 * limit. Sizes, rates and scales use it.
 */
const readPositive = numberWithin(Number.MIN_VALUE, Number.POSITIVE_INFINITY)
const readPoint = recordOf({ x: readNumber, y: readNumber }, ['x', 'y'])
/**
 * `numbers` can be called up here because function declarations are hoisted; as a constant at the
 * end of the module it would fail on loading.
 */
const readPair = numbers<FractionPair>(2)
const readTriple = numbers<[number, number, number]>(3)

export const readTrackFollow: Reader<TrackFollow> = (value) => {
  const follow = recordOf<TrackFollow>(
    {
      clipId: readText,
      trackId: readText,
      channels: listOf(choiceOf('position', 'scale', 'rotation', 'cornerPin')),
      offset: readPoint,
      referenceWidth: readNumber,
      referenceRotation: readNumber,
      smoothing: wholeWithin(0, 1000),
      place: choiceOf('above', 'below', 'left', 'right'),
      keepInFrame: readFlag,
    },
    ['clipId', 'trackId', 'channels'],
  )(value)
  // Just the offset gets a default. The other optional fields stay absent, so code that uses a
  // follow has to handle them missing.
  return follow && { ...follow, offset: follow.offset ?? { x: 0, y: 0 } }
}

/**
 * A puppet may have pins without a mesh, but a mesh needs its columns, rows and cells together.
 */
export const readPuppet = recordOf<Puppet>(
  {
    pins: listOf(recordOf({ id: readText, x: readNumber, y: readNumber }, ['id', 'x', 'y'])),
    mesh: recordOf<PuppetMesh>(
      {
        columns: wholeWithin(1, 1000),
        rows: wholeWithin(1, 1000),
        cells: listWhere(isNumber),
        density: choiceOf('coarse', 'medium', 'fine'),
        frame: readNumber,
      },
      ['columns', 'rows', 'cells'],
    ),
  },
  ['pins'],
)

/**
 * `kind` alone is required, so a matte can be stored before a point, box or stroke is set. A point
 * within a stroke must be a pair of numbers.
 */
export const readSubjectMatte = recordOf<SubjectMatte>(
  {
    kind: choiceOf('person', 'subject', 'object'),
    cutOut: readFlag,
    erase: readFlag,
    point: readPair,
    at: readNumber,
    box: numbers<[number, number, number, number]>(4),
    candidate: readNumber,
    strokes: listOf(
      recordOf<MatteStroke>(
        {
          mode: choiceOf('add', 'subtract'),
          radius: readNumber,
          points: listWhere((point) => readPair(point) !== undefined),
        },
        ['mode', 'radius', 'points'],
      ),
    ),
  },
  ['kind'],
)

/**
 * A sample needs a numeric frame, x and y; `leans` and `mediaId` may be missing from a track.
 */
export const readMotionTracks = listOf(
  recordOf<MotionTrack>(
    {
      id: readText,
      label: readText,
      kind: choiceOf('point', 'plane', 'object', 'face', 'hand'),
      samples: listWhere(hasNumbers('frame', 'x', 'y')),
      leans: readFlag,
      mediaId: fileNameId,
    },
    ['id', 'kind', 'samples'],
  ),
)

/**
 * A frame counts when it has a number, nine rotation values and three translation values. The
 * ground is optional, but its four fields belong together: without a normal, for instance, it is
 * not complete.
 */
export const readCameraSolve = recordOf<CameraSolve>(
  {
    sourceWidth: readPositive,
    sourceHeight: readPositive,
    focal: readPositive,
    error: readNumber,
    frames: listWhere(
      (frame) =>
        isRecord(frame) &&
        isNumber(frame.frame) &&
        numbers(9)(frame.rotation) !== undefined &&
        readTriple(frame.translation) !== undefined,
    ),
    points: listWhere((point) => readTriple(point) !== undefined),
    ground: recordOf<CameraGround>(
      { frame: readNumber, scale: readPositive, origin: readTriple, normal: readTriple },
      ['frame', 'scale', 'origin', 'normal'],
    ),
    cameraItemId: readText,
  },
  ['sourceWidth', 'sourceHeight', 'focal', 'frames', 'points'],
)

/**
 * The required list names each field of the record, so a partly stored stabilisation is not
 * accepted.
 */
export const readStabilisation = recordOf<StabilisationRecord>(
  {
    strength: readNumber,
    mode: choiceOf('smooth', 'locked'),
    crop: choiceOf('auto', 'none'),
    mediaId: fileNameId,
    sourceWidth: readPositive,
    sourceHeight: readPositive,
    fps: readPositive,
    path: listWhere(hasNumbers('frame', 'x', 'y', 'angle', 'scale')),
  },
  ['strength', 'mode', 'crop', 'mediaId', 'sourceWidth', 'sourceHeight', 'fps', 'path'],
)

/**
 * `eyes` may be null, which keeps a sample without eye data in the list; a missing `eyes` or a
 * single eye fails the test. `isEye` is declared further down, which works because it is looked up
 * when a sample is tested and not while the module loads.
 */
export const readEyeContact = recordOf<EyeContactRecord>(
  {
    sourceWidth: readPositive,
    sourceHeight: readPositive,
    samples: listWhere(
      (sample) =>
        isRecord(sample) &&
        isNumber(sample.t) &&
        (sample.eyes === null ||
          (Array.isArray(sample.eyes) && sample.eyes.length === 2 && sample.eyes.every(isEye))),
    ),
    strength: numberWithin(0, 100),
    lift: numberWithin(-100, 100),
  },
  ['sourceWidth', 'sourceHeight', 'samples'],
)

/**
 * Everything but the mode may be absent, and no defaults are filled in here.
 */
export const readDepthSettings = recordOf<DepthSettings>(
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

const isEye = hasNumbers('cx', 'cy', 'rx', 'ry', 'angle', 'px', 'py')

/**
 * Gives a test and not a reader: it looks at the named fields and ignores others that an entry
 * has.
 */
function hasNumbers(...fields: readonly string[]): (entry: unknown) => boolean {
  return (entry) => isRecord(entry) && fields.every((field) => isNumber(entry[field]))
}

/**
 * The length must match exactly: for a pair, [3, 4] passes and [3, 4, 5] gives undefined. The
 * result is the stored array itself, not a copy, so changing it would change the source as well.
 */
function numbers<Tuple extends readonly number[]>(length: number): Reader<Tuple> {
  return (value) =>
    Array.isArray(value) && value.length === length && value.every(isNumber)
      ? (value as unknown as Tuple)
      : undefined
}
