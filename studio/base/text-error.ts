import type { Reason } from '@quobrix/desktop-bridge/reason'
import { ERROR_TEXTS } from './error-texts'
import { fillPlaceholders, interfaceLanguage, translate, translateOr } from './translate'

type ErrorTexts = typeof ERROR_TEXTS
type KeyOf<Name extends string, Group extends string = 'errors'> = `${Group}.${Name}`
export type ErrorKey = KeyOf<keyof ErrorTexts>

type TextOf<Key> = Key extends KeyOf<infer Name extends keyof ErrorTexts> ? ErrorTexts[Name] : never
type Placeholder<Text> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never
/** What a call gives for the placeholders of a text, nothing where it has none. */
export type TextArguments<Text> = [Placeholder<Text>] extends [never]
  ? []
  : [values: Record<Placeholder<Text>, string | number | Reason>]
/** Of a text without placeholders. */
type SimpleKey = { [Key in ErrorKey]: [Placeholder<TextOf<Key>>] extends [never] ? Key : never }[ErrorKey]

/** An error that people read in their language. */
export class TextError extends Error implements Reason {
  readonly key?: string
  readonly values?: Reason['values']

  constructor({ message, key, values }: Reason, options?: ErrorOptions) {
    super(message, options)
    this.key = key
    this.values = values
  }
}

export function newReason<const Key extends ErrorKey>(
  key: Key,
  ...[values]: TextArguments<TextOf<Key>>
): Reason {
  return textReason(key, ERROR_TEXTS[key.slice('errors.'.length) as keyof ErrorTexts], values)
}

/** For texts whose English words stand in a record of their own. */
export function textReason(key: string, english: string, values?: Reason['values']) {
  if (!values) return { message: english, key }
  const message = fillPlaceholders(
    english,
    mapValues(values, (reason) => reason.message),
  )
  return { message, key, values }
}

/**
 * What is left of an error on its way to a store, a file, another thread or another program. Of English words alone and
 * of faults that nobody foresaw, people read the given text.
 */
export function reasonOf(error: unknown, unforeseen?: SimpleKey): Reason {
  const { message = String(error), key, values } = (error ?? {}) as Partial<Reason>
  if (key) return { message, key, ...(values && { values }) }
  if (!unforeseen) return { message }
  return message ? { message, key: unforeseen } : newReason(unforeseen)
}

/** As a store or file kept it; earlier releases wrote the sentence alone. */
export function storedReason(value: unknown): Reason | undefined {
  return typeof value === 'string' ? { message: value } : ((value ?? undefined) as Reason | undefined)
}

/** In the language of the person. Of a fault that nobody foresaw, only English tells its own words. */
export function errorText(
  { message, key, values = {} }: Reason,
  unforeseen: string = translate('errors.unforeseen'),
): string {
  if (interfaceLanguage() === 'en') return message || unforeseen
  if (!key) return unforeseen
  return translateOr(
    key as ErrorKey,
    message,
    mapValues(values, (reason) => errorText(reason)),
  )
}

/** For what programs and agents may also say in their own words: these show where there is no key. */
export function toldText(reason: Reason): string {
  return errorText(reason, reason.message)
}

function mapValues(
  values: NonNullable<Reason['values']>,
  textOf: (reason: Reason) => string,
): Record<string, string | number> {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, typeof value === 'object' ? textOf(value) : value]),
  )
}
