import type { Point } from '@/base/geometry'
import type { SpatialTangents, TangentMode, VectorKeyframe } from '@/document/records'

export interface TangentRequest {
  mode?: TangentMode
  in?: Point
  out?: Point
}

interface TangentIssue {
  field: string
  message: string
}

/** The values of a key and of those beside it. */
interface KeyPlaces {
  previous?: Point
  current: Point
  next?: Point
}

/** px by which handles may miss each other, and the same as a share of their lengths. */
const SAME_PLACE = 0.01
const SAME_LINE = 1e-3

const CORNER: SpatialTangents = { tangentMode: 'corner' }

/** Handles of a position key, offsets from it: without any they are smooth, null is straight. */
export function spatialTangentsFor(
  request: TangentRequest | null,
  places: KeyPlaces,
): SpatialTangents | TangentIssue {
  if (request === null || request.mode === 'corner') return CORNER
  switch (request.mode ?? modeOfHandles(request)) {
    case 'smooth':
      return smoothHandles(request, places)
    case 'continuous':
      return continuousHandles(request)
    default:
      return tangents(request.in ?? ZERO, request.out ?? ZERO, 'broken')
  }
}

/** The same for a key in its lane, once all keys are written. */
export function resolveSpatialHandles(
  keys: readonly VectorKeyframe[],
  keyframeId: string,
): SpatialTangents | undefined {
  const at = keys.findIndex((key) => key.id === keyframeId)
  const key = keys[at]
  if (!key?.spatial) return undefined
  const { inTangent, outTangent } = key.spatial
  if (spatialTangentMode(key.spatial) !== 'smooth' || inTangent || outTangent) return key.spatial
  const automatic = automaticHandle({
    previous: keys[at - 1]?.value,
    current: key.value,
    next: keys[at + 1]?.value,
  })
  return automatic ? tangents(turnedRound(automatic), automatic, 'smooth') : key.spatial
}

export function spatialTangentMode(spatial?: SpatialTangents): TangentMode {
  if (spatial?.tangentMode) return spatial.tangentMode
  const { inTangent, outTangent, continuous } = spatial ?? {}
  if (!inTangent && !outTangent) return spatial ? 'smooth' : 'corner'
  if (continuous) return 'continuous'
  return isMirrored(inTangent ?? ZERO, outTangent ?? ZERO) ? 'smooth' : 'broken'
}

const ZERO: Point = { x: 0, y: 0 }

function smoothHandles(request: TangentRequest, places: KeyPlaces): SpatialTangents | TangentIssue {
  const { in: arriving, out: leaving } = request
  if (arriving && leaving && !isMirrored(arriving, leaving)) {
    return {
      field: 'out',
      message:
        'Smooth handles mirror each other: give one, or out as in turned around; continuous handles keep their own lengths and broken ones move apart.',
    }
  }
  const out = leaving ?? (arriving ? turnedRound(arriving) : automaticHandle(places))
  return out ? tangents(arriving ?? turnedRound(out), out, 'smooth') : { tangentMode: 'smooth' }
}

function continuousHandles({ in: arriving, out: leaving }: TangentRequest): SpatialTangents | TangentIssue {
  if (!arriving || !leaving) {
    return {
      field: arriving ? 'out' : 'in',
      message: 'Continuous takes both handles, on one line through the key and each its own length.',
    }
  }
  const lengths = Math.hypot(arriving.x, arriving.y) * Math.hypot(leaving.x, leaving.y)
  const cross = arriving.x * leaving.y - arriving.y * leaving.x
  const dot = arriving.x * leaving.x + arriving.y * leaving.y
  if (lengths > 0 && (Math.abs(cross) > SAME_LINE * lengths || dot > 0)) {
    return {
      field: 'out',
      message:
        'Continuous handles lie on one line through the key, pointing opposite ways; use broken for handles at an angle.',
    }
  }
  return tangents(arriving, leaving, 'continuous')
}

/** Along the way from the key before to the one behind, a sixth of it; null at the ends of a lane. */
function automaticHandle({ previous, next }: KeyPlaces): Point | null {
  return previous && next ? { x: (next.x - previous.x) / 6, y: (next.y - previous.y) / 6 } : null
}

function modeOfHandles({ in: arriving, out: leaving }: TangentRequest): TangentMode {
  return arriving && leaving && !isMirrored(arriving, leaving) ? 'broken' : 'smooth'
}

function tangents(inTangent: Point, outTangent: Point, tangentMode: TangentMode): SpatialTangents {
  return { inTangent, outTangent, ...(tangentMode === 'continuous' && { continuous: true }), tangentMode }
}

function isMirrored(a: Point, b: Point): boolean {
  return Math.hypot(a.x + b.x, a.y + b.y) <= SAME_PLACE
}

function turnedRound({ x, y }: Point): Point {
  return { x: -x || 0, y: -y || 0 }
}
