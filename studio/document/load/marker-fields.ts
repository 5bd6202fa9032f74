/*
 * Turns stored values of unknown shape into markers. Each field has its own reader with its
 * limits, and `normalizeMarker` then fills in the colour and settles the tie to a clip.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { Marker, MarkerTrigger } from '../records'
import {
  choiceOf,
  listOf,
  numberWithin,
  type Reader,
  readText,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'

const DEFAULT_MARKER_COLOR = '#3B82F6'
const MAX_LABEL_LENGTH = 300
const MAX_NOTE_LENGTH = 4000
const MAX_BEAT_LENGTH = 120
const MAX_ZOOM = 10

/**
 * A length of 0 is out of range, while a marker's frame may be 0.
 */
const readDuration = wholeWithin(1, Number.POSITIVE_INFINITY)

const normalizeMarkerTrigger = recordOf<MarkerTrigger>(
  {
    id: readText,
    kind: choiceOf('beat', 'zoom', 'emphasis', 'cut', 'accent'),
    itemId: readText,
    originId: readText,
    sceneFrame: numberWithin(0, Number.POSITIVE_INFINITY),
    beat: textUpTo(MAX_BEAT_LENGTH),
    // 25 becomes 10, while 0 and negative values give undefined instead of being raised.
    scale: (value) => (isNumber(value) && value > 0 ? Math.min(MAX_ZOOM, value) : undefined),
    durationInFrames: readDuration,
    emphasis: choiceOf('primary', 'secondary', 'accent'),
  },
  ['id', 'kind', 'itemId'],
)

const readMarkerFields = recordOf<Marker>(
  {
    id: readText,
    frame: wholeWithin(0, Number.POSITIVE_INFINITY),
    color: readText,
    label: textUpTo(MAX_LABEL_LENGTH),
    note: textUpTo(MAX_NOTE_LENGTH),
    durationInFrames: readDuration,
    clipId: readText,
    clipOffset: wholeWithin(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY),
    triggers: listOf(normalizeMarkerTrigger),
  },
  ['id', 'frame'],
)

/** Undefined for one without an id or a frame. */
export const normalizeMarker: Reader<Marker> = (value) => {
  const stored = isRecord(value) ? readMarkerFields(value) : undefined
  if (!stored) return undefined
  // An offset means nothing without its clip: with `clipId` missing or empty both are left out,
  // and a clip without a stored offset gets 0.
  const { clipId, clipOffset = 0, ...marker } = stored
  return { ...marker, color: marker.color ?? DEFAULT_MARKER_COLOR, ...(clipId && { clipId, clipOffset }) }
}

function textUpTo(length: number): Reader<string> {
  // Longer text is cut and not refused, so a long note does not cost the marker its note.
  return (value) => readText(value)?.slice(0, length)
}
