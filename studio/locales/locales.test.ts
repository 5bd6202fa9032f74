/*
 * Holds the catalogues, the loader and the code that asks for texts against each other. Some tests
 * compare modules file by file through a glob, others load a language and look keys up as the
 * interface does, and one searches the source for keys that nothing names. Loaded texts live in a
 * map that the tests share and that never shrinks, so the order of the tests matters. The last
 * group starts the runtime with stubbed browser globals.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { AUDIO_EFFECT_DEFINITIONS } from '@quobrix/agent-core/catalogue/audio-effects'
import { COLOR_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/color-properties'
import { DISCRETE_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { EASING_DEFINITIONS } from '@quobrix/agent-core/catalogue/easings'
import { PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/properties'
import { PROPERTY_DESCRIPTIONS } from '@quobrix/agent-core/catalogue/property-descriptions'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { installTranslator, translate, translateOr } from '@/base/translate'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import { transitionDefinitions } from '@/document/core/transition-catalogue'
import { textStylePresets } from '@/document/values/text-style-presets'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { captionLookTemplates } from '@/text/captions/look-templates'
import { captionRecipes } from '@/text/captions/recipes'
import {
  audioEffectParamLabel,
  audioEffectTexts,
  captionStyleDescription,
  captionStyleName,
  easingLabel,
  effectName,
  effectParamLabel,
  effectParamOptions,
  libraryShaderTexts,
  propertyHint,
  textStyleName,
  transitionDescription,
  transitionName,
  transitionParameterLabel,
} from './catalogue-names'
import { resolveLanguage, SUPPORTED_LANGUAGES } from './languages'
import { loadLocaleBundle, textOf } from './load-locale'
import { mergeTexts, type TextTree } from './text-tree'

/**
 * The keys are relative paths such as ./partials/de/account.ts. Swapping the language folder in
 * such a path leads to the same module in another language.
 */
const textModules = import.meta.glob<{ default: TextTree }>('./partials/*/**/*.ts', {
  eager: true,
})

// An exact code wins; otherwise the part before the first hyphen is compared in lower case.
// "pt-br" is no exact code, so "pt" finds pt-BR. "-de" gives an empty first part and "de_DE" has
// no hyphen to split at, so both end at English.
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

test('modules that fill one namespace all survive', async () => {
  // Until this call English holds only the texts of its start modules.
  await loadLocaleBundle('en')
  const merged = mergeTexts([
    { keyframes: { properties: { opacity: 'Opacity' } } },
    { keyframes: { properties: { lightIntensity: 'Intensity' } } },
  ])
  expect(merged).toEqual({ keyframes: { properties: { opacity: 'Opacity', lightIntensity: 'Intensity' } } })
  expect(textOf('en', 'keyframes.properties.opacity')).toBe('Opacity')
  expect(textOf('en', 'keyframes.properties.lightIntensity')).toBe('Intensity')
  // Every plain object inherits a constructor, so the lookup must count only keys that the tree
  // itself has.
  expect(textOf('en', 'keyframes.constructor')).toBeUndefined()
})

test('a language reads in English until it is loaded, and where it lacks a text', async () => {
  // This line needs German to be still unloaded, so no earlier test in this file may load it.
  expect(textOf('de', 'projects.toasts.createFailed')).toBe('The project could not be created')
  // The loader resolves de-AT and stores the texts under de. textOf resolves nothing and has to be
  // given the exact code.
  await loadLocaleBundle('de-AT')
  expect(textOf('de', 'projects.toasts.createFailed')).toBe('Das Projekt konnte nicht angelegt werden')
})

describe('every language', () => {
  const languages = SUPPORTED_LANGUAGES.map(({ code }) => code).filter((code) => code !== 'en')
  test.each(languages)('%s has each English module with its keys and placeholders', (code) => {
    // German stands for sentences that have their English words in the code.
    const isSource = (path: string) => isEnglish(path) || /\/de\/(agent-facts|shader-faults)/.test(path)
    for (const path of Object.keys(textModules).filter(isSource)) {
      // Only the first match is replaced, which is the language folder:
      // ./partials/en/start/errors.ts becomes ./partials/fr/start/errors.ts for French.
      const translated = path.replace(/\/(en|de)\//, `/${code}/`)
      // A module that doesn't exist counts as an empty tree, so the failure lists all its keys,
      // with the path as the message.
      expect(signature(textModules[translated]?.default ?? {}), translated).toEqual(
        signature(textModules[path]!.default),
      )
    }
  })

  test.each(languages)('%s names all that people choose from', async (code) => {
    await loadLocaleBundle(code)
    const missing = new Set<string>()
    // This translator notes each key that yields no text. As textOf falls back to English, a key
    // lands here only when neither the language nor English has it; a text that a translation
    // alone lacks shows up in the module comparison above.
    installTranslator({
      translate(key) {
        const text = textOf(code, key)
        if (!text) missing.add(key)
        return text
      },
      language: () => code,
      onChange: () => () => {},
    })
    registerBuiltInEffects()
    // The names returned here and below are dropped. The calls matter only for the keys they ask
    // the translator for.
    transitionDefinitions.forEach(transitionName)
    transitionDefinitions.forEach(transitionDescription)
    for (const { parameters = [] } of transitionDefinitions) parameters.forEach(transitionParameterLabel)
    textStylePresets.forEach(textStyleName)
    captionRecipes.forEach(captionStyleName)
    captionRecipes.forEach(captionStyleDescription)
    captionLookTemplates.forEach(captionStyleName)
    for (const effect of Object.values(AUDIO_EFFECT_DEFINITIONS)) {
      audioEffectTexts(effect)
      effect.params.forEach(audioEffectParamLabel)
    }
    for (const key of [...COLOR_PROPERTY_KEYS, ...DISCRETE_PROPERTY_KEYS, ...PROPERTY_KEYS]) {
      translateOr(`keyframes.properties.${key}`, key)
    }
    Object.keys(PROPERTY_DESCRIPTIONS).forEach(propertyHint)
    ;(await loadShaderLibrary()).forEach(libraryShaderTexts)
    for (const { id } of EASING_DEFINITIONS) easingLabel(id)
    for (const effect of gpuEffectRegistry.values()) {
      effectName(effect)
      for (const [param, spec] of Object.entries(effect.params)) {
        effectParamLabel(effect, param, spec)
        effectParamOptions(effect, spec)
      }
    }
    // Only some effects call a setting otherwise than the rest, and a style's opacity needs no hint.
    const optional =
      /^effects\.(params|options)Of\.|^keyframes\.hints\.\w+(Opacity|Size|Soften|OverlayAngle)$/
    // The pattern is case-sensitive and wants something before the ending: a missing
    // keyframes.hints.textOpacity would pass, a missing keyframes.hints.opacity would not.
    expect([...missing].filter((key) => !optional.test(key))).toEqual([])
  })
})

describe('the code and its English texts', () => {
  const studio = fileURLToPath(new URL('..', import.meta.url))
  // A use has to come from running code, so neither tests nor the text modules themselves count.
  const sources = (readdirSync(studio, { recursive: true }) as string[])
    .filter((path) => /\.tsx?$/.test(path) && !path.includes('.test.') && !path.includes('partials'))
    .map((path) => ({ path, code: readFileSync(join(studio, path), 'utf8') }))
  const english = mergeTexts(
    Object.entries(textModules).flatMap(([path, module]) => (isEnglish(path) ? [module.default] : [])),
  )

  test('no text is left over from what nobody sees any more', () => {
    // The desktop and agent-host code names keys too. It is read as raw text, so none of it runs
    // here.
    const hosts = import.meta.glob<string>(['../../{desktop,agent-host}/**/*.ts', '!**/*.test.ts'], {
      eager: true,
      query: '?raw',
      import: 'default',
    })
    const code = [...sources.map((source) => source.code), ...Object.values(hosts)].join('\n')
    // Collects dotted names that stand whole between quotes, such as
    // 'projects.toasts.createFailed'. Other dotted strings get in as well, which does no harm, as
    // the set is only asked about existing keys.
    const named = new Set(code.match(/(?<=['"`])[a-z]\w*(\.[\w-]+)+(?=['"`])/gi))
    // Collects what a template says before its first expression. The "errors." in errorText's
    // template thus marks all error sentences as used.
    const begun = new Set(Array.from(code.matchAll(/`([a-z]\w*\.[\w.-]*)\$\{/gi), ([, start]) => start!))
    /** Named whole, or begun there: `media.type.${kind}`, or a group or field handed on by its name. */
    const isUsed = (key: string) =>
      named.has(key) ||
      Array.from(key, (letter, at) => [letter, key.slice(0, at)] as const).some(
        ([next, start]) => begun.has(start) || (/[.A-Z]/.test(next) && named.has(start)),
      )
    // A key also counts when a shorter name ends right before a dot or a capital. Naming
    // 'quickTools.intro' covers quickTools.introNoAgent, and naming 'composer.chips.choose' covers
    // all that is below it.
    expect(textKeys(english).filter((key) => !isUsed(key))).toEqual([])
  })
})

describe('the running interface', () => {
  // The stubbed storage answers null for every key, so no remembered choice can come before the
  // browser's languages.
  beforeEach(() => {
    vi.stubGlobal('document', { documentElement: { lang: 'en' } })
    vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  })
  // The reset gives a later import of the runtime fresh module state. The translate imported at
  // the top stays with the old modules, so a further test here would have to import it again
  // together with the runtime.
  afterEach(() => {
    vi.unstubAllGlobals()
    vi.resetModules()
  })

  test('takes the first language of the browser that the studio speaks', async () => {
    // resolveLanguage turns "it" into English, so resolving just the first entry would give the
    // wrong result. The runtime has to pass over it and reach de-AT.
    vi.stubGlobal('navigator', { languages: ['it', 'de-AT', 'en'] })
    const { startTranslation } = await import('./runtime')
    await startTranslation()
    expect(document.documentElement.lang).toBe('de')
    // The caller names the key without a suffix; the count picks the form for one or for many.
    expect(translate('projects.relativeTime.minutesAgo', { count: 1 })).toBe('vor 1 Minute')
    expect(translate('projects.relativeTime.minutesAgo', { count: 5 })).toBe('vor 5 Minuten')
  })
})

function isEnglish(path: string): boolean {
  return path.startsWith('./partials/en/')
}

/** Those for one and for many share a key. */
function textKeys(tree: TextTree, prefix = ''): string[] {
  // autosaveEvery_one and autosaveEvery_other both give account.autosaveEvery. The list keeps
  // both, so an unused plural is reported twice.
  return Object.entries(tree).flatMap(([key, value]) =>
    typeof value === 'string'
      ? prefix + key.replace(/_(one|other)$/, '')
      : textKeys(value, `${prefix}${key}.`),
  )
}

/** Each key with its placeholders and tags, which a translation may put in another order. */
function signature(tree: TextTree, prefix = ''): string[] {
  // autosaveEvery_other in account.ts gives "account.autosaveEvery_other {{count}}". Plural
  // suffixes stay, so a translation needs the same forms as its source. A placeholder used twice
  // counts once, and a text without any leaves just the key and a space.
  return Object.entries(tree)
    .flatMap(([key, value]) =>
      typeof value === 'string'
        ? `${prefix}${key} ${[...new Set(value.match(/\{\{\w+\}\}|<\/?\w+>/g))].sort().join(' ')}`
        : signature(value, `${prefix}${key}.`),
    )
    .sort()
}
