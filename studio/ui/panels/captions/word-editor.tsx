/*
 * Edits the style, emphasis and line break of a single caption word. The controls show the style
 * that results from the caption's recipe, the word's emphasis and its own style together. Colour
 * and size are first tried as a preview while the user moves them, and then committed; the other
 * controls commit at once. Commits go through updateCaptionWords, previews through previewWord.
 */
import type { CaptionWord } from '@/document/records'
import { updateCaptionWords } from '@/text/captions/commands'
import { mergeCuePresentation } from '@/text/captions/presentation'
import { captionLookOf, resolveCaptionRecipe } from '@/text/captions/recipes'
import { styleOfCaptionWord } from '@/text/captions/word-styles'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { cancelPreview } from '../inspector/property-edits'
import { PropertyRow, PropertySection } from '../inspector/property-rows'
import { previewWord, settlePreview } from './caption-edits'
import type { CaptionPhrase, PhraseWord } from './caption-phrases'
import { FontRows } from './font-rows'
import { LookColorRow, LookSliderRow } from './look-rows'
import { EmphasisChoice } from './word-menu'

/**
 * Without null, since tryStyle gives null a meaning of its own: drop the preview.
 */
type WordStyle = NonNullable<CaptionWord['style']>

/**
 * 'auto' is never stored: a word without breakAfter shows it, and choosing it writes null.
 */
const BREAKS = ['auto', 'none', 'line', 'page'] as const

/** How one word differs from its line. */
export function WordEditor({ phrase, word }: { phrase: CaptionPhrase; word: PhraseWord }) {
  const translate = useTranslate()
  const { caption, cue } = phrase
  // The commands expect the caption's id as itemId beside the fields of the word.
  const reference = { ...word, itemId: caption.id }
  const recipe = resolveCaptionRecipe(mergeCuePresentation(captionLookOf(caption), cue.presentation))
  // Shown is the resulting style, not just what the word sets itself. Without a recipe an empty
  // default steps in, and fields that are still undefined get their fallback at the control, such
  // as white or a size of 1.
  const shown = styleOfCaptionWord(recipe?.wordStyles ?? { default: {} }, null, word.emphasis, word.style)
  // The preview gets the word's whole style with the tried field laid over it, so the word's other
  // settings stay visible meanwhile.
  const tryStyle = (style: WordStyle | null) =>
    style
      ? previewWord(caption.id, cue.id, word.id, { style: { ...word.style, ...style } })
      : cancelPreview([caption.id])
  // Passes on just the touched fields, then settles the preview that tryStyle may have left on
  // this caption.
  const change = (style: WordStyle) => {
    updateCaptionWords([reference], { style })
    settlePreview([caption.id])
  }
  // The reset button clears the style alone; emphasis and breakAfter are not part of that call.
  return (
    <PropertySection title={translate('captionEditor.wordTitle', { word: word.text })}>
      <PropertyRow label={translate('captionEditor.emphasisLabel')}>
        <EmphasisChoice word={word} captionId={caption.id} />
      </PropertyRow>
      <LookColorRow
        label={translate('captionEditor.fontColor')}
        color={shown.color ?? '#ffffff'}
        onTry={(color) => tryStyle(color ? { color } : null)}
        onCommit={(color) => change({ color })}
      />
      <FontRows style={shown} casing={shown.casing ?? recipe?.casing} onChange={change} />
      <LookSliderRow
        label={translate('captionEditor.size')}
        value={shown.fontSizeMultiplier ?? 1}
        min={0.5}
        max={3}
        step={0.05}
        suffix="×"
        onLiveChange={(fontSizeMultiplier) => tryStyle({ fontSizeMultiplier })}
        onCommit={(fontSizeMultiplier) => change({ fontSizeMultiplier })}
      />
      <SwitchRow
        label={translate('captionEditor.underline')}
        checked={shown.underline ?? false}
        onChange={(underline) => change({ underline })}
      />
      <ChoiceRow
        label={translate('captionEditor.breakAfter')}
        value={word.breakAfter ?? 'auto'}
        options={BREAKS.map((value) => [value, translate(`captionEditor.breaks.${value}`)])}
        onChange={(value) => updateCaptionWords([reference], { breakAfter: value === 'auto' ? null : value })}
      />
      {word.style && (
        <Button
          variant="secondary"
          size="xs"
          onClick={() => updateCaptionWords([reference], { style: null })}
        >
          {translate('captionEditor.resetWord')}
        </Button>
      )}
    </PropertySection>
  )
}
