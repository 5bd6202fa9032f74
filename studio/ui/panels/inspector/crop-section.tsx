/*
 * Gives a number row to each crop edge and to the softness, editing that property on all the given
 * clips, and starts open when one of them already has a crop.
 */
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { idsOf } from './clip-ids'
import { NumberRow } from './property-fields'
import { PropertySection } from './property-rows'

/**
 * Each entry is at once the property name, the React key and the end of the label's translation
 * key, so a new one needs a text too.
 */
const EDGES = ['cropLeft', 'cropRight', 'cropTop', 'cropBottom', 'cropSoftness'] as const

export function CropSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  return (
    <PropertySection
      title={translate('keyframes.groups.crop')}
      defaultOpen={items.some(({ crop }) => crop !== undefined)}
    >
      {EDGES.map((property) => (
        <NumberRow
          key={property}
          itemIds={itemIds}
          property={property}
          label={translate(`editor.inspector.${property}`)}
        />
      ))}
    </PropertySection>
  )
}
