/*
 * Turns an entry of the shader library into part of the project: an effect on clips, an adjustment
 * layer, a layer that draws by itself, or a transition at cuts. Each command runs in one history
 * group, so a new project copy of the shader and its first use are undone together. The copy is
 * looked up in ShadersStore before one is made, and the timeline refers to it by its project id,
 * not by the id in the library.
 */
import { newId } from '@/base/ids'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { defaultLayerDurationFrames } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CustomShaderDefinition, EffectValues } from '@/document/records'
import { effectTypeOfShader } from '@/document/values/custom-shader'
import type { TransitionPlacement } from '@/editing/records'
import type { LibraryShader } from '@/gpu/records'
import {
  addShaderLayer,
  applyShader,
  registerShader,
  setTransitionShader,
} from '@/gpu/shaders/shader-commands'
import { findLibraryCopy, shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import { addLayer, templateCanvas } from '@/ui/shell/editor/add-layer'

/** Onto these clips, or as a layer that changes all below it. False when no clip can take it. */
export function applyLibraryShader(entry: LibraryShader, target: readonly string[] | 'layer'): boolean {
  const { itemById } = ItemsStore.getState()
  // Audio clips and ids that are not in the store drop out: ['a', 'sound'] becomes ['a'], while
  // ['sound'] becomes an empty list and is refused.
  const itemIds = target === 'layer' ? [] : target.filter((id) => canTakeShader(itemById.get(id)))
  // This has to come before the group, because projectCopyId registers the shader, which would
  // then stay in the project with nothing using it.
  if (target !== 'layer' && itemIds.length === 0) return false
  HistoryStore.getState().group({ type: 'APPLY_LIBRARY_SHADER' }, () => {
    const shaderId = projectCopyId(entry)
    const params = previewValues(entry)
    if (target !== 'layer') applyShader(itemIds, shaderId, params)
    else {
      // The layer does not exist yet and has no id for applyShader, so the effect is handed over
      // with it.
      const effect = { type: 'gpu-effect', gpuEffectType: effectTypeOfShader(shaderId), params } as const
      addLayer({ itemType: 'adjustment', label: entry.name, effects: [{ id: newId(), effect }] })
    }
  })
  return true
}

/** A layer over the whole canvas for a shader that draws by itself. */
export function addLibraryShaderLayer(entry: LibraryShader): void {
  const { fps } = useTimelineStore.getState()
  HistoryStore.getState().group({ type: 'ADD_LIBRARY_SHADER_LAYER' }, () => {
    const { item } = addShaderLayer({
      shaderId: projectCopyId(entry),
      canvas: { ...templateCanvas({ itemType: 'shape' }), fps },
      params: previewValues(entry),
      at: PlaybackStore.getState().currentFrame,
      durationInFrames: defaultLayerDurationFrames(fps),
      name: entry.name,
    })
    SelectionStore.getState().selectItems([item.id])
  })
}

/** Answers the ids of the transitions. Where no cut can have it, the project gets no shader either. */
export function setLibraryTransition(entry: LibraryShader, places: readonly TransitionPlacement[]): string[] {
  const known = findLibraryCopy(ShadersStore.getState().shaders, entry)
  // A new copy is built but not registered yet: the cuts need its id before it is known whether
  // one of them takes it.
  const shader = known ?? newCopyOf(entry)
  const payload = { shaderId: shader.id, library: entry.id }
  return HistoryStore.getState().group({ type: 'SET_LIBRARY_TRANSITION', payload }, () => {
    const ids = drawCuts(places, shader.id, previewValues(entry))
    // Registered only once a cut has taken it. A known copy is in the store already and must not
    // be added a second time.
    if (ids.length > 0 && !known) registerShader(shader)
    return ids
  })
}

/** In one step. Answers the ids of the transitions that the shader draws now. */
export function drawCuts(
  places: readonly TransitionPlacement[],
  shaderId: string,
  values: EffectValues,
): string[] {
  // The suggested length becomes the actual one, and other fields of the placement are not passed
  // on.
  const draw = ({ suggestedDurationInFrames: durationInFrames, ...cut }: TransitionPlacement) => {
    const { leftClipId, rightClipId, alignment } = cut
    const place = { leftClipId, rightClipId, alignment, durationInFrames }
    // A cut that gives no answer counts as an empty list, which flatMap drops, so the result holds
    // only the transitions that were made.
    return setTransitionShader(place, shaderId, values) ?? []
  }
  // When setLibraryTransition calls this, the group lies inside its own, and one undo still takes
  // back both.
  return HistoryStore.getState().group({ type: 'SET_TRANSITION_SHADER', payload: { shaderId } }, () =>
    places.flatMap(draw),
  )
}

/**
 * Refuses an id that led to no item as well as audio. The library's drag uses the same test for
 * the clip under the pointer.
 */
export function canTakeShader(item: { type: string } | undefined): boolean {
  return item !== undefined && item.type !== 'audio'
}

/** The project keeps one copy of each, however often it is used. */
function projectCopyId(entry: LibraryShader): string {
  const known = findLibraryCopy(ShadersStore.getState().shaders, entry)
  if (known) return known.id
  const shader = newCopyOf(entry)
  registerShader(shader)
  return shader.id
}

function newCopyOf(entry: LibraryShader): CustomShaderDefinition {
  return shaderFromLibraryEntry(entry, newId())
}

function previewValues({ preview }: LibraryShader): EffectValues {
  // Cloned so that a later change to the values in the project cannot reach the library entry,
  // which serves each further use.
  return structuredClone(preview) as EffectValues
}
