import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { PairRow } from './property-fields'
import { PropertySection } from './property-rows'

const CORNERS = ['topLeft', 'topRight', 'bottomRight', 'bottomLeft'] as const

/** How far each corner of the layers is pulled from where it rests. */
export function CornerPinSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = items.map(({ id }) => id)
  return (
    <PropertySection
      title={translate('keyframes.groups.cornerPin')}
      defaultOpen={items.some(({ cornerPin }) => cornerPin !== undefined)}
    >
      {CORNERS.map((corner) => {
        const key = `cornerPin${capitalized(corner)}`
        return (
          <PairRow
            key={corner}
            itemIds={itemIds}
            label={translate(`editor.cornerPin.${corner}`)}
            properties={[`${key}X`, `${key}Y`]}
            marks={['X', 'Y']}
          />
        )
      })}
    </PropertySection>
  )
}
