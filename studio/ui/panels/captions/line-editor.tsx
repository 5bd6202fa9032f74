/*
 * Edits one caption line: its text and the style fields in which it departs from its caption.
 * Values come from shownLineStyle, which lays the line's own presentation over the caption's look,
 * so a control shows the effective value even when the line sets nothing. Text, colors and sliders
 * preview while they change and write on commit; the font rows and the alignment commit at once. A
 * preview that is given up has to be taken back with cancelPreview.
 */
import type { CuePresentation } from '@/document/records'
import { captionCanvasTransform, captionPositionPercent } from '@/text/captions/placement'
import { mergeCuePresentation } from '@/text/captions/presentation'
import { captionLookOf, resolveCaptionRecipe } from '@/text/captions/recipes'
import { Button } from '@/ui/kit/button'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { cancelPreview } from '../inspector/property-edits'
import { PropertyRow, PropertySection } from '../inspector/property-rows'
import { ALIGNMENTS } from '../inspector/text-section'
import { commitLineText, commitPhraseEdit, previewCueEdit, previewLineText } from './caption-edits'
import type { CaptionPhrase } from './caption-phrases'
import { FontRows } from './font-rows'
import { LookColorRow, LookSliderRow, SegmentedRow } from './look-rows'

/**
 * A field is read from the result of shownLineStyle and written to the line's presentation under
 * the same name, so a new entry has to exist in both. What remains of an entry besides field and
 * text is spread into the slider row.
 */
const SLIDERS = [
  { field: 'fontSizeMultiplier', text: 'captionEditor.size', min: 0.25, max: 4, step: 0.05, suffix: '×' },
  { field: 'letterSpacing', text: 'captionEditor.letterSpacing', min: -10, max: 50, step: 1, suffix: ' px' },
  { field: 'lineHeight', text: 'editor.inspector.lineHeight', min: 0.5, max: 3, step: 0.05, suffix: '×' },
  { field: 'emphasisScale', text: 'captionEditor.emphasisSize', min: 0.5, max: 3, step: 0.05, suffix: '×' },
  { field: 'positionXPercent', text: 'captionEditor.xPercent', min: 0, max: 100, step: 1, suffix: '%' },
  { field: 'positionYPercent', text: 'captionEditor.yPercent', min: 0, max: 100, step: 1, suffix: '%' },
  { field: 'canvasScale', text: 'captionEditor.scale', min: 0.1, max: 10, step: 0.05, suffix: '×' },
  { field: 'canvasRotation', text: 'captionEditor.rotation', min: -180, max: 180, step: 1, suffix: '°' },
] as const

/**
 * A line is not offered 'justify'. To match, shownLineStyle turns a caption's 'justify' into
 * 'left', so that one of the remaining segments can be shown as chosen.
 */
const LINE_ALIGNMENTS = ALIGNMENTS.filter((alignment) => alignment.value !== 'justify')

/**
 * Here text is only the part of the key behind 'captionEditor.', whereas SLIDERS holds whole keys.
 */
const COLORS = [
  { field: 'color', text: 'fontColor' },
  { field: 'backgroundColor', text: 'backgroundColor' },
  { field: 'emphasisColor', text: 'emphasis.primary' },
  { field: 'spotlightColor', text: 'emphasis.secondary' },
] as const

/** What one line says, and how it differs from its captions. */
export function LineEditor({ phrase, number }: { phrase: CaptionPhrase; number: number }) {
  const translate = useTranslate()
  const { caption, cue } = phrase
  const shown = shownLineStyle(phrase)
  // Shows a patch without committing it. Null drops the preview of the caption instead, which is
  // what a color row causes when it reports no color.
  const tryStyle = (patch: Partial<CuePresentation> | null) =>
    patch ? previewCueEdit(caption.id, cue.id, { type: 'presentation', patch }) : cancelPreview([caption.id])
  const change = (patch: Partial<CuePresentation>) =>
    commitPhraseEdit(phrase, { type: 'presentation', patch })
  // The key gives each phrase a text block of its own, so text typed for one line but not
  // committed does not carry over into the field of the next. The reset button appears only while
  // the line has a presentation of its own to reset.
  return (
    <>
      <LineTextBlock key={phrase.key} phrase={phrase} number={number} />
      <PropertySection title={translate('captionEditor.lineOverride')}>
        <FontRows style={shown} casing={shown.casing} onChange={change} />
        <SegmentedRow
          label={translate('editor.textSection.align')}
          value={shown.textAlign}
          options={LINE_ALIGNMENTS.map(({ value, name, icon }) => [
            value,
            icon,
            translate(`editor.textSection.${name}`),
          ])}
          onChange={(textAlign) => change({ textAlign })}
        />
        {COLORS.map(({ field, text }) => (
          <LookColorRow
            key={field}
            label={translate(`captionEditor.${text}`)}
            color={shown[field]}
            onTry={(color) => tryStyle(color ? { [field]: color } : null)}
            onCommit={(color) => change({ [field]: color })}
          />
        ))}
        {SLIDERS.map(({ field, text, ...range }) => (
          <LookSliderRow
            key={field}
            label={translate(text)}
            value={shown[field]}
            {...range}
            onLiveChange={(value) => tryStyle({ [field]: value })}
            onCommit={(value) => change({ [field]: value })}
          />
        ))}
        {cue.presentation && (
          <Button
            variant="secondary"
            size="xs"
            onClick={() => commitPhraseEdit(phrase, { type: 'reset-presentation' })}
          >
            {translate('captionEditor.resetLine')}
          </Button>
        )}
      </PropertySection>
    </>
  )
}

/** Committed when the field is left. */
function LineTextBlock({ phrase, number }: { phrase: CaptionPhrase; number: number }) {
  const translate = useTranslate()
  const { caption, text } = phrase
  const label = translate('captionEditor.lineText', { number })
  const commit = (typed: string) => {
    // A blank text is not committed: the preview is dropped and the line keeps the text it had.
    // Trimming serves this test alone, and other text is passed on as typed.
    if (typed.trim() === '') cancelPreview([caption.id])
    else commitLineText(phrase, typed)
  }
  return (
    <PropertySection title={label}>
      <PropertyRow label={translate('editor.textSection.text')} layout="stacked">
        <TextField
          label={translate('captionEditor.lineTextField', { number })}
          rows={3}
          value={text}
          onLiveChange={(typed) => previewLineText(phrase, typed)}
          onCommit={commit}
          onCancel={() => cancelPreview([caption.id])}
        />
      </PropertyRow>
    </PropertySection>
  )
}

/** What the line looks like now, whether by itself or by its captions. */
function shownLineStyle({ caption, cue }: CaptionPhrase) {
  // Undefined while the line sets nothing itself, hence the optional access below.
  const own = cue.presentation
  const captions = captionLookOf(caption)
  const look = mergeCuePresentation(captions, own)
  const recipe = resolveCaptionRecipe(look)
  // Without a recipe only an empty default style is left, so emphasis and secondary are undefined
  // and the fixed values below apply, such as '#f7ff00' for the emphasis color.
  const { default: words, emphasis, secondary } = recipe?.wordStyles ?? { default: {} }
  const position = captionPositionPercent(captions, own)
  const { scale, rotation } = captionCanvasTransform(captions, own)
  // The steps run from the line to its captions to a fixed value, and ?? moves on only at null or
  // undefined, so a stored 0 for letterSpacing stays. With a line height of 0.9 on the line and
  // 1.3 in the recipe, 0.9 is shown; with neither, 1.15. The size factor is read from the line
  // alone, so 1 means that the line sets none.
  return {
    fontFamily: words.fontFamily ?? 'Instrument Sans',
    fontWeight: words.fontWeight ?? 'normal',
    fontSizeMultiplier: own?.fontSizeMultiplier ?? 1,
    casing: recipe?.casing ?? 'source',
    positionXPercent: position.xPercent,
    positionYPercent: position.yPercent,
    canvasScale: scale,
    canvasRotation: rotation,
    color: words.color ?? '#ffffff',
    backgroundColor: words.backgroundColor ?? 'transparent',
    emphasisColor: emphasis?.color ?? '#f7ff00',
    spotlightColor: secondary?.color ?? '#65e7ff',
    emphasisScale: emphasis?.fontSizeMultiplier ?? 1.2,
    letterSpacing: words.letterSpacing ?? 0,
    lineHeight: own?.lineHeight ?? recipe?.lineHeight ?? 1.15,
    textAlign:
      own?.textAlign ??
      recipe?.layout?.textAlign ??
      (caption.textAlign === 'justify' ? 'left' : (caption.textAlign ?? 'center')),
  }
}
