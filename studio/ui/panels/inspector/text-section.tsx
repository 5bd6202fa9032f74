/*
 * Edits the type of selected text clips: words, design, font, alignment and spacing. The words and
 * the styling of a range appear for a single clip, the other rows for the whole selection. The
 * field for the words keeps its own text: each change sets a preview override, and Enter or
 * leaving the field either commits the words or cancels the preview. Letters marked in the field
 * go to the text range store, and a words request reaches the field through an effect.
 */
import { AlignCenter, AlignJustify, AlignLeft, AlignRight } from 'lucide'
import { useEffect, useRef } from 'react'
import { onlyOf } from '@/base/list-entries'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { TextItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { textStylePresets } from '@/document/values/text-style-presets'
import { textStyleName } from '@/locales/catalogue-names'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { Segmented } from '@/ui/kit/segmented'
import { CompactTextarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { applyTextStyle } from '../library/apply-text-style'
import { useFontChoices } from '../text/font-choices'
import { LetterRows, PLACES } from '../text/letter-rows'
import { RangeStyle } from '../text/range-style'
import { patchOfTyped, useShownWords, withoutLastLines } from '../text/shown-words'
import { markTextRange, TextRangeStore } from '../text/text-range'
import { ChoiceRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { mixedPropertyValue } from './mixed-value'
import { PlainNumberRow } from './plain-number-row'
import { cancelPreview, commitPatch } from './property-edits'
import { ColorRow, NumberRow } from './property-fields'
import { PropertyRow, PropertySection } from './property-rows'
import { SteppedChoiceRow } from './stepped-rows'
import { takeWordsRequest, WordsRequestStore } from './words-request'

/**
 * The order counts: index 3 is taken for the justify icon, and the column variant pairs its
 * entries with PLACES by position. There the value is set last, so PLACES cannot change what is
 * stored.
 */
export const ALIGNMENTS = [
  { value: 'left', name: 'alignLeft', icon: createIcon(AlignLeft, 'AlignLeftIcon') },
  { value: 'center', name: 'alignCenter', icon: createIcon(AlignCenter, 'AlignCenterIcon') },
  { value: 'right', name: 'alignRight', icon: createIcon(AlignRight, 'AlignRightIcon') },
  { value: 'justify', name: 'alignJustify', icon: createIcon(AlignJustify, 'AlignJustifyIcon') },
] as const

const JustifyIcon = ALIGNMENTS[3].icon
const JustifyColumnsIcon: IconComponent = (props) => <JustifyIcon {...props} style={{ rotate: '90deg' }} />
/** In columns the lines run down. */
const COLUMN_ALIGNMENTS = ALIGNMENTS.map((alignment, at) => ({
  ...alignment,
  ...(PLACES[at] ?? { icon: JustifyColumnsIcon }),
  value: alignment.value,
}))

const WEIGHTS = ['normal', 'medium', 'semibold', 'bold'] as const

export function TextSection({ items }: { items: readonly TextItem[] }) {
  const translate = useTranslate()
  const only = onlyOf(items)
  const fonts = useFontChoices()
  const itemIds = idsOf(items)
  const alignLabel = translate('editor.textSection.align')
  // Unlike the check in the words row, this one does not wait for composing to end, so the section
  // is wanted from the start.
  const isTypingWanted = useStore(WordsRequestStore, (state) => itemIds.includes(state.itemId ?? ''))
  const mode = mixedPropertyValue(items, (item) => (item as TextItem).writingMode, textDefaults.writingMode)
  // 'mixed' does not count as columns, so a selection with differing modes gets the usual
  // alignments.
  const isInColumns = mode === 'vertical-rl' || mode === 'vertical-lr'
  const align = mixedPropertyValue(items, (item) => (item as TextItem).textAlign, textDefaults.textAlign)
  // The id as key gives each clip a words row of its own, so the field's text and refs do not pass
  // to the next clip. 'mixed' is a display value and must not be stored as an alignment, hence the
  // check before the patch. A letter spacing of 0 is stored as undefined.
  return (
    <PropertySection title={translate('editor.inspector.type')} isWanted={isTypingWanted}>
      {only && <WordsRow key={only.id} item={only} />}
      {only && <RangeStyle item={only} />}
      <ChoiceRow
        label={translate('library.design')}
        value={mixedPropertyValue(items, (item) => (item as TextItem).textStylePresetId, '')}
        options={textStylePresets.map((design) => [design.id, textStyleName(design)])}
        placeholder={items.some((item) => item.textStylePresetId) ? undefined : '–'}
        onChange={(presetId) => applyTextStyle(itemIds, presetId)}
      />
      <SteppedChoiceRow
        itemIds={itemIds}
        property="fontFamily"
        label={translate('editor.inspector.font')}
        fallback={textDefaults.fontFamily}
        options={fonts}
      />
      <SteppedChoiceRow
        itemIds={itemIds}
        property="fontWeight"
        label={translate('editor.inspector.weight')}
        fallback={textDefaults.fontWeight}
        options={WEIGHTS.map((value) => [value, translate(`editor.inspector.weights.${value}`)])}
      />
      <NumberRow itemIds={itemIds} property="fontSize" label={translate('editor.inspector.fontSize')} />
      <ColorRow itemIds={itemIds} property="textColor" label={translate('editor.inspector.color')} />
      <LetterRows items={items} itemIds={itemIds} />
      <PropertyRow label={alignLabel}>
        <Segmented
          label={alignLabel}
          value={align}
          options={(isInColumns ? COLUMN_ALIGNMENTS : ALIGNMENTS).map(({ value, name, icon }) => [
            value,
            icon,
            translate(`editor.textSection.${name}`),
          ])}
          onChange={(textAlign) => textAlign !== 'mixed' && commitPatch(itemIds, () => ({ textAlign }))}
        />
      </PropertyRow>
      <NumberRow itemIds={itemIds} property="lineHeight" label={translate('editor.inspector.lineHeight')} />
      <PlainNumberRow
        items={items}
        label={translate('editor.inspector.letterSpacing')}
        unit="px"
        min={-100}
        max={200}
        read={(item) => item.letterSpacing}
        patchOf={(_, letterSpacing) => ({ letterSpacing: letterSpacing || undefined })}
      />
    </PropertySection>
  )
}

/**
 * The picture follows the typing; the words are committed when the field is left, with Escape too, and with each new
 * line. What follows Enter stays typing: as keys of the editor it would cut the film.
 */
function WordsRow({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const label = translate('editor.textSection.text')
  const field = useElement<HTMLTextAreaElement>()
  const isTypingWanted = useStore(
    WordsRequestStore,
    (state) => state.itemId === item.id && !state.isComposing,
  )
  // Runs when the request turns to this clip or its composing ends; the field is mounted by then,
  // as effects run after rendering.
  useEffect(() => {
    if (isTypingWanted) takeWordsRequest(field.current)
  }, [isTypingWanted])
  const words = useShownWords(item)
  const { shown } = words
  // The first ref holds the text last shown, to notice a change; the second holds the words the
  // typing started from, which patchOfTyped is given along with the typed text.
  const known = useRef(shown.text)
  const before = useRef(shown)
  // The field is uncontrolled, so words changed elsewhere must be written into it by hand. When it
  // differs from the shown text just by its last empty lines, it is left alone: overwriting would
  // take away the line just begun with Enter.
  useEffect(() => {
    if (known.current === shown.text) return
    known.current = shown.text
    // Somebody else changed the words, or others are shown now.
    if (withoutLastLines(field.current.value) === shown.text) return
    field.current.value = shown.text
    before.current = shown
  }, [shown])
  const patchOf = (typed: string) => patchOfTyped(words, typed, before.current)
  const commit = (value: string) => {
    // An untouched text is compared as it is, since it may itself end in empty lines that must not
    // read as an edit. If nothing has changed, the preview is dropped and no patch is committed.
    const typed = value === shown.text ? value : withoutLastLines(value)
    if (typed === shown.text) cancelPreview([item.id])
    else commitPatch([item.id], () => patchOf(typed))
  }
  // Letters are marked just while the clip's own words are shown, because positions in other words
  // would not fit its text.
  return (
    <PropertyRow label={label} layout="stacked">
      <CompactTextarea
        ref={field}
        aria-label={label}
        placeholder={translate('editor.textSection.enterText')}
        rows={3}
        defaultValue={shown.text}
        onFocus={() => {
          before.current = shown
        }}
        onChange={({ target }) =>
          PreviewOverrideStore.getState().setPropertiesPreviewNew({ [item.id]: patchOf(target.value) })
        }
        onBlur={({ target }) => commit(target.value)}
        onSelect={({ currentTarget }) => shown === item && markLetters(item, currentTarget)}
        onKeyDown={(event) => {
          // Keydown comes before the browser inserts the line break, so this commits the text up
          // to now while the field keeps the focus.
          if (event.key === 'Enter') commit(event.currentTarget.value)
          if (event.key !== 'Escape') return
          event.preventDefault()
          event.stopPropagation()
          // Leaving the field runs onBlur, which commits, so Escape does not discard the typing.
          // Stopping the event keeps handlers further out from acting on the same key.
          event.currentTarget.blur()
        }}
      />
    </PropertyRow>
  )
}

/** The look of plain words that are marked as a whole stands in the rows below. */
function markLetters({ id, textSpans }: TextItem, field: HTMLTextAreaElement): void {
  // In 'Hello' a selection from 0 to 5 is whole, and an empty field counts as whole too. Where the
  // clip has spans, even a whole selection is kept as a range.
  const isWhole = field.selectionEnd - field.selectionStart === field.value.length
  if (isWhole && !textSpans) TextRangeStore.setState({ range: null })
  else markTextRange(id, field)
}
