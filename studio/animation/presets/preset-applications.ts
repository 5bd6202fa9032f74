/*
 * Groups the parts that presets left on a layer by `applicationId`, finds where each application
 * begins, and takes its parts off again. Parts that carry a `PresetSource` bring the id with them;
 * text motion slots and modifiers outside saved presets get one built from a prefix and their
 * place. Each part adds itself to the summary of its application, and that summary is then what
 * the anchor and the removal work from. Removal trusts the ids and counts in it, so the summary
 * must come from the same state of the layer. The key-based helpers read the same ids off the
 * lanes to tell the span and settings of each application.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { patchItem } from '@/document/core/item-patch'
import { patchRecord } from '@/document/core/patch-record'
import type { ItemKeyframes, MotionModifier, PresetSource, TextItem, TimelineItem } from '@/document/records'
import type { PresetApplicationSummary } from '../records'
import { findPreset, listPresets } from './catalogue'
import { applicationOf, changeLaneKeys, type Layer, lanesOf } from './layer-lanes'
import { type ExistingApplication, layoutTextMotionSlots, settingsOfProperty } from './preset-plans'
import type { PresetSlot, TextMotionSlotName } from './records'
import { staggerTiming, textLines } from './text-units'

/** What one part of a layer says of the application that wrote it. */
interface PresetSourceEntry {
  source: PresetSource
  /**
   * Called once the summary for `source.applicationId` is known, so that the part can enter itself
   * there. Parts without a field in the summary pass an empty function: their application is then
   * listed without being counted.
   */
  count(summary: PresetApplicationSummary): void
}

/** Motion slots and modifiers of looks have one entry each, whoever set it: its place is its application. */
const SLOT_PREFIX = 'text-motion:'
/**
 * Both prefixes are cut off again in `removeApplicationParts` to get back the slot or type, so
 * building and reading an id must use the same constant.
 */
const MODIFIER_PREFIX = 'motion-modifier:'

export function slotApplicationId(slot: TextMotionSlotName): string {
  return SLOT_PREFIX + slot
}

export function modifierApplicationId(type: string): string {
  return MODIFIER_PREFIX + type
}

/** All presets on the layer, in the order in which their first parts are met. */
export function presetApplicationsOf(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
): PresetApplicationSummary[] {
  // A Map keeps the order of insertion, which gives the order of the result. The first part met
  // also settles preset id, library and options; later parts under the same id add only
  // themselves.
  const summaries = new Map<string, PresetApplicationSummary>()
  for (const { source, count } of [...presetSourcesOfItem(item, keyframes), ...namedPlacesOf(item)]) {
    const summary = summaries.get(source.applicationId) ?? emptySummary(source)
    summaries.set(source.applicationId, summary)
    count(summary)
  }
  return [...summaries.values()]
}

/** The text's parts first, then keys, behaviours, effects and what a saved preset lays over the motion. */
function presetSourcesOfItem(item: TimelineItem, keyframes: ItemKeyframes | undefined): PresetSourceEntry[] {
  const entries: PresetSourceEntry[] = []
  // Parts without a source were not written by a preset and are passed over here.
  const add = (source: PresetSource | undefined, count: PresetSourceEntry['count']) => {
    if (source) entries.push({ source, count })
  }
  for (const { id, source } of item.textAnimators ?? []) {
    add(source, (summary) => summary.animatorIds.push(id))
  }
  for (const { source } of item.textChanges ?? []) add(source, (summary) => summary.changeCount++)
  add(item.textCaret?.source, (summary) => {
    summary.caret = true
  })
  // Keys count singly, not by lane: two keys on each of three lanes make a `keyCount` of 6.
  for (const lane of lanesOf(keyframes)) {
    for (const key of lane.keyframes) add(applicationOf(key), (summary) => summary.keyCount++)
  }
  for (const { id, presetSource } of keyframes?.behaviours ?? []) {
    add(presetSource, (summary) => summary.behaviourIds.push(id))
  }
  for (const { id, source } of item.effects ?? []) add(source, (summary) => summary.effectIds.push(id))
  // Neither motion layers nor saved modifiers have a field in the summary. They are entered all
  // the same, so that an application with nothing else left can still be found and removed.
  for (const { presetSource } of item.motionLayers ?? []) add(presetSource, () => {})
  // Modifiers that fail this test come in through `namedPlacesOf`, which applies the opposite one;
  // no modifier is therefore listed by both.
  for (const modifier of item.motionModifiers ?? []) add(savedSourceOf(modifier), () => {})
  return entries
}

/** The clip frame at which an application begins; nothing where it has no place. */
export function presetAnchorFrame(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  { id, slot, options, animatorIds }: PresetApplicationSummary,
): number | undefined {
  if (id.startsWith(SLOT_PREFIX)) {
    // The layout counts in timeline frames, hence the subtraction below: a slot at 130 in a clip
    // from 100 begins at frame 30. A slot without a visible stretch has no placement and gives
    // undefined.
    const placements = item.type === 'text' ? layoutTextMotionSlots(item) : []
    const placement = placements.find((entry) => slotApplicationId(entry.slot) === id)
    return placement && placement.fromFrame - item.from
  }
  // For an emphasis the requested frames win over the keys, those of the single units before the
  // common one. The next test is against undefined, since frame 0 is a valid request.
  if (slot === 'emphasis' && options.unitFrames?.length) return Math.min(...options.unitFrames)
  if (slot === 'emphasis' && options.atFrame !== undefined) return options.atFrame
  const keyed = applicationsByKeys(keyframes).get(id)?.frames ?? []
  const frames = [...keyed, ...(item.type === 'text' ? animatorFrames(item, animatorIds) : [])]
  if (frames.length > 0) return Math.min(...frames)
  // Animators without keys or stagger selectors work from the start of the clip. Without animators
  // either, as for a modifier, there is no frame to name.
  return animatorIds.length > 0 ? 0 : undefined
}

export interface KeyedApplication {
  /** Unknown for a preset that its owner threw away. */
  slot: PresetSlot | undefined
  /** In order of the lanes. */
  frames: number[]
  /**
   * Held as single settings, so that a look on one component can be compared with one that keys
   * the whole point.
   */
  settings: Set<string>
  /** Of the options; for an exit the frames left behind it. */
  atFrame: number
}

/** The applications that have keys. */
export function applicationsByKeys(keyframes: ItemKeyframes | undefined): Map<string, KeyedApplication> {
  const applications = new Map<string, KeyedApplication>()
  for (const lane of lanesOf(keyframes)) {
    for (const key of lane.keyframes) {
      const source = applicationOf(key)
      if (!source) continue
      // Slot and `atFrame` come from the first key met of the application; later keys add only
      // their frames and settings.
      const known = applications.get(source.applicationId) ?? {
        slot: findPreset(source.presetId).preset?.slot,
        frames: [],
        settings: new Set<string>(),
        atFrame: source.options?.atFrame ?? 0,
      }
      applications.set(source.applicationId, known)
      // One entry per key, so frames repeat across lanes and are not sorted as a whole. Readers
      // take the minimum and maximum.
      known.frames.push(key.frame)
      for (const setting of settingsOfProperty(lane.property)) known.settings.add(setting)
    }
  }
  return applications
}

/** Where the given applications stand, as far as they have keys. */
export function existingApplicationSpans(
  keyframes: ItemKeyframes | undefined,
  applications: readonly Pick<PresetApplicationSummary, 'id' | 'slot'>[],
): ExistingApplication[] {
  const keyed = applicationsByKeys(keyframes)
  // An application without keys yields no span. One that is in the map has at least one frame, so
  // the minimum and maximum below are finite.
  return applications.flatMap(({ id, slot }) => {
    const own = keyed.get(id)
    return own
      ? [{ id, slot, settings: own.settings, from: Math.min(...own.frames), to: Math.max(...own.frames) }]
      : []
  })
}

/** The layer without anything that the application wrote. */
export function removeApplicationParts(layer: Layer, application: PresetApplicationSummary): Layer {
  const { id } = application
  const { item } = layer
  if (id.startsWith(SLOT_PREFIX)) {
    // The slot is left out of a copy and the item's own record stays as it was. If it was the last
    // slot, `textMotion` becomes undefined rather than an empty record.
    const { [id.slice(SLOT_PREFIX.length) as TextMotionSlotName]: _gone, ...textMotion } =
      item.textMotion ?? {}
    const left = Object.keys(textMotion).length > 0 ? textMotion : undefined
    return { ...layer, item: patchItem(item, { textMotion: left }) }
  }
  if (id.startsWith(MODIFIER_PREFIX)) {
    const type = id.slice(MODIFIER_PREFIX.length)
    const motionModifiers = filled(withoutModifier(item.motionModifiers, type))
    return { ...layer, item: patchItem(item, { motionModifiers }) }
  }
  // A part without a source compares as undefined against the id and so counts as other: what was
  // set by hand stays.
  const isOther = (source: PresetSource | undefined) => source?.applicationId !== id
  const effectIds = new Set(application.effectIds)
  const behaviourIds = new Set(application.behaviourIds)
  // A field enters the patch only where there is something to take out, so the other lists are not
  // touched. Effects go by the ids in the summary, while animators, text changes, caret, motion
  // layers and modifiers are matched by their source.
  return {
    item: patchItem(item, {
      ...(item.parkedExitIds && { parkedExitIds: filled(item.parkedExitIds.filter((exit) => exit !== id)) }),
      ...(effectIds.size > 0 && {
        effects: filled(item.effects?.filter((entry) => !effectIds.has(entry.id))),
      }),
      ...(application.animatorIds.length > 0 && {
        textAnimators: filled(item.textAnimators?.filter(({ source }) => isOther(source))),
      }),
      ...(application.changeCount > 0 && {
        textChanges: filled(item.textChanges?.filter(({ source }) => isOther(source))),
      }),
      ...(item.textCaret && !isOther(item.textCaret.source) && { textCaret: undefined }),
      ...(item.motionLayers && {
        motionLayers: filled(item.motionLayers.filter(({ presetSource }) => isOther(presetSource))),
      }),
      ...(item.motionModifiers && {
        motionModifiers: filled(item.motionModifiers.filter((entry) => isOther(savedSourceOf(entry)))),
      }),
    }),
    keyframes: layer.keyframes && withoutKeys(layer.keyframes, id, effectIds, behaviourIds),
  }
}

/** The modifiers without the one that looks and people set of a type; those of saved presets are their own. */
export function withoutModifier(modifiers: readonly MotionModifier[] = [], type: string): MotionModifier[] {
  return modifiers.filter((modifier) => modifier.type !== type || savedSourceOf(modifier))
}

function savedSourceOf({ source }: MotionModifier): PresetSource | undefined {
  return source && isSavedId(source.presetId) ? source : undefined
}

/**
 * The prefix alone decides, without a look into the catalogue, so the answer holds for a saved
 * preset that is no longer listed.
 */
function isSavedId(presetId: string): boolean {
  return presetId.startsWith('saved:')
}

function withoutKeys(
  keyframes: ItemKeyframes,
  applicationId: string,
  effectIds: ReadonlySet<string>,
  behaviourIds: ReadonlySet<string>,
): ItemKeyframes {
  // The lanes of a removed effect lose all their keys, including those set by hand, as their
  // target goes too. Other lanes lose just the keys of this application. Property names are parsed
  // only when effects are being removed.
  const left = changeLaneKeys(keyframes, (keys, { property }) => {
    const parsed = effectIds.size > 0 ? parsePropertyKey(property) : null
    if (parsed?.kind === 'effect' && effectIds.has(parsed.effectId)) return []
    return keys.filter((key) => applicationOf(key)?.applicationId !== applicationId)
  })
  if (behaviourIds.size === 0) return left
  return patchRecord<ItemKeyframes>(left, {
    behaviours: filled(left.behaviours?.filter(({ id }) => !behaviourIds.has(id))),
  })
}

/** Motion slots and modifiers as if each were an application. */
function namedPlacesOf(item: TimelineItem): PresetSourceEntry[] {
  const slots = (['in', 'loop', 'out'] as const).flatMap((slot): PresetSourceEntry[] => {
    const effect = item.textMotion?.[slot]
    if (!effect) return []
    const { durationFrames, staggerFrames, intensity, seed, offsetFrames } = effect
    // The options are put together from the stored effect, since a slot keeps no source. An offset
    // of 0 spreads to nothing, so `atFrame` is then absent.
    const options = {
      durationFrames,
      staggerFrames,
      intensity,
      seed,
      ...(offsetFrames && { atFrame: offsetFrames }),
    }
    const presetId = `text:${effect.presetId}`
    return [
      { source: { applicationId: slotApplicationId(slot), presetId, library: 'text', options }, count() {} },
    ]
  })
  const placed = (item.motionModifiers ?? []).filter((modifier) => !savedSourceOf(modifier))
  // Two modifiers of one type would share an application id, so the first stands for both and its
  // amplitude is the one shown as intensity.
  const first = placed.filter(({ type }, at) => placed.findIndex((other) => other.type === type) === at)
  const modifiers = first.map((modifier): PresetSourceEntry => {
    const { type } = modifier
    const look = listPresets({ library: 'motion' }).find((preset) => preset.modifier === type)
    // The id comes from the modifier's own source, else from the motion look that uses this type,
    // else it is the bare type, which then also serves as the name if the catalogue has no such
    // preset.
    const presetId = modifier.source?.presetId ?? look?.id ?? type
    const options = { intensity: modifier.amplitude }
    return { source: { applicationId: modifierApplicationId(type), presetId, options }, count() {} }
  })
  return [...slots, ...modifiers]
}

function emptySummary({ applicationId, presetId, library, options }: PresetSource): PresetApplicationSummary {
  const { preset } = findPreset(presetId)
  return {
    id: applicationId,
    presetId,
    presetName: preset?.name ?? presetId,
    library: library ?? 'motion',
    // A preset that its owner threw away leaves its keys where they are.
    slot: preset?.slot ?? 'emphasis',
    options: options ?? {},
    animatorIds: [],
    keyCount: 0,
    changeCount: 0,
    caret: false,
    behaviourIds: [],
    effectIds: [],
    saved: isSavedId(presetId),
  }
}

function animatorFrames(item: TextItem, animatorIds: readonly string[]): number[] {
  const own = (item.textAnimators ?? []).filter(({ id }) => animatorIds.includes(id))
  // Only stagger selectors have start frames. Others add nothing, which can leave the list empty
  // and the anchor to the fallback of `presetAnchorFrame`.
  return own.flatMap(({ selectors }) =>
    selectors.flatMap((selector) =>
      selector.type === 'stagger'
        ? staggerTiming(selector, textLines(item.text), item.durationInFrames).starts
        : [],
    ),
  )
}

/** Stored lists are absent when empty. */
function filled<Entry>(list: Entry[] | undefined): Entry[] | undefined {
  return list?.length ? list : undefined
}
