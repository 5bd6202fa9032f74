import { Columns3, LayoutGrid, LayoutPanelLeft, PictureInPicture2, Rows3 } from 'lucide'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { createIcon } from '@/ui/kit/icon'

/** How several pictures share the canvas. */
export const ARRANGEMENTS = [
  { preset: 'row', icon: createIcon(Columns3, 'ArrangeRowIcon') },
  { preset: 'column', icon: createIcon(Rows3, 'ArrangeColumnIcon') },
  { preset: 'auto', icon: createIcon(LayoutGrid, 'ArrangeGridIcon') },
  { preset: 'hero', icon: createIcon(PictureInPicture2, 'ArrangeHeroIcon') },
  { preset: 'feature', icon: createIcon(LayoutPanelLeft, 'ArrangeFeatureIcon') },
] as const

export type Arrangement = (typeof ARRANGEMENTS)[number]['preset']

/** From the top track down, then by time; one that others lie over comes first from the lowest track. */
export function inArrangement(pictures: readonly TimelineItem[], preset: Arrangement): string[] {
  const orderOf = new Map(ItemsStore.getState().tracks.map(({ id, order }) => [id, order]))
  const direction = preset === 'hero' ? -1 : 1
  return pictures
    .toSorted(
      (a, b) =>
        direction * ((orderOf.get(a.trackId) ?? 0) - (orderOf.get(b.trackId) ?? 0)) || a.from - b.from,
    )
    .map(({ id }) => id)
}
