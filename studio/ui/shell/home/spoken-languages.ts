import { compareNames } from '@/base/names'
import { interfaceLanguage } from '@/base/translate'

const CODES = [
  'en',
  'es',
  'fr',
  'de',
  'it',
  'pt',
  'nl',
  'pl',
  'sv',
  'tr',
  'ru',
  'uk',
  'ar',
  'hi',
  'id',
  'ja',
  'ko',
  'zh',
]

/** The languages that a video can be spoken in, named and sorted as the person reads them. */
export function spokenLanguages(): { code: string; name: string }[] {
  return languageNames(CODES)
}

export function languageNames(codes: readonly string[]): { code: string; name: string }[] {
  const names = new Intl.DisplayNames([interfaceLanguage()], { type: 'language' })
  return codes
    .map((code) => ({ code, name: names.of(code) ?? code }))
    .sort((a, b) => compareNames(a.name, b.name))
}
