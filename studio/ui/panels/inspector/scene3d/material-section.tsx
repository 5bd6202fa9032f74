/*
 * Lets the person set how the selected 3D items cast and take shadows, whether they take lights,
 * and the numbers of the material group. The selection is turned into ids once, and each row gets
 * those ids with the name of its property, so the section holds no values of its own.
 */
import { SHADOW_MODES } from '@quobrix/agent-core/catalogue/discrete-properties'
import { keysOfGroup } from '@quobrix/agent-core/catalogue/properties'
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { CatalogueRows } from '../catalogue-rows'
import { idsOf } from '../clip-ids'
import { PropertySection } from '../property-rows'
import { SteppedChoiceRow, SteppedSwitchRow } from '../stepped-rows'

/**
 * Read once when the module loads, since the group does not depend on the selection.
 */
const NUMBERS = keysOfGroup('material')

/** How 3D layers take light. */
export function MaterialSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // The section starts open as soon as one selected item has a material record.
  return (
    <PropertySection
      title={translate('keyframes.groups.material')}
      defaultOpen={items.some(({ material }) => material !== undefined)}
    >
      {['castsShadows', 'acceptsShadows'].map((property) => (
        <SteppedChoiceRow
          key={property}
          itemIds={itemIds}
          property={property}
          label={keyframePropertyLabel(property)}
          fallback="on"
          options={SHADOW_MODES.map((value) => [value, translate(`scene3d.material.shadows.${value}`)])}
        />
      ))}
      <SteppedSwitchRow
        itemIds={itemIds}
        property="acceptsLights"
        label={keyframePropertyLabel('acceptsLights')}
      />
      <CatalogueRows itemIds={itemIds} properties={NUMBERS} />
    </PropertySection>
  )
}
