/*
 * Shows the rows for importing a font, for italic, underline, strikethrough and capitals, and for
 * where the text stands in its box. The rows get the same item ids, so a change goes to the whole
 * selection. The place in the box is stored as top, middle or bottom in each writing mode; for
 * columns only the names on show change. Importing ends in notices and, if a font came in, in a
 * new family for the texts.
 */
import { AlignVerticalJustifyCenter, AlignVerticalJustifyEnd, AlignVerticalJustifyStart } from 'lucide'
import { useState } from 'react'
import { entriesOf } from '@/base/entries-of'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ImportedFontRecord, TextItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { importProjectFonts, pickFontFiles } from '@/storage/library/project-fonts'
import { createProjectGuard } from '@/storage/library/project-guard'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { DiscreteKeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { useLiveValues } from '../inspector/live-values'
import { mixedPropertyValue, sharedValue } from '../inspector/mixed-value'
import { commitPatch, commitStepped } from '../inspector/property-edits'
import { PropertyRow } from '../inspector/property-rows'
import { SteppedChoiceRow, SteppedSwitchRow } from '../inspector/stepped-rows'

/** Also where the lines of a text in columns begin. */
export const PLACES = [
  { value: 'top', name: 'alignTop', icon: createIcon(AlignVerticalJustifyStart, 'AlignTopIcon') },
  { value: 'middle', name: 'alignMiddle', icon: createIcon(AlignVerticalJustifyCenter, 'AlignMiddleIcon') },
  { value: 'bottom', name: 'alignBottom', icon: createIcon(AlignVerticalJustifyEnd, 'AlignBottomIcon') },
] as const
/** Columns of text stand beside each other: what is above and below for lines is to their sides. */
const COLUMN_PLACES = {
  'vertical-rl': { alignLeft: 'bottom', alignCenter: 'middle', alignRight: 'top' },
  'vertical-lr': { alignLeft: 'top', alignCenter: 'middle', alignRight: 'bottom' },
} as const
/**
 * These are the stored values and also the last part of their translation keys, so a new one needs
 * a text under capsOptions.
 */
const CAPS = ['normal', 'all-caps', 'small-caps'] as const

interface LetterRowsProps {
  items: readonly TextItem[]
  itemIds: readonly string[]
}

/** How the letters are written and where the text stands in its box. */
export function LetterRows({ items, itemIds }: LetterRowsProps) {
  const translate = useTranslate()
  // Only the first of the live values is used. The switch is on for exactly 'italic', and anything
  // else shows as off.
  const [style] = useLiveValues(itemIds, 'fontStyle')
  return (
    <>
      <FontImportRow itemIds={itemIds} />
      <SwitchRow
        label={translate('textPanel.italic')}
        checked={style === 'italic'}
        headerAction={<DiscreteKeyframeToggleButton itemIds={itemIds} property="fontStyle" />}
        onChange={(isOn) => commitStepped(itemIds, 'fontStyle', isOn ? 'italic' : 'normal')}
      />
      <SteppedSwitchRow itemIds={itemIds} property="underline" label={translate('captionEditor.underline')} />
      <SteppedSwitchRow
        itemIds={itemIds}
        property="strikethrough"
        label={translate('editor.textSection.strikethrough')}
      />
      <SteppedChoiceRow
        itemIds={itemIds}
        property="caps"
        label={translate('editor.textSection.caps')}
        fallback="normal"
        options={CAPS.map((value) => [value, translate(`editor.textSection.capsOptions.${value}`)])}
      />
      <PlaceInBoxRow items={items} itemIds={itemIds} />
    </>
  )
}

function PlaceInBoxRow({ items, itemIds }: LetterRowsProps) {
  const translate = useTranslate()
  const label = translate('textPanel.placeInBox')
  // Defaults are filled in before comparing, so a text without a setting and one that has the
  // default set by hand count as the same.
  const value = sharedValue(items.map((item) => item.verticalAlign ?? textDefaults.verticalAlign))
  // Texts with different writing modes give neither of the two column modes below, so they get the
  // row with top, middle and bottom.
  const mode = mixedPropertyValue(items, (item) => (item as TextItem).writingMode, textDefaults.writingMode)
  const change = (next: typeof value) => {
    // 'mixed' only says that the texts differ. It can be shown but must not be stored as a place.
    if (next !== 'mixed') commitPatch(itemIds, () => ({ verticalAlign: next }))
  }
  // The names are those of the sides, the values those that are stored. In 'vertical-rl' the first
  // column stands at the right, so choosing left stores 'bottom'; in 'vertical-lr' the same choice
  // stores 'top'.
  if (mode === 'vertical-rl' || mode === 'vertical-lr') {
    return (
      <ChoiceRow<'top' | 'middle' | 'bottom'>
        label={label}
        value={value}
        options={entriesOf(COLUMN_PLACES[mode]).map(([name, place]) => [
          place,
          translate(`editor.textSection.${name}`),
        ])}
        onChange={(next) => change(next)}
      />
    )
  }
  // With lines that run across, the stored place and the shown one agree, so the icons of PLACES
  // are used as they are.
  return (
    <PropertyRow label={label}>
      <Segmented<typeof value>
        label={label}
        value={value}
        options={PLACES.map(({ value: place, name, icon }) => [
          place,
          icon,
          translate(`editor.textSection.${name}`),
        ])}
        onChange={(next) => change(next)}
      />
    </PropertyRow>
  )
}

/** Brings font files into the project and gives the texts the first of them. */
function FontImportRow({ itemIds }: { itemIds: readonly string[] }) {
  const text = useTranslate()
  const [isImporting, setImporting] = useState(false)
  const choose = async () => {
    const files = await pickFontFiles({ multiple: true })
    // Without files there is nothing to import, and the button stays as it was.
    if (files.length === 0) return
    // Keeps the button disabled until the import is through, so that a second one cannot be
    // started from this row meanwhile.
    setImporting(true)
    // This does not throw for a failed import: importFonts tells the error itself and gives an
    // empty list, so the button is enabled again on the next line.
    const [first] = await importFonts(files)
    setImporting(false)
    // Waits for the import, since the family's name is known only from the record that comes back.
    // If each file failed, the texts are left alone.
    if (first) commitStepped(itemIds, 'fontFamily', first.family)
  }
  return (
    <PropertyRow label={text('editor.fontImport.label')}>
      <Button variant="secondary" size="xs" disabled={isImporting} onClick={choose}>
        {text('editor.fontImport.choose')}
      </Button>
    </PropertyRow>
  )
}

/** Tells the outcome; the answer is what came in. */
async function importFonts(files: readonly File[]): Promise<ImportedFontRecord[]> {
  // Without an open project the id is an empty string.
  const projectId = CurrentProjectStore.getState().currentProject?.id ?? ''
  // The guard ties the import to the project that was open at its start. It goes into
  // importProjectFonts, and canPublish is asked again before an error is told.
  const { guard, dispose, canPublish } = createProjectGuard(projectId, new AbortController())
  try {
    const { added, failed } = await importProjectFonts(files, { projectId, guard })
    const [first] = added
    // One notice covers all the fonts that came in, with their count and the first family's name.
    if (first) {
      const { family } = first
      notices.success(translate('editor.fontImport.added', { count: added.length, family }))
    }
    // Each refused file gets a notice of its own. Apart from the file's name, the rest of the
    // entry is the reason, which errorText turns into words.
    for (const { fileName, ...reason } of failed) {
      notices.error(translate('editor.fontImport.failed', { fileName, message: errorText(reason) }))
    }
    return added
  } catch (error) {
    // Reached when the import as a whole fails, not for single files. The translated text is
    // handed along as the fallback.
    if (canPublish()) notices.error(errorText(error as Error, translate('editor.fontImport.error')))
    return []
  } finally {
    // Has to run on each way out, also after the returns above, to let go of the guard.
    dispose()
  }
}
