/*
 * Sets the curve that a single text runs along and looks after the box that goes with it. A preset
 * may place the text in another box, so the straight one is remembered and given back when the
 * path is removed. Choosing a shape ends any editing on the canvas and commits what `pathPatch`
 * works out; the other rows change single fields of the path that is there. The bend is previewed
 * while the slider moves and stored when it is let go.
 */
import { useStore } from '@/base/use-store'
import type { ItemTransform, TextItem, TextPath } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import {
  pathVerticesInBox,
  placePathOnCanvas,
  presetPathGeometry,
  setTextPath,
} from '@/text/layout/text-path'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { LookSliderRow } from '../captions/look-rows'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { commitPatch } from '../inspector/property-edits'
import { NumberRow } from '../inspector/property-fields'
import { PropertySection } from '../inspector/property-rows'

const SHAPES = ['none', 'arc', 'circle', 'wave', 'custom'] as const
/**
 * Shown for a path that stores no bend, and used for the arc from which an own path begins if
 * there was none.
 */
const DEFAULT_BEND = 50

/** From the box of a bent text to the one it had before; whoever moves or resizes it keeps the new one. */
const straightBoxes = new WeakMap<ItemTransform, ItemTransform>()

/** The curve that the text runs along. */
export function TextPathSection({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const { textPath } = item
  // True only while the canvas edits the path of this very text, so the button and the hint don't
  // react to another one.
  const isEdited = useStore(
    CanvasEditingStore,
    ({ editing }) => editing?.kind === 'textPath' && editing.itemId === item.id,
  )
  const { startEditing, stopEditing } = CanvasEditingStore.getState()
  // The path is there whenever this runs, since the rows that call it are shown only with one.
  const change = (fields: Partial<TextPath>) =>
    commitPatch([item.id], (text) => ({ textPath: { ...(text as TextItem).textPath!, ...fields } }))
  const choose = (shape: (typeof SHAPES)[number]) => {
    // Editing has to end first, as the points that the canvas works on belong to the path that is
    // about to be replaced.
    if (isEdited) stopEditing()
    commitPatch([item.id], (text) => pathPatch(text as TextItem, shape))
  }
  const hint = !textPath
    ? 'hint'
    : isEdited
      ? 'editing'
      : textPath.shape === 'custom'
        ? 'customFixed'
        : 'presetGrows'
  return (
    <PropertySection title={translate('editor.textPath.title')} defaultOpen={textPath !== undefined}>
      <ChoiceRow
        label={translate('editor.textPath.shape')}
        value={textPath?.shape ?? 'none'}
        options={SHAPES.map((value) => [value, translate(`editor.textPath.shapes.${value}`)])}
        onChange={choose}
      />
      {textPath && (
        <>
          {(textPath.shape === 'arc' || textPath.shape === 'wave') && (
            <LookSliderRow
              label={translate('editor.textPath.bend')}
              value={textPath.bend ?? DEFAULT_BEND}
              min={-100}
              max={100}
              step={1}
              onLiveChange={(bend) =>
                PreviewOverrideStore.getState().setPropertiesPreviewNew({
                  [item.id]: { textPath: { ...textPath, bend } },
                })
              }
              onCommit={(bend) => change({ bend })}
            />
          )}
          <NumberRow
            itemIds={[item.id]}
            property="textPathOffset"
            label={translate('editor.textPath.offset')}
          />
          {(['reversed', 'upright'] as const).map((field) => (
            <SwitchRow
              key={field}
              label={translate(`editor.textPath.${field}`)}
              checked={textPath[field] ?? false}
              onChange={(isOn) => change({ [field]: isOn || undefined })}
            />
          ))}
          {textPath.shape === 'custom' && (
            <Button
              variant="secondary"
              size="xs"
              aria-pressed={isEdited}
              onClick={() => (isEdited ? stopEditing() : startEditing({ kind: 'textPath', itemId: item.id }))}
            >
              {translate(isEdited ? 'textPanel.stopPathEditing' : 'textPanel.editPath')}
            </Button>
          )}
        </>
      )}
      <p className="quobrix-effects-empty">{translate(`editor.textPath.${hint}`)}</p>
    </PropertySection>
  )
}

/** A preset keeps only which way it runs; an own path begins as the preset that it takes the place of. */
function pathPatch(item: TextItem, shape: (typeof SHAPES)[number]): Partial<TextItem> {
  const { textPath, transform } = item
  // The lookup goes by object identity. A box that was bent here leads back to its straight one;
  // any other, also a copy with the same numbers, counts as straight itself.
  const straight = transform && (straightBoxes.get(transform) ?? transform)
  // A box that was changed after bending isn't in the map and is therefore kept, rotation
  // included.
  if (shape === 'none') return { ...setTextPath(item, null), transform: straight }
  if (shape !== 'custom') {
    const { reversed, upright } = textPath ?? {}
    // A custom path with `reversed` set that becomes a wave is stored as just the shape and
    // `reversed`; bend and vertices are gone, and flags that are off are left out.
    const path: TextPath = { shape, ...(reversed && { reversed }), ...(upright && { upright }) }
    // Starts again from the straight box, so that going from one preset to the next doesn't narrow
    // a box that is already narrowed.
    const patch = { transform: straight, ...setTextPath(item, path) }
    const placed = placePathOnCanvas({ ...item, ...patch }, openTimelineCanvas())
    return { ...patch, transform: bentFrom(straight, placed) }
  }
  // An existing path is the model for the custom one; without any, it is an arc with a bend of 50.
  const preset: TextPath = textPath ?? { shape: 'arc', bend: DEFAULT_BEND }
  const grown = { ...item, ...setTextPath(item, preset) }
  const box = grown.transform
  const drawn = box && presetPathGeometry(grown, box.width, box.height)
  // Without a box or a curve to take points from, the empty patch leaves the item as it is.
  if (!box || !drawn) return {}
  // The curve is kept as points in the same box that the patch returns, so the two have to be
  // stored together.
  const custom: TextPath = {
    shape: 'custom',
    vertices: pathVerticesInBox(drawn.geometry, box),
    ...(drawn.closed && { closed: true }),
    ...(preset.upright && { upright: true }),
  }
  // Remembers the straight box here as well, so that “None” still finds it after a detour through
  // a custom path.
  return { transform: bentFrom(straight, box), textPath: custom }
}

/**
 * Notes which box to go back to: with a straight width of 1536 and a narrower one for the circle,
 * the narrower object leads to the 1536 one. This works only as long as the item keeps this very
 * object as its transform. Nothing is noted if either box is missing or if both are the same
 * object.
 */
function bentFrom(straight: ItemTransform | undefined, bent: ItemTransform | undefined) {
  if (straight && bent && straight !== bent) straightBoxes.set(bent, straight)
  return bent
}
