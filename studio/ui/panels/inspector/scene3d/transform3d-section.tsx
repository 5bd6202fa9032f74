/*
 * Lists the rows that place and turn the selected items in space. Depth, tilt and orientation are
 * there for any selection, while the other rows depend on what all the items have in common.
 */
import { is3DByType } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { idsOf } from '../clip-ids'
import { PropertySection } from '../property-rows'

/** Layers have these among their other placement rows. */
const PLACE = ['x', 'y']
const DEEP = ['z', 'rotationX', 'rotationY']
const BODY = ['width', 'height', 'depth', 'opacity']
const TURNS = ['orientationX', 'orientationY', 'orientationZ']

export function Transform3DSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // An empty list passes too, so no items would bring up all the optional rows. A model beside a
  // camera gets neither anchorZ nor the body rows, because each test has to hold for the whole
  // selection.
  const every = (is: (item: TimelineItem) => boolean) => items.every(is)
  const properties = [
    ...(every(is3DByType) ? PLACE : []),
    ...DEEP,
    ...(every(is3DByType) ? ['rotation'] : []),
    ...TURNS,
    ...(every(({ type }) => type !== 'camera' && type !== 'light') ? ['anchorZ'] : []),
    ...(every(({ type }) => type === 'model') ? BODY : []),
  ]
  return (
    <PropertySection title={translate('editor.transform3dSection.title')}>
      <CatalogueRows itemIds={itemIds} properties={properties} />
    </PropertySection>
  )
}
