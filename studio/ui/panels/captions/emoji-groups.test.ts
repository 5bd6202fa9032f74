/*
 * Checks for each supported language that a group's text has exactly one word entry per emoji,
 * none of them empty.
 */
import { expect, test } from 'vitest'
import { SUPPORTED_LANGUAGES } from '@/locales/languages'
import { loadLocaleBundle, textOf } from '@/locales/load-locale'
import { emojiGroups } from './emoji-groups'

test.each(SUPPORTED_LANGUAGES.map(({ code }) => code))(
  'each emoji has words of its own in %s',
  async (code) => {
    await loadLocaleBundle(code)
    for (const { name, entries } of emojiGroups((key) => textOf(code, key)!)) {
      // Flags get their names from Intl.DisplayNames, not from the texts.
      if (name === 'flags') continue
      const texts = textOf(code, `captionEditor.emojiWords.${name}`)!.split('|')
      expect(entries.map(({ words }) => words)).toEqual(texts)
      expect(texts).not.toContain('')
    }
  },
)
