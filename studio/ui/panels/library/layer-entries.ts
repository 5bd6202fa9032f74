/*
 * Builds the entries for designed titles, shapes, fills and the pen. Apart from the pen, an entry
 * holds one timeline template that serves both the press and the drag, so both ways add the same
 * layer. Titles and fills can also be dropped on a clip, where they change the item that is there
 * in place of adding one. The pen adds nothing by itself and switches the canvas in and out of
 * drawing.
 */
import type { Translate } from '@/base/translate'
import { patchBetween } from '@/document/core/item-patch'
import { FILL_PRESETS, type TemplateItem } from '@/document/core/new-items'
import type { ShapeItem, ShapeType, TextItem, TimelineItem } from '@/document/records'
import { applyFillPreset } from '@/document/values/paint'
import { textStylePresets } from '@/document/values/text-style-presets'
import type { LibraryDrag } from '@/editing/interaction/library-drag'
import { textStyleName } from '@/locales/catalogue-names'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { addLayer } from '@/ui/shell/editor/add-layer'
import { editSelectedWords } from '@/ui/shell/editor/edit-words'
import { commitPatch } from '../inspector/property-edits'
import { applyTextStyle } from './apply-text-style'
import type { LibraryEntry } from './library-entry'

const SHAPES: readonly ShapeType[] = [
  'rectangle',
  'circle',
  'ellipse',
  'triangle',
  'star',
  'polygon',
  'heart',
]

/** Designed titles: new ones, or a new look for the text that they are dropped on. */
export function textEntries(translate: Translate): LibraryEntry[] {
  return textStylePresets.map((design) => {
    // A design without a category is listed under `essential`. Its eyebrow and subtitle are
    // optional, too, and count as empty text for the search.
    const { id, category = 'essential', title, eyebrow, subtitle } = design
    const label = textStyleName(design)
    const template = layer({ itemType: 'text', label, textStylePresetId: id })
    return {
      id: `text-style:${id}`,
      label,
      group: translate(`library.textStyles.${category}`),
      words: [design.label, title, eyebrow?.text ?? '', subtitle?.text ?? ''],
      picture: { kind: 'text-style', presetId: id },
      add() {
        // The layer has to be added first: `editSelectedWords` works on the selection, which by
        // then is the new text.
        addLayer(template)
        editSelectedWords()
      },
      drag: {
        library: {
          template,
          clip: { takes: isText, drop: ({ id: itemId }) => applyTextStyle([itemId], id) },
        },
      },
    }
  })
}

export function shapeEntries(translate: Translate): LibraryEntry[] {
  const shapes = SHAPES.map((shapeType) =>
    shapeEntry(
      translate(`editor.shapeOperators.${shapeType}`),
      translate('editor.libraryCategories.shapes'),
      {
        shapeType,
      },
    ),
  )
  // Both fills are rectangles and differ in `shapePreset`. That name also replaces the shape type
  // in the id, so `shape:solid` and `shape:gradient` don't clash with `shape:rectangle`.
  const fills = (['solid', 'gradient'] as const).map((shapePreset) =>
    shapeEntry(translate(`library.fills.${shapePreset}`), translate('library.fills.title'), {
      shapeType: 'rectangle',
      shapePreset,
    }),
  )
  const pen: LibraryEntry = {
    id: 'shape:pen',
    label: translate('preview.path.draw'),
    group: translate('editor.libraryCategories.shapes'),
    words: ['pen', 'path'],
    picture: { kind: 'shape', shapeType: 'path' },
    tool: 'pen',
    add() {
      // The state is read at the press, not when the entries are built, so the toggle follows what
      // the canvas is doing now. Just a running pen is stopped; during another kind of editing the
      // press starts the pen.
      const { editing, startEditing, stopEditing } = CanvasEditingStore.getState()
      if (editing?.kind === 'pen') stopEditing()
      else startEditing({ kind: 'pen' })
    },
  }
  return [...shapes, pen, ...fills]
}

function shapeEntry(
  label: string,
  group: string,
  shape: { shapeType: ShapeType; shapePreset?: keyof typeof FILL_PRESETS },
): LibraryEntry {
  // `shape` is spread into the template, so a fill's `shapePreset` travels with it. Plain shapes
  // have no preset, and their drag gets no `clip` key at all.
  const template = layer({ itemType: 'shape', label, ...shape })
  const { shapeType, shapePreset } = shape
  return {
    id: `shape:${shapePreset ?? shapeType}`,
    label,
    group,
    words: [shapePreset ?? shapeType],
    picture: { kind: 'shape', shapeType, fill: shapePreset },
    add: () => addLayer(template),
    drag: { library: { template, ...(shapePreset && { clip: fillDrop(shapePreset) }) } },
  }
}

/** A shape takes the paint in place of its own. */
function fillDrop(fill: keyof typeof FILL_PRESETS): LibraryDrag['clip'] {
  return {
    // This check is what makes the cast to `ShapeItem` in `drop` valid; a wider one would hand
    // other items to `applyFillPreset`.
    takes: ({ type }) => type === 'shape',
    // The fill is applied to the item as it stands, and the patch between the two is committed,
    // not a whole new item.
    drop: ({ id }) =>
      commitPatch(
        [id],
        (shape) => patchBetween(shape, applyFillPreset(shape as ShapeItem, FILL_PRESETS[fill])),
        'SET_SHAPE_PROPERTY',
      ),
  }
}

function layer(fields: Omit<TemplateItem, 'type'>): TemplateItem {
  return { type: 'timeline-template', ...fields }
}

function isText(item: TimelineItem): item is TextItem {
  return item.type === 'text'
}
