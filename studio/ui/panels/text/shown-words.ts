import { interfaceLanguage, translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { hanLanguage } from '@/document/core/han-language'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TextItem } from '@/document/records'
import { routeToTextChange, shownTextChange, withTextChange } from '@/document/values/text-changes'
import { nameOfWords, restyleText } from '@/document/values/text-spans'
import { designedLineLooks, textStylePresets } from '@/document/values/text-style-presets'
import { textStyleName } from '@/locales/catalogue-names'

interface ShownWords {
  shown: TextItem
  patchOf(update: Partial<TextItem>): Partial<TextItem>
}

/** The words that the layer says at the playhead, and the patch that changes those. */
export function useShownWords(item: TextItem): ShownWords {
  return wordsWith(
    item,
    useStore(PlaybackStore, ({ currentFrame }) => shownTextChange(item, currentFrame - item.from)),
  )
}

export function readShownWords(item: TextItem): ShownWords {
  return wordsWith(item, shownTextChange(item, PlaybackStore.getState().currentFrame - item.from))
}

/** Letters that stay keep their look, and so do lines that were there `before` the typing began. */
export function patchOfTyped(
  { shown, patchOf }: ShownWords,
  typed: string,
  before = shown,
): Partial<TextItem> {
  const styled = shown.spanLayout === 'inline' ? shown : before
  const { text, textSpans, spanLayout } = restyleText(styled, typed, designedLineLooks(styled))
  const textLanguage = interfaceLanguage() === 'tr' ? 'tr' : hanLanguage(text)
  return patchOf({ text, textSpans, spanLayout, textLanguage })
}

function wordsWith(item: TextItem, change: ReturnType<typeof shownTextChange>): ShownWords {
  return {
    shown: withTextChange(item, change),
    patchOf: (update) => nameByWords(item, routeToTextChange(item, change, update)),
  }
}

/** A title is called by its words until a person has given it another name than that of its design. */
function nameByWords({ text, label }: TextItem, patch: Partial<TextItem>): Partial<TextItem> {
  const next = nameOfWords(patch.text ?? '')
  const isGiven =
    label !== nameOfWords(text) &&
    label !== translate('editor.addLayer.Text') &&
    !textStylePresets.some((design) => design.label === label || textStyleName(design) === label)
  return next === '' || isGiven ? patch : { ...patch, label: next }
}

/** Many end their words with Enter, and mean no empty line. */
export function withoutLastLines(typed: string): string {
  return typed.replace(/\n+$/, '')
}
