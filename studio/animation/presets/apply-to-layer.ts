/*
 * Works out what a layer looks like once a preset is on it, without writing to a store. Each of
 * the three paths checks the target, finds the applications that must go, removes their parts and
 * adds the new keys, effects, modifiers or text fields to a copy of the layer. What it adds is
 * tied to an application id, by which it can later be found and removed. A motion look is planned
 * twice, first to test whether it can go on and then on the layer that has been cleared for it.
 * The absolute path scales stored keys to the clip instead.
 */
import { effectPropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { patchItem } from '@/document/core/item-patch'
import type { LaneKeyframes } from '@/document/core/keyframes-store'
import { patchRecord } from '@/document/core/patch-record'
import type {
  ItemKeyframes,
  KeyframeLane,
  PresetApplyOptions,
  PresetSource,
  TimelineItem,
} from '@/document/records'
import { canAnimate } from '../properties/animatable-properties'
import type { PresetApplicationSummary, PresetSkipReason } from '../records'
import { cloneMotionLayer, createMotionModifier } from '../values/motion-layers'
import { intensityOf, presetSourceOf } from './animator-presets'
import { regenerateDecodeChanges } from './decoding-looks'
import { addLaneKeys, applicationOf, changeLaneKeys, type Layer, lanesOf } from './layer-lanes'
import {
  existingApplicationSpans,
  modifierApplicationId,
  presetApplicationsOf,
  removeApplicationParts,
  slotApplicationId,
  withoutModifier,
} from './preset-applications'
import {
  applySavedMotionPreset,
  applySavedTextPreset,
  applyTextPreset,
  emphasisStart,
  meetApplications,
  planPresetApplication,
  presetApplyContext,
  settingsOfPlan,
  settingsOfProperty,
} from './preset-plans'
import type {
  AnimationPreset,
  MotionLook,
  MotionPreset,
  PlannedKey,
  PresetPlan,
  PresetWindow,
  SavedPreset,
  SavedPresetPlan,
  TextMotionSlotName,
  TextPreset,
} from './records'
import { isSavedPreset } from './saved-presets'

export interface LayerSetting {
  fps: number
  frame: Size
  /** Whether a key may stand at that frame of the clip. */
  takesKey(frame: number): boolean
  /** The frames between its transitions; undefined when they cover it all. */
  room: PresetWindow | undefined
}

/**
 * The layer is a new value that the caller has to store. With a refusal there is none, so the
 * layer handed in still holds.
 */
export type LayerApplication =
  | {
      status: 'applied'
      layer: Layer
      applicationId: string
      /** Names of the presets that made room. */
      replaced: string[]
      /**
       * Filled from plans that report parts they left out; empty on the text and absolute paths.
       */
      skippedParts: string[]
    }
  | { status: 'skipped'; reason: PresetSkipReason }

/**
 * Slots other than these two have no counterpart. The lookup then gives undefined, which equals no
 * slot.
 */
const OPPOSITE: Readonly<Record<string, string>> = { in: 'out', out: 'in' }

/** Whether the layer is of the wrong kind for the preset, or lacks what it moves; nothing where it can have it. */
export function checkPresetTarget(
  item: TimelineItem,
  preset: AnimationPreset | SavedPreset,
): 'type-mismatch' | 'missing-property' | 'scales_text' | undefined {
  if (preset.library === 'text') return item.type === 'text' ? undefined : 'type-mismatch'
  if (isSavedPreset(preset) && preset.entry.capture === 'absolute') {
    const check = checkPresetCompatibility(preset.entry.legacy, item)
    return check.compatible ? undefined : check.reason
  }
  const refusal = checkMotionPresetTarget(item, preset as MotionLook | SavedPreset)
  // Callers tell just three reasons apart, so a missing box and a missing setting are both
  // reported as a missing property.
  return refusal === 'scales_text' ? refusal : refusal && 'missing-property'
}

/** Why the layer cannot have the preset; nothing where it can. */
function checkMotionPresetTarget(
  item: TimelineItem,
  preset: MotionLook | SavedPreset,
): PresetSkipReason | undefined {
  // The list of layer types is not final: a type outside it passes as long as its width can be
  // animated.
  if (preset.appliesTo && !preset.appliesTo.includes(item.type) && !canAnimate(item, 'width')) return 'no_box'
  if (item.type === 'text' && preset.scalesBox) return 'scales_text'
  const settings = preset.properties ?? []
  const isOffered = (setting: string) => canAnimate(item, setting)
  // A built-in look needs all of its settings. A saved one is content with one of them, or with
  // effects that it brings along, and can go on in part.
  if (!isSavedPreset(preset)) return settings.every(isOffered) ? undefined : 'no_setting'
  const { entry } = preset
  const hasEffects =
    entry.capture === 'relative' && entry.content.kind === 'motion' && entry.content.effects.length > 0
  return hasEffects || settings.some(isOffered) ? undefined : 'no_setting'
}

/** A motion preset, or a saved one of the relative form, on one layer. */
export function applyMotionPresetToItem(
  layer: Layer,
  preset: MotionLook | SavedPreset,
  options: PresetApplyOptions,
  setting: LayerSetting,
): LayerApplication {
  const refusal = checkMotionPresetTarget(layer.item, preset)
  if (refusal) return skip(refusal)
  const applications = presetApplicationsOf(layer.item, layer.keyframes).filter(
    ({ library }) => library === 'motion',
  )
  // A slot holds one look, except that different loops may run side by side; a loop gives way only
  // to the same preset applied again.
  const cut = applications.filter(
    ({ slot, presetId }) => slot === preset.slot && (slot !== 'loop' || presetId === preset.id),
  )
  const others = applications.filter((application) => !cut.includes(application))
  // Without the looks about to be cut, so that their time counts as free for the new one.
  const spans = existingApplicationSpans(layer.keyframes, others)
  // An emphasis without a chosen frame gets its start from the looks already there. A chosen frame
  // 0 is kept, since only undefined counts as no choice.
  const completed =
    preset.slot === 'emphasis' && options.atFrame === undefined
      ? { ...options, ...emphasisStart(preset.properties ?? [], spans) }
      : options
  // Made once and used for both plans, so that the keys and the source written on the layer agree.
  const applicationId = newId()
  const oppositeSlotUsed = others.some(({ slot }) => slot === OPPOSITE[preset.slot])
  // A plan depends on the item and keys it is given, hence a function: the second call must see
  // the layer after the removals, where the values it starts from can differ.
  const planOn = ({ item, keyframes }: Layer): PresetPlan | SavedPresetPlan => {
    const context = presetApplyContext(item, keyframes, {
      applicationId,
      fps: setting.fps,
      frame: setting.frame,
      oppositeSlotUsed,
      room: setting.room,
    })
    return isSavedPreset(preset)
      ? applySavedMotionPreset(preset, completed, context)
      : planPresetApplication(preset, completed, context)
  }

  // A trial on the untouched layer. All refusals are settled on it, before the first removal.
  const draft = planOn(layer)
  if (!draft.fits) return skip('no_room')
  if (isDrivenByGroup(layer.keyframes, draft)) return skip('group_states')
  // The room is trimmed at the ends only, so the frames of the plan are still tested one by one.
  const isBlocked = framesOf(draft).some((frame) => !setting.takesKey(frame))
  if (isBlocked) return skip('transition_region')

  // Looks in other slots that the draft runs into are either removed whole or pressed into the
  // time they have left.
  const { replace, squeeze } = meetApplications(draft, spans)
  const gone = [...cut, ...others.filter(({ id }) => replace.includes(id))]
  let next = gone.reduce(removeApplicationParts, layer)
  // Comes after the removals and before the second plan, which has to meet the keys at their final
  // frames.
  for (const { id, from, to } of squeeze) next = squeezeApplication(next, id, from, to)
  const plan = planOn(next)
  // An application with a modifier goes by an id made from that modifier instead of the fresh one.
  // Removal finds it by the id answered here, so the two must not be mixed up.
  const { modifier } = plan
  return {
    status: 'applied',
    layer: writePlan(
      next,
      plan,
      presetSourceOf({ id: preset.id, library: 'motion' }, completed, applicationId),
    ),
    applicationId: modifier ? modifierApplicationId(modifier) : applicationId,
    replaced: namesOf(gone),
    skippedParts: 'skipped' in plan ? plan.skipped : [],
  }
}

/** Whether a preset of the older form was made on such a layer. */
function checkPresetCompatibility(
  { sourceItemType, properties, vectorProperties = [] }: MotionPreset,
  item: TimelineItem,
): { compatible: true } | { compatible: false; reason: 'type-mismatch' | 'missing-property' } {
  if (sourceItemType !== item.type) return { compatible: false, reason: 'type-mismatch' }
  // Settings of effects are not asked for, because the preset brings its effects along. Vector
  // properties are broken down into their single settings, each of which the layer must be able to
  // animate.
  const needed = [
    ...properties.flatMap(({ property }) =>
      parsePropertyKey(property)?.kind === 'effect' ? [] : [property],
    ),
    ...vectorProperties.flatMap(({ property }) => settingsOfProperty(property)),
  ]
  return needed.every((property) => canAnimate(item, property))
    ? { compatible: true }
    : { compatible: false, reason: 'missing-property' }
}

/**
 * A saved preset of the older form: its own frames and values, in place of what the layer keys there, or merged with
 * it. Motion layers and modifiers are added to those that the layer has.
 */
export function applyAbsolutePresetToItem(
  layer: Layer,
  preset: SavedPreset,
  legacy: MotionPreset,
  { takesKey, merge = false }: Pick<LayerSetting, 'takesKey'> & { merge?: boolean },
): LayerApplication {
  const { item } = layer
  if (!checkPresetCompatibility(legacy, item).compatible) return skip('not_applicable')
  const source = presetSourceOf(preset, {}, newId())
  // Copied effects get new ids, so that the same preset can be on a layer twice. This map leads
  // the keys written for the old ids to the copies.
  const copies = new Map(legacy.effects.map((entry) => [entry.id, newId()]))
  const lanes = absoluteLanes(legacy, item, copies)
  const hasOther = [legacy.effects, legacy.motionModifiers, legacy.motionLayers].some((list) => list?.length)
  // Lanes can vanish when they belong to an effect that neither the preset nor the layer has.
  // Nothing to add is then a refusal, not an empty application.
  if (lanes.length === 0 && !hasOther && !legacy.textMotion) return skip('no_target_effect')

  // Kind and property together name a lane, so a scalar and a vector lane of the same property are
  // kept apart.
  const taken = new Set(lanes.map(({ kind, property }) => `${kind}:${property}`))
  const own = lanesOf(layer.keyframes).filter(({ kind, property }) => taken.has(`${kind}:${property}`))
  // Goes when it is the same preset, or when it has a key on a lane that the new one writes.
  const isInTheWay = ({ id, presetId }: PresetApplicationSummary) =>
    presetId === preset.id ||
    own.some(({ keyframes }) => keyframes.some((key) => applicationOf(key)?.applicationId === id))
  const cut = merge ? [] : presetApplicationsOf(item, layer.keyframes).filter(isInTheWay)
  const last = Math.max(0, item.durationInFrames - 1)
  // Keys are drawn together on a shorter clip but never spread on a longer one. From 100 frames to
  // 50 the pace is 49 / 99, so a key on 99 lands on 49. The lower bound of 1 keeps a source of one
  // frame from dividing by zero.
  const pace = Math.min(1, last / Math.max(1, legacy.sourceDurationInFrames - 1 || last))
  const placed = lanes
    .map((lane) => placePresetKeys(lane, { last, pace, source, takesKey }))
    .filter((lane) => lane.keyframes.length > 0)
  const applied = merge ? placed.flatMap((lane) => besideOwnKeys(lane, own)) : placed
  if (applied.length === 0 && !hasOther && !legacy.textMotion) {
    // Keys that found a place but were not used can only come from merging, where the layer had
    // its own on all of those frames. Otherwise the transitions blocked every one.
    return skip(placed.length > 0 ? 'all_frames_keyed' : 'transition_region')
  }

  const cleared = cut.reduce(removeApplicationParts, layer)
  const container = cleared.keyframes ?? { itemId: item.id, properties: [] }
  // Without merging, a lane that the preset writes is emptied from end to end, not just in the
  // preset's time. Lanes it does not touch stay.
  const room = merge
    ? container
    : changeLaneKeys(container, (keys, { kind, property }) => (taken.has(`${kind}:${property}`) ? [] : keys))
  const { textMotion } = cleared.item
  const [textSlot] = Object.keys(legacy.textMotion ?? {}) as TextMotionSlotName[]
  // Copies are put after the layer's own entries and carry the source, by which removal tells them
  // from those. For text motion both sides fill the slots; the layer wins when merging and the
  // preset when not. A preset that brings nothing but text motion is known by its slot, as there
  // is no other part to carry the fresh id.
  return {
    status: 'applied',
    layer: {
      keyframes: addLaneKeys(room, applied),
      item: patchItem(cleared.item, {
        ...(legacy.effects.length > 0 && {
          effects: [
            ...(cleared.item.effects ?? []),
            ...legacy.effects.map((entry) => ({ ...entry, id: lookUp(copies, entry.id), source })),
          ],
        }),
        ...(legacy.motionModifiers && {
          motionModifiers: [
            ...(cleared.item.motionModifiers ?? []),
            ...legacy.motionModifiers.map((modifier) => ({ ...modifier, id: newId(), source })),
          ],
        }),
        ...(legacy.motionLayers && {
          motionLayers: [
            ...(cleared.item.motionLayers ?? []),
            ...legacy.motionLayers.map((entry) => ({ ...cloneMotionLayer(entry), presetSource: source })),
          ],
        }),
        ...(legacy.textMotion && {
          textMotion: merge
            ? { ...legacy.textMotion, ...textMotion }
            : { ...textMotion, ...legacy.textMotion },
        }),
      }),
    },
    applicationId:
      textSlot && applied.length === 0 && !hasOther ? slotApplicationId(textSlot) : source.applicationId,
    replaced: namesOf(cut),
    skippedParts: [],
  }
}

/** A text preset, built in or saved, on a text. */
export function applyTextPresetToItem(
  layer: Layer,
  preset: TextPreset | SavedPreset,
  options: PresetApplyOptions,
  setting: Pick<LayerSetting, 'fps'>,
): LayerApplication {
  if (layer.item.type !== 'text') return skip('not_applicable')
  // Motion looks on the same text are left alone, even those in a slot of the same name.
  const gone = presetApplicationsOf(layer.item, layer.keyframes).filter(
    ({ library, slot }) => library === 'text' && slot === preset.slot,
  )
  // The new parts are worked out on the cleared item; on the old one, the animators of the look
  // being replaced would be carried along.
  const cleared = gone.reduce(removeApplicationParts, layer)
  const item = cleared.item as typeof layer.item
  const context = { fps: setting.fps, applicationId: newId() }
  const application = isSavedPreset(preset)
    ? applySavedTextPreset(preset, item, context)
    : applyTextPreset(preset, item, options, context)
  const { animators, keys = [], textChanges, caret, legacy } = application
  // An animator, a caret and a text motion effect are separate parts, and a preset may bring
  // several. The slot at the other end keeps its effect.
  const animated = patchItem(item, {
    ...(animators.length > 0 && { textAnimators: [...(item.textAnimators ?? []), ...animators] }),
    ...(caret && { textCaret: caret }),
    ...(legacy && { textMotion: { ...item.textMotion, [legacy.slot]: legacy.effect } }),
  })
  // The changes in the plan serve only as a sign. The real ones are generated from the item that
  // already has the new animators, so this step cannot move above the patch.
  const patched = textChanges
    ? patchItem(animated, { textChanges: regenerateDecodeChanges(animated as typeof item, context.fps) })
    : animated
  const lanes = keys.map((lane: KeyframeLane) => ({ kind: 'scalar' as const, ...lane }))
  const own = cleared.keyframes ?? { itemId: item.id, properties: [] }
  // Without new keys the record is passed on as it was, so a text that had none does not gain an
  // empty one.
  return {
    status: 'applied',
    layer: { item: patched, keyframes: lanes.length > 0 ? addLaneKeys(own, lanes) : cleared.keyframes },
    applicationId: legacy ? slotApplicationId(legacy.slot) : context.applicationId,
    replaced: namesOf(gone),
    skippedParts: [],
  }
}

function skip(reason: PresetSkipReason): LayerApplication {
  return { status: 'skipped', reason }
}

function namesOf(applications: readonly PresetApplicationSummary[]): string[] {
  return applications.map(({ presetName }) => presetName)
}

function framesOf(plan: PresetPlan | SavedPresetPlan): number[] {
  // Discrete keys exist in just one of the two plan forms, hence the test for the field.
  const lanes = [...plan.vectorKeys, ...('discreteKeys' in plan ? plan.discreteKeys : [])]
  return [...plan.keys, ...lanes.flatMap((lane): { frame: number }[] => lane.keyframes)].map(
    ({ frame }) => frame,
  )
}

/** The states of a group that move the same settings at that time have the last word. */
function isDrivenByGroup(keyframes: ItemKeyframes | undefined, plan: PresetPlan): boolean {
  // Both ends of the time count. A group key on y at frame 5 refuses an entrance that moves y over
  // that frame, while one after its last frame does no harm. A plan without a time is never
  // refused here.
  const { window } = plan
  const settings = new Set(settingsOfPlan(plan))
  // Both sides are broken down into single settings, so a vector lane and a scalar one that move
  // the same thing are seen to meet.
  return lanesOf(keyframes).some(
    (lane) =>
      settingsOfProperty(lane.property).some((setting) => settings.has(setting)) &&
      lane.keyframes.some(
        ({ frame, source }) =>
          source && 'kind' in source && window && frame >= window.from && frame <= window.to,
      ),
  )
}

/** Spreads the keys of an application over what is left of its time. */
function squeezeApplication(layer: Layer, id: string, from: number, to: number): Layer {
  const [span] = existingApplicationSpans(layer.keyframes, [{ id, slot: 'span' }])
  // A look whose keys share one frame has no length to scale, and the pace below would divide by
  // zero.
  if (!layer.keyframes || !span || span.to === span.from) return layer
  // Pressing 84 to 99 into 90 to 99 gives 9 / 15 = 0.6: the first key goes to 90, one on 89 to 93,
  // and the last stays on 99. Keys of other applications on the same lanes do not move.
  const pace = (to - from) / (span.to - span.from)
  const keyframes = changeLaneKeys(layer.keyframes, (keys) =>
    keys.map((key) =>
      applicationOf(key)?.applicationId === id
        ? { ...key, frame: Math.round(from + (key.frame - span.from) * pace) }
        : key,
    ),
  )
  return { ...layer, keyframes }
}

/** All that the plan holds; other keys on its settings give way to it in its time. */
function writePlan(layer: Layer, plan: PresetPlan | SavedPresetPlan, source: PresetSource): Layer {
  const { window, keys, vectorKeys } = plan
  const settings = new Set(settingsOfPlan(plan))
  const own = layer.keyframes ?? { itemId: layer.item.id, properties: [] }
  // Runs before the new keys are added, as it goes by frame and setting and would take them too.
  // It spares keys outside the time of the plan, so a key on 50 survives an entrance that ends at
  // 18.
  const cleared = changeLaneKeys(own, (current, { property }) =>
    window && settingsOfProperty(property).some((setting) => settings.has(setting))
      ? current.filter(({ frame }) => frame < window.from || frame > window.to)
      : current,
  )
  const lanes: LaneKeyframes[] = [
    ...scalarLanes(keys),
    ...vectorKeys.map((lane) => ({ kind: 'vector' as const, ...lane })),
    ...('discreteKeys' in plan ? plan.discreteKeys : []).map((lane) => ({
      kind: 'discrete' as const,
      ...lane,
    })),
  ]
  const keyframes = lanes.length > 0 ? addLaneKeys(cleared, lanes) : cleared
  // The empty record made above is a mere start to work from. It is dropped if nothing went into
  // it, but kept for behaviours, which are stored on the record.
  const isUntouched = keyframes === own && !layer.keyframes && plan.behaviours.length === 0
  return writePlanExtras({ ...layer, keyframes: isUntouched ? undefined : keyframes }, plan, source)
}

/** What a plan holds beside keys. */
function writePlanExtras(
  layer: Layer,
  { behaviours, effects, modifier }: PresetPlan,
  source: PresetSource,
): Layer {
  // Effects are appended, whereas a modifier first takes out the one it stands for, so applying it
  // again changes its strength instead of adding a second.
  const item = patchItem(layer.item, {
    ...(effects.length > 0 && { effects: [...(layer.item.effects ?? []), ...effects] }),
    ...(modifier && {
      motionModifiers: [
        ...withoutModifier(layer.item.motionModifiers, modifier),
        { ...createMotionModifier(modifier, newId(), intensityOf(source.options ?? {})), source },
      ],
    }),
  })
  // Has to follow the choice of record in the caller: without one there is nothing to hold
  // behaviours.
  if (!layer.keyframes || behaviours.length === 0) return { ...layer, item }
  const keyframes = patchRecord<ItemKeyframes>(layer.keyframes, {
    behaviours: [...(layer.keyframes.behaviours ?? []), ...behaviours],
  })
  return { item, keyframes }
}

/**
 * Gathers a flat list into one lane a property, in the order in which the properties first appear.
 * The property moves from the key to its lane.
 */
function scalarLanes(keys: readonly PlannedKey[]): LaneKeyframes[] {
  const lanes = new Map<string, KeyframeLane>()
  for (const { property, ...key } of keys) {
    const lane = lanes.get(property) ?? { property, keyframes: [] }
    lanes.set(property, lane)
    lane.keyframes.push({ ...key, id: newId() })
  }
  return [...lanes.values()].map((lane) => ({ kind: 'scalar', ...lane }))
}

/** The lanes of the older form, those of effects led to the copies or to the layer's own effect of the kind. */
function absoluteLanes(
  { properties, vectorProperties = [] }: MotionPreset,
  item: TimelineItem,
  copies: ReadonlyMap<string, string>,
): LaneKeyframes[] {
  // Lanes that are not about an effect pass unchanged.
  const scalar = properties.flatMap((lane): LaneKeyframes[] => {
    const parsed = parsePropertyKey(lane.property)
    if (parsed?.kind !== 'effect') return [{ kind: 'scalar', ...lane }]
    const { effectType, effectId, param } = parsed
    // The copy that the preset brings comes first, then the layer's first effect of the same type.
    // With neither, the lane is dropped, as its keys would move nothing.
    const target =
      copies.get(effectId) ?? item.effects?.find(({ effect }) => effect.gpuEffectType === effectType)?.id
    if (!target) return []
    // The property key contains the id of the effect, so it has to be built anew for the target.
    return [{ kind: 'scalar', ...lane, property: effectPropertyKey(effectType, target, param) }]
  })
  return [...scalar, ...vectorProperties.map((lane) => ({ kind: 'vector' as const, ...lane }))]
}

/** The lane with the keys for which the layer has none of its own on the frame; nothing when it has them all. */
function besideOwnKeys(lane: LaneKeyframes, own: readonly LaneKeyframes[]): LaneKeyframes[] {
  const current = own.find(({ kind, property }) => kind === lane.kind && property === lane.property)
  // Empty when the layer lacks the lane, in which case all keys of the preset pass. With own keys
  // on 50 and 60, a preset lane of 0 and 50 keeps just the 0.
  const taken = new Set(current?.keyframes.map(({ frame }) => frame))
  const keyframes = lane.keyframes.filter(({ frame }) => !taken.has(frame))
  return keyframes.length > 0 ? [{ ...lane, keyframes } as LaneKeyframes] : []
}

/** The keys of a lane at their place in the clip; of two on one frame the later one stays. */
function placePresetKeys(
  lane: LaneKeyframes,
  {
    last,
    pace,
    source,
    takesKey,
  }: { last: number; pace: number; source: PresetSource; takesKey(frame: number): boolean },
): LaneKeyframes {
  // Keyed by frame because scaling can bring two keys together: at a pace of 0.5, keys on 9 and 10
  // both round to 5, and the one on 10 stays.
  const placed = new Map<number, LaneKeyframes['keyframes'][number]>()
  for (const key of lane.keyframes) {
    const frame = Math.min(last, Math.max(0, Math.round(key.frame * pace)))
    // A key on a blocked frame is left out, not moved to the nearest free one, so a lane may come
    // back shorter or empty.
    if (takesKey(frame)) placed.set(frame, { ...key, id: newId(), frame, source })
  }
  return { ...lane, keyframes: [...placed.values()] } as LaneKeyframes
}
