/*
 * Holds the keys, expressions, links and behaviours of the timeline's items, one container per
 * item, both as a list and as an index by item id. An edit is usually a function from an old
 * container to a new one, handed to `edit`, which gathers the results and sets list and index
 * together. The helpers for lanes and keys pass the same object back when nothing changed; that
 * identity travels up to `edit`, which then leaves the store alone. Added and patched keys go
 * through `putKeys` or `tidyLane`, which settle what happens when two share a frame.
 */
import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { idSeries, newId } from '@/base/ids'
import { createStore } from '@/base/store'
import type {
  DiscreteKeyframe,
  DiscreteLane,
  DiscreteValue,
  EasingConfig,
  ItemKeyframes,
  Keyframe,
  KeyframeLane,
  KeySource,
  LayerBehaviour,
  PropertyExpression,
  PropertyLink,
  TemporalEase,
  VectorKeyframe,
  VectorLane,
  VectorProperty,
  VectorValue,
} from '../records'
import { byFrame, completeVectorValue, putKeys, tidyLane } from './keyframe-edits'
import { scaleItemKeyframes } from './keyframe-lanes'
import { patchRecord } from './patch-record'
import { RecordIndex, replaceInList } from './record-index'

/** Names one key; on the y row of the keyframe editor its id ends in `:y`. */
export interface KeyframeRef {
  itemId: string
  property: string
  keyframeId: string
}

/** A scalar key to add. */
export interface NewKeyframe {
  itemId: string
  property: string
  frame: number
  value: number | string
  easing?: EasingId
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  source?: KeySource
}

export interface NewVectorKeyframe extends Partial<Omit<VectorKeyframe, 'id' | 'frame' | 'value'>> {
  frame: number
  /** Parts left out are taken from the lane. */
  value: Partial<VectorValue>
}

/** One lane of any kind with all its keys. */
export type LaneKeyframes =
  | ({ kind: 'scalar' } & KeyframeLane)
  | ({ kind: 'vector' } & VectorLane)
  | ({ kind: 'discrete' } & DiscreteLane)

interface KeyframesState {
  /** Of the open timeline; the keys of a lane stand in order of their frames. */
  keyframes: ItemKeyframes[]
  /**
   * Holds the same container objects as `keyframes`, and both are set together. Edits look a
   * container up here and replace that very object in the list, so the two must not get out of
   * step.
   */
  keyframesByItemId: RecordIndex<ItemKeyframes>
  setKeyframes(keyframes: ItemKeyframes[]): void
  setItemKeyframes(...containers: readonly ItemKeyframes[]): void
  getKeyframesForItem(itemId: string): ItemKeyframes | undefined
  getDiscreteKeyframesForProperty(itemId: string, property: string): DiscreteKeyframe[]
  _removeKeyframesForItems(itemIds: readonly string[]): void
  _scaleKeyframesForItem(itemId: string, oldDuration: number, newDuration: number): void

  /** Answers the id of the key that holds the value; one already on the frame keeps its own. */
  _addKeyframe(
    itemId: string,
    property: string,
    frame: number,
    value: number | string,
    easing?: EasingId,
    easingConfig?: EasingConfig,
    temporalEase?: TemporalEase,
  ): string
  _addKeyframes(entries: readonly NewKeyframe[]): string[]
  _updateKeyframe(itemId: string, property: string, keyframeId: string, patch: Partial<Keyframe>): void
  _updateKeyframes(updates: readonly (KeyframeRef & { updates: Partial<Keyframe> })[]): void
  _removeKeyframes(refs: readonly KeyframeRef[]): void
  _removeKeyframesForProperty(itemId: string, property: string): void
  /**
   * Refs that name no key are passed over, so the answer can be shorter than `refs` and need not
   * line up with it by position.
   */
  _duplicateKeyframes(
    refs: readonly KeyframeRef[],
    frameOffset: number,
    targetItemId?: string,
    targetProperty?: string,
  ): string[]
  _setColorInterpolation(itemId: string, property: string, interpolation: 'srgb' | undefined): void

  /** Replaces a key on that frame unless it is roving. */
  _upsertVectorKeyframe(itemId: string, property: VectorProperty, key: NewVectorKeyframe): string
  _updateVectorKeyframe(
    itemId: string,
    property: VectorProperty,
    keyframeId: string,
    patch: Partial<VectorKeyframe>,
  ): void
  _removeVectorKeyframesForProperty(itemId: string, property: VectorProperty): void
  _replaceScalarPropertiesWithVectorProperty(
    itemId: string,
    lane: VectorLane,
    scalarProperties: readonly string[],
  ): void

  /** With a `keyframeId` that key moves; otherwise one on the frame is replaced. Answers the ids. */
  _setDiscreteKeyframes(
    itemId: string,
    property: string,
    keys: readonly { keyframeId?: string; frame: number; value: DiscreteValue; source?: KeySource }[],
  ): string[]
  _removeDiscreteKeyframes(itemId: string, property: string, keyframeIds: readonly string[]): void
  _replaceLaneKeyframes(itemId: string, lane: LaneKeyframes): void

  /** The one of its target property; an empty source removes it. */
  _setPropertyExpression(itemId: string, expression: PropertyExpression): void
  _setDirectPropertyLink(itemId: string, link: PropertyLink): void
  _replaceBehaviours(itemId: string, behaviours: readonly LayerBehaviour[]): void
}

/**
 * Stamped by `edit` on each container it changes, over whatever number the container brought
 * along; `setKeyframes` takes its containers as they are.
 */
const ANIMATION_VERSION = 2

/**
 * Must leave its argument as it is and answer the very same object when there is nothing to
 * change, since `edit` tells a change by identity.
 */
type ContainerEdit = (container: ItemKeyframes) => ItemKeyframes

export const KeyframesStore = createStore<KeyframesState>((set, get) => {
  /** All edits in one change of the store; several of one item follow on each other. */
  const edit = (edits: readonly (readonly [itemId: string, change: ContainerEdit])[]) => {
    const { keyframes, keyframesByItemId } = get()
    const changed = new Map<string, ItemKeyframes>()
    for (const [itemId, change] of edits) {
      // An item edited earlier in this call goes on from that result, not from the store. One
      // without a container starts from an empty one, which is stored only if the edit answers
      // something else.
      const before = changed.get(itemId) ?? keyframesByItemId.get(itemId) ?? { itemId, properties: [] }
      const next = change(before)
      if (next !== before) changed.set(itemId, { ...next, animationVersion: ANIMATION_VERSION })
    }
    // Without a `set` subscribers are not told and the list keeps its identity.
    if (changed.size === 0) return
    const replaced = new Map<ItemKeyframes, ItemKeyframes>()
    const added: ItemKeyframes[] = []
    for (const [itemId, container] of changed) {
      const current = keyframesByItemId.get(itemId)
      if (current) replaced.set(current, container)
      else added.push(container)
    }
    set({
      keyframes: [...replaceInList(keyframes, replaced), ...added],
      keyframesByItemId: keyframesByItemId.with(changed),
    })
  }

  return {
    keyframes: [],
    keyframesByItemId: RecordIndex.of<ItemKeyframes>([]),
    setKeyframes(keyframes) {
      if (keyframes === get().keyframes) return
      set({
        keyframes,
        keyframesByItemId: RecordIndex.of(keyframes.map((entry) => [entry.itemId, entry] as const)),
      })
    },
    setItemKeyframes: (...containers) =>
      edit(containers.map((container) => [container.itemId, () => container])),
    getKeyframesForItem: (itemId) => get().keyframesByItemId.get(itemId),
    getDiscreteKeyframesForProperty: (itemId, property) =>
      get()
        .keyframesByItemId.get(itemId)
        ?.discreteProperties?.find((lane) => lane.property === property)?.keyframes ?? [],
    _removeKeyframesForItems(itemIds) {
      const { keyframes, keyframesByItemId } = get()
      // Unknown ids drop out here. The rest goes past `edit`, which can put containers in but not
      // take them out: null removes from the list, undefined from the index.
      const gone = itemIds.flatMap((id) => keyframesByItemId.get(id) ?? [])
      if (gone.length === 0) return
      set({
        keyframes: replaceInList(keyframes, new Map(gone.map((entry) => [entry, null]))),
        keyframesByItemId: keyframesByItemId.with(new Map(gone.map((entry) => [entry.itemId, undefined]))),
      })
    },
    _scaleKeyframesForItem(itemId, oldDuration, newDuration) {
      if (oldDuration === newDuration || oldDuration <= 0 || newDuration <= 0) return
      // Without this check an item that has no keys could get an empty container, as `edit` stores
      // any new object that the scaling answers.
      if (!get().keyframesByItemId.has(itemId)) return
      edit([[itemId, (container) => scaleItemKeyframes(container, oldDuration, newDuration)]])
    },

    _addKeyframe: (itemId, property, frame, value, easing, easingConfig, temporalEase) =>
      get()._addKeyframes([{ itemId, property, frame, value, easing, easingConfig, temporalEase }])[0] ?? '',
    _addKeyframes(entries) {
      const ids: string[] = []
      const nextId = idSeries()
      // Grouping by lane takes the entries out of order, so `at` remembers where each id belongs
      // in the answer. With entries for lanes a, b, a the group of a holds positions 0 and 2, and
      // that of b holds 1.
      const numbered = entries.map((entry, at) => ({ ...entry, at }))
      edit(
        byLane(numbered).map((group) => [
          group.itemId,
          scalarKeys(group.property, (keys) => {
            const added = group.entries.map((entry) => newKey(nextId(), entry))
            const put = putKeys(keys, added)
            for (const [index, id] of put.ids.entries()) ids[group.entries[index]!.at] = id
            return put.lane
          }),
        ]),
      )
      return ids
    },
    _updateKeyframe: (itemId, property, keyframeId, updates) =>
      get()._updateKeyframes([{ itemId, property, keyframeId, updates }]),
    _updateKeyframes: (updates) =>
      edit(
        byLane(updates).map(({ itemId, property, entries }) => {
          // Of two patches for one key in the same call the later one counts alone; they are not
          // merged.
          const patches = new Map(entries.map((entry) => [entry.keyframeId, entry.updates]))
          return [itemId, scalarKeys(property, (keys) => patchKeys(keys, patches))]
        }),
      ),
    _removeKeyframes: (refs) =>
      edit(
        byLane(refs).map(({ itemId, property, entries }) => {
          const gone = new Set(entries.map((entry) => entry.keyframeId))
          return [itemId, scalarKeys(property, (keys) => keys.filter((key) => !gone.has(key.id)))]
        }),
      ),
    // Empties the lane rather than dropping it, so its colour interpolation stays. Where there is
    // no lane, nothing changes and none is made.
    _removeKeyframesForProperty: (itemId, property) => edit([[itemId, scalarKeys(property, () => [])]]),
    _duplicateKeyframes(refs, frameOffset, targetItemId, targetProperty) {
      const found = refs.flatMap((ref) => {
        const container = get().keyframesByItemId.get(ref.itemId)
        const lane = container?.properties.find((entry) => entry.property === ref.property)
        const key = lane?.keyframes.find((entry) => entry.id === ref.keyframeId)
        return lane && key ? [{ lane, key, itemId: targetItemId ?? ref.itemId }] : []
      })
      // A copy leaves its `source` behind. The old id is still in the spread, but `newKey` takes
      // only the fields it names, so it is not reused.
      const ids = get()._addKeyframes(
        found.map(({ lane, key: { source: _source, ...key }, itemId }) => ({
          ...key,
          itemId,
          property: targetProperty ?? lane.property,
          frame: key.frame + frameOffset,
        })),
      )
      // The colour setting goes along only when no target property is named, and a target lane
      // that has its own keeps it. This is a second change of the store, after that of the keys.
      if (targetProperty === undefined) {
        edit(
          found.map(({ lane, itemId }) => [
            itemId,
            scalarLane(lane.property, (target) =>
              target.colorInterpolation
                ? target
                : patchRecord(target, { colorInterpolation: lane.colorInterpolation }),
            ),
          ]),
        )
      }
      return ids
    },
    // On a property without a lane, `srgb` makes one that has no keys yet; keys added later leave
    // the setting in place, as `changeKeys` spreads the rest of the lane.
    _setColorInterpolation: (itemId, property, colorInterpolation) =>
      edit([[itemId, scalarLane(property, (lane) => patchRecord(lane, { colorInterpolation }))]]),

    _upsertVectorKeyframe(itemId, property, { value, ...fields }) {
      let id = ''
      const add = (keys: VectorKeyframe[]) => {
        // Filled in before the new key is put into the lane, so the missing parts come from the
        // keys already there. With z 100 at frame 0 and 300 at frame 100, a key at 50 that gives
        // no z gets 200.
        const complete = completeVectorValue(property, keys, fields.frame, value)
        const key = { ...fields, id: newId(), value: complete, easing: fields.easing ?? 'linear' }
        const put = putKeys(keys, [withoutGaps<VectorKeyframe>(key)])
        id = put.ids[0] ?? ''
        return put.lane
      }
      edit([[itemId, vectorKeys(property, add)]])
      return id
    },
    // No parts are filled in here: a `value` in the patch has to be a whole one.
    _updateVectorKeyframe: (itemId, property, keyframeId, patch) =>
      edit([[itemId, vectorKeys(property, (keys) => patchKeys(keys, new Map([[keyframeId, patch]])))]]),
    _removeVectorKeyframesForProperty: (itemId, property) => edit([[itemId, vectorKeys(property, () => [])]]),
    // Both steps run in one `edit`, the second on the result of the first, so no subscriber sees
    // the scalar lanes gone and the vector lane not yet there.
    _replaceScalarPropertiesWithVectorProperty: (itemId, lane, scalarProperties) =>
      edit([
        [
          itemId,
          (container) => ({
            ...container,
            properties: container.properties.filter((entry) => !scalarProperties.includes(entry.property)),
          }),
        ],
        [itemId, wholeLane({ kind: 'vector', ...lane })],
      ]),

    _setDiscreteKeyframes(itemId, property, keys) {
      let ids: string[] = []
      const moved = keys.filter((key) => key.keyframeId)
      // Clears a moved key from its old place, and whatever stands on its new frame. With one key
      // on 0 and another on 10, moving the first to 10 takes both out, then puts the first in
      // under its own id. If the other stayed, `putKeys` would keep the id of that one instead.
      const gives = (key: DiscreteKeyframe) =>
        moved.some(({ keyframeId, frame }) => keyframeId === key.id || frame === key.frame)
      const put = (lane: DiscreteKeyframe[]) => {
        const next = putKeys(
          lane.filter((key) => !gives(key)),
          keys.map(({ keyframeId, ...key }) => withoutGaps({ ...key, id: keyframeId ?? newId() })),
        )
        ids = next.ids
        return next.lane
      }
      edit([[itemId, discreteKeys(property, put)]])
      return ids
    },
    _removeDiscreteKeyframes: (itemId, property, keyframeIds) =>
      edit([[itemId, discreteKeys(property, (keys) => keys.filter((key) => !keyframeIds.includes(key.id)))]]),
    _replaceLaneKeyframes: (itemId, lane) => edit([[itemId, wholeLane(lane)]]),

    _setPropertyExpression: (itemId, expression) =>
      edit([
        [
          itemId,
          (container) => {
            // A source of blanks alone counts as empty. A new expression goes to the end, also
            // when it replaces one.
            const others = withoutTarget(container.expressions, expression.targetProperty)
            return { ...container, expressions: expression.source.trim() ? [...others, expression] : others }
          },
        ],
      ]),
    _setDirectPropertyLink: (itemId, link) =>
      edit([
        [
          itemId,
          (container) => ({
            ...container,
            propertyLinks: [...withoutTarget(container.propertyLinks, link.targetProperty), link],
          }),
        ],
      ]),
    _replaceBehaviours: (itemId, behaviours) =>
      edit([[itemId, (container) => withBehaviours(container, behaviours)]]),
  }
})

/** The keys that moved a layer along a path go with its behaviour: the next one may have the same id. */
function withBehaviours(container: ItemKeyframes, behaviours: readonly LayerBehaviour[]): ItemKeyframes {
  // Properties that are not the progress of a behaviour stay. A progress lane stays only if the
  // new list still has its id with the type `follow-path`; the same id under another type loses
  // its keys.
  const properties = container.properties.filter(({ property }) => {
    const key = parsePropertyKey(property)
    return (
      key?.kind !== 'behaviourProgress' ||
      behaviours.some(({ id, type }) => id === key.behaviourId && type === 'follow-path')
    )
  })
  return { ...container, properties, behaviours: [...behaviours] }
}

const scalarLane =
  (property: string, change: (lane: KeyframeLane) => KeyframeLane): ContainerEdit =>
  (container) => {
    const properties = changeLane(container.properties, { property, keyframes: [] }, change)
    return properties === container.properties ? container : { ...container, properties }
  }

const scalarKeys = (property: string, change: (keys: Keyframe[]) => Keyframe[]) =>
  scalarLane(property, (lane) => changeKeys(lane, change))

const vectorKeys =
  (property: VectorProperty, change: (keys: VectorKeyframe[]) => VectorKeyframe[]): ContainerEdit =>
  (container) => {
    // The result is compared with this local list, so a container without vector lanes is handed
    // back untouched and gets no empty `vectorProperties`.
    const lanes = container.vectorProperties ?? []
    const empty: VectorLane = { property, keyframes: [] }
    const next = changeLane(lanes, empty, (lane) => changeKeys(lane, change))
    return next === lanes ? container : { ...container, vectorProperties: next }
  }

const discreteKeys =
  (property: string, change: (keys: DiscreteKeyframe[]) => DiscreteKeyframe[]): ContainerEdit =>
  (container) => {
    const lanes = container.discreteProperties ?? []
    const empty: DiscreteLane = { property, keyframes: [] }
    const next = changeLane(lanes, empty, (lane) => changeKeys(lane, change))
    return next === lanes ? container : { ...container, discreteProperties: next }
  }

/**
 * Puts the given keys in place of those in the lane. They are sorted because lanes stand in frame
 * order, and by `toSorted` so that the caller's array is not changed. Keys that share a frame are
 * not merged here.
 */
function wholeLane(lane: LaneKeyframes): ContainerEdit {
  if (lane.kind === 'vector') return vectorKeys(lane.property, () => lane.keyframes.toSorted(byFrame))
  if (lane.kind === 'discrete') return discreteKeys(lane.property, () => lane.keyframes.toSorted(byFrame))
  const { keyframes, colorInterpolation } = lane
  return scalarLane(lane.property, (current) => ({
    ...current,
    ...(colorInterpolation && { colorInterpolation }),
    keyframes: keyframes.toSorted(byFrame),
  }))
}

/** A missing lane is made from the empty one. The same list when nothing changes. */
function changeLane<Lane extends { property: string }>(
  lanes: Lane[],
  empty: Lane,
  change: (lane: Lane) => Lane,
): Lane[] {
  const current = lanes.find((lane) => lane.property === empty.property)
  const next = change(current ?? empty)
  // `empty` is the very object that was given to `change`, so an edit that does nothing to a
  // missing lane does not create it.
  if (next === (current ?? empty)) return lanes
  return current ? lanes.map((lane) => (lane === current ? next : lane)) : [...lanes, next]
}

function changeKeys<Lane extends { keyframes: unknown[] }>(
  lane: Lane,
  change: (keys: Lane['keyframes']) => Lane['keyframes'],
): Lane {
  // `filter` and `map` answer a new array even when no key went or changed, so the keys are
  // compared one by one. Filtering [k1, k2] for an unknown id gives the same two objects, and the
  // old lane goes back up.
  const keyframes = change(lane.keyframes)
  const isSame =
    keyframes.length === lane.keyframes.length && keyframes.every((key, at) => key === lane.keyframes[at])
  return isSame ? lane : { ...lane, keyframes }
}

function newKey(
  id: string,
  { frame, value, easing, easingConfig, temporalEase, source }: NewKeyframe,
): Keyframe {
  const key = { id, frame, value, easing: easing ?? 'linear', easingConfig, temporalEase, source }
  return withoutGaps<Keyframe>(key)
}

function patchKeys<Key extends Keyframe | VectorKeyframe>(
  keys: readonly Key[],
  patches: ReadonlyMap<string, Partial<Key>>,
): Key[] {
  // The patched ids go on to `tidyLane`, so that a key moved onto the frame of another is the one
  // that stays: with keys on 10 and 40, moving 40 to 10 leaves only the moved key.
  const patched = keys.map((key) => patchRecord(key, patches.get(key.id) ?? {}))
  return tidyLane(patched, new Set(patches.keys()))
}

/**
 * One group per lane lets all changes of that lane land at once. Swapping the keys on 10 and 40
 * shows why: together they never meet, but one after the other the first move would remove the key
 * it lands on. Groups and their entries keep the order in which they came.
 */
function byLane<Entry extends Pick<KeyframeRef, 'itemId' | 'property'>>(
  entries: readonly Entry[],
): { itemId: string; property: string; entries: Entry[] }[] {
  const lanes = new Map<string, { itemId: string; property: string; entries: Entry[] }>()
  for (const entry of entries) {
    const key = `${entry.itemId}:${entry.property}`
    const lane = lanes.get(key) ?? { itemId: entry.itemId, property: entry.property, entries: [] }
    lane.entries.push(entry)
    lanes.set(key, lane)
  }
  return [...lanes.values()]
}

function withoutTarget<Driver extends { targetProperty: string }>(
  drivers: readonly Driver[] | undefined,
  targetProperty: string,
): Driver[] {
  return (drivers ?? []).filter((driver) => driver.targetProperty !== targetProperty)
}
