import { useSyncExternalStore } from 'react'
import { interfaceLanguage, onLanguageChange, translate } from '@/base/translate'

/** One function a language, so that what a view memoises by it is made again. */
const translators = new Map<string, typeof translate>()

/** Draws the component again when the language changes. */
export function useTranslate(): typeof translate {
  const language = useSyncExternalStore(onLanguageChange, interfaceLanguage)
  let translator = translators.get(language)
  if (!translator) {
    translator = (key, options) => translate(key, options)
    translators.set(language, translator)
  }
  return translator
}
