/*
 * Turns changes to keys into generators and runs them as history steps. The edits for moving,
 * copying, adding, removing, revaluing and timing keys all go through editLanes, which opens the
 * lanes their rows belong to, gives a callback the entries of one lane at a time and writes the
 * keys it returns to KeyframesStore. Rows and lanes name keys differently: a vector key is stored
 * once but shown on an x row and a y row, so storedKeyId and rowKeyId translate between the two.
 * Nothing happens until a generator is driven, which editKeys does either in one go or with
 * pauses.
 */
import { DISCRETE_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { runAtOnce, yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import type { Lane } from '@/animation/records'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { interpolateLane, propertyKeysOf } from '@/animation/values/interpolation'
import { mergeSeparatedDimensions, remapLegacyVectorKeyframeIds } from '@/animation/values/lane-edits'
import type { Point } from '@/base/geometry'
import { groupBy } from '@/base/group-by'
import { idSeries } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { runHistoryCommand, runInTurn } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { putKeys, tidyLane } from '@/document/core/keyframe-edits'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { patchRecord } from '@/document/core/patch-record'
import type {
  Canvas,
  DiscreteKeyframe,
  DiscreteValue,
  ItemKeyframes,
  Keyframe,
  TemporalEase,
  TimelineItem,
  VectorKeyframe,
  VectorProperty,
} from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { findKeyframeLane } from '@/editing/keys/lanes'
import type { KeyframeRef } from '@/editing/records'
import { axisProxyOf, axisUnit, isVectorSeparated } from './key-rows'

export interface KeyPlacement {
  ref: KeyframeRef
  /**
   * Counted from the start of the item, not of the timeline.
   */
  frame: number
  /** As its row shows it; the same without. */
  value?: number | string
}

/** What a key may take besides its place and value. */
type KeyTiming = Partial<Pick<VectorKeyframe, 'easing' | 'easingConfig' | 'temporalEase' | 'roving'>>

/**
 * The kind of the lane tells which one it is; in the key itself, an object as value marks a
 * vector.
 */
type AnyKey = Keyframe | VectorKeyframe | DiscreteKeyframe

/** The edits below pause now and then: a lane may hold tens of thousands of keys. */
export type KeyEdit<Result = KeyframeRef[]> = Generator<void, Result>

/** Fewer change in the task of the press. */
const MANY_KEYS = 2000
/**
 * The loops pause at index 0 too, before any key is handled: 1200 entries give pauses at 0, 500
 * and 1000.
 */
const KEYS_A_STEP = 500

/** Runs them as one step, for very many keys while the page stays free. */
export async function editKeys<Result>(
  type: StepName,
  details: { itemId?: string; count: number },
  edit: () => KeyEdit<Result>,
): Promise<void> {
  // The count is the caller's word and is not compared with the entries. With 1999 the edit is
  // finished before this call returns its promise, because no await comes first; with 2000 the
  // caller gets the promise while the work is still to come.
  if (details.count < MANY_KEYS) {
    runHistoryCommand(type, () => runAtOnce(edit()), details)
    return
  }
  // The edit is passed on as a function, so its generator is made, and the stores are read, after
  // this wait and not at the time of the press.
  await yieldToBrowserEventLoop()
  await runInTurn(type, edit, details)
}

/** Answers the names of the keys, which change where two axes are joined. */
export function moveKeyframes(itemId: string, moves: readonly KeyPlacement[]): KeyEdit {
  // This hands back the generator of editLanes as it is, so the names answered are those of the
  // entries, in their order, even for a key that was not found.
  return editLanes(itemId, moves, function* ({ item, lane, entries }) {
    const standing = keysById(lane)
    // Keyed by the stored name, so that the second axis of a vector key builds on the result of
    // the first. An x entry with 10 and a y entry with 20 for the same key end as one key holding
    // both; starting from the standing key each time would lose the 10.
    const moved = new Map<string, AnyKey>()
    for (const [at, { ref, storedId, frame, value }] of entries.entries()) {
      if (at % KEYS_A_STEP === 0) yield
      const key = moved.get(storedId) ?? standing.get(storedId)
      if (!key) continue
      const next = value === undefined ? key : withRowValue(item, key, ref.property, value)
      // A roving key keeps its frame whatever frame was asked for, and takes just the value.
      moved.set(storedId, isRoving(key) ? next : { ...next, frame })
    }
    // The list is still in its old order, although moved keys may have passed others or landed on
    // them. The set of moved names lets tidyLane tell them from the keys that stood still.
    return tidyLane(
      keysOf(lane).map((key) => moved.get(key.id) ?? key),
      new Set(moved.keys()),
    )
  })
}

/** The keys stay; answers the names of the new ones. */
export function* duplicateKeyframes(itemId: string, copies: readonly KeyPlacement[]): KeyEdit {
  // Collected here across all lanes, since editLanes answers the names of the origins, not of the
  // copies.
  const newRefs: KeyframeRef[] = []
  const newId = idSeries()
  yield* editLanes(itemId, copies, function* ({ item, lane, entries }) {
    const origins = keysById(lane)
    // Both axes of a vector key make one copy.
    const copied = new Map<string, AnyKey>()
    // The names of the copies are not final until putKeys has run, so each row remembers its copy
    // by the text key until then.
    const rows: { property: string; copy: string }[] = []
    for (const [at, { ref, storedId, frame, value }] of entries.entries()) {
      if (at % KEYS_A_STEP === 0) yield
      // Origin and target frame together identify a copy: "k1@30" and "k1@60" are two copies of
      // one key, while the x and y rows of k1 that both go to 30 share the first.
      const copy = `${storedId}@${frame}`
      const origin = origins.get(storedId)
      if (!origin) continue
      // A preset that wrote the key knows nothing of the copy.
      const { source: _source, ...own } = origin
      // The copy takes over easing and the other fields of its origin; the second axis finds the
      // copy already made and changes its value alone.
      const key = copied.get(copy) ?? ({ ...own, id: newId(), frame } as AnyKey)
      copied.set(copy, value === undefined ? key : withRowValue(item, key, ref.property, value))
      rows.push({ property: ref.property, copy })
    }
    const put = putKeys(keysOf(lane), [...copied.values()])
    // Names are matched by position, so put.ids has to follow the order of the copies passed in.
    // Setting a key again in a Map keeps its first place, so the second axis does not disturb that
    // order.
    const ids = new Map(Array.from(copied.keys(), (copy, at) => [copy, put.ids[at]!]))
    for (const { property, copy } of rows) {
      const keyframeId = rowKeyId(lane, property, lookUp(ids, copy))
      newRefs.push({ itemId, property, keyframeId })
    }
    return put.lane
  })
  return newRefs
}

/**
 * The value is the one the row shows, for a single axis where the lane is a vector.
 */
export interface NewRowKey extends KeyTiming {
  property: string
  frame: number
  value: DiscreteValue
  /** Of a colour lane that the key opens. */
  colorInterpolation?: 'srgb'
}

/** New keys, also in lanes that are not there yet; one that stands on the frame gives way. Answers their names. */
export function* insertKeyframes(itemId: string, keys: readonly NewRowKey[]): KeyEdit {
  const newRefs: KeyframeRef[] = []
  const newId = idSeries()
  // These refs merely lead the entries to their lanes by property. The keys have no names yet, so
  // the names to answer are gathered after putKeys.
  const entries = keys.map((key) => ({ ref: { itemId, property: key.property, keyframeId: '' }, key }))
  yield* editLanes(itemId, entries, function* ({ item, lane, entries: own }) {
    // Roving keys are left out, so a new key on the frame of one does not take its value as a
    // starting point.
    const standing = new Map(keysOf(lane).flatMap((key) => (isRoving(key) ? [] : [[key.frame, key]])))
    // Both axes of a vector make one key.
    const added = new Map<number, AnyKey>()
    const keyOf = newLaneKeys(item, lane)
    for (const [at, { key }] of own.entries()) {
      if (at % KEYS_A_STEP === 0) yield
      // A key added earlier in this call comes before the standing one. With x 10 and then y 20
      // for frame 30, the second round starts from the first key and ends at 10 and 20.
      const shown = added.get(key.frame) ?? standing.get(key.frame)
      // Each round builds a fresh key, so for two axes on one frame the name and timing of the
      // later entry replace those of the earlier; what carries over is the value.
      added.set(key.frame, keyOf(newId(), key, shown))
    }
    const put = putKeys(keysOf(lane), [...added.values()])
    yield
    const ids = new Map(Array.from(added.keys(), (frame, at) => [frame, put.ids[at]!]))
    for (const { key } of own) {
      const keyframeId = rowKeyId(lane, key.property, lookUp(ids, key.frame))
      newRefs.push({ itemId, property: key.property, keyframeId })
    }
    return put.lane
  })
  // This waits until editLanes has written, because the lane that takes the setting may have been
  // opened by this very call. Where several keys name one property, the last of them decides.
  const { _setColorInterpolation } = KeyframesStore.getState()
  const interpolations = new Map(keys.map((key) => [key.property, key.colorInterpolation]))
  for (const [property, colorInterpolation] of interpolations) {
    if (colorInterpolation) _setColorInterpolation(itemId, property, colorInterpolation)
  }
  return newRefs
}

/** Answers no names, as none are left. */
export function* removeKeyframesByRef(itemId: string, refs: readonly KeyframeRef[]): KeyEdit {
  yield* editLanes(itemId, asEntries(refs), function* ({ lane, entries }) {
    // Stored names, so removing the x row's key of a vector takes its y along, and naming both
    // rows removes one key once.
    const gone = new Set(entries.map((entry) => entry.storedId))
    yield
    return keysOf(lane).filter((key) => !gone.has(key.id))
  })
  return []
}

/** The same value for all, as their rows show it. Answers their names, as above. */
export function setKeyframeValues(
  itemId: string,
  refs: readonly KeyframeRef[],
  value: DiscreteValue,
): KeyEdit {
  return editLanes(itemId, asEntries(refs), function* ({ item, lane, entries }) {
    // A vector key can be named by both of its rows. The values are then laid on one after the
    // other, so 50 on both rows sets x and y; a key that no row names comes back as the same
    // object.
    const named = groupBy(entries, (entry) => entry.storedId)
    yield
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
): KeyEdit {
  return editLanes(itemId, asEntries(refs), function* ({ lane, entries }) {
    // Discrete keys carry no easing, so their lane is written back with the keys it had.
    if (lane.kind === 'discrete') return lane.keyframes
    const chosen = new Set(entries.map((entry) => entry.storedId))
    // Carried from one key to the next, so the keys must be walked in lane order. If A of A, B, C
    // is chosen and its edit sets nextLosesIncoming, B keeps just its outgoing ease, chosen or
    // not, and C stays as it was.
    let losesIncoming = false
    const timed: AnyKey[] = []
    for (const [at, key] of (lane.keyframes as (Keyframe | VectorKeyframe)[]).entries()) {
      if (at % KEYS_A_STEP === 0) yield
      // The incoming ease goes before timingOf sees the key, so a chosen key can still set a new
      // one in its own edit.
      const entered: Keyframe | VectorKeyframe = losesIncoming
        ? patchRecord(key, { temporalEase: outgoingOnly(key) })
        : key
      const edit: TimingEdit = chosen.has(key.id) ? timingOf(entered) : { own: {} }
      losesIncoming = edit.nextLosesIncoming ?? false
      timed.push(patchRecord(entered, edit.own))
    }
    return timed
  })
}

/**
 * In an entry, ref carries the name the row uses and storedId the name inside the lane; lookups in
 * lane.keyframes need the latter.
 */
interface LaneEdit<Entry> {
  item: TimelineItem
  lane: Lane
  entries: (Entry & { ref: KeyframeRef; storedId: string })[]
}

/** Writes the lanes of all entries. Answers the names by which the editor knows the same keys afterwards. */
function* editLanes<Entry extends { ref: KeyframeRef }>(
  itemId: string,
  entries: readonly Entry[],
  edit: (change: LaneEdit<Entry>) => KeyEdit<readonly AnyKey[]>,
): KeyEdit {
  const item = editableItem(itemId)
  // An item without keys gets an empty record here, so that a first key can open a lane.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId) ?? { itemId, properties: [] }
  let refs = entries.map(({ ref }) => ref)
  // Without an item to edit or without entries nothing is written, and the names come back
  // unchanged.
  if (!item || entries.length === 0) return refs
  const lanes = new Map<string, { lane: Lane; replaces?: readonly string[] }>()
  for (const property of new Set(refs.map((ref) => ref.property))) {
    const { lane, replaces } = openLane(item, keyframes, property)
    const laneKey = `${lane.kind}:${lane.property}`
    // The x and y of one vector lead to the same lane. The first opening stands, so axes are
    // joined once and the names are remapped once.
    if (lanes.has(laneKey)) continue
    lanes.set(laneKey, { lane, replaces })
    if (!replaces || lane.kind !== 'vector') continue
    // Joining gives the keys new names, so the refs still pointing at the single axes are
    // translated. The list must keep one ref per entry in the same order, since the loop below
    // pairs them by index.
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
    const own: LaneEdit<Entry>['entries'] = []
    for (const [at, entry] of entries.entries()) {
      if (at % KEYS_A_STEP === 0) yield
      const ref = refs[at]!
      if (isRowOf(lane, ref.property)) own.push({ ...entry, ref, storedId: storedKeyId(lane, ref) })
    }
    const edited = { ...lane, keyframes: yield* edit({ item, lane, entries: own }) } as Lane
    yield
    // The store is read after the pause, not kept from before it.
    const store = KeyframesStore.getState()
    // The joined lane and the axes it stands in for are handed over in one call, so no state is
    // left with both or neither.
    if (replaces && edited.kind === 'vector') {
      store._replaceScalarPropertiesWithVectorProperty(itemId, edited, replaces)
    } else store._replaceLaneKeyframes(itemId, edited)
  }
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
  // True for an axis row that has no vector lane and was not separated on purpose, also when it
  // has no keys at all. A first key on such an axis therefore opens a vector lane, while a
  // separated axis keeps its own scalar lane.
  const isStoredApart = lane?.kind !== 'vector' && proxy && !isVectorSeparated(keyframes, proxy.property)
  if (!isStoredApart) {
    const kind = DISCRETE_PROPERTY_KEYS.includes(property) ? 'discrete' : 'scalar'
    // The lane is made in memory with no keys; it reaches the store when editLanes writes it.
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
  // Both axis rows count as rows of their vector lane; other lanes have the one row of their own
  // name.
  return lane.kind === 'vector'
    ? axisProxyOf(property)?.property === lane.property
    : lane.property === property
}

function storedKeyId(lane: Lane, { property, keyframeId }: KeyframeRef): string {
  // The x row uses the stored name as it is and the y row adds an ending, so "k1:y" is stored as
  // "k1".
  return lane.kind === 'vector' && axisProxyOf(property)?.axis === 'y'
    ? keyframeId.replace(/:y$/, '')
    : keyframeId
}

function rowKeyId(lane: Lane, property: string, storedId: string): string {
  // The reverse of storedKeyId; the two must agree on the ending, or selected y rows would lose
  // their keys.
  return lane.kind === 'vector' && axisProxyOf(property)?.axis === 'y' ? `${storedId}:y` : storedId
}

/** The other number of a vector stays as the key on its frame has it, or the way between others. */
function newLaneKeys(item: TimelineItem, lane: Lane) {
  // Canvas and base are worked out once per lane and shared by all keys that the returned function
  // makes.
  const canvas = openTimelineCanvas()
  const base = lane.kind === 'vector' ? restOf(item, lane.property, canvas) : { x: 0, y: 0 }
  return (id: string, key: NewRowKey, standing: AnyKey | undefined): AnyKey => {
    // What is taken out here stays off the key as an extra field; just the timing fields remain to
    // be patched over the linear default.
    const { property, frame, value, colorInterpolation: _lane, roving: _roving, ...timing } = key
    if (lane.kind === 'discrete') return { id, frame, value }
    if (lane.kind === 'scalar') {
      return patchRecord<Keyframe>({ id, frame, value: value as number | string, easing: 'linear' }, timing)
    }
    // A key must hold both numbers though the row gives one. The other comes from the key on that
    // frame or, without one, from the lane as it was before this edit, at that frame.
    const shown =
      (standing as VectorKeyframe | undefined)?.value ??
      interpolateLane(lane.property, lane.keyframes, frame, base, canvas.fps)
    const placed = patchRecord<VectorKeyframe>({ id, frame, value: shown, easing: 'linear' }, timing)
    return withRowValue(item, placed, property, value)
  }
}

function restOf(item: TimelineItem, property: VectorProperty, canvas: Canvas): Point {
  // Scale rests at 100 on both axes and is not read from the transform.
  if (property === 'scale') return { x: 100, y: 100 }
  const [first, second] = VECTOR_COMPONENTS[property]
  const base = fittedTransform(item, canvas)
  return { x: Number(base[first]), y: Number(base[second]) }
}

function withRowValue(item: TimelineItem, key: AnyKey, property: string, value: DiscreteValue): AnyKey {
  // The result is a new object in either branch, so the stored key stays untouched until the lane
  // is written.
  if (typeof key.value !== 'object') return { ...key, value } as AnyKey
  const { axis } = axisProxyOf(property)!
  // A row may show an axis in another unit than the lane stores: with a unit of 2, a shown 50 is
  // stored as 25.
  const stored = Number(value) / axisUnit(item, property, openTimelineCanvas())
  return { ...key, value: { ...key.value, [axis]: stored } } as VectorKeyframe
}

function outgoingOnly({ temporalEase }: Keyframe | VectorKeyframe): TemporalEase | undefined {
  // Without an outgoing side this gives undefined, and the patch then drops the whole field.
  return temporalEase?.out && { out: temporalEase.out }
}

/** Lists of any kind of key, where the kind does not matter. */
function keysOf(lane: Lane): readonly AnyKey[] {
  return lane.keyframes
}

function isRoving(key: AnyKey): boolean {
  // Not all kinds of key have the field, so a missing one counts as not roving.
  return 'roving' in key && key.roving === true
}

function keysById(lane: Lane): ReadonlyMap<string, AnyKey> {
  return new Map(keysOf(lane).map((key) => [key.id, key]))
}

function asEntries(refs: readonly KeyframeRef[]): { ref: KeyframeRef }[] {
  return refs.map((ref) => ({ ref }))
}
