/*
 * Builds a row with an X and a Y field for each pin corner, editing all the given layers together.
 * The section starts open if one of them already has a corner pin. The button for editing on the
 * preview needs a single item id, so it appears for one layer only.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { TimelineItem } from '@/document/records'
import { PIN_CORNERS } from '@/render/layers/pinned-quad'
import { useTranslate } from '@/ui/kit/use-translate'
import { idsOf } from './clip-ids'
import { EditOnPreview } from './edit-on-preview'
import { PairRow } from './property-fields'
import { PropertySection } from './property-rows'

/** How far each corner of the layers is pulled from where it rests. */
export function CornerPinSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // Both parts are tested below: `only` is undefined for an empty list, and `others` has entries
  // once two layers are selected.
  const [only, ...others] = itemIds
  return (
    <PropertySection
      title={translate('keyframes.groups.cornerPin')}
      defaultOpen={items.some(({ cornerPin }) => cornerPin !== undefined)}
    >
      {only !== undefined && others.length === 0 && (
        <EditOnPreview editing={{ kind: 'cornerPin', itemId: only }} />
      )}
      {PIN_CORNERS.map((corner) => {
        // Property names are composed, so a corner `topLeft` would give `cornerPinTopLeftX` and
        // `cornerPinTopLeftY`. They must match the names the property fields know.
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
