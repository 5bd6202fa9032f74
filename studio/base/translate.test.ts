/*
 * Runs the translation functions against a small made-up French translator, which stays installed
 * for the whole module afterwards.
 */
import { expect, test } from 'vitest'
import { installTranslator, type TextKey, translate, translateOr } from './translate'

test('the language fills its texts and decides what counts as one', () => {
  const french: Record<string, string> = { clips_one: '{{count}} plan', clips_other: '{{count}} plans' }
  installTranslator({ translate: (key) => french[key], language: () => 'fr', onChange: () => () => {} })
  const clips = 'clips' as TextKey
  // French counts 0 as one, unlike English.
  expect(translate(clips, { count: 0 })).toBe('0 plan')
  expect(translate(clips, { count: 2 })).toBe('2 plans')
  expect(translateOr(clips, '{{count}} clips', { count: 2 })).toBe('2 plans')
  // There is no French text for this key, so the given English one is used, yet its number is
  // still written the French way.
  expect(translateOr('pause' as TextKey, '{{seconds}} s', { seconds: 0.5 })).toBe('0,5 s')
  expect(translateOr('greeting' as TextKey, 'Hi {{ name }}, {{missing}}', { name: 'Ada' })).toBe(
    'Hi Ada, {{missing}}',
  )
})
