export interface TranslateOptions {
  /** The English text for a key without one. */
  defaultValue?: string
  defaultValue_one?: string
  defaultValue_other?: string
  /** Fills `{{count}}` and picks the key's form `_one` or `_other`. */
  count?: number
  [name: string]: unknown
}

/** What knows the texts of the languages; placeholders and plurals are filled in here. */
interface Translator {
  /** The text of a full key in the active language, placeholders as written; undefined when there is none. */
  translate(key: string): string | undefined
  language(): string
  onChange(listener: () => void): () => void
}

let translator: Translator = {
  translate: () => undefined,
  language: () => 'en',
  onChange: () => () => {},
}

export function installTranslator(installed: Translator): void {
  translator = installed
}

/** The text of the active language, else the default, else the key. */
export function translate(key: string, options: TranslateOptions = {}): string {
  const plural = options.count === undefined ? null : pluralSuffix(options.count)
  const text =
    (plural && translator.translate(key + plural)) ??
    translator.translate(key) ??
    (plural && options[`defaultValue${plural}`]) ??
    options.defaultValue ??
    key
  return fillPlaceholders(text, options)
}

export function interfaceLanguage(): string {
  return translator.language()
}

export function onLanguageChange(listener: () => void): () => void {
  return translator.onChange(listener)
}

function pluralSuffix(count: number): '_one' | '_other' {
  return new Intl.PluralRules(interfaceLanguage()).select(count) === 'one' ? '_one' : '_other'
}

function fillPlaceholders(text: string, values: Readonly<Record<string, unknown>>): string {
  return text.replace(/\{\{\s*([\w.]+)\s*\}\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined
    return value === undefined || value === null ? placeholder : String(value)
  })
}
