import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { translate } from '@/base/translate'
import { resolveLanguage } from './languages'
import { loadLocaleBundle, textOf } from './load-locale'
import { mergeTexts, type TextTree } from './text-tree'

const textModules = import.meta.glob<{ default: TextTree }>(['./*.json', './partials/*/*.ts'], {
  eager: true,
})

test.each([
  [undefined, 'en'],
  ['', 'en'],
  ['pt-BR', 'pt-BR'],
  ['pt', 'pt-BR'],
  ['pt-br', 'pt-BR'],
  ['zh-TW', 'zh'],
  ['ZH', 'zh'],
  ['de-AT', 'de'],
  ['EN-us', 'en'],
  ['it', 'en'],
  ['-de', 'en'],
  ['de_DE', 'en'],
])('the tag %s gives %s', (tag, code) => {
  expect(resolveLanguage(tag)).toBe(code)
})

test('modules that fill one namespace all survive', () => {
  const merged = mergeTexts([
    { keyframes: { properties: { opacity: 'Opacity' } } },
    { keyframes: { properties: { lightIntensity: 'Intensity' } } },
  ])
  expect(merged).toEqual({ keyframes: { properties: { opacity: 'Opacity', lightIntensity: 'Intensity' } } })
  expect(textOf('en', 'keyframes.properties.opacity')).toBe('Opacity')
  expect(textOf('en', 'keyframes.properties.lightIntensity')).toBe('Intensity')
  expect(textOf('en', 'keyframes.constructor')).toBeUndefined()
})

test('a language reads in English until it is loaded, and where it lacks a text', async () => {
  expect(textOf('de', 'projects.toasts.createFailed')).toBe('The project could not be created')
  await loadLocaleBundle('de-AT')
  expect(textOf('de', 'projects.toasts.createFailed')).toBe('Das Projekt konnte nicht angelegt werden')
})

describe('every translated module has the keys and placeholders of the English one', () => {
  const translated = Object.keys(textModules).filter((path) => !isEnglish(path))
  test.each(translated)('%s', (path) => {
    const english =
      textModules[path.replace(/^\.\/[\w-]+\.json$/, './en.json').replace(/partials\/[^/]+/, 'partials/en')]
    expect(signature(textModules[path]!.default)).toEqual(signature(english!.default))
  })
})

describe('the running interface', () => {
  beforeEach(() => {
    vi.stubGlobal('document', { documentElement: { lang: 'en' } })
    vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  })
  afterEach(() => {
    vi.unstubAllGlobals()
    vi.resetModules()
  })

  test('takes the first language of the browser that the studio speaks', async () => {
    vi.stubGlobal('navigator', { languages: ['it', 'de-AT', 'en'] })
    const { startTranslation } = await import('./runtime')
    await startTranslation()
    expect(document.documentElement.lang).toBe('de')
    expect(translate('projects.relativeTime.minutesAgo', { count: 1 })).toBe('vor 1 Minute')
    expect(translate('projects.relativeTime.minutesAgo', { count: 5 })).toBe('vor 5 Minuten')
  })
})

function isEnglish(path: string): boolean {
  return path === './en.json' || path.startsWith('./partials/en/')
}

/** Each key with its placeholders and tags, which a translation may put in another order. */
function signature(tree: TextTree, prefix = ''): string[] {
  return Object.entries(tree)
    .flatMap(([key, value]) =>
      typeof value === 'string'
        ? `${prefix}${key} ${[...new Set(value.match(/\{\{\w+\}\}|<\/?\w+>/g))].sort().join(' ')}`
        : signature(value, `${prefix}${key}.`),
    )
    .sort()
}
