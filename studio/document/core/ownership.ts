import { isTransformProperty } from '@quobrix/agent-core/catalogue/properties'
import { isRecord, isSameData } from '@quobrix/agent-core/plain-data'
import type {
  DiscreteLane,
  GroupAnimation,
  ItemKeyframes,
  ItemOwnership,
  KeyframeLane,
  ManualEntry,
  TimelineItem,
  VectorLane,
} from '../records'
import { fieldOf } from '../values/field-paths'
import { patchItem } from './item-patch'

interface ItemEdit {
  before: TimelineItem
  after: TimelineItem
  keyframesBefore?: ItemKeyframes
  keyframesAfter?: ItemKeyframes
}

/** Properties of two values, and those that stand elsewhere on layers of another kind. */
const FIELDS_OF_PROPERTY: ReadonlyMap<string, readonly string[]> = new Map([
  ['position', ['x', 'y']],
  ['scale', ['width', 'height']],
  ['anchor', ['anchorX', 'anchorY']],
  ['strokeWidth', ['stroke', 'strokeWidth']],
  ['captionColor', ['captionPresentation', 'color']],
  ['castsShadows', ['material', 'light']],
])

/** Where a layer stands in time and what the editor derives: agents may move and cut what a person touched. */
const UNOWNED_FIELDS =
  /^(?:id|type|trackId|from|durationInFrames|originId|ageAtStart|linkedGroupId|transform|ownership|parkedExitIds|src|audioSrc|thumbnailUrl|source\w+|trim\w+|reverseConform\w+|motionTracks|cameraSolve|recipe|pending|cues)$/

/** The field groups that a property is charged to; each number of a layer's place is one by itself. */
export function fieldGroupOf(property: string): readonly string[] {
  const known = FIELDS_OF_PROPERTY.get(property)
  if (known) return known
  const field = fieldOf(property)
  return [field === 'transform' ? property : field]
}

/** Who made a property's animation; a list holds the person's key ids when both did. */
export function propertyOwner(
  ownership: ItemOwnership | undefined,
  property: string,
): 'agent' | 'person' | string[] {
  if (!ownership?.madeByAgent) return 'person'
  const entries = fieldGroupOf(property).flatMap((group) => manualEntry(ownership, group) ?? [])
  if (entries.length === 0) return 'agent'
  const isShared = entries.some((entry) => entry.agentAnimation && keyIdsOf(entry.agentAnimation).size > 0)
  const keyIds = entries.flatMap((entry) => entry.keyframeIds ?? [])
  return isShared && keyIds.length > 0 ? keyIds : 'person'
}

/** What an agent edit would overwrite of the person's work, as field groups. */
export function manualConflicts(
  before: TimelineItem,
  after: TimelineItem,
  animatedProperties: readonly string[],
): string[] {
  if (Object.keys(before.ownership?.manual ?? {}).length === 0) return []
  const touched = new Set([...changedFieldGroups(before, after), ...animatedProperties.flatMap(fieldGroupOf)])
  return [...touched].filter((group) => manualEntry(before.ownership, group))
}

/** The marks after an agent edit that the person allowed: their own keys stay marked where they still stand. */
export function ownershipAfterAgentEdit({
  before,
  after,
  conflicts,
  animatedProperties,
  keyframes,
}: {
  before: TimelineItem
  after: TimelineItem
  conflicts: readonly string[]
  animatedProperties: readonly string[]
  keyframes?: ItemKeyframes
}): ItemOwnership | undefined {
  const ownership = before.ownership
  if (!ownership) return after.ownership
  const manual = { ...ownership.manual }
  const animated = new Set(animatedProperties.flatMap(fieldGroupOf))
  for (const group of conflicts) {
    const entry = manualEntry(ownership, group)
    delete manual[group]
    if (!entry?.keyframeIds || !animated.has(group)) continue
    const current = splitAnimationByGroup(keyframes, group)
    const standing = keyIdsOf(current)
    const keyframeIds = entry.keyframeIds.filter((id) => standing.has(id))
    if (keyframeIds.length > 0) manual[group] = replaceAgentAnimation({ ...entry, keyframeIds }, current)
  }
  return withManual(ownership, manual)
}

/** The rebuilt item with every field that the person changed kept. */
export function mergeRebuiltItem(next: TimelineItem, existing: TimelineItem): TimelineItem {
  const groups = Object.keys(existing.ownership?.manual ?? {})
  const merged = groups.reduce(
    (item, group) => writeFieldGroup(item, group, readFieldGroup(existing, group)),
    next,
  )
  return { ...merged, id: existing.id, ownership: existing.ownership } as TimelineItem
}

/** Marks what a hand edit changed on an agent-made item; a value put back loses its mark. */
export function recordManualEdits(
  ownership: ItemOwnership,
  { before, after, keyframesBefore, keyframesAfter }: ItemEdit,
  changedGroups: readonly string[],
  animatedGroups: readonly string[] = [],
): ItemOwnership {
  const manual = { ...ownership.manual }
  for (const group of changedGroups) {
    const entry = manualEntry(ownership, group)
    const isPutBack =
      entry && 'agentValue' in entry && isSameValue(entry.agentValue, readFieldGroup(after, group))
    if (isPutBack) delete manual[group]
    else manual[group] = entry ?? { agentValue: readFieldGroup(before, group) }
  }
  for (const group of animatedGroups) {
    const entry = animationEntry(
      Object.hasOwn(manual, group) ? manual[group] : undefined,
      splitAnimationByGroup(keyframesBefore, group),
      splitAnimationByGroup(keyframesAfter, group),
    )
    if (entry) manual[group] = entry
    else delete manual[group]
  }
  return withManual(ownership, manual)
}

/** The field groups of the item itself that differ. */
export function changedFieldGroups(before: TimelineItem, after: TimelineItem): string[] {
  if (before === after) return []
  const fields = Object.keys({ ...before, ...after }).filter((field) => !UNOWNED_FIELDS.test(field))
  const transformFields = Object.keys({ ...before.transform, ...after.transform })
  return [...new Set([...fields, ...transformFields])].filter(
    (group) => !isSameValue(readFieldGroup(before, group), readFieldGroup(after, group)),
  )
}

/** The value of a field of the item or of its transform; null where it has none. */
function readFieldGroup(item: TimelineItem, group: string): unknown {
  const holder = isTransformGroup(item, group) ? item.transform : item
  return (holder as Record<string, unknown> | undefined)?.[group] ?? null
}

/** The item with that value; null clears the field. */
export function writeFieldGroup(item: TimelineItem, group: string, value: unknown): TimelineItem {
  if (UNOWNED_FIELDS.test(group) || group === '__proto__') return item
  const write = <Holder extends object>(holder: Holder): Holder => {
    const { [group as keyof Holder]: _, ...rest } = holder
    return (value === null ? rest : { ...rest, [group]: value }) as Holder
  }
  if (!isTransformGroup(item, group)) return write(item)
  return item.transform ? { ...item, transform: write(item.transform) } : item
}

/** The lanes and drivers that are charged to a group. */
export function splitAnimationByGroup(container: ItemKeyframes | undefined, group: string): GroupAnimation {
  const isOwn = ({ property }: { property: string }) => fieldGroupOf(property).includes(group)
  const drives = ({ targetProperty }: { targetProperty: string }) =>
    fieldGroupOf(targetProperty).includes(group)
  return {
    properties: container?.properties.filter(isOwn) ?? [],
    discreteProperties: container?.discreteProperties?.filter(isOwn) ?? [],
    vectorProperties: container?.vectorProperties?.filter(isOwn) ?? [],
    drivers: [...(container?.propertyLinks ?? []), ...(container?.expressions ?? [])].filter(drives),
  }
}

/** The container with the group's lanes and drivers replaced. */
export function mergeGroupAnimation(
  container: ItemKeyframes | undefined,
  itemId: string,
  group: string,
  animation: GroupAnimation,
): ItemKeyframes {
  const own = splitAnimationByGroup(container, group)
  const others = <T>(list: readonly T[] | undefined, gone: readonly unknown[]): T[] =>
    list?.filter((entry) => !gone.includes(entry)) ?? []
  const links = animation.drivers.filter((driver) => driver.type === 'link')
  const expressions = animation.drivers.filter((driver) => driver.type === 'expression')
  return {
    ...container,
    itemId,
    properties: [...others(container?.properties, own.properties), ...animation.properties],
    vectorProperties: [
      ...others(container?.vectorProperties, own.vectorProperties),
      ...animation.vectorProperties,
    ],
    discreteProperties: [
      ...others(container?.discreteProperties, own.discreteProperties),
      ...animation.discreteProperties,
    ],
    propertyLinks: [...others(container?.propertyLinks, own.drivers), ...links],
    expressions: [...others(container?.expressions, own.drivers), ...expressions],
  }
}

/** The item with what its agent had animated moved along with its own keys. */
export function changeAgentAnimation(
  item: TimelineItem,
  change: (animation: ItemKeyframes) => ItemKeyframes,
): TimelineItem {
  const { ownership } = item
  const entries = Object.entries(ownership?.manual ?? {})
  if (!entries.some(([, { agentAnimation }]) => agentAnimation)) return item
  const manual = entries.map(([group, entry]): [string, ManualEntry] => {
    if (!entry.agentAnimation) return [group, entry]
    const { drivers, ...lanes } = entry.agentAnimation
    const {
      properties,
      vectorProperties = [],
      discreteProperties = [],
    } = change({ itemId: item.id, ...lanes })
    return [
      group,
      { ...entry, agentAnimation: { properties, vectorProperties, discreteProperties, drivers } },
    ]
  })
  return patchItem(item, { ownership: { ...ownership, manual: Object.fromEntries(manual) } })
}

/** The agent's version after more work of the agent: the person's keys as the agent had them, or gone. */
function replaceAgentAnimation(entry: ManualEntry, current: GroupAnimation): ManualEntry {
  if (!entry.keyframeIds) return entry
  const personKeys = new Set(entry.keyframeIds)
  const stored = entry.agentAnimation ?? current
  const restore = <Lane extends KeyframeLane | DiscreteLane | VectorLane>(
    lanes: readonly Lane[],
    storedLanes: readonly Lane[],
  ): Lane[] => {
    const storedKeys = new Map(
      storedLanes.flatMap((lane) => lane.keyframes.map((key) => [key.id, key] as const)),
    )
    return lanes.map((lane) => ({
      ...lane,
      keyframes: lane.keyframes.flatMap((key) =>
        personKeys.has(key.id) ? (storedKeys.get(key.id) ?? []) : key,
      ),
    }))
  }
  return {
    ...entry,
    agentAnimation: {
      properties: restore(current.properties, stored.properties),
      discreteProperties: restore(current.discreteProperties, stored.discreteProperties),
      vectorProperties: restore(current.vectorProperties, stored.vectorProperties),
      drivers: current.drivers,
    },
  }
}

/** Ownership as a load leaves it; undefined when nothing of it can be used. */
export function normalizeOwnership(value: unknown): ItemOwnership | undefined {
  if (!isRecord(value)) return undefined
  const { madeByAgent, manual } = value
  const entries = isRecord(manual)
    ? Object.entries(manual).flatMap(([group, entry]) => {
        const clean = isKnownGroup(group) && normalizeManualEntry(entry)
        return clean ? [[group, clean] as const] : []
      })
    : []
  const ownership: ItemOwnership = {
    ...(isRecord(madeByAgent) &&
      typeof madeByAgent.callId === 'string' && { madeByAgent: { callId: madeByAgent.callId } }),
    ...(entries.length > 0 && { manual: Object.fromEntries(entries) }),
    ...(value.protected === true && { protected: true as const }),
  }
  return Object.keys(ownership).length > 0 ? ownership : undefined
}

function manualEntry(ownership: ItemOwnership | undefined, group: string): ManualEntry | undefined {
  const manual = ownership?.manual
  return manual && Object.hasOwn(manual, group) ? manual[group] : undefined
}

function withManual(ownership: ItemOwnership, manual: Record<string, ManualEntry>): ItemOwnership {
  const { manual: _, ...rest } = ownership
  return Object.keys(manual).length > 0 ? { ...rest, manual } : rest
}

/** The keys that the person touched, beside the agent's animation; undefined once that is back. */
function animationEntry(
  entry: ManualEntry | undefined,
  before: GroupAnimation,
  after: GroupAnimation,
): ManualEntry | undefined {
  const agentAnimation = entry?.agentAnimation ?? before
  if (isSameValue(agentAnimation, after)) {
    const { keyframeIds: _ids, agentAnimation: _animation, ...rest } = entry ?? {}
    return Object.keys(rest).length > 0 ? rest : undefined
  }
  const earlier = new Map(keysOf(before).map((key) => [key.id, key]))
  const marked = new Set(entry?.keyframeIds)
  const keyframeIds = keysOf(after)
    .filter((key) => marked.has(key.id) || !isSameValue(earlier.get(key.id), key))
    .map((key) => key.id)
  return { ...entry, keyframeIds, agentAnimation }
}

function keysOf(animation: GroupAnimation): { id: string }[] {
  const lanes = [...animation.properties, ...animation.discreteProperties, ...animation.vectorProperties]
  return lanes.flatMap((lane): { id: string }[] => lane.keyframes)
}

function keyIdsOf(animation: GroupAnimation): Set<string> {
  return new Set(keysOf(animation).map((key) => key.id))
}

/** A shape has a corner radius of its own; the `depth` of a video is its depth blur. */
function isTransformGroup(item: TimelineItem, group: string): boolean {
  if (group === 'cornerRadius' && item.type === 'shape') return false
  if (group === 'depth' && item.type !== 'model') return false
  return TRANSFORM_SWITCHES.has(group) || isTransformProperty(group)
}

const TRANSFORM_SWITCHES: ReadonlySet<string> = new Set([
  'flipHorizontal',
  'flipVertical',
  'aspectRatioLocked',
])

function isKnownGroup(group: string): boolean {
  return /^[a-z][A-Za-z0-9]*$/.test(group) && group !== 'constructor' && !UNOWNED_FIELDS.test(group)
}

function normalizeManualEntry(value: unknown): ManualEntry | undefined {
  if (!isRecord(value)) return undefined
  const { agentValue, keyframeIds, agentAnimation } = value
  return {
    ...('agentValue' in value && { agentValue }),
    ...(Array.isArray(keyframeIds) && {
      keyframeIds: keyframeIds.filter((id) => typeof id === 'string'),
    }),
    ...(isGroupAnimation(agentAnimation) && { agentAnimation }),
  }
}

function isGroupAnimation(value: unknown): value is GroupAnimation {
  return (
    isRecord(value) &&
    [value.properties, value.discreteProperties, value.vectorProperties, value.drivers].every(Array.isArray)
  )
}

function isSameValue(a: unknown, b: unknown): boolean {
  return a === b || isSameData(a, b)
}
