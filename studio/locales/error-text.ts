import { interfaceLanguage, type TextKey, translate } from '@/base/translate'
import english from './partials/en/start/errors'

/**
 * Errors speak English, as logs, agents and workers need them. The person reads the sentence of their language: lines,
 * what stands behind a file's name and lists within a sentence one by one. What the catalogue doesn't know stays.
 */
export function errorText(message: string): string {
  if (interfaceLanguage() === 'en') return message
  return message.split('\n').map(sentenceOf).join('\n')
}

function sentenceOf(english: string): string {
  for (const [key, sentence] of sentences()) {
    const values = sentence.exec(english)
    if (!values) continue
    const parts = Object.entries(values.groups ?? {}).map(([name, part]) => [name, sentenceOf(part)])
    return translate(`errors.${key}` as TextKey, Object.fromEntries(parts))
  }
  const [, fileName, reason] = /^(\S.*?\.\w+: )(.+)$/.exec(english) ?? []
  return fileName && reason ? fileName + sentenceOf(reason) : english
}

let known: [key: string, sentence: RegExp][] | undefined

function sentences(): [string, RegExp][] {
  known ??= Object.entries(english.errors).map(([key, text]) => {
    const pattern = text
      .replace(/[.*+?^$()|[\]\\]/g, '\\$&')
      .replace(/\{\{(\w+)\}\}/g, (_placeholder, name: string) => `(?<${name}>.+?)`)
    return [key, new RegExp(`^${pattern}$`)]
  })
  return known
}
