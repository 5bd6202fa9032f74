import { expect, test } from 'vitest'
import { installTranslator, translate } from './translate'

test('defaults answer before a translator is there, with plurals and placeholders', () => {
  const options = { defaultValue_one: '{{count}} clip', defaultValue_other: '{{count}} clips' }
  expect(translate('clips', { ...options, count: 1 })).toBe('1 clip')
  expect(translate('clips', { ...options, count: 0 })).toBe('0 clips')
  expect(translate('greeting', { defaultValue: 'Hi {{ name }}, {{missing}}', name: 'Ada' })).toBe(
    'Hi Ada, {{missing}}',
  )
  expect(translate('unknown.key')).toBe('unknown.key')
})

test('texts of the language win over defaults, and it decides what counts as one', () => {
  const french: Record<string, string> = { clips_one: '{{count}} plan', clips_other: '{{count}} plans' }
  installTranslator({
    translate: (key) => french[key],
    language: () => 'fr',
    onChange: () => () => {},
  })
  expect(translate('clips', { count: 0, defaultValue: 'clips' })).toBe('0 plan')
  expect(translate('clips', { count: 2 })).toBe('2 plans')
})
