import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { translate } from '@/base/translate'
import type { TextItem } from '@/document/records'
import { textStylePresets } from '@/document/values/text-style-presets'
import { textStyleName } from '@/locales/catalogue-names'

const LONGEST_NAME = 60

/** A title is called by its words until a person has given it another name than that of its design. */
export function nameByWords({ text, label }: TextItem, patch: Partial<TextItem>): Partial<TextItem> {
  const next = nameOf(patch.text ?? '')
  const isGiven =
    label !== nameOf(text) &&
    label !== translate('editor.addLayer.Text') &&
    !textStylePresets.some((design) => design.label === label || textStyleName(design) === label)
  return next === '' || isGiven ? patch : { ...patch, label: next }
}

function nameOf(words: string): string {
  return cutText(words.replace(/\s+/g, ' '), LONGEST_NAME)
}
