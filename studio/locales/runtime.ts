import { createLogger } from '@/base/logger'
import { keepText, storedText } from '@/base/stored-value'
import { installTranslator } from '@/base/translate'
import { resolveLanguage } from './languages'
import { loadLocaleBundle, loadStartTexts, textOf } from './load-locale'

const STORAGE_KEY = 'quobrix-studio-language'

const log = createLogger('Locales')
const listeners = new Set<() => void>()
let language = 'en'
/** The latest choice; one that loads slower than the next must not win. */
let chosenLanguage = language

/** English answers at once; the person's language takes over when the texts of home are here. */
export async function startTranslation(): Promise<void> {
  installTranslator({
    translate: (key) => textOf(language, key),
    language: () => language,
    onChange(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  })
  try {
    await switchTo(preferredLanguage(), loadStartTexts)
  } catch (error) {
    log.warn('The texts of the preferred language could not be loaded', error)
  }
}

/** All texts of the language. When they cannot be fetched, the editor speaks English. */
export async function loadEditorTexts(): Promise<void> {
  try {
    await loadLocaleBundle(language)
  } catch (error) {
    log.warn('The texts of the editor could not be loaded', error)
    await loadLocaleBundle('en')
  }
}

/** What a page beyond home, or a part of home that is opened later, needs with its code. */
export async function withEditorTexts<Module>(module: Promise<Module>): Promise<Module> {
  const [loaded] = await Promise.all([module, loadEditorTexts()])
  return loaded
}

/** Rejects, and keeps the language, when the texts cannot be fetched. */
export async function setInterfaceLanguage(code: string): Promise<void> {
  await switchTo(code, loadLocaleBundle)
  keepText(STORAGE_KEY, language)
}

async function switchTo(code: string, load: (language: string) => Promise<void>): Promise<void> {
  const chosen = resolveLanguage(code)
  const earlier = chosenLanguage
  chosenLanguage = chosen
  try {
    await load(chosen)
  } catch (error) {
    if (chosenLanguage === chosen) chosenLanguage = earlier
    throw error
  }
  if (chosenLanguage !== chosen) return
  document.documentElement.lang = chosen
  if (chosen === language) return
  language = chosen
  for (const listener of listeners) listener()
}

/** The language chosen here, else the first of the browser's that the studio speaks. */
function preferredLanguage(): string {
  const tags = [storedText(STORAGE_KEY), ...navigator.languages].filter((tag) => tag !== null)
  return tags.find((tag) => resolveLanguage(tag) !== 'en' || /^en\b/i.test(tag)) ?? 'en'
}
