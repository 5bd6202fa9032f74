import { DISCRETE_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import type { Lane } from '@/animation/records'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { interpolateLane, propertyKeysOf } from '@/animation/values/interpolation'
import { mergeSeparatedDimensions, remapLegacyVectorKeyframeIds } from '@/animation/values/lane-edits'
import { groupBy } from '@/base/group-by'
import { newId } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { putKeys, tidyLane } from '@/document/core/keyframe-edits'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { patchRecord } from '@/document/core/patch-record'
import type {
  DiscreteKeyframe,
  DiscreteValue,
  ItemKeyframes,
  Keyframe,
  TemporalEase,
  TimelineItem,
  VectorKeyframe,
} from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { findKeyframeLane } from '@/editing/keys/lanes'
import type { KeyframeRef } from '@/editing/records'
import { axisProxyOf, axisUnit, isVectorSeparated } from './key-rows'

export interface KeyPlacement {
  ref: KeyframeRef
  frame: number
  /** As its row shows it; the same without. */
  value?: number | string
}

/** What a key may take besides its place and value. */
type KeyTiming = Partial<Pick<VectorKeyframe, 'easing' | 'easingConfig' | 'temporalEase' | 'roving'>>

type AnyKey = Keyframe | VectorKeyframe | DiscreteKeyframe

/** One step for all keys. Answers their names, which change where two axes are joined. */
export function moveKeyframes(itemId: string, moves: readonly KeyPlacement[]): KeyframeRef[] {
  return editLanes(itemId, 'MOVE_KEYFRAMES', moves, ({ item, lane, entries }) => {
    const standing = keysById(lane)
    const moved = new Map<string, AnyKey>()
    for (const { ref, storedId, frame, value } of entries) {
      const key = moved.get(storedId) ?? standing.get(storedId)
      if (!key) continue
      const next = value === undefined ? key : withRowValue(item, key, ref.property, value)
      moved.set(storedId, isRoving(key) ? next : { ...next, frame })
    }
    return tidyLane(
      keysOf(lane).map((key) => moved.get(key.id) ?? key),
      new Set(moved.keys()),
    )
  })
}

/** The keys stay; answers the names of the new ones. */
export function duplicateKeyframes(itemId: string, copies: readonly KeyPlacement[]): KeyframeRef[] {
  const newRefs: KeyframeRef[] = []
  editLanes(itemId, 'DUPLICATE_KEYFRAMES', copies, ({ item, lane, entries }) => {
    const origins = keysById(lane)
    // Both axes of a vector key make one copy.
    const copied = new Map<string, AnyKey>()
    const rows: { property: string; copy: string }[] = []
    for (const { ref, storedId, frame, value } of entries) {
      const copy = `${storedId}@${frame}`
      const origin = origins.get(storedId)
      if (!origin) continue
      // A preset that wrote the key knows nothing of the copy.
      const { source: _source, ...own } = origin
      const key = copied.get(copy) ?? ({ ...own, id: newId(), frame } as AnyKey)
      copied.set(copy, value === undefined ? key : withRowValue(item, key, ref.property, value))
      rows.push({ property: ref.property, copy })
    }
    const put = putKeys(keysOf(lane), [...copied.values()])
    const ids = new Map(Array.from(copied.keys(), (copy, at) => [copy, put.ids[at]!]))
    for (const { property, copy } of rows) {
      const keyframeId = rowKeyId(lane, property, lookUp(ids, copy))
      newRefs.push({ itemId, property, keyframeId })
    }
    return put.lane
  })
  return newRefs
}

export interface NewRowKey extends KeyTiming {
  property: string
  frame: number
  value: DiscreteValue
  /** Of a colour lane that the key opens. */
  colorInterpolation?: 'srgb'
}

/** New keys, also in lanes that are not there yet; one that stands on the frame gives way. Answers their names. */
export function insertKeyframes(itemId: string, type: StepName, keys: readonly NewRowKey[]): KeyframeRef[] {
  const newRefs: KeyframeRef[] = []
  const entries = keys.map((key) => ({ ref: { itemId, property: key.property, keyframeId: '' }, key }))
  runHistoryCommand(type, () => {
    editLanes(itemId, type, entries, ({ item, lane, entries: own }) => {
      const standing = new Map(keysOf(lane).flatMap((key) => (isRoving(key) ? [] : [[key.frame, key]])))
      // Both axes of a vector make one key.
      const added = new Map<number, AnyKey>()
      for (const { key } of own) {
        added.set(key.frame, newLaneKey(item, lane, key, added.get(key.frame) ?? standing.get(key.frame)))
      }
      const put = putKeys(keysOf(lane), [...added.values()])
      const ids = new Map(Array.from(added.keys(), (frame, at) => [frame, put.ids[at]!]))
      for (const { key } of own) {
        const keyframeId = rowKeyId(lane, key.property, lookUp(ids, key.frame))
        newRefs.push({ itemId, property: key.property, keyframeId })
      }
      return put.lane
    })
    const { _setColorInterpolation } = KeyframesStore.getState()
    const interpolations = new Map(keys.map((key) => [key.property, key.colorInterpolation]))
    for (const [property, colorInterpolation] of interpolations) {
      if (colorInterpolation) _setColorInterpolation(itemId, property, colorInterpolation)
    }
  })
  return newRefs
}

export function removeKeyframesByRef(itemId: string, refs: readonly KeyframeRef[]): void {
  editLanes(itemId, 'REMOVE_KEYFRAMES', asEntries(refs), ({ lane, entries }) => {
    const gone = new Set(entries.map((entry) => entry.storedId))
    return keysOf(lane).filter((key) => !gone.has(key.id))
  })
}

/** The same value for all, as their rows show it. Answers their names, as above. */
export function setKeyframeValues(
  itemId: string,
  refs: readonly KeyframeRef[],
  value: DiscreteValue,
): KeyframeRef[] {
  return editLanes(itemId, 'UPDATE_KEYFRAMES', asEntries(refs), ({ item, lane, entries }) => {
    const named = groupBy(entries, (entry) => entry.storedId)
    return keysOf(lane).map((key) =>
      (named.get(key.id) ?? []).reduce((next, { ref }) => withRowValue(item, next, ref.property, value), key),
    )
  })
}

interface TimingEdit {
  /** Fields that hold undefined go. */
  own: KeyTiming
  /** The key behind shapes the same way by its incoming speed. */
  nextLosesIncoming?: boolean
}

/** Answers the names of the keys, which change where two axes are joined. */
export function setKeyframeTiming(
  itemId: string,
  refs: readonly KeyframeRef[],
  timingOf: (key: Keyframe | VectorKeyframe) => TimingEdit,
): KeyframeRef[] {
  return editLanes(itemId, 'UPDATE_KEYFRAMES', asEntries(refs), ({ lane, entries }) => {
    if (lane.kind === 'discrete') return lane.keyframes
    const chosen = new Set(entries.map((entry) => entry.storedId))
    let losesIncoming = false
    return (lane.keyframes as (Keyframe | VectorKeyframe)[]).map((key) => {
      const entered = losesIncoming ? patchRecord(key, { temporalEase: outgoingOnly(key) }) : key
      losesIncoming = false
      if (!chosen.has(key.id)) return entered
      const { own, nextLosesIncoming = false } = timingOf(entered)
      losesIncoming = nextLosesIncoming
      return patchRecord(entered, own)
    })
  })
}

interface LaneEdit<Entry> {
  item: TimelineItem
  lane: Lane
  entries: (Entry & { ref: KeyframeRef; storedId: string })[]
}

/** Writes the lanes of all entries at once. Answers the names by which the editor knows the same keys afterwards. */
function editLanes<Entry extends { ref: KeyframeRef }>(
  itemId: string,
  type: StepName,
  entries: readonly Entry[],
  edit: (change: LaneEdit<Entry>) => readonly AnyKey[],
): KeyframeRef[] {
  const item = editableItem(itemId)
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId) ?? { itemId, properties: [] }
  let refs = entries.map(({ ref }) => ref)
  if (!item || entries.length === 0) return refs
  runHistoryCommand(
    type,
    () => {
      const lanes = new Map<string, { lane: Lane; replaces?: readonly string[] }>()
      for (const property of new Set(refs.map((ref) => ref.property))) {
        const { lane, replaces } = openLane(item, keyframes, property)
        const laneKey = `${lane.kind}:${lane.property}`
        if (lanes.has(laneKey)) continue
        lanes.set(laneKey, { lane, replaces })
        if (!replaces || lane.kind !== 'vector') continue
        refs = remapLegacyVectorKeyframeIds({
          itemId,
          property: lane.property,
          vectorKeyframes: lane.keyframes,
          keyframesByProperty: Object.fromEntries(
            replaces.map((axis) => [axis, propertyKeysOf(keyframes, axis)]),
          ),
          selectedKeyframes: refs,
        }).selectedKeyframes
      }
      for (const { lane, replaces } of lanes.values()) {
        const own = entries.flatMap((entry, at) => {
          const ref = refs[at]!
          return isRowOf(lane, ref.property) ? { ...entry, ref, storedId: storedKeyId(lane, ref) } : []
        })
        const edited = { ...lane, keyframes: edit({ item, lane, entries: own }) } as Lane
        const store = KeyframesStore.getState()
        if (replaces && edited.kind === 'vector') {
          store._replaceScalarPropertiesWithVectorProperty(itemId, edited, replaces)
        } else store._replaceLaneKeyframes(itemId, edited)
      }
    },
    { itemId, count: entries.length },
  )
  return refs
}

/** Two axes that are not separated become one lane with their first edit. */
function openLane(
  item: TimelineItem,
  keyframes: ItemKeyframes,
  property: string,
): { lane: Lane; replaces?: readonly string[] } {
  const lane = findKeyframeLane(keyframes, property)
  const proxy = axisProxyOf(property)
  const isStoredApart = lane?.kind !== 'vector' && proxy && !isVectorSeparated(keyframes, proxy.property)
  if (!isStoredApart) {
    const kind = DISCRETE_PROPERTY_KEYS.includes(property) ? 'discrete' : 'scalar'
    return { lane: lane ?? { kind, property, keyframes: [] } }
  }
  const canvas = openTimelineCanvas()
  const { vectorProperty, removeScalarProperties } = mergeSeparatedDimensions({
    property: proxy.property,
    itemKeyframes: keyframes,
    baseTransform: fittedTransform(item, canvas),
    fps: canvas.fps,
  })
  return { lane: { kind: 'vector', ...vectorProperty }, replaces: removeScalarProperties }
}

function isRowOf(lane: Lane, property: string): boolean {
  return lane.kind === 'vector'
    ? axisProxyOf(property)?.property === lane.property
    : lane.property === property
}

function storedKeyId(lane: Lane, { property, keyframeId }: KeyframeRef): string {
  return lane.kind === 'vector' && axisProxyOf(property)?.axis === 'y'
    ? keyframeId.replace(/:y$/, '')
    : keyframeId
}

function rowKeyId(lane: Lane, property: string, storedId: string): string {
  return lane.kind === 'vector' && axisProxyOf(property)?.axis === 'y' ? `${storedId}:y` : storedId
}

/** The other number of a vector stays as the key on its frame has it, or the way between others. */
function newLaneKey(item: TimelineItem, lane: Lane, key: NewRowKey, standing: AnyKey | undefined): AnyKey {
  const { property, frame, value, colorInterpolation: _lane, roving: _roving, ...timing } = key
  const id = newId()
  if (lane.kind === 'discrete') return { id, frame, value }
  if (lane.kind === 'scalar') {
    return patchRecord<Keyframe>({ id, frame, value: value as number | string, easing: 'linear' }, timing)
  }
  const [first, second] = VECTOR_COMPONENTS[lane.property]
  const canvas = openTimelineCanvas()
  const base = fittedTransform(item, canvas)
  const rest =
    lane.property === 'scale' ? { x: 100, y: 100 } : { x: Number(base[first]), y: Number(base[second]) }
  const shown =
    (standing as VectorKeyframe | undefined)?.value ??
    interpolateLane(lane.property, lane.keyframes, frame, rest, canvas.fps)
  return withRowValue(
    item,
    patchRecord<VectorKeyframe>({ id, frame, value: shown, easing: 'linear' }, timing),
    property,
    value,
  )
}

function withRowValue(item: TimelineItem, key: AnyKey, property: string, value: DiscreteValue): AnyKey {
  if (typeof key.value !== 'object') return { ...key, value } as AnyKey
  const { axis } = axisProxyOf(property)!
  const stored = Number(value) / axisUnit(item, property, openTimelineCanvas())
  return { ...key, value: { ...key.value, [axis]: stored } } as VectorKeyframe
}

function outgoingOnly({ temporalEase }: Keyframe | VectorKeyframe): TemporalEase | undefined {
  return temporalEase?.out && { out: temporalEase.out }
}

/** Lists of any kind of key, where the kind does not matter. */
function keysOf(lane: Lane): readonly AnyKey[] {
  return lane.keyframes
}

function isRoving(key: AnyKey): boolean {
  return 'roving' in key && key.roving === true
}

function keysById(lane: Lane): ReadonlyMap<string, AnyKey> {
  return new Map(keysOf(lane).map((key) => [key.id, key]))
}

function asEntries(refs: readonly KeyframeRef[]): { ref: KeyframeRef }[] {
  return refs.map((ref) => ({ ref }))
}
