import { translateOr } from '@/base/translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { NumberRow } from './property-fields'

interface CatalogueRowsProps {
  itemIds: readonly string[]
  properties: readonly string[]
  /** Texts of their own, before the names of the properties. */
  texts?: 'scene3d.light' | 'scene3d.geometry'
}

/** Numbers as the catalogue of properties describes them. */
export function CatalogueRows({ itemIds, properties, texts }: CatalogueRowsProps) {
  return properties.map((property) => (
    <NumberRow
      key={property}
      itemIds={itemIds}
      property={property}
      label={texts ? translateOr(`${texts}.${property}`, property) : keyframePropertyLabel(property)}
    />
  ))
}
