/*
 * Watches the navigation store while mounted and warns once for each new list of outdated clips.
 * The text follows the first listed clip that still exists, but the action fits the whole list.
 */
import { useEffect } from 'react'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { fitCompoundClips } from '@/editing/structure/compound-fit'

/** Tells a person who comes back from a compound clip that it no longer ends with its contents. */
export function useCompoundClipNotices(): void {
  useEffect(
    () =>
      CompositionNavigationStore.subscribe(({ outdatedClipIds }, before) => {
        if (outdatedClipIds !== before.outdatedClipIds) tellOf(outdatedClipIds)
      }),
    [],
  )
}

function tellOf(clipIds: readonly string[]): void {
  const { itemById } = ItemsStore.getState()
  const clips = clipIds.flatMap((id) => itemById.get(id) ?? [])
  const [clip] = clips
  if (!clip) return
  // A source of 120 with an end at 90 is cut off; with both at 90, or neither known, the clip
  // counts as running over.
  const isCutOff = (clip.sourceDuration ?? 0) > (clip.sourceEnd ?? 0)
  const text = isCutOff ? 'timeline.compoundLength.cutOff' : 'timeline.compoundLength.over'
  notices.warning(translate(text, { name: clip.label }), {
    action: { label: translate('timeline.compoundLength.fit'), onClick: () => fitCompoundClips(clipIds) },
  })
}
