import {
  choiceOf,
  type Found,
  listOf,
  numberWithin,
  type Reader,
  readPositive,
  readText,
  recordOf,
  textUpTo,
  wholeWithin,
  withDefault,
} from '../values/field-readers'

const MAX_ZOOM = 10

const readDuration = wholeWithin(1, Number.POSITIVE_INFINITY)

/** What a marker sets off on a layer. */
const normalizeMarkerTrigger = recordOf(
  {
    id: readText,
    kind: choiceOf('beat', 'zoom', 'emphasis', 'cut', 'accent'),
    itemId: readText,
    /** Of a layer that was cut: the trigger acts on all of its pieces. */
    originId: readText,
    sceneFrame: numberWithin(0, Number.POSITIVE_INFINITY),
    beat: textUpTo(120),
    scale: (value) => numberWithin(0, MAX_ZOOM)(readPositive(value)),
    durationInFrames: readDuration,
    emphasis: choiceOf('primary', 'secondary', 'accent'),
  },
  ['id', 'kind', 'itemId'],
)

export interface MarkerTrigger extends Found<typeof normalizeMarkerTrigger> {}

const readMarkerFields = recordOf(
  {
    id: readText,
    frame: wholeWithin(0, Number.POSITIVE_INFINITY),
    color: withDefault(readText, '#3B82F6'),
    label: textUpTo(300),
    note: textUpTo(4000),
    durationInFrames: readDuration,
    /** The clip that the marker moves and trims with. */
    clipId: readText,
    clipOffset: wholeWithin(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY),
    triggers: listOf(normalizeMarkerTrigger),
  },
  ['id', 'frame'],
)

export interface Marker extends Found<typeof readMarkerFields> {}

/** Undefined for one without an id or a frame. */
export const normalizeMarker: Reader<Marker> = (value) => {
  const stored = readMarkerFields(value)
  if (!stored) return undefined
  const { clipId, clipOffset = 0, ...marker } = stored
  return clipId ? { ...marker, clipId, clipOffset } : marker
}
