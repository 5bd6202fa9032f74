/*
 * Edits the extrusion of text and shape layers: whether there is one, its bevel, its depths and
 * its colours. The first layer decides whether the group is checked, but the changes go to all
 * layers given. The live bevel style decides which depth rows show and whether segments can be
 * set. Below the settings, each layer lists the notices that its solid has raised.
 */
import { BEVEL_STYLES } from '@quobrix/agent-core/catalogue/discrete-properties'
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { useSyncExternalStore } from 'react'
import type { TextIn } from '@/base/translate'
import type { ShapeItem, TextItem } from '@/document/records'
import { setGeometry } from '@/scene3d/commands/solids'
import { solidNoticesOf, subscribeSolidNotices } from '@/scene3d/extrusion/solid-notices'
import { useTranslate } from '@/ui/kit/use-translate'
import { CatalogueRows } from '../catalogue-rows'
import { idsOf } from '../clip-ids'
import { useLiveValues } from '../live-values'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { ColorRow } from '../property-fields'
import { PropertySection } from '../property-rows'
import { SettingGroup } from '../setting-group'
import { SteppedChoiceRow } from '../stepped-rows'

type Extrudable = TextItem | ShapeItem

/** px. */
const NEW_DEPTH = 100
/**
 * Each name serves three times: as the field of the extrusion, as the end of the property key and
 * as the key of the label.
 */
const COLORS = ['sideColor', 'bevelColor', 'backColor'] as const

export function ExtrusionSection({ items }: { items: readonly Extrudable[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // The list must not be empty, since taking a field of a missing first layer would throw.
  const [{ extrusion }] = items as readonly [Extrudable]
  // A live value that is undefined counts as no bevel, like the fallback of the choice row.
  const [bevelStyle = 'none'] = useLiveValues(itemIds, 'bevelStyle')
  const textOf = (key: TextIn<'scene3d.geometry'>) => translate(`scene3d.geometry.${key}`)
  // Any bevel brings the two bevel depths, but segments show only for convex and concave ones.
  // They are rounded before they are stored, so 3.6 becomes 4.
  const hasBevel = bevelStyle !== 'none'
  // `defaultOpen` counts only when the section mounts and no choice is kept for its title.
  // Switching the group on gives the layers a depth of 100, and switching it off sends null.
  return (
    <PropertySection title={translate('keyframes.groups.geometry')} defaultOpen={extrusion !== undefined}>
      <SettingGroup
        name={translate('scene3d.create.extrude')}
        tooltip={translate('scene3d.create.extrudeHint')}
        checked={extrusion !== undefined}
        onToggle={(isOn) => setGeometry(itemIds, { extrusion: isOn ? { depth: NEW_DEPTH } : null })}
      >
        <SteppedChoiceRow
          itemIds={itemIds}
          property="bevelStyle"
          label={textOf('bevelStyle')}
          fallback="none"
          options={BEVEL_STYLES.map((value) => [value, textOf(`bevelStyles.${value}`)])}
        />
        <CatalogueRows
          itemIds={itemIds}
          properties={['extrusionDepth', ...(hasBevel ? ['extrusionBevelDepth', 'holeBevelDepth'] : [])]}
          texts="scene3d.geometry"
        />
        {(bevelStyle === 'convex' || bevelStyle === 'concave') && (
          <PlainNumberRow
            items={items}
            label={textOf('bevelSegments')}
            min={1}
            max={8}
            command="SET_GEOMETRY"
            read={(item) => item.extrusion?.bevelSegments ?? 1}
            patchOf={(item, segments) => ({
              extrusion: { depth: 0, ...item.extrusion, bevelSegments: Math.round(segments) },
            })}
          />
        )}
        {COLORS.map((field) => (
          <ExtrusionColorRow key={field} items={items} itemIds={itemIds} field={field} />
        ))}
        {items.map(({ id }) => (
          <ExtrusionNotices key={id} itemId={id} />
        ))}
      </SettingGroup>
    </PropertySection>
  )
}

interface ExtrusionColorRowProps {
  items: readonly Extrudable[]
  itemIds: readonly string[]
  field: (typeof COLORS)[number]
}

/** Unset, it is the layer's own colour. */
function ExtrusionColorRow({ items, itemIds, field }: ExtrusionColorRowProps) {
  const translate = useTranslate()
  // `sideColor` becomes `extrusionSideColor`, the key under which the row finds the value.
  const property = `extrusion${capitalized(field)}`
  // Stores a colour instead of removing the field: the layer's `color`, else its `fillColor`, else
  // white. The 0 for the depth comes before the spread, so a stored depth wins and only a layer
  // without one gets 0.
  const reset = () =>
    commitPatch(
      itemIds,
      ({ extrusion, color, fillColor }) => ({
        extrusion: { depth: 0, ...extrusion, [field]: color ?? fillColor ?? '#ffffff' },
      }),
      'SET_GEOMETRY',
    )
  // One layer with a colour of its own is enough to offer the reset, which then goes to all of
  // them.
  return (
    <ColorRow
      itemIds={itemIds}
      property={property}
      label={translate(`scene3d.geometry.${field}`)}
      onReset={items.some(({ extrusion }) => extrusion?.[field]) ? reset : undefined}
    />
  )
}

function ExtrusionNotices({ itemId }: { itemId: string }) {
  const translate = useTranslate()
  // React compares the snapshots by identity, so `solidNoticesOf` has to return the same list
  // until something changes, or the component would render without end.
  const notices = useSyncExternalStore(subscribeSolidNotices, () => solidNoticesOf(itemId))
  // The code is the React key, so it has to be unique among the notices of one layer.
  return notices.map(({ code, characters = '' }) => (
    <p key={code} className="quobrix-effects-empty" role="status">
      {translate(`scene3d.geometry.notices.${code}`, { characters })}
    </p>
  ))
}
