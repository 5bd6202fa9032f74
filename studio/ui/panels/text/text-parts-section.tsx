/*
 * Edits a text as one, two or three separate lines, each with its own words, underline and
 * strikethrough. The number of lines isn't stored but follows from the parts that `textPartsOf`
 * finds, and changing it lays the parts out anew. Typing goes to the preview first and reaches the
 * document only on commit. Each change writes the spans and the plain text together, so the two
 * stay in step.
 */
import { Strikethrough, Underline } from 'lucide'
import type { TextIn } from '@/base/translate'
import type { TextItem, TextSpan } from '@/document/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { SegmentedRow } from '../captions/look-rows'
import { cancelPreview, commitPatch } from '../inspector/property-edits'
import { PropertyRow, PropertySection } from '../inspector/property-rows'
import { layOutParts, PART_FIELDS, type PartLayout, partLayoutOf, textPartsOf } from './text-parts'

/**
 * The position gives the label, so the entries must stay in the order 1, 2, 3.
 */
const LAYOUTS: readonly PartLayout[] = ['single', 'two', 'three']
/**
 * `line` is the field of the span and `name` the key of its label. The icons are made once here,
 * because a component created during rendering would be mounted anew each time.
 */
const LINES = [
  { line: 'underline', name: 'underlineSpan', icon: createIcon(Underline, 'UnderlineIcon') },
  { line: 'strikethrough', name: 'strikethroughSpan', icon: createIcon(Strikethrough, 'StrikethroughIcon') },
] as const

/** A title with the lines that go with it. */
export function TextPartsSection({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const layout = partLayoutOf(item)
  return (
    <PropertySection title={translate('textPanel.parts')} defaultOpen={layout !== 'single'}>
      <SegmentedRow
        label={translate('textPanel.lines')}
        value={layout}
        options={LAYOUTS.map((value, at) => [value, String(at + 1)])}
        onChange={(next) => commitPatch([item.id], (text) => layOutParts(text as TextItem, next))}
      />
      {layout !== 'single' &&
        PART_FIELDS[layout].map((field, at) => (
          <PartField key={field.name} item={item} index={at} {...field} />
        ))}
    </PropertySection>
  )
}

interface PartFieldProps {
  item: TextItem
  index: number
  name: TextIn<'editor.textSection'>
  placeholder: TextIn<'editor.textSection'>
  rows: number
}

function PartField({ item, index, name, placeholder, rows }: PartFieldProps) {
  const translate = useTranslate()
  // The index comes from the fields of the current layout, which never has more fields than the
  // text has parts.
  const part = textPartsOf(item)[index]!
  const label = translate(`editor.textSection.${name}`)
  const patchOf = (change: Partial<TextSpan>) => {
    // `with` returns a copy, so the stored spans aren't changed. A text that had no spans gets its
    // first one here.
    const textSpans = textPartsOf(item).with(index, { ...part, ...change })
    // The parts “Dusk” and “Subtitle” give the text “Dusk\nSubtitle”.
    return { textSpans, text: textSpans.map((span) => span.text).join('\n') }
  }
  return (
    <PropertyRow
      label={label}
      layout="stacked"
      headerAction={LINES.map(({ line, name: text, icon: Icon }) => {
        // The part's own setting wins over the item's. If the whole text is underlined, a click
        // stores an explicit false for this part, which removing the field couldn't do.
        const isOn = part[line] ?? item[line] ?? false
        return (
          <IconButton
            icon={Icon}
            key={line}
            label={translate(`editor.textSection.${text}`, { label })}
            aria-pressed={isOn}
            onClick={() => commitPatch([item.id], () => patchOf({ [line]: !isOn }))}
          />
        )
      })}
    >
      <TextField
        label={label}
        placeholder={translate(`editor.textSection.${placeholder}`)}
        rows={rows}
        value={part.text}
        onLiveChange={(text) =>
          PreviewOverrideStore.getState().setPropertiesPreviewNew({ [item.id]: patchOf({ text }) })
        }
        onCommit={(text) => commitPatch([item.id], () => patchOf({ text }))}
        onCancel={() => cancelPreview([item.id])}
      />
    </PropertyRow>
  )
}
