/*
 * Shows and changes the style of the letters that are marked in one text item. The marked range
 * comes from TextRangeStore, and nothing is rendered unless it belongs to this item. Each control
 * makes a small SpanStyle and hands it to patchOf, where restyleRange turns it into a patch for
 * the item; buttons and choices commit that through change, while the number and colour rows take
 * patchOf itself. Closing only clears the range in the store and leaves the styles as they are.
 */
import { Italic, Strikethrough, Underline } from 'lucide'
import { useStore } from '@/base/use-store'
import type { SpanStyle, TextItem } from '@/document/records'
import { textDefaults, textSpansOf } from '@/document/values/text-spans'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { FontWeightRow } from '../captions/font-rows'
import { ChoiceRow } from '../inspector/choice-rows'
import { PlainColorRow } from '../inspector/plain-color-row'
import { PlainNumberRow } from '../inspector/plain-number-row'
import { commitPatch } from '../inspector/property-edits'
import { useFontChoices } from './font-choices'
import './range-style.css'
import { RANGE_STYLE_FIELDS, rangeStyleOf, restyleRange, TextRangeStore } from './text-range'

/**
 * Counted in code points, not in the units of a string's length.
 */
const LONGEST_SHOWN = 24
const CAPS = ['normal', 'all-caps', 'small-caps'] as const
/**
 * The value in "on" is both what a press stores and what the pressed state is compared with. A
 * field whose "on" is true is switched off with false; fontStyle, which holds a word, is switched
 * off with 'normal'.
 */
const MARKS = [
  { field: 'fontStyle', on: 'italic', text: 'textPanel.italic', icon: createIcon(Italic, 'ItalicIcon') },
  {
    field: 'underline',
    on: true,
    text: 'captionEditor.underline',
    icon: createIcon(Underline, 'UnderlineIcon'),
  },
  {
    field: 'strikethrough',
    on: true,
    text: 'editor.textSection.strikethrough',
    icon: createIcon(Strikethrough, 'StrikethroughIcon'),
  },
] as const satisfies readonly { field: keyof SpanStyle; [name: string]: unknown }[]

/** The look of the letters that are marked in the words. */
export function RangeStyle({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const fontChoices = useFontChoices()
  // Gives the store's own range object or null, never a new object, so that the store sees no
  // change where there is none.
  const range = useStore(TextRangeStore, (state) => (state.range?.itemId === item.id ? state.range : null))
  // Ends up falsy when there is no range, when textSpansOf gives nothing for the item, or when the
  // range covers no letters, as from 5 to 5. In each case the next line renders nothing.
  const marked = range && textSpansOf(item) && item.text.slice(range.start, range.end)
  if (!range || !marked) return null
  const style = rangeStyleOf(item, range)
  // Works on the text it is given, so a commit starts from the item that commitPatch passes in.
  // The range, however, is that of this render.
  const patchOf = (text: TextItem, change: SpanStyle) => restyleRange(text, range, change)
  const change = (next: SpanStyle) => commitPatch([item.id], (text) => patchOf(text as TextItem, next))
  // Spreading splits by code points, so the cut does not tear a surrogate pair apart as slicing
  // the string could. With 30 letters marked, 24 and an ellipsis are shown; with 24, all of them.
  const letters = [...marked]
  const shown = letters.length > LONGEST_SHOWN ? `${letters.slice(0, LONGEST_SHOWN).join('')}…` : marked
  // Clearing passes each of RANGE_STYLE_FIELDS as undefined in one change, so it is a single
  // commit. The keys have to be there: an empty object would name no field to clear.
  return (
    <fieldset
      className="quobrix-range-style"
      aria-label={translate('editor.textSection.styling', { text: shown })}
    >
      <header>
        <span dir="auto">{translate('editor.textSection.styling', { text: shown })}</span>
        <Button
          variant="ghost"
          size="xs"
          onClick={() => change(Object.fromEntries(RANGE_STYLE_FIELDS.map((field) => [field, undefined])))}
        >
          {translate('editor.textSection.clearStyle')}
        </Button>
        <IconButton
          icon={CloseIcon}
          label={translate('editor.textSection.styleWholeText')}
          onClick={() => TextRangeStore.setState({ range: null })}
        />
      </header>
      <div className="quobrix-range-marks">
        {MARKS.map(({ field, on, text, icon: Icon }) => (
          <IconButton
            icon={Icon}
            key={field}
            label={translate(text)}
            aria-pressed={style[field] === on}
            onClick={() => change({ [field]: style[field] === on ? (on === true ? false : 'normal') : on })}
          />
        ))}
      </div>
      <ChoiceRow
        label={translate('editor.inspector.font')}
        value={style.fontFamily ?? textDefaults.fontFamily}
        options={fontChoices}
        onChange={(fontFamily) => change({ fontFamily })}
      />
      <FontWeightRow
        label={translate('editor.inspector.weight')}
        value={style.fontWeight}
        onChange={(fontWeight) => change({ fontWeight })}
      />
      <PlainNumberRow
        items={[item]}
        label={translate('editor.inspector.fontSize')}
        unit="px"
        min={1}
        max={2000}
        read={() => style.fontSize ?? textDefaults.fontSize}
        patchOf={(text, fontSize) => patchOf(text, { fontSize })}
      />
      <PlainColorRow
        items={[item]}
        label={translate('editor.inspector.color')}
        color={style.color ?? textDefaults.color}
        patchOf={(text, color) => patchOf(text, { color })}
      />
      <ChoiceRow
        label={translate('editor.textSection.caps')}
        value={style.caps ?? 'normal'}
        options={CAPS.map((value) => [value, translate(`editor.textSection.capsOptions.${value}`)])}
        onChange={(caps) => change({ caps })}
      />
    </fieldset>
  )
}
