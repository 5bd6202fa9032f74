import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { NumberRow } from './property-fields'

interface CatalogueRowsProps {
  itemIds: readonly string[]
  properties: readonly string[]
  /** Texts of their own, before the names of the properties. */
  texts?: string
}

/** Numbers as the catalogue of properties describes them. */
export function CatalogueRows({ itemIds, properties, texts }: CatalogueRowsProps) {
  const translate = useTranslate()
  return properties.map((property) => (
    <NumberRow
      key={property}
      itemIds={itemIds}
      property={property}
      label={texts ? translate(`${texts}.${property}`) : keyframePropertyLabel(property)}
    />
  ))
}
