/*
 * Reads and writes the parameters of one effect on a clip, whether or not the clip has that effect
 * yet. useGradeEffect hands out the stored effect or a draft with default values, and the
 * functions for previews, commits and numbers take that record. A stored effect is previewed
 * property by property, a draft by overriding the clip's whole effect list. Commits and
 * replacements add the draft first, in the same history group as the values.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { useMemo, useState } from 'react'
import { newId } from '@/base/ids'
import { HistoryStore } from '@/document/core/history'
import { updateEffect, updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import type { EffectEntry, EffectValues, TimelineItem } from '@/document/records'
import { completeEffectParams, gpuEffectDefaults } from '@/document/values/effect-params'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { liveValueOf, useLiveValues } from '../inspector/live-values'
import { cancelPreview, commitProperties, previewProperties } from '../inspector/property-edits'

/** One effect of a clip's grade. A draft becomes part of the clip with its first change. */
export interface GradeEffect {
  itemId: string
  entry: EffectEntry
  isDraft: boolean
}

export function useGradeEffect({ id: itemId, effects }: TimelineItem, type: string): GradeEffect {
  // The id is made once per mounted component, so the draft keeps it from render to render. Once
  // the draft is added, the stored effect carries the same id, and property keys built from it
  // still fit.
  const [draftId] = useState(newId)
  const stored = effects?.find(({ effect }) => effect.gpuEffectType === type)
  return useMemo(() => {
    const draft = {
      id: draftId,
      effect: { type: 'gpu-effect' as const, gpuEffectType: type, params: gpuEffectDefaults(type) },
    }
    return { itemId, entry: stored ?? draft, isDraft: !stored }
  }, [itemId, stored, draftId, type])
}

/** A number at the playhead, also while it is dragged. */
export function useGradeNumber({ itemId, entry }: GradeEffect, param: string): number {
  const itemIds = useMemo(() => [itemId], [itemId])
  const [live] = useLiveValues(itemIds, propertyOf(entry, param))
  return Number(live ?? storedValue(entry, param))
}

/** That number now, for code that draws nothing. */
export function readGradeNumber({ itemId, entry }: GradeEffect, param: string): number {
  return Number(liveValueOf(itemId, propertyOf(entry, param)) ?? storedValue(entry, param))
}

/** Shows the values in the picture; a commit or a cancel follows. */
export function previewGrade(grade: GradeEffect, values: EffectValues): void {
  const { itemId, entry, isDraft } = grade
  if (!isDraft) {
    previewProperties([itemId], () => propertiesOf(entry, values))
    return
  }
  // The clip holds no effect with the draft's id yet, so there is no property to preview. The
  // draft is put behind the clip's present effects in an override instead, and the items store
  // stays untouched.
  const effects = ItemsStore.getState().itemById.get(itemId)?.effects ?? []
  const shown = { ...entry, effect: withParams(entry, values) }
  PreviewOverrideStore.getState().setPropertiesPreviewNew({ [itemId]: { effects: [...effects, shown] } })
}

export function cancelGradePreview({ itemId }: GradeEffect): void {
  cancelPreview([itemId])
}

/** One undo step; numbers that have keys are keyed at the playhead. */
export function commitGrade(grade: GradeEffect, values: EffectValues): void {
  const { itemId, entry } = grade
  HistoryStore.getState().group({ type: 'SET_PROPERTY' }, () => {
    // The effect must be on the clip before its properties are committed, because their keys name
    // the effect by its id.
    addDraft(grade)
    commitProperties([itemId], () => propertiesOf(entry, values))
  })
}

/** The whole effect anew, without its keys. */
export function replaceGrade(grade: GradeEffect, values: EffectValues): void {
  const { itemId, entry } = grade
  const { gpuEffectType: type } = entry.effect
  // Parameters that the caller leaves out go back to their defaults, whereas commitGrade leaves
  // them alone.
  const params = { ...gpuEffectDefaults(type), ...values }
  HistoryStore.getState().group({ type: 'UPDATE_EFFECT' }, () => {
    addDraft(grade)
    updateEffect(itemId, entry.id, { effect: { ...entry.effect, params } })
    // Runs over the defaults too, not just over the given values, so that no parameter keeps keys
    // from before the replacement.
    for (const param of Object.keys(params)) {
      removeKeyframesForProperty(itemId, propertyOf(entry, param))
    }
  })
}

function addDraft({ itemId, entry, isDraft }: GradeEffect): void {
  if (!isDraft) return
  const effects = ItemsStore.getState().itemById.get(itemId)?.effects ?? []
  updateItem(itemId, { effects: [...effects, entry] })
}

function propertiesOf(entry: EffectEntry, values: EffectValues) {
  return Object.fromEntries(Object.entries(values).map(([param, value]) => [propertyOf(entry, param), value]))
}

function propertyOf({ id, effect }: EffectEntry, param: string): string {
  return effectPropertyKey(effect.gpuEffectType, id, param)
}

function storedValue({ effect }: EffectEntry, param: string) {
  // Fills in parameters that the stored effect lacks, so an effect saved with few values still
  // yields a number for the others.
  return completeEffectParams(effect.gpuEffectType, effect.params)[param]
}

function withParams({ effect }: EffectEntry, values: EffectValues): EffectEntry['effect'] {
  return { ...effect, params: { ...effect.params, ...values } }
}
