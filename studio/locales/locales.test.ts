import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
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

test('every step that a person makes has its words', () => {
  const studio = fileURLToPath(new URL('..', import.meta.url))
  const files = (readdirSync(studio, { recursive: true }) as string[]).filter(
    // What an agent does there is told by its own summary.
    (path) => /\.tsx?$/.test(path) && !path.includes('.test.') && !path.startsWith(join('executor', 'edits')),
  )
  const commands = files.flatMap((path) => {
    const source = readFileSync(join(studio, path), 'utf8')
    const calls = source.matchAll(/(?:Command|ForGood|group)\(\s*(?:\{ type: )?'([A-Z][A-Z_]+)'/g)
    return [...calls].map(([, name]) => name!)
  })
  expect(commands.length).toBeGreaterThan(100)
  const english = mergeTexts(
    Object.entries(textModules).flatMap(([path, module]) => (isEnglish(path) ? [module.default] : [])),
  )
  const words = english.history as TextTree
  // The words of this one depend on what it did.
  expect(commands.filter((name) => name !== 'UPDATE_TRANSFORMS' && !words[name])).toEqual([])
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
