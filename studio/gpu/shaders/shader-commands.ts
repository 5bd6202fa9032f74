import { newId } from '@/base/ids'
import type { TimelineContent } from '@/document/compositions/composition-rules'
import { changeEveryTimeline } from '@/document/compositions/every-timeline'
import { runHistoryCommand } from '@/document/core/history'
import { addTopTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createSolidItem } from '@/document/core/new-items'
import { contentEndFrame, uniqueLayerLabel } from '@/document/core/open-timeline'
import { patchRecord } from '@/document/core/patch-record'
import { ShadersStore } from '@/document/core/shaders-store'
import { findTransition, TransitionsStore, transitionBetween } from '@/document/core/transitions-store'
import type {
  Composition,
  CustomShaderDefinition,
  EffectEntry,
  EffectValues,
  ShaderOrigin,
  TimelineItem,
} from '@/document/records'
import { effectTypeOfShader } from '@/document/values/custom-shader'
import { addTransition, applyTransitionLook, updateTransition } from '@/editing/clips/transition-commands'
import { editableItem } from '@/editing/keys/editable-item'
import type { TransitionLook } from '@/editing/records'
import { shaderEffectUses } from './shader-uses'
import {
  exchangeShader,
  exchangeShaderKeys,
  exchangeShaderUses,
  findKeyChanges,
  removeShaderUses,
  renameShaderKeys,
  type ShaderRename,
} from './stored-shader-uses'

interface ShaderLayer {
  shaderId: string
  canvas: { width: number; height: number; fps: number }
  params: EffectValues
  /** Timeline frame. */
  at?: number
  /** To the end of the content when absent or 0. */
  durationInFrames?: number
  name?: string
}

/** None of these commands checks code: compile and admit a shader before it comes here. */
export function registerShader(shader: CustomShaderDefinition): void {
  runHistoryCommand('REGISTER_SHADER', () => addShaders([shader]), { shaderId: shader.id })
}

/** Values, keys and drivers follow their controls in every timeline. */
export function updateShader(
  shader: CustomShaderDefinition,
  rename?: ShaderRename,
): { droppedKeys: string[]; renamedKeys: [from: string, to: string][] } {
  const { shaders, setShaders } = ShadersStore.getState()
  const before = shaders.find(({ id }) => id === shader.id)
  if (!before) return { droppedKeys: [], renamedKeys: [] }
  const changes = findKeyChanges(before, shader, rename)
  const droppedKeys = [...changes].flatMap(([key, next]) => (next === null ? [key] : []))
  const renamedKeys = [...changes].filter(
    (change): change is [string, string] => change[1] !== null && change[0] !== change[1],
  )
  runHistoryCommand(
    'UPDATE_SHADER',
    () => {
      setShaders(shaders.map((stored) => (stored === before ? shader : stored)))
      if (droppedKeys.length + renamedKeys.length > 0) {
        changeEveryTimeline((content) => renameShaderKeys(content, shader.id, changes))
      }
    },
    { shaderId: shader.id },
  )
  return { droppedKeys, renamedKeys }
}

/** Answers how many effects went. Without `detach` the uses stay, and name a shader that is gone. */
export function removeShader(shaderId: string, detach = false): number {
  const effectCount = detach ? shaderEffectUses(shaderId).length : 0
  runHistoryCommand(
    'REMOVE_SHADER',
    () => {
      const { shaders, setShaders } = ShadersStore.getState()
      setShaders(shaders.filter(({ id }) => id !== shaderId))
      if (detach) changeEveryTimeline((content) => removeShaderUses(content, shaderId))
    },
    { shaderId },
  )
  return effectCount
}

/** The uses on the item, and the transition, go over to the copy. */
export function duplicateShader(
  shaderId: string,
  copyId: string,
  name: string,
  itemId?: string,
  transitionId?: string,
): void {
  const original = findShader(shaderId)
  if (!original) return
  runHistoryCommand(
    'DUPLICATE_SHADER',
    () => {
      addShaders([
        patchRecord<CustomShaderDefinition>(original, {
          id: copyId,
          name,
          origin: withoutLibrary(original.origin),
        }),
      ])
      const transition = transitionId ? findTransition(transitionId) : undefined
      if (transition?.shaderId === shaderId) {
        TransitionsStore.getState()._updateTransition(transition.id, { shaderId: copyId })
      }
      const item = itemId && ItemsStore.getState().itemById.get(itemId)
      if (!item) return
      const { effects } = exchangeShader(item, shaderId, copyId)
      ItemsStore.getState()._updateItem(item.id, { effects })
      const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
      const keyframes = getKeyframesForItem(item.id)
      if (keyframes) setItemKeyframes(exchangeShaderKeys(keyframes, shaderId, copyId))
    },
    { shaderId, newId: copyId },
  )
}

/** The new effects in item order; missing items and those on locked tracks take none. */
export function applyShader(
  itemIds: readonly string[],
  shaderId: string,
  values: EffectValues,
  at?: number,
): EffectEntry[] {
  return runHistoryCommand(
    'APPLY_SHADER',
    () => {
      const added = itemIds.flatMap((id) => {
        const item = editableItem(id)
        return item ? [{ item, entry: newShaderEffect(shaderId, values) }] : []
      })
      ItemsStore.getState()._setItemEffects(
        added.map(({ item: { id, effects = [] }, entry }) => ({
          itemId: id,
          effects: effects.toSpliced(at ?? effects.length, 0, entry),
        })),
      )
      return added.map(({ entry }) => entry)
    },
    { shaderId, count: itemIds.length },
  )
}

/** A rectangle over the whole canvas, on a track of its own, for the shader to draw in. */
export function addShaderLayer({
  shaderId,
  canvas: { width, height, fps },
  params,
  at = 0,
  durationInFrames,
  name,
}: ShaderLayer): { item: TimelineItem; effect: EffectEntry } {
  return runHistoryCommand(
    'ADD_SHADER_LAYER',
    () => {
      const effect = newShaderEffect(shaderId, params)
      const placement = {
        from: at,
        durationInFrames: Math.max(1, durationInFrames || contentEndFrame(fps) - at),
        canvasWidth: width,
        canvasHeight: height,
        trackId: addTopTrack().id,
      }
      const item: TimelineItem = {
        ...createSolidItem(placement),
        label: uniqueLayerLabel(name || findShader(shaderId)?.name || 'Shader'),
        fillColor: '#ffffff',
        effects: [effect],
      }
      ItemsStore.getState()._addItem(item)
      return { item, effect }
    },
    { shaderId },
  )
}

/** Lays values over those that the effect has stored. */
export function setShaderValues(itemId: string, effectId: string, values: EffectValues): void {
  const effects = editableItem(itemId)?.effects
  if (!effects?.some(({ id }) => id === effectId)) return
  runHistoryCommand(
    'SET_SHADER_VALUES',
    () =>
      ItemsStore.getState()._setItemEffects([
        {
          itemId,
          effects: effects.map((entry) =>
            entry.id === effectId
              ? { ...entry, effect: { ...entry.effect, params: { ...entry.effect.params, ...values } } }
              : entry,
          ),
        },
      ]),
    { itemId, effectId },
  )
}

/** At a cut without a transition it adds one. Answers its id; undefined when the clips cannot take it. */
export function setTransitionShader(
  target:
    | { transitionId: string }
    | { leftClipId: string; rightClipId: string; durationInFrames?: number; alignment?: number },
  shaderId: string,
  values: EffectValues,
): string | undefined {
  const look = { presentation: 'shader', shaderId, shaderValues: { ...values } }
  const known =
    'transitionId' in target
      ? findTransition(target.transitionId)
      : transitionBetween(target.leftClipId, target.rightClipId)
  return runHistoryCommand(
    'SET_TRANSITION_SHADER',
    () => {
      if (!known) return 'transitionId' in target ? undefined : addTransition({ ...target, ...look }).id
      const replaced = { compositionId: undefined, presetId: undefined, presetName: undefined }
      return updateTransition(known.id, { ...look, ...replaced }).ok ? known.id : undefined
    },
    { shaderId },
  )
}

/** `shaders` are those that were copied with the look. False when the transition can't take it. */
export function pasteTransitionLook(
  transitionId: string,
  look: TransitionLook,
  shaders: readonly CustomShaderDefinition[],
): boolean {
  return runHistoryCommand(
    'PASTE_TRANSITION_LOOK',
    () => {
      const copies = shaders.map(withNewId)
      const shaderId = copies[shaders.findIndex(({ id }) => id === look.shaderId)]?.id ?? look.shaderId
      if (!applyTransitionLook(transitionId, { ...look, shaderId }).ok) return false
      addShaders(copies)
      return true
    },
    { transitionId },
  )
}

/** Copied clips with the compositions that they play and the shaders that draw both. */
interface PastedClips extends TimelineContent {
  compositions: Composition[]
  shaders: CustomShaderDefinition[]
}

/**
 * Clips of another project bring the shaders that this one lacks, as shaders of their own. Call it inside the command
 * that pastes them.
 */
export function adoptPastedShaders<Pasted extends PastedClips>(pasted: Pasted): Pasted {
  const missing = missingShaders(pasted.shaders)
  if (missing.length === 0) return pasted
  const copies = missing.map(withNewId)
  addShaders(copies)
  const drawnByCopies = <Content extends TimelineContent>(content: Content): Content =>
    missing.reduce((changed, { id }, at) => exchangeShaderUses(changed, id, copies[at]!.id), content)
  const present = pasted.shaders.filter((shader) => !missing.includes(shader))
  return {
    ...drawnByCopies(pasted),
    compositions: pasted.compositions.map(drawnByCopies),
    shaders: [...present, ...copies],
  }
}

/** Those that are not in the open project. */
export function missingShaders(shaders: readonly CustomShaderDefinition[]): CustomShaderDefinition[] {
  return shaders.filter(({ id }) => !findShader(id))
}

function withNewId(shader: CustomShaderDefinition): CustomShaderDefinition {
  return { ...shader, id: newId() }
}

function addShaders(added: readonly CustomShaderDefinition[]): void {
  const { shaders, setShaders } = ShadersStore.getState()
  if (added.length > 0) setShaders([...shaders, ...added])
}

function findShader(shaderId: string): CustomShaderDefinition | undefined {
  return ShadersStore.getState().shaders.find(({ id }) => id === shaderId)
}

function newShaderEffect(shaderId: string, values: EffectValues): EffectEntry {
  return {
    id: newId(),
    enabled: true,
    effect: { type: 'gpu-effect', gpuEffectType: effectTypeOfShader(shaderId), params: { ...values } },
  }
}

/** The copy is no longer the library's shader; who wrote it stays. */
function withoutLibrary({ library: _, version: __, ...rest }: ShaderOrigin = {}): ShaderOrigin | undefined {
  return Object.keys(rest).length > 0 ? rest : undefined
}
