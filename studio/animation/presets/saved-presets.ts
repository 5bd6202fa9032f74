/*
 * Turns stored preset data into checked presets, and works out what a clip's animation can give to
 * a new one. Stored data goes through one entry at a time: the older motion format, absolute
 * captures and relative captures each have their own branch, and each ends in makeSavedPreset,
 * which adds the fields that are derived from the content. Capturing goes the other way, from a
 * clip and its keyframes to content with a tally of what is carried and what is left behind; it
 * builds no preset and stores nothing. The only shared state is the workspace reader, which has to
 * be set before a listing can find anything.
 */
import { effectPropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { entriesOf } from '@/base/entries-of'
import type { TextIn } from '@/base/translate'
import { normalizeKeyframeContainers } from '@/document/load/keyframe-fields'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { normalizeTextCaret } from '@/document/records/presets'
import { normalizeTextAnimators } from '@/document/records/text-animators'
import { type Fields, knownChoice } from '@/document/values/stored-fields'
import { isVectorProperty, VECTOR_COMPONENTS } from '../properties/vector-components'
import { normalizeMotionPreset } from './legacy-motion-presets'
import {
  type CaptureContext,
  capturePresetFromClip,
  captureTextPresetContent,
  carriedMotionOf,
  detectSlot,
  windowOfLanes,
} from './preset-capture'
import type {
  Preset,
  PresetSlot,
  SavedKey,
  SavedMotion,
  SavedPreset,
  SavedPresetContent,
  SavedText,
} from './records'

/**
 * Starts as a reader of an empty list, so a look-up made before the source is set finds nothing
 * instead of failing.
 */
let readWorkspacePresets: () => readonly { entry: SavedPreset; scope: string }[] = () => []

/** Where look-ups find what the person saved. */
export function setWorkspacePresetSource(read: typeof readWorkspacePresets): void {
  readWorkspacePresets = read
}

export function listSavedPresets(library: 'text' | 'motion'): SavedPreset[] {
  // The reader is called on each listing, so nothing is cached here. The scope is dropped, and
  // equal ids from two scopes both come through.
  return readWorkspacePresets().flatMap(({ entry }) => (entry.library === library ? [entry] : []))
}

export function isSavedPreset(preset: Preset | SavedPreset): preset is SavedPreset {
  // The presence of the `entry` key alone tells the two apart, so a built-in preset must not gain
  // a field of that name.
  return 'entry' in preset
}

/** The valid entries of the person's preset file, those of the older library included. */
export function normalizeSavedPresets(value: unknown): SavedPreset[] {
  const list = isRecord(value) ? value.presets : value
  // An entry that cannot be read becomes an empty array, which flatMap removes: of three entries
  // with a bad second one, the first and third remain, in order. A value that gives no array
  // yields an empty list.
  return Array.isArray(list) ? list.flatMap((entry: unknown) => normalizeSavedPreset(entry) ?? []) : []
}

/** A preset with all that its look-ups need. */
export function makeSavedPreset(
  preset: Pick<SavedPreset, 'id' | 'name' | 'library' | 'slot' | 'entry'>,
): SavedPreset {
  // The prefix is added only once, so a preset that passes through here again keeps its id: `a`
  // becomes `saved:a`, and `saved:a` stays as it is.
  const id = preset.id.startsWith('saved:') ? preset.id : `saved:${preset.id}`
  if (preset.library === 'text') return { ...preset, id }
  const properties = savedPresetSettings(preset)
  const scalesBox = properties.includes('width') || properties.includes('height')
  // The derived fields follow the spread so that they win over any already on the preset. An
  // absolute capture is bound to the type of item it came from; a relative one gets no such limit.
  // Where a condition is false the key is absent, not set to false.
  return {
    ...preset,
    id,
    properties,
    ...(preset.entry.capture === 'absolute' && { appliesTo: [preset.entry.legacy.sourceItemType] }),
    ...(scalesBox && { scalesBox }),
  }
}

/** The single settings that the preset moves. */
function savedPresetSettings({ entry }: Pick<SavedPreset, 'entry'>): string[] {
  // A vector property is split into its components, so that the result names single settings
  // whichever kind of lane moved them.
  const componentsOf = (property: string): readonly string[] =>
    isVectorProperty(property) ? VECTOR_COMPONENTS[property] : [property]
  const lanes = (list: readonly { property: string }[]) =>
    list.flatMap(({ property }) => componentsOf(property))
  if (entry.capture === 'absolute') {
    const { properties, vectorProperties = [] } = entry.legacy
    // The set removes a setting that both a plain lane and a component of a vector lane name.
    return [...new Set([...lanes(properties), ...lanes(vectorProperties)])]
  }
  const { content } = entry
  if (content.kind === 'text') return []
  // Behaviours count through the property they target, since they move it without having a lane.
  // Effects and their lanes add nothing to this list.
  return [
    ...new Set([
      ...lanes(content.lanes),
      ...lanes(content.vectorLanes),
      ...lanes(content.discreteLanes),
      ...content.behaviours.flatMap(({ targetProperty }) => componentsOf(targetProperty)),
    ]),
  ]
}

/**
 * The keys come from the texts under `presets.saved.parts`, so a count can only be given under a
 * name that this type admits.
 */
type PartCounts = { readonly [Part in TextIn<'presets.saved.parts'>]?: number }

export interface CapturedPart {
  part: keyof PartCounts
  count: number
}

/**
 * The library is one of those in `libraries`. The slot may be the one asked for, while
 * `detectedSlot` keeps what the clip itself suggested, so the two can differ.
 */
export interface PresetCapture {
  library: 'text' | 'motion'
  /** Those that the clip can give. */
  libraries: ('text' | 'motion')[]
  slot: PresetSlot
  detectedSlot: PresetSlot
  content: SavedPresetContent
  carried: CapturedPart[]
  notCarried: CapturedPart[]
}

/** What of a clip's animation a preset can take; nothing where there is none. */
export function captureSavedPreset(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  context: CaptureContext,
  request: { keys?: readonly string[]; library?: 'text' | 'motion'; slot?: PresetSlot } = {},
): PresetCapture | undefined {
  const motion = carriedMotionOf(keyframes, request.keys)
  // Counts keys, not lanes: two lanes of three and two keys give 5. Behaviours are added apart,
  // since a clip can move by them without a single key.
  const keyCount = motion.lanes.reduce((count, lane) => count + lane.keyframes.length, 0)
  const hasMotion = keyCount + motion.behaviours.length > 0
  // A request for certain keys rules out the text library, because text animators are not part of
  // such a choice.
  const hasText = item.type === 'text' && Boolean(item.textAnimators?.length) && !request.keys
  // Text stands first, which makes it the default for a clip that can give both.
  const libraries = [...(hasText ? ['text' as const] : []), ...(hasMotion ? ['motion' as const] : [])]
  // A library that the clip cannot give is passed over for the first one that it can: asking for
  // text where there is only motion gives motion.
  const library = libraries.find((entry) => entry === request.library) ?? libraries[0]
  if (!library) return undefined

  // Found even when the request names a slot, because the result reports both.
  const detectedSlot =
    library === 'text'
      ? slotOfAnimators(item)
      : detectSlot(windowOfLanes(motion.lanes), item.durationInFrames, request.keys !== undefined)
  const slot = request.slot ?? detectedSlot
  const text =
    library === 'text' && item.type === 'text' && captureTextPresetContent(item, keyframes, slot, context.fps)
  if (text) {
    return {
      library,
      libraries,
      slot,
      detectedSlot,
      content: text,
      carried: counted({
        animators: text.animators.length,
        animatorKeys: text.lanes.reduce((count, lane) => count + lane.keys.length, 0),
        caret: text.caret ? 1 : 0,
      }),
      notCarried: counted({ layerMotion: keyCount + motion.behaviours.length }),
    }
  }
  const content = capturePresetFromClip(item, motion, slot, context)
  return {
    library,
    libraries,
    slot,
    detectedSlot,
    content,
    carried: counted({
      keys: keyCount,
      effects: content.effects.length,
      behaviours: content.behaviours.length,
    }),
    notCarried: counted({
      ...motion.left,
      textAnimators: item.textAnimators?.length ?? 0,
      ...(!request.keys && otherAnimation(item, keyframes)),
    }),
  }
}

/**
 * The first stagger selector decides, even when a wiggly one stands before it. An anchor at the
 * end means `out` whatever the direction; otherwise the direction `in` means `in`. Only without a
 * stagger does a wiggly selector make it a loop, and the rest is emphasis.
 */
function slotOfAnimators(item: TimelineItem): PresetSlot {
  const selectors = (item.textAnimators ?? []).flatMap((animator) => animator.selectors)
  const stagger = selectors.find((selector) => selector.type === 'stagger')
  if (stagger) return stagger.anchor === 'end' ? 'out' : stagger.direction === 'in' ? 'in' : 'emphasis'
  return selectors.some((selector) => selector.type === 'wiggly') ? 'loop' : 'emphasis'
}

/** What moves the clip and belongs to it alone. */
function otherAnimation(item: TimelineItem, keyframes: ItemKeyframes | undefined): PartCounts {
  // Missing lists count as 0, which `counted` then leaves out. Text motion is a record by slot, so
  // its keys are counted.
  return {
    propertyLinks: keyframes?.propertyLinks?.length ?? 0,
    expressions: keyframes?.expressions?.length ?? 0,
    motionModifiers: item.motionModifiers?.length ?? 0,
    motionLayers: item.motionLayers?.length ?? 0,
    textMotion: Object.keys(item.textMotion ?? {}).length,
  }
}

function counted(counts: PartCounts): CapturedPart[] {
  // Only parts above zero are listed: 4 keys, 0 effects and 1 behaviour give two entries.
  return entriesOf(counts).flatMap(([part, count]) => (count > 0 ? [{ part, count }] : []))
}

const SLOTS = ['in', 'out', 'emphasis', 'span', 'loop'] as const

function normalizeSavedPreset(stored: unknown): SavedPreset | undefined {
  if (!isRecord(stored)) return undefined
  const { id, name, entry } = stored
  // Without an `entry` record the whole stored value is read as a preset of the older library,
  // which had no slot, so it becomes an absolute capture in the slot `span`.
  if (!isRecord(entry)) {
    const legacy = normalizeMotionPreset(stored)
    if (!legacy?.id) return undefined
    const head = { id: legacy.id, name: legacy.name, library: 'motion', slot: 'span' } as const
    return makeSavedPreset({ ...head, entry: { capture: 'absolute', legacy } })
  }
  // An empty id is refused, while an empty name is allowed.
  if (typeof id !== 'string' || !id || typeof name !== 'string') return undefined
  // An unknown or missing slot does not cost the person the preset; it becomes `emphasis`.
  const slot = knownChoice(SLOTS, stored.slot) ?? 'emphasis'
  if (entry.capture === 'absolute') {
    const legacy = normalizeMotionPreset(entry.legacy)
    return (
      legacy && makeSavedPreset({ id, name, library: 'motion', slot, entry: { capture: 'absolute', legacy } })
    )
  }
  const content = isRecord(entry.content) ? normalizeContent(entry.content) : undefined
  if (entry.capture !== 'relative' || !content) return undefined
  // The library follows from the kind of the content and not from the stored field, so the two
  // cannot disagree.
  return makeSavedPreset({ id, name, library: content.kind, slot, entry: { capture: 'relative', content } })
}

function normalizeContent(stored: Fields): SavedPresetContent | undefined {
  // Any kind other than `text`, a missing one included, is tried as motion, which gives undefined
  // when nothing usable is in it.
  return stored.kind === 'text' ? normalizeText(stored) : normalizeMotion(stored)
}

function normalizeText(stored: Fields): SavedText | undefined {
  const animators = normalizeTextAnimators(stored.animators)
  // Lanes name their animator by position, so losing one would point later lanes at the wrong one.
  // With three stored and two left, the whole preset is refused.
  if (!animators || animators.length < recordsOf(stored.animators).length) return undefined
  const lanes = recordsOf(stored.lanes).flatMap(({ animator, selector, field, keys }): SavedText['lanes'] => {
    // A missing index becomes NaN, which finds no animator, so that lane is dropped and the others
    // stay.
    const target = animators[Number(animator)]
    if (!target || typeof field !== 'string') return []
    // A lane without a selector belongs to the animator itself; one with a selector needs that
    // position to exist in it.
    if (selector !== undefined && !target.selectors[Number(selector)]) return []
    const usable = numberKeys(keys)
    const place = {
      animator: Number(animator),
      ...(selector !== undefined && { selector: Number(selector) }),
    }
    return usable.length > 0 ? [{ ...place, field, keys: usable }] : []
  })
  const caret = stored.caret === undefined ? undefined : normalizeTextCaret(stored.caret)
  return { kind: 'text', animators, lanes, ...(caret && { caret }) }
}

function normalizeMotion(stored: Fields): SavedMotion | undefined {
  const asLanes = (lanes: unknown) =>
    recordsOf(lanes).map(({ property, keys }) => ({ property, keyframes: timedKeys(keys) }))
  // The lanes are dressed as one keyframe container with a makeshift item id, so that the
  // document's own loading rules check them. The container may be missing from the result, which
  // is why it is read with `?.` below.
  const [container] = normalizeKeyframeContainers([
    {
      itemId: 'preset',
      properties: asLanes(stored.lanes),
      vectorProperties: asLanes(stored.vectorLanes),
      discreteProperties: asLanes(stored.discreteLanes),
      behaviours: stored.behaviours,
    },
  ])
  const effects = recordsOf(stored.effects).flatMap(({ gpuEffectType, params }) =>
    typeof gpuEffectType === 'string' && isRecord(params)
      ? [{ gpuEffectType, params: params as SavedMotion['effects'][number]['params'] }]
      : [],
  )
  const effectLanes = recordsOf(stored.effectLanes).flatMap(({ effect, param, keys }) => {
    const entry = effects[Number(effect)]
    // The key is built with a makeshift effect id and parsed back only to learn whether the effect
    // type has such a parameter; the key itself is not kept.
    const isLane = entry && parsePropertyKey(effectPropertyKey(entry.gpuEffectType, 'effect', String(param)))
    return isLane ? [{ effect: Number(effect), param: String(param), keys: numberKeys(keys) }] : []
  })
  // Effect lanes point at effects by position. If one effect was dropped, both lists are emptied
  // together, while the other lanes and the behaviours survive.
  const content: SavedMotion = {
    kind: 'motion',
    lanes: filledLanes(container?.properties),
    vectorLanes: filledLanes(container?.vectorProperties),
    discreteLanes: filledLanes(container?.discreteProperties),
    effects: effects.length === recordsOf(stored.effects).length ? effects : [],
    effectLanes: effects.length === recordsOf(stored.effects).length ? effectLanes : [],
    behaviours: container?.behaviours ?? [],
  }
  const { lanes, vectorLanes, discreteLanes, behaviours } = content
  // Effects alone do not make a motion preset: without a lane, an effect lane or a behaviour the
  // content counts as empty.
  const isEmpty = [lanes, vectorLanes, discreteLanes, content.effectLanes, behaviours].every(
    (list) => list.length === 0,
  )
  return isEmpty ? undefined : content
}

/** Saved keys as those of a lane whose frames are their seconds, so that one reader serves both. */
function timedKeys(keys: unknown): Fields[] {
  // `t` moves to `frame`, and the position becomes the id. Both are written after the spread, so a
  // stored `id` or `frame` cannot override them.
  return recordsOf(keys).map(({ t, ...key }, at) => ({ ...key, id: String(at), frame: t }))
}

function numberKeys(keys: unknown): SavedKey<number | string>[] {
  // `opacity` only lends the keys a property under which the loader will read them; it is thrown
  // away again, and no surviving keys give an empty list.
  const [container] = normalizeKeyframeContainers([
    { itemId: 'preset', properties: [{ property: 'opacity', keyframes: timedKeys(keys) }] },
  ])
  return filledLanes(container?.properties)[0]?.keys ?? []
}

function filledLanes<Property extends string, Key extends { id: string; frame: number }>(
  lanes: readonly { property: Property; keyframes: readonly Key[] }[] = [],
) {
  // Undoes timedKeys: `{ id: '0', frame: 1.5, value: 1 }` becomes `{ t: 1.5, value: 1 }`. Lanes
  // left without keys are removed, so the emptiness check can go by list length.
  return lanes
    .filter((lane) => lane.keyframes.length > 0)
    .map(({ property, keyframes }) => ({
      property,
      keys: keyframes.map(({ id: _id, frame: t, ...key }) => ({ t, ...key })),
    }))
}

function recordsOf(list: unknown): Fields[] {
  // Entries that are not records are removed, so positions and lengths taken from the result count
  // records only.
  return Array.isArray(list) ? list.filter(isRecord) : []
}
