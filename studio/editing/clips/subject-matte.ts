import { noteFeatureUse } from '@/base/telemetry'
import { newReason, TextError } from '@/base/text-error'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { refusesEdit } from '@/document/core/open-timeline'
import type { Occlusion, SubjectMatte, TimelineItem } from '@/document/records'
import { idsOf } from './item-ids'

/** Why a clip cannot carry a subject matte, to be read after its name. */
export function subjectMatteRefusal(item: TimelineItem): string | undefined {
  if (item.type !== 'video') return 'is not a video clip, so it has no subject to find'
  return item.mediaId ? undefined : 'has no media to find a subject in'
}

/** On the clips that can carry one. Without a matte, the occlusions that used these clips end too. */
export function setSubjectMatte(itemIds: readonly string[], matte?: SubjectMatte): void {
  const { items, itemById, _updateItems } = ItemsStore.getState()
  const clips = itemIds.flatMap((id) => itemById.get(id) ?? []).filter((item) => !subjectMatteRefusal(item))
  const ids = new Set(idsOf(clips))
  if (clips.length === 0 || refusesEdit([...ids])) return
  if (matte?.cutOut) noteFeatureUse('cut-out')
  runHistoryCommand(
    'SET_SUBJECT_MATTE',
    () => {
      const occluded = matte ? [] : items.filter((item) => ids.has(item.occlusion?.sourceId ?? ''))
      _updateItems([
        ...clips.map((clip) => [clip.id, { subjectMatte: matte }] as const),
        ...occluded.map((layer) => [layer.id, { occlusion: undefined }] as const),
      ])
    },
    { itemIds: [...ids], matte: matte?.kind ?? null },
  )
}

/** Brings back what was cut away around the subjects of these clips. */
export function showWholeShot(itemIds: readonly string[]): void {
  HistoryStore.getState().group({ type: 'SET_SUBJECT_MATTE', payload: { itemIds } }, () => {
    for (const id of itemIds) {
      const { cutOut, ...subject } = ItemsStore.getState().itemById.get(id)?.subjectMatte ?? {}
      if (cutOut && 'kind' in subject) setSubjectMatte([id], subject)
    }
  })
}

/** Takes the object of the matte out of the shot, or brings it back. Throws a `TextError`. */
export function eraseObject(itemId: string, erase: boolean, matte?: SubjectMatte): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  if (!item || subjectMatteRefusal(item)) throw new Error('The clip has no media to erase from')
  const current = matte ?? item.subjectMatte
  if (!current) throw new TextError(newReason('errors.eraseFirst'))
  if (refusesEdit([itemId])) return
  const { cutOut, erase: _, ...subject } = current
  const subjectMatte = erase ? { ...subject, erase: true } : { ...subject, ...(cutOut && { cutOut }) }
  runHistoryCommand(
    erase ? 'ERASE_OBJECT' : 'RESTORE_OBJECT',
    () => ItemsStore.getState()._updateItem(itemId, { subjectMatte }),
    { itemId },
  )
}

/** Puts layers in front of, behind or around a clip's subject; without an occlusion they stand free again. */
export function setLayerOcclusion(itemIds: readonly string[], occlusion?: Occlusion): void {
  if (itemIds.length === 0 || refusesEdit(itemIds)) return
  runHistoryCommand(
    'SET_LAYER_OCCLUSION',
    () => ItemsStore.getState()._updateItems(itemIds.map((id) => [id, { occlusion }])),
    { itemIds, mode: occlusion?.mode ?? null },
  )
}
