import { resolveLanguage } from './languages'
import { findText, mergeTexts, type TextTree } from './text-tree'

interface TextModule {
  default?: TextTree
}

const englishTextModules = import.meta.glob<TextModule>(['./en.json', './partials/en/*.ts'], { eager: true })
const fetchedTextModules = import.meta.glob<TextModule>([
  './*.json',
  './partials/*/*.ts',
  '!./en.json',
  '!./partials/en/*.ts',
])

/** The texts of each language that is here; it only grows. */
const textsByLanguage = new Map<string, TextTree>([['en', mergeModules(englishTextModules)]])

/** Fetches all text modules of a language, once. When one fails nothing is added, and the next call tries again. */
export async function loadLocaleBundle(language: string): Promise<void> {
  const code = resolveLanguage(language)
  if (textsByLanguage.has(code)) return
  const fetches = Object.entries(fetchedTextModules).filter(([path]) => isModuleOf(path, code))
  const modules = await Promise.all(
    fetches.map(async ([path, fetchModule]) => [path, await fetchModule()] as const),
  )
  textsByLanguage.set(code, mergeModules(Object.fromEntries(modules)))
}

/** What the language lacks reads in English. */
export function textOf(language: string, key: string): string | undefined {
  const texts = textsByLanguage.get(language)
  return (texts && findText(texts, key)) ?? findText(textsByLanguage.get('en')!, key)
}

function isModuleOf(path: string, code: string): boolean {
  return path === `./${code}.json` || path.startsWith(`./partials/${code}/`)
}

/** The base file first, then the partials by name. */
function mergeModules(modules: Readonly<Record<string, TextModule>>): TextTree {
  const paths = Object.keys(modules).sort()
  const ordered = [...paths.filter(isBaseFile), ...paths.filter((path) => !isBaseFile(path))]
  return mergeTexts(ordered.map((path) => modules[path]!.default ?? {}))
}

function isBaseFile(path: string): boolean {
  return path.endsWith('.json')
}
