/*
 * Finds where custom shaders are used in the project, as effects or transitions, and which layers
 * an item depends on through shader inputs. The searches for uses walk one shared list of
 * timelines, while the search for layers follows only the items in `ItemsStore`. Everything is
 * read from the stores at the call, so a result doesn't follow later edits.
 */
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore, currentTimeline, heldTimelines } from '@/document/core/navigation-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { CompositionSnapshot, CustomShaderDefinition, EffectValues } from '@/document/records'
import { effectTypeOfShader, shaderIdOfEffectType } from '@/document/values/custom-shader'

export { firstUnboundInput } from './shader-inputs'

interface ShaderEffectUse {
  itemId: string
  effectId: string
  /** Absent on the main timeline. */
  compositionId?: string
  params: EffectValues
}

interface ShaderTransitionUse {
  transitionId: string
  /** Absent on the main timeline. */
  compositionId?: string
  /** On the timeline that is on screen. */
  open: boolean
}

/** In every timeline of the project, the open one first. */
export function shaderEffectUses(shaderId: string): ShaderEffectUse[] {
  const type = effectTypeOfShader(shaderId)
  return everyTimeline().flatMap(({ compositionId, items }) =>
    items.flatMap((item) =>
      (item.effects ?? []).flatMap(({ id, effect }) =>
        effect.gpuEffectType === type
          ? [{ itemId: item.id, effectId: id, ...placeOf(compositionId), params: effect.params }]
          : [],
      ),
    ),
  )
}

export function shaderTransitionUses(shaderId: string): ShaderTransitionUse[] {
  // Null stands for the main timeline, so comparing the ids also marks its transitions as open
  // when it is the active one.
  const { activeCompositionId } = CompositionNavigationStore.getState()
  return everyTimeline().flatMap(({ compositionId, transitions }) =>
    transitions
      .filter((transition) => transition.presentation === 'shader' && transition.shaderId === shaderId)
      .map(({ id }) => ({
        transitionId: id,
        ...placeOf(compositionId),
        open: compositionId === activeCompositionId,
      })),
  )
}

export function listCustomShaders(): {
  shader: CustomShaderDefinition
  effectType: string
  effectUses: ShaderEffectUse[]
  transitionUses: ShaderTransitionUse[]
}[] {
  // Each shader walks all the timelines twice, so the cost grows with shaders times timeline
  // contents.
  return ShadersStore.getState().shaders.map((shader) => ({
    shader,
    effectType: effectTypeOfShader(shader.id),
    effectUses: shaderEffectUses(shader.id),
    transitionUses: shaderTransitionUses(shader.id),
  }))
}

/** The layers that this one reads through shader inputs, directly or further on. */
export function inputReach(itemId: string): Set<string> {
  const { itemById } = ItemsStore.getState()
  const shaders = new Map(ShadersStore.getState().shaders.map((shader) => [shader.id, shader]))
  // An input's layer id is stored in the effect's params under the input's name. Effects without a
  // listed shader add nothing, nor do inputs whose param isn't a string.
  const layersReadBy = (id: string) =>
    (itemById.get(id)?.effects ?? []).flatMap(({ effect: { gpuEffectType, params } }) => {
      const inputs = shaders.get(shaderIdOfEffectType(gpuEffectType) ?? '')?.inputs ?? []
      return inputs.map(({ name }) => params[name]).filter((layer) => typeof layer === 'string')
    })
  // The starting item isn't put in here, so it appears in the result only if a chain leads back to
  // it: when a reads b and b reads a, the reach of a is b and a.
  const reached = new Set<string>()
  const open = layersReadBy(itemId)
  for (let id = open.pop(); id !== undefined; id = open.pop()) {
    // Skipping what was reached already ends the walk on cycles; ids without an item are dropped
    // and not followed.
    if (!itemById.has(id) || reached.has(id)) continue
    reached.add(id)
    open.push(...layersReadBy(id))
  }
  return reached
}

/** Each timeline once, as it stands now: the open one, those held on the trail, then the others. */
function everyTimeline(): CompositionSnapshot[] {
  const trail = CompositionNavigationStore.getState()
  // A set keeps the place of the first insertion, so a timeline that is both open and listed among
  // the compositions stays in front and isn't counted twice.
  const ids = new Set([
    trail.activeCompositionId,
    ...heldTimelines(trail).map(({ compositionId }) => compositionId),
    ...CompositionsStore.getState().compositions.map(({ id }) => id),
  ])
  // Ids for which no timeline is found drop out.
  return [...ids].flatMap((id) => currentTimeline(id) ?? [])
}

/**
 * Spreading an empty object leaves the key out altogether, instead of setting it to undefined.
 */
function placeOf(compositionId: string | null): { compositionId?: string } {
  return compositionId === null ? {} : { compositionId }
}
