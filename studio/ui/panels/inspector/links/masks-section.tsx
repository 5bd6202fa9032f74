/*
 * Lets the user add, order, switch, tune and remove the masks of one layer. Edits do not change a
 * mask in place: a new array of masks is built, by `masksWith` where a single mask is patched, and
 * stored through `setMasks` or the `SET_MASKS` command of a number row. `CanvasEditingStore` ties
 * the panel to the preview. Adding a mask opens it for editing there, and a point picked there
 * comes back as the subject of `PointFeatherRow`.
 */
import { newId } from '@/base/ids'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import type { Mask, PathVertex, TimelineItem } from '@/document/records'
import { setMasks } from '@/editing/structure/layer-fields'
import { ellipsePath, rectanglePath } from '@/render/shapes/shape-geometry'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button, IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { EditOnPreview } from '../edit-on-preview'
import { PlainNumberRow } from '../plain-number-row'
import { PropertySection, ResetIcon } from '../property-rows'
import { ListEntry, moveListEntry } from '../shape/list-entry'

/**
 * The add button is disabled from this count on, so the sixteenth mask is the last that the menu
 * adds.
 */
const MOST_MASKS = 16
const LONGEST_FEATHER = 500
const MODES = ['add', 'subtract', 'intersect', 'lighten', 'darken', 'difference', 'none'] as const
const OUTLINES = ['rectangle', 'ellipse'] as const
/** New masks leave a margin of the layer, so that they can be seen. */
const MARGIN = 0.1

/** The paths that cut a layer, in the order in which they do. */
export function MasksSection({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const masks = item.masks ?? []
  const add = (outline: (typeof OUTLINES)[number]) => {
    const mask: Mask = { id: newId(), mode: 'add', path: newPath(outline) }
    // Editing starts only once `setMasks` has reported success; otherwise the preview would be
    // told to edit a mask id that the layer does not hold.
    if (!setMasks(item.id, [...masks, mask])) return
    CanvasEditingStore.getState().startEditing({ kind: 'mask', itemId: item.id, maskId: mask.id })
  }
  return (
    <PropertySection title={translate('editor.masksSection.title')} defaultOpen={masks.length > 0}>
      {masks.map((mask, at) => (
        <MaskEntry key={mask.id} item={item} mask={mask} at={at} />
      ))}
      <ButtonMenu
        button={
          <Button variant="secondary" size="xs" disabled={masks.length >= MOST_MASKS}>
            {translate('editor.masksSection.add')}
          </Button>
        }
        align="start"
      >
        {OUTLINES.map((outline) => (
          <DropdownMenuItem key={outline} onSelect={() => add(outline)}>
            {translate(`editor.shapeOperators.${outline}`)}
          </DropdownMenuItem>
        ))}
      </ButtonMenu>
    </PropertySection>
  )
}

interface MaskProps {
  item: TimelineItem
  mask: Mask
}

/**
 * `at` is the place in `item.masks`. Moving and removing go by that place, while patches go by the
 * mask's id.
 */
function MaskEntry({ item, mask, at }: MaskProps & { at: number }) {
  const translate = useTranslate()
  const textOf = (key: TextIn<'editor.masksSection'>, values?: Record<string, number>) =>
    translate(`editor.masksSection.${key}`, values)
  const masks = item.masks ?? []
  const change = (patch: Partial<Mask>) => setMasks(item.id, masksWith(item, mask.id, patch))
  // `standard` is shown while the mask lacks the field and is not stored until the user commits a
  // value. `patchOf` builds on the item that the row hands over rather than on the rendered one,
  // so the other masks are taken as they are at that time.
  const numberRow = (field: 'feather' | 'opacity' | 'expansion', standard: number, format: object) => (
    <PlainNumberRow
      items={[item]}
      label={textOf(field)}
      command="SET_MASKS"
      {...format}
      read={() => mask[field] ?? standard}
      patchOf={(current, value) => ({ masks: masksWith(current, mask.id, { [field]: value }) })}
    />
  )
  // Absent flags have a meaning: no `enabled` counts as on, no `inverted` as not inverted. A mask
  // without a name is called by its place, so its number changes when it is moved.
  return (
    <ListEntry
      name={mask.name || textOf('name', { number: at + 1 })}
      enabled={mask.enabled !== false}
      index={at}
      count={masks.length}
      onMove={(step) => setMasks(item.id, moveListEntry(masks, at, step))}
      onRemove={() => setMasks(item.id, masks.toSpliced(at, 1))}
      onToggle={(enabled) => change({ enabled })}
    >
      <EditOnPreview editing={{ kind: 'mask', itemId: item.id, maskId: mask.id }} />
      <ChoiceRow
        label={textOf('mode')}
        value={mask.mode}
        options={MODES.map((value) => [value, textOf(`modes.${value}`)])}
        onChange={(mode) => change({ mode })}
      />
      {numberRow('feather', 0, { min: 0, max: LONGEST_FEATHER, unit: 'px' })}
      <PointFeatherRow item={item} mask={mask} />
      {numberRow('opacity', 100, { min: 0, max: 100, unit: '%' })}
      {numberRow('expansion', 0, { min: -500, max: 500, unit: 'px' })}
      <SwitchRow
        label={textOf('inverted')}
        checked={mask.inverted === true}
        onChange={(inverted) => change({ inverted })}
      />
    </ListEntry>
  )
}

/** Of the one point that is picked on the preview. */
function PointFeatherRow({ item, mask }: MaskProps) {
  const translate = useTranslate()
  // Gives -1 unless this very mask is being edited with exactly one point selected. No array has
  // an entry at -1, so the lookup below finds nothing and the row disappears, as it also does when
  // the index lies past the end of the path.
  const picked = useStore(CanvasEditingStore, ({ editing, selectedVertexIndices }) => {
    const isOpen = editing?.kind === 'mask' && editing.itemId === item.id && editing.maskId === mask.id
    return isOpen && selectedVertexIndices.size === 1 ? [...selectedVertexIndices][0]! : -1
  })
  const point = mask.path[picked]
  if (!point) return null
  const index = picked + 1
  const inherited = mask.feather ?? 0
  // Passing `undefined` drops the point's own `feather` field, so that the point falls back to the
  // mask's. With a mask feather of 20, a point without its own reads 20; entering 5 stores 5 on
  // the point, and the reset brings back 20.
  const masksWithFeather = (current: TimelineItem, feather: number | undefined) => {
    // The path comes from the item passed in, so a newer path is not overwritten by the rendered
    // one. It must still have a point at `picked`, since the next line takes that point apart.
    const path = current.masks?.find(({ id }) => id === mask.id)?.path ?? mask.path
    const { feather: _own, ...plain } = path[picked]!
    return masksWith(current, mask.id, {
      path: path.with(picked, feather === undefined ? plain : { ...plain, feather }),
    })
  }
  return (
    <PlainNumberRow
      items={[item]}
      label={translate('editor.masksSection.pointFeather', { index })}
      tooltip={translate('editor.masksSection.pointFeatherTooltip', { index })}
      command="SET_MASKS"
      unit="px"
      min={0}
      max={LONGEST_FEATHER}
      headerAction={
        <IconButton
          label={translate('editor.masksSection.pointFeatherReset')}
          icon={ResetIcon}
          disabled={point.feather === undefined}
          onClick={() => setMasks(item.id, masksWithFeather(item, undefined))}
        />
      }
      read={() => point.feather ?? inherited}
      patchOf={(current, value) => ({ masks: masksWithFeather(current, value) })}
    />
  )
}

/**
 * Keeps the order, and the other masks stay the same objects. An unknown id changes nothing, and a
 * layer without masks gives an empty array.
 */
function masksWith({ masks = [] }: TimelineItem, maskId: string, patch: Partial<Mask>): Mask[] {
  return masks.map((mask) => (mask.id === maskId ? { ...mask, ...patch } : mask))
}

/**
 * The outline is made 1 - 2 * 0.1 = 0.8 wide and high and then shifted by 0.1, so a coordinate of
 * 0 becomes 0.1 and one of 0.8 becomes 0.9. Only positions are shifted; the other vertex fields
 * pass through unchanged.
 */
function newPath(outline: (typeof OUTLINES)[number]): PathVertex[] {
  const size = { width: 1 - 2 * MARGIN, height: 1 - 2 * MARGIN }
  const isRound = outline === 'ellipse'
  const { vertices } = isRound ? ellipsePath(size) : rectanglePath(size, [0, 0, 0, 0])
  return vertices.map(({ position: [x, y], ...handles }) => ({
    ...handles,
    position: [x + MARGIN, y + MARGIN],
    tangentMode: isRound ? 'smooth' : 'corner',
  }))
}
