/*
 * Shows one section, closed by default, for the selected shapes: catalogue rows for the covered
 * part of the path, a choice of trim mode, then catalogue rows for the taper. Edits go to all the
 * given shapes by their ids.
 */
import type { ShapeItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow } from '../choice-rows'
import { idsOf } from '../clip-ids'
import { mixedPropertyValue } from '../mixed-value'
import { commitPatch } from '../property-edits'
import { PropertySection } from '../property-rows'

const TRIM = ['trimPathStart', 'trimPathEnd', 'trimPathOffset']
const TAPER = ['taperStartLength', 'taperStartWidth', 'taperEndLength', 'taperEndWidth']

/** How much of its path a line covers, and how it thins out. */
export function TrimSection({ shapes }: { shapes: readonly ShapeItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(shapes)
  // A shape without a stored mode counts as 'together', and picking 'together' writes undefined,
  // so this row never stores the default: a shape set to 'individually' and back ends with no mode
  // of its own.
  return (
    <PropertySection title={translate('editor.shapeOperators.trimAndTaper')} defaultOpen={false}>
      <CatalogueRows itemIds={itemIds} properties={TRIM} />
      <ChoiceRow
        label={translate('editor.shapeOperators.trimPaths')}
        value={mixedPropertyValue<string>(shapes, (shape) => shape.trimPathMode, 'together')}
        options={[
          ['together', translate('editor.shapeOperators.trimTogether')],
          ['individually', translate('editor.shapeOperators.trimIndividually')],
        ]}
        onChange={(mode) =>
          commitPatch(
            itemIds,
            () => ({ trimPathMode: mode === 'individually' ? mode : undefined }),
            'SET_SHAPE_PROPERTY',
          )
        }
      />
      <CatalogueRows itemIds={itemIds} properties={TAPER} />
    </PropertySection>
  )
}
