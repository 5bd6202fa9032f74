import english from './en'
import { resolveLanguage } from './languages'
import { findText, type TextTree } from './text-tree'

type FetchTexts = () => Promise<{ default: TextTree }>

const fetchTexts: Readonly<Record<string, FetchTexts>> = {
  en: () => import('./whole-en'),
  es: () => import('./es'),
  fr: () => import('./fr'),
  de: () => import('./de'),
  'pt-BR': () => import('./pt-BR'),
  tr: () => import('./tr'),
  ja: () => import('./ja'),
  ko: () => import('./ko'),
  zh: () => import('./zh'),
}

/** What home and its pages say. */
const fetchStartTexts: Readonly<Record<string, FetchTexts>> = {
  es: () => import('./start/es'),
  fr: () => import('./start/fr'),
  de: () => import('./start/de'),
  'pt-BR': () => import('./start/pt-BR'),
  tr: () => import('./start/tr'),
  ja: () => import('./start/ja'),
  ko: () => import('./start/ko'),
  zh: () => import('./start/zh'),
}

/** The texts of each language that are here; it only grows. */
const textsByLanguage = new Map([['en', english]])
const wholeLanguages = new Set<string>()

/** Fetches the texts of a language, once. When that fails nothing is added, and the next call tries again. */
export async function loadLocaleBundle(language: string): Promise<void> {
  const code = resolveLanguage(language)
  if (wholeLanguages.has(code)) return
  textsByLanguage.set(code, (await fetchTexts[code]!()).default)
  wholeLanguages.add(code)
}

/** Fetches what home needs of a language; the rest comes with the whole. */
export async function loadStartTexts(language: string): Promise<void> {
  const code = resolveLanguage(language)
  if (textsByLanguage.has(code)) return
  const texts = (await fetchStartTexts[code]!()).default
  if (!textsByLanguage.has(code)) textsByLanguage.set(code, texts)
}

/** What the language lacks reads in English. */
export function textOf(language: string, key: string): string | undefined {
  const texts = textsByLanguage.get(language)
  return (texts && findText(texts, key)) ?? findText(textsByLanguage.get('en')!, key)
}
