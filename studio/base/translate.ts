/**
 * Filled by the English texts, which stand after all that speaks.
 * @public
 */
// biome-ignore lint/suspicious/noEmptyInterface: its one member is declared where the texts are.
export interface EnglishTexts {}

/**
 * Filled by the names that the other languages have for what is called in English where it is defined.
 * @public
 */
// biome-ignore lint/suspicious/noEmptyInterface: as above.
export interface TranslatedNames {}

type KeysOf<Tree> = Tree extends string
  ? never
  : {
      [Key in keyof Tree & string]: Tree[Key] extends string ? FormOf<Key> : `${Key}.${KeysOf<Tree[Key]>}`
    }[keyof Tree & string]

type FormOf<Key extends string> = Key extends `${infer Stem}_${'one' | 'other'}` ? Stem : Key

/** A key that has an English text; of those for one and for many the part that they share. */
export type TextKey = KeysOf<EnglishTexts[keyof EnglishTexts]>

/** What may stand behind a shared beginning of keys; behind each of them where there are several. */
export type TextIn<Group extends string> = {
  [One in Group]: (
    name: TextKey extends infer Key ? (Key extends `${One}.${infer Name}` ? Name : never) : never,
  ) => void
}[Group] extends (name: infer Name extends string) => void
  ? Name
  : never

/** Values with the keys of their names. */
export type NamedValues<Value extends string = string> = readonly (readonly [value: Value, key: TextKey])[]

/** For what shows values of several groups. */
export function keysIn<const Group extends string, const Name extends TextIn<Group>>(
  group: Group,
  names: readonly Name[],
): NamedValues<Name> {
  return names.map((name) => [name, `${group}.${name}` as TextKey])
}

/** Also of a name or sentence that has its English words where it is defined. */
export type NameKey = TextKey | KeysOf<TranslatedNames[keyof TranslatedNames]>

/** A key with a part that only the running studio knows passes when a name can have it. */
type KnownKey<Key extends string> = [Key] extends [NameKey]
  ? Key
  : string extends Key
    ? NameKey
    : Key extends unknown
      ? [Extract<NameKey, Key>] extends [never]
        ? never
        : Key
      : never

export interface TextValues {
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

export type Translate = typeof translate

/** The text of the active language, else the English one. */
export function translate(key: TextKey, values: TextValues = {}): string {
  return fillPlaceholders(findText(key, values) ?? key, values)
}

/** For what has its English words where it is defined, not among the texts. */
export function translateOr<const Key extends string>(
  key: KnownKey<Key>,
  english: string,
  values: TextValues = {},
): string {
  return fillPlaceholders(findText(key, values) ?? english, values)
}

/** For a command's words where they name something: the ellipsis only promises a dialog. */
export function withoutEllipsis(command: string): string {
  return command.replace(/\s*…$/, '')
}

function findText(key: string, { count }: TextValues): string | undefined {
  const form = count === undefined ? undefined : translator.translate(key + pluralSuffix(count))
  return form ?? translator.translate(key)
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

function decimalText(value: number): string {
  return value.toLocaleString(interfaceLanguage(), { useGrouping: false, maximumFractionDigits: 20 })
}

export function fillPlaceholders(text: string, values: Readonly<Record<string, unknown>>): string {
  return text.replace(/\{\{\s*([\w.]+)\s*\}\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined
    if (value === undefined || value === null) return placeholder
    return typeof value === 'number' && !Number.isInteger(value) ? decimalText(value) : String(value)
  })
}
