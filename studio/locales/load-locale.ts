import english from './en'
import { resolveLanguage } from './languages'
import { findText, type TextTree } from './text-tree'

const fetchTexts: Readonly<Record<string, () => Promise<{ default: TextTree }>>> = {
  es: () => import('./es'),
  fr: () => import('./fr'),
  de: () => import('./de'),
  'pt-BR': () => import('./pt-BR'),
  tr: () => import('./tr'),
  ja: () => import('./ja'),
  ko: () => import('./ko'),
  zh: () => import('./zh'),
}

/** The texts of each language that is here; it only grows. */
const textsByLanguage = new Map([['en', english]])

/** Fetches the texts of a language, once. When that fails nothing is added, and the next call tries again. */
export async function loadLocaleBundle(language: string): Promise<void> {
  const code = resolveLanguage(language)
  if (textsByLanguage.has(code)) return
  textsByLanguage.set(code, (await fetchTexts[code]!()).default)
}

/** What the language lacks reads in English. */
export function textOf(language: string, key: string): string | undefined {
  const texts = textsByLanguage.get(language)
  return (texts && findText(texts, key)) ?? findText(english, key)
}
