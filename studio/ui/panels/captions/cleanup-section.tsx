/*
 * Draws four switches that change how the given captions are presented. The switches read their
 * state from the first caption alone, while a change goes to the ids of all of them through
 * changeLook. Captions that differ therefore show the state of the first one and share a value
 * once a switch is used.
 */
import type { CaptionItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { SwitchRow } from '../inspector/choice-rows'
import { PropertySection } from '../inspector/property-rows'
import { changeLook, type LookPatch } from './caption-edits'

/** Takes away what a transcript brings along, and puts it back. */
export function CleanupSection({ captions }: { captions: readonly CaptionItem[] }) {
  const translate = useTranslate()
  const look = captions[0]?.captionPresentation
  const change = (patch: LookPatch) =>
    changeLook(
      captions.map(({ id }) => id),
      patch,
    )
  // Emphasis and emojis are stored as shown or not, while their switches speak of removing, so
  // both values are turned round: emphasis removal switched on writes keywordHighlights false. An
  // unset field counts as shown, and an unset fillGaps counts as on, which is why these are
  // compared with false.
  return (
    <PropertySection title={translate('captionEditor.cleanup')} defaultOpen={false}>
      <SwitchRow
        label={translate('captionEditor.removePunctuation')}
        checked={look?.punctuation === 'hide'}
        onChange={(isOn) => change({ punctuation: isOn ? 'hide' : 'source' })}
      />
      <SwitchRow
        label={translate('captionEditor.removeEmphasis')}
        checked={look?.keywordHighlights === false}
        onChange={(isOn) => change({ keywordHighlights: !isOn })}
      />
      <SwitchRow
        label={translate('captionEditor.fillGaps')}
        checked={look?.fillGaps !== false}
        onChange={(isOn) => change({ fillGaps: isOn })}
      />
      <SwitchRow
        label={translate('captionEditor.removeEmojis')}
        checked={look?.emoji?.visible === false}
        onChange={(isOn) => change({ emoji: { visible: !isOn } })}
      />
    </PropertySection>
  )
}
