import { interfaceLanguage } from '@/base/translate'
import type { TextItem } from '../records'
import { ItemsStore } from './items-store'

const LETTERS = [
  ['ja', /[\p{Script=Hiragana}\p{Script=Katakana}]/u],
  ['ko', /\p{Script=Hangul}/u],
] as const

/** Chinese letters look different in each language: new ones are of the studio's, else of the project's other words. */
export function hanLanguage(words: string): TextItem['textLanguage'] {
  if (!/\p{Script=Han}/u.test(words)) return undefined
  const language = interfaceLanguage()
  if (language === 'ja' || language === 'ko') return language
  if (language === 'zh') return undefined
  const { items } = ItemsStore.getState()
  return LETTERS.find(([, letters]) => items.some(({ text }) => text && letters.test(text)))?.[0]
}
