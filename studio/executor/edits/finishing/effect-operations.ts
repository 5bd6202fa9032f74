/*
 * Adds, changes and removes effects on layers, paints Liquify strokes and applies colour looks.
 * Settings given for an effect are checked against its registry entry, and an existing effect must
 * pass stillEffect, which refuses one that keyframes or audio move. Each apply finds its layer
 * again and writes through the item commands. Except for painting, it then reads the layer back
 * and refuses if the change didn't take. Looks are themselves an effect of one fixed type, and a
 * layer that already has one must name it to replace it.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { isSameData } from '@quobrix/agent-core/plain-data'
import { counted } from '@quobrix/agent-core/wording/counted'
import { getGpuEffect, gpuEffectRegistry } from '@/document/core/effect-registry'
import { addEffect, removeEffect, updateEffect } from '@/document/core/item-commands'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Canvas, EffectEntry, EffectValues, TimelineItem } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { LOOK_EFFECT_TYPE, LOOKS, lookGradeParams } from '@/effects/color/looks'
import { parseLiquifyStrokes } from '@/effects/distort/liquify'
import { checkEffectParam, tellUnknownParam } from '@/effects/param-checks'
import type { LiquifyPainting } from '@/effects/records'
import { findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid, refuseUnknownId } from '../../core/errors'
import { clipName, drawsPicture, editableClip, layersName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'

interface EffectTarget {
  itemId: string
  effectId: string
}

type PaintLiquify = Extract<FinishingOperation, { type: 'paint_liquify' }>

const LIQUIFY_EFFECT_TYPE = 'gpu-liquify'

/**
 * The refusal in checkRoom spells this number out, so the two have to change together.
 */
const MAX_EFFECTS = 32

export const EFFECT_OPERATIONS: FamiliesOf<FinishingOperation> = {
  add_effect: {
    check({ itemIds, effectType, params }) {
      const layers = effectLayers(itemIds)
      if (getGpuEffect(effectType)?.custom) {
        refuseInvalid('Put a shader of the project on layers with quobrix shader apply.')
      }
      checkEffectSettings(effectType, params)
      // Every layer is checked for room before apply adds the effect to the first one, so one full
      // layer stops the whole operation.
      for (const layer of layers) checkRoom(layer)
    },
    describe: ({ itemIds, effectType }) => `Add ${effectLabel(effectType)} to ${layersName(itemIds)}`,
    apply({ itemIds, effectType, params }) {
      const effect = effectOf(effectType, completeEffectParams(effectType, params))
      for (const { id } of effectLayers(itemIds)) {
        // addEffect returns the ID of the new entry, by which it is read back and compared. With
        // no enabled state given, isStored expects the effect to be on.
        if (isStored(id, addEffect(id, effect), { effect })) continue
        refuseInvalid('The native effect insertion failed. The batch was rolled back.')
      }
    },
  },
  update_effect: {
    check({ params, enabled, ...target }) {
      const { effect } = stillEffect(target)
      checkEffectSettings(effect.gpuEffectType, params)
      if (Object.keys(params).length === 0 && enabled === undefined) {
        refuseInvalid('Specify a parameter or enabled state.')
      }
    },
    describe: (target) => `Change ${effectLabel(effectType(target))} of ${clipName(target.itemId)}`,
    apply({ params, enabled, ...target }) {
      const { id } = editableClip(target.itemId)
      const before = stillEffect(target)
      // Given settings go over the stored ones, and the rest stay: { a: 1, b: 2 } changed by { b:
      // 5 } becomes { a: 1, b: 5 }.
      const effect = { ...before.effect, params: { ...before.effect.params, ...params } }
      const next = { effect, enabled: enabled ?? before.enabled }
      // A request that changes nothing ends here without a write.
      if (isSameData(next, { effect: before.effect, enabled: before.enabled })) return
      updateEffect(id, before.id, next)
      if (!isStored(id, before.id, next)) refuseInvalid('The native effect update failed.')
    },
  },
  remove_effect: {
    check: (target) => void stillEffect(target),
    describe: (target) => `Remove ${effectLabel(effectType(target))} from ${clipName(target.itemId)}`,
    apply({ itemId, effectId }) {
      const { id } = editableClip(itemId)
      removeEffect(id, effectId)
      if (findEffect(id, effectId)) refuseInvalid('The native effect removal failed.')
    },
  },
  paint_liquify: {
    // The painting is built here just for its refusals; apply builds it again from the effect as
    // it stands then.
    check: (operation, _, canvas) => void paintedStrokes(stillEffect(operation), operation, canvas),
    describe: ({ itemId, strokes, replace }) =>
      `${replace ? 'Start the Liquify painting over with' : 'Paint'} ${counted(strokes.length, 'Liquify brush stroke')} on ${clipName(itemId)}`,
    apply(operation, canvas) {
      const { id } = editableClip(operation.itemId)
      const before = stillEffect(operation)
      const strokes = paintedStrokes(before, operation, canvas)
      const effect = { ...before.effect, params: { ...before.effect.params, strokes } }
      updateEffect(id, before.id, { effect })
    },
  },
  apply_look: {
    check({ itemId, lookId, intensity, effectId }) {
      const layer = checkEffectLayer(editableClip(itemId))
      // Called for its refusal of an unknown look; the settings are computed again in apply.
      lookParams(lookId, intensity)
      if (effectId !== null) {
        // An unknown effectId fails here too, since undefined is not the look type either.
        if (findEffect(itemId, effectId)?.effect.gpuEffectType !== LOOK_EFFECT_TYPE) {
          refuseInvalid('A look can only replace the named color-wheel grade.')
        }
        stillEffect({ itemId, effectId })
        return
      }
      if (layer.effects?.some(({ effect }) => effect.gpuEffectType === LOOK_EFFECT_TYPE)) {
        refuseInvalid('An editable color-wheel grade already exists. Name its exact effectId to replace it.')
      }
      // Room matters just for a new grade: a replacement returned above and adds no entry.
      checkRoom(layer)
    },
    describe: ({ itemId, lookId, intensity }) =>
      `Apply the look ${lookId} at ${Math.round(intensity * 100)}% to ${clipName(itemId)}`,
    apply({ itemId, lookId, intensity, effectId }) {
      const { id } = editableClip(itemId)
      const effect = effectOf(LOOK_EFFECT_TYPE, lookParams(lookId, intensity))
      // The effect is switched on along with its new settings, because the isStored call below
      // counts an effect that is off as a failure.
      if (effectId !== null) updateEffect(id, effectId, { effect, enabled: true })
      // addEffect runs just when no effectId was given, as the right side of ?? is evaluated for
      // null alone here. Replacing therefore never adds a second grade.
      if (isStored(id, effectId ?? addEffect(id, effect), { effect })) return
      refuseInvalid('The native look application failed.')
    },
  },
}

function lookParams(lookId: string, intensity: number): EffectValues {
  const params = lookGradeParams(lookId, intensity)
  const ids = LOOKS.map(({ id }) => id)
  return params ?? refuseUnknownId('Choose a look from the finishing catalog.', lookId, ids)
}

function effectOf(gpuEffectType: string, params: EffectValues): EffectEntry['effect'] {
  return { type: 'gpu-effect', gpuEffectType, params }
}

function effectLayers(itemIds: readonly string[]): TimelineItem[] {
  return findEditableClips(itemIds, { compound: true }).map(checkEffectLayer)
}

function checkEffectLayer(layer: TimelineItem): TimelineItem {
  if (drawsPicture(layer)) return layer
  return refuseInvalid(
    'Effects apply to visual or adjustment layers, and to groups that draw their layers as one (set_group_style compositeAsOne, as an svg drawing does).',
  )
}

function checkRoom({ effects = [] }: TimelineItem): void {
  // The 32nd effect still fits: a layer with 31 passes, one with 32 is refused.
  if (effects.length >= MAX_EFFECTS) refuseInvalid('This layer already has 32 effects.')
}

function checkEffectSettings(type: string, params: Readonly<EffectValues>): void {
  const specs = getGpuEffect(type)?.params
  if (!specs) {
    refuseUnknownId('Choose a built-in effect from the finishing catalog.', type, gpuEffectRegistry.keys())
  }
  const given = Object.entries(params)
  // More settings than the effect defines means that at least one is unknown, so this refuses
  // before looking at them one by one.
  if (given.length > Object.keys(specs).length) refuseInvalid('Too many effect parameters.')
  for (const [key, value] of given) {
    // Looking at own keys alone keeps inherited names such as toString from passing as settings.
    const spec = Object.hasOwn(specs, key) ? specs[key] : undefined
    if (!spec) refuseInvalid(tellUnknownParam(type, key, specs))
    const refusal = checkEffectParam(key, spec, value)
    if (refusal) refuseInvalid(`${type}: ${refusal}`)
  }
}

/** An effect of the layer whose settings nothing moves. */
function stillEffect({ itemId, effectId }: EffectTarget): EffectEntry {
  const layer = checkEffectLayer(editableClip(itemId))
  const entry = findEffect(layer.id, effectId)
  if (!entry) {
    refuseInvalid(`${clipName(itemId)} has no such effect. Read inspect_finishing for its effect IDs.`)
  }
  // Keyframes are looked up under the layer's ID and under its originId, so keys held for either
  // one count. Without an originId both lookups ask for the same layer.
  const { originId = layer.id } = layer
  if (!entry.audioPulse && !isKeyed(layer.id, entry) && !isKeyed(originId, entry)) return entry
  return refuseInvalid(
    'This effect has animation or audio-reactive treatment. Clear or edit that animation explicitly before replacing the effect.',
  )
}

function isKeyed(itemId: string, { id, effect }: EffectEntry): boolean {
  const lanes = KeyframesStore.getState().getKeyframesForItem(itemId)?.properties ?? []
  // A lane without keyframes moves nothing and is ignored. Otherwise its key must name both this
  // effect's ID and its type.
  return lanes.some(({ property, keyframes }) => {
    const key = keyframes.length > 0 && parsePropertyKey(property)
    return key && key.kind === 'effect' && key.effectId === id && key.effectType === effect.gpuEffectType
  })
}

function findEffect(itemId: string, effectId: string): EffectEntry | undefined {
  return editableClip(itemId).effects?.find(({ id }) => id === effectId)
}

/** On unless it says otherwise. */
function isStored(
  itemId: string,
  effectId: string,
  { effect, enabled = true }: Pick<EffectEntry, 'effect' | 'enabled'>,
): boolean {
  const entry = findEffect(itemId, effectId)
  // A missing enabled state counts as on, so undefined and true match, while false matches just an
  // explicit false.
  return entry !== undefined && (entry.enabled ?? true) === enabled && isSameData(entry.effect, effect)
}

function effectType({ itemId, effectId }: EffectTarget): string {
  // Throws if the effect isn't there, so the descriptions that use it need the effect to exist: a
  // removal has to be described before it is applied.
  return findEffect(itemId, effectId)!.effect.gpuEffectType
}

function effectLabel(type: string): string {
  return `the effect ${getGpuEffect(type)?.name ?? type}`
}

/** The painting of the effect with the new strokes on top, as the effect stores it. */
function paintedStrokes(
  { effect }: EffectEntry,
  { strokes, replace }: PaintLiquify,
  { width, height }: Canvas,
): string {
  if (effect.gpuEffectType !== LIQUIFY_EFFECT_TYPE) {
    refuseInvalid(
      'paint_liquify paints a Liquify effect. Name a gpu-liquify effectId from inspect_finishing.',
    )
  }
  // Points change from objects to pairs, { x: 0.2, y: 0.5 } to [0.2, 0.5]; the other brush
  // settings are kept as given.
  const added = strokes.map(({ points, ...brush }) => ({
    ...brush,
    points: points.map(({ x, y }): [number, number] => [x, y]),
  }))
  const before = replace ? undefined : paintingOf(effect.params.strokes)
  // Existing strokes keep the aspect they were painted with, even if the canvas differs now. A
  // fresh painting takes the canvas's: 1920 by 1080 gives about 1.78. New strokes go last, on top
  // of the old.
  const painting = {
    aspect: before?.aspect ?? width / height,
    strokes: [...(before?.strokes ?? []), ...added],
  }
  // Old and new strokes are parsed together, so a painting can be refused for its total even when
  // the new strokes alone would pass.
  const parsed = parseLiquifyStrokes(painting)
  if ('painting' in parsed) return JSON.stringify(parsed.painting)
  return refuseInvalid(
    `The painting would not hold: ${parsed.problem}. Paint less, or set replace to start it over.`,
  )
}

/** Without strokes there is nothing to keep, not even the shape of the frame. */
function paintingOf(strokes: unknown): LiquifyPainting | undefined {
  // Strokes that don't parse are treated like none, so the painting then starts from the new
  // strokes.
  const parsed = parseLiquifyStrokes(strokes)
  return 'painting' in parsed && parsed.painting.strokes.length > 0 ? parsed.painting : undefined
}
