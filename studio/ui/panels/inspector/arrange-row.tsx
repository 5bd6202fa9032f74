import { Columns3, LayoutGrid, LayoutPanelLeft, PictureInPicture2, Rows3 } from 'lucide'
import { ItemsStore } from '@/document/core/items-store'
import type { ItemType, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { applyBentoLayout } from '@/editing/structure/layouts'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow } from './property-rows'

const PICTURES: ReadonlySet<ItemType> = new Set(['video', 'image', 'composition', 'graphic', 'lottie'])

const LAYOUTS = [
  { preset: 'row', icon: createIcon(Columns3, 'ArrangeRowIcon') },
  { preset: 'column', icon: createIcon(Rows3, 'ArrangeColumnIcon') },
  { preset: 'auto', icon: createIcon(LayoutGrid, 'ArrangeGridIcon') },
  { preset: 'hero', icon: createIcon(PictureInPicture2, 'ArrangeHeroIcon') },
  { preset: 'feature', icon: createIcon(LayoutPanelLeft, 'ArrangeFeatureIcon') },
] as const

type Preset = (typeof LAYOUTS)[number]['preset']

/** Several pictures as tiles that share the canvas. */
export function ArrangeRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const pictures = items.filter(
    ({ type, transformParent }) => PICTURES.has(type) && !transformParent?.parentItemId,
  )
  if (pictures.length < 2) return null
  return (
    <PropertyRow label={translate('editor.inspector.arrange.label')}>
      {LAYOUTS.map(({ preset, icon: Icon }) => {
        const name = translate(`editor.inspector.arrange.${preset}`)
        return (
          <Button
            key={preset}
            variant="secondary"
            size="icon-xs"
            aria-label={name}
            data-tooltip={name}
            onClick={() => arrange(pictures, preset)}
          >
            <Icon />
          </Button>
        )
      })}
    </PropertyRow>
  )
}

/** From the top track down; one that others lie over must be the lowest. */
function arrange(pictures: readonly TimelineItem[], preset: Preset): void {
  const orderOf = new Map(ItemsStore.getState().tracks.map(({ id, order }) => [id, order]))
  const direction = preset === 'hero' ? -1 : 1
  const ids = pictures
    .toSorted(
      (a, b) =>
        direction * ((orderOf.get(a.trackId) ?? 0) - (orderOf.get(b.trackId) ?? 0)) || a.from - b.from,
    )
    .map(({ id }) => id)
  const { width, height } = openTimelineCanvas()
  applyBentoLayout(ids, width, height, { preset })
}
