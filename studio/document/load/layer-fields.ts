/*
 * Builds the readers for what a layer carries besides its plain fields: masks, mattes,
 * constraints, crops, corner pins, material, styles, rigs and group states. Most are put together
 * from small field readers, so a reader takes an unknown value and gives a typed one or undefined.
 * Group states need more, since their changes refer to states by id: the states are settled first,
 * and the changes are then checked against those that remain.
 */
import { EASING_IDS } from '@quobrix/agent-core/catalogue/easings'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type {
  BevelStyle,
  Constraints,
  CornerPin,
  Crop,
  GroupState,
  GroupStateChange,
  GroupStateLayer,
  GroupStates,
  LayerStrokeStyle,
  LayerStyles,
  Mask,
  MaterialOptions,
  PatternOverlayStyle,
  Rig,
  RigIk,
  RigParent,
  SatinStyle,
  ShadowStyle,
  TrackMatte,
} from '../records'
import {
  choiceOf,
  listOf,
  numberWithin,
  type Reader,
  readColor,
  readFlag,
  readNumber,
  readText,
  recordByKey,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import {
  isPaintBlendMode,
  normalizeBevelStyle,
  normalizeGradientOverlayStyle,
  normalizeShadowStyle,
} from '../values/paint'
import { normalizeRigParentEntry } from '../values/rig-parents'
import { isNumber } from '../values/stored-fields'
import { numberOfProperty } from './number-of-property'
import { readVertices } from './shape-fields'

const MAX_GROUP_STATES = 12
const MAX_STATE_CHANGES = 200

export const readMasks = listOf(
  recordOf<Mask>(
    {
      id: readText,
      path: readVertices,
      mode: choiceOf('add', 'subtract', 'intersect', 'lighten', 'darken', 'difference', 'none'),
      name: readText,
      feather: numberWithin(0, Number.POSITIVE_INFINITY),
      opacity: numberWithin(0, 100),
      expansion: readNumber,
      inverted: readFlag,
      enabled: readFlag,
    },
    ['id', 'path', 'mode'],
  ),
)

/** A layer is never its own matte. */
export function readTrackMatte(value: unknown, itemId: string): TrackMatte | undefined {
  // The item's own id is needed to refuse a matte that points back at it.
  const itemIdOfMatte = isRecord(value) ? readText(value.itemId) : undefined
  if (!isRecord(value) || !itemIdOfMatte || itemIdOfMatte === itemId) return undefined
  const mode = choiceOf('alpha', 'alpha-inverted', 'luma', 'luma-inverted')(value.mode)
  // An unknown mode does not cost the layer its matte; it falls back to "alpha".
  return { itemId: itemIdOfMatte, mode: mode ?? 'alpha' }
}

export const readConstraints = recordOf<Constraints>({
  horizontal: choiceOf('left', 'right', 'center', 'stretch', 'scale'),
  vertical: choiceOf('top', 'bottom', 'center', 'stretch', 'scale'),
})

export const readCrop = recordOf<Crop>({
  top: readNumber,
  right: readNumber,
  bottom: readNumber,
  left: readNumber,
  softness: readNumber,
})

/**
 * Both coordinates are required, as half a corner gives no point to pin to.
 */
const readCorner = recordOf({ x: readNumber, y: readNumber }, ['x', 'y'])

export const readCornerPin = recordOf<CornerPin>(
  {
    topLeft: readCorner,
    topRight: readCorner,
    bottomRight: readCorner,
    bottomLeft: readCorner,
    referenceWidth: readNumber,
    referenceHeight: readNumber,
  },
  ['topLeft', 'topRight', 'bottomRight', 'bottomLeft', 'referenceWidth', 'referenceHeight'],
)

const readShadowMode = choiceOf('off', 'on', 'only')

export const readMaterial = recordOf<MaterialOptions>({
  castsShadows: readShadowMode,
  acceptsShadows: readShadowMode,
  acceptsLights: readFlag,
  lightTransmission: numberOfProperty('lightTransmission'),
  ambient: numberOfProperty('ambient'),
  diffuse: numberOfProperty('diffuse'),
  specularIntensity: numberOfProperty('specularIntensity'),
  specularShininess: numberOfProperty('specularShininess'),
  metal: numberOfProperty('metal'),
})

/**
 * Turns the yes-or-no check into a reader, which answers with the value itself or undefined.
 */
const readPaintBlendMode = (value: unknown) => (isPaintBlendMode(value) ? value : undefined)

export const readLayerStyles = recordOf<LayerStyles>({
  backgroundBlur: recordOf({ enabled: readFlag, size: numberOfProperty('backgroundBlurSize') }, ['size']),
  dropShadow: shadow('dropShadow'),
  innerShadow: shadow('innerShadow'),
  outerGlow: shadow('outerGlow'),
  innerGlow: shadow('innerGlow'),
  colorOverlay: recordOf<NonNullable<LayerStyles['colorOverlay']>>(
    {
      enabled: readFlag,
      color: readColor,
      opacity: numberOfProperty('colorOverlayOpacity'),
      blendMode: readPaintBlendMode,
    },
    ['color'],
  ),
  // The normalizer may answer null, while readers say "no value" with undefined; the bevel, the
  // shadows and the rig parents are bridged in the same way.
  gradientOverlay: (value) => normalizeGradientOverlayStyle(value) ?? undefined,
  patternOverlay: recordOf<PatternOverlayStyle>(
    {
      enabled: readFlag,
      pattern: choiceOf('dots', 'lines', 'checks', 'grid', 'noise'),
      color: readColor,
      opacity: numberOfProperty('patternOverlayOpacity'),
      blendMode: readPaintBlendMode,
      scale: numberOfProperty('patternOverlayScale'),
      angle: numberOfProperty('patternOverlayAngle'),
    },
    ['pattern', 'color'],
  ),
  satin: recordOf<SatinStyle>(
    {
      enabled: readFlag,
      color: readColor,
      opacity: numberOfProperty('satinOpacity'),
      blendMode: readPaintBlendMode,
      angle: numberOfProperty('satinAngle'),
      distance: numberOfProperty('satinDistance'),
      size: numberOfProperty('satinSize'),
      invert: readFlag,
    },
    ['color'],
  ),
  stroke: recordOf<LayerStrokeStyle>(
    {
      enabled: readFlag,
      color: readColor,
      opacity: numberOfProperty('layerStrokeOpacity'),
      size: numberOfProperty('layerStrokeSize'),
      position: choiceOf('outside', 'inside', 'center'),
    },
    ['color'],
  ),
  bevel: (value): BevelStyle | undefined => normalizeBevelStyle(value) ?? undefined,
  fillOpacity: numberOfProperty('fillOpacity'),
  knockout: choiceOf('shallow', 'deep'),
})

/**
 * The shadows and glows share one normalizer, which is told by kind which of them it has before
 * it.
 */
function shadow(kind: Parameters<typeof normalizeShadowStyle>[0]): Reader<ShadowStyle> {
  return (value) => (normalizeShadowStyle(kind, value) as ShadowStyle | null) ?? undefined
}

export const readRig = recordOf<Rig>({
  parents: listOf<RigParent>((entry) => normalizeRigParentEntry(entry) ?? undefined),
  ik: recordOf<RigIk>(
    {
      tipItemId: readText,
      targetItemId: readText,
      bend: choiceOf('clockwise', 'counterclockwise'),
      weight: numberWithin(0, 1),
    },
    ['tipItemId', 'targetItemId', 'bend', 'weight'],
  ),
})

/**
 * Opacity runs from 0 to 1 here, but from 0 to 100 in a mask.
 */
const readStateValues = recordOf<NonNullable<GroupStateLayer['values']>>({
  x: readNumber,
  y: readNumber,
  width: readNumber,
  height: readNumber,
  rotation: readNumber,
  opacity: numberWithin(0, 1),
})

/**
 * The layers are left out of this reader and its type because normalizeLayerStates reads them
 * apart and adds them.
 */
const readState = recordOf<Omit<GroupState, 'layers'>>(
  { id: readText, name: readText, captureFrame: readNumber },
  ['id'],
)

/**
 * Colours are read as plain text here, without the check that readColor makes for layer styles.
 */
const readStateLayers = recordByKey(
  recordOf<GroupStateLayer>({
    values: readStateValues,
    colors: recordByKey(readText),
    hidden: readFlag,
  }),
)

/** The arrangements of a group and the moves between them; nothing without an arrangement. */
export function normalizeLayerStates(value: unknown): GroupStates | undefined {
  if (!isRecord(value)) return undefined
  const states = listOf<GroupState>((entry) => {
    const state = readState(entry)
    if (!state) return undefined
    const layers = readStateLayers((entry as GroupState).layers) ?? {}
    // Name and layers always get a value, so later code need not ask whether a state has them.
    return { ...state, name: state.name ?? '', layers }
  })(value.states)
  if (!states) return undefined
  // Repeated ids go before the limit is applied, so they take up no places: 13 entries of which
  // two share an id leave all 12 distinct states.
  const kept = firstOfEachId(states).slice(0, MAX_GROUP_STATES)
  // Taken from the kept states, so a change that leads to a state beyond the limit is dropped as
  // well.
  const stateIds = new Set(kept.map((state) => state.id))
  const changes = listOf((entry) => normalizeStateChange(entry, stateIds))(value.changes) ?? []
  // Of changes with the same id, the first stored one stays, even if another has an earlier frame.
  // Sorting comes before the cut, so the 200 earliest changes are kept and not the 200 stored
  // first. The sort is in place, on the new array that firstOfEachId returns.
  return {
    states: kept,
    changes: firstOfEachId(changes)
      .sort((a, b) => a.frame - b.frame)
      .slice(0, MAX_STATE_CHANGES),
  }
}

function normalizeStateChange(value: unknown, stateIds: ReadonlySet<string>): GroupStateChange | undefined {
  if (!isRecord(value)) return undefined
  const { id, frame, stateId } = value
  // Without an id, a frame or a state that exists, the change has no meaning and is dropped; a
  // missing duration or easing is filled in below instead.
  if (typeof id !== 'string' || !isNumber(frame) || typeof stateId !== 'string' || !stateIds.has(stateId)) {
    return undefined
  }
  return {
    id,
    frame: Math.round(frame),
    stateId,
    durationFrames: wholeWithin(1, Number.POSITIVE_INFINITY)(value.durationFrames) ?? 1,
    easing: choiceOf(...EASING_IDS)(value.easing) ?? 'ease-in-out',
  }
}

function firstOfEachId<T extends { id: string }>(records: readonly T[]): T[] {
  const met = new Set<string>()
  // Set.add returns the set, which is truthy, so an id is noted and its record kept in one
  // expression.
  return records.filter(({ id }) => !met.has(id) && met.add(id))
}
