import { isRecord } from '@quobrix/agent-core/plain-data'
import type { z } from 'zod'
import { parseHexColor } from '@/base/color'
import { createLogger } from '@/base/logger'
import { type Fields, isNumber } from './stored-fields'

const log = createLogger('StoredFields')

/** What can be used of a stored value; undefined for nothing. */
export type Reader<T> = (value: unknown) => T | undefined

/** What a reader finds. */
export type Found<Read extends Reader<unknown>> = Exclude<ReturnType<Read>, undefined>

export type FieldReaders = Record<string, Reader<unknown>>

/** The record that these readers find. What may be missing is optional, so one description serves reader and type. */
export type RecordOf<Readers extends FieldReaders, Needed extends keyof Readers = never> = Joined<
  { [Field in Needed | SureField<Readers>]: Found<Readers[Field]> } & {
    [Field in Exclude<keyof Readers, Needed | SureField<Readers>>]?: Found<Readers[Field]>
  }
>

/** One type of several, which errors then tell field by field. */
type Joined<Parts> = { [Field in keyof Parts]: Parts[Field] }

/** Those whose readers always find something. */
type SureField<Readers extends FieldReaders> = {
  [Field in keyof Readers]: undefined extends ReturnType<Readers[Field]> ? never : Field
}[keyof Readers]

export const readFlag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)

export const readTrue: Reader<boolean> = (value) => (value === true ? value : undefined)

export const readNumber: Reader<number> = (value) => (isNumber(value) ? value : undefined)

export const readPositive: Reader<number> = (value) => (isNumber(value) && value > 0 ? value : undefined)

/** Frames or seconds. */
export const readLength: Reader<number> = (value) => (isNumber(value) && value >= 0 ? value : undefined)

export const readText: Reader<string> = (value) => (typeof value === 'string' && value ? value : undefined)

/** An empty one too. */
export const readAnyText: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)

export function textUpTo(length: number): Reader<string> {
  return (value) => readText(value)?.slice(0, length)
}

export const readColor: Reader<string> = (value) =>
  typeof value === 'string' && parseHexColor(value) ? value : undefined

/** An id that may become the name of a file or folder. */
export const fileNameId: Reader<string> = (value) =>
  typeof value === 'string' && /^[^\p{Cc}/\\:]+$/u.test(value) && value !== '.' && value !== '..'
    ? value
    : undefined

export function numberWithin(low: number, high: number): Reader<number> {
  return (value) => (isNumber(value) ? Math.min(high, Math.max(low, value)) : undefined)
}

export function wholeWithin(low: number, high: number): Reader<number> {
  return (value) => (isNumber(value) ? Math.min(high, Math.max(low, Math.round(value))) : undefined)
}

/** A list of exactly so many numbers. */
export function numbersOf<Tuple extends number[]>(length: Tuple['length']): Reader<Tuple> {
  return (value) =>
    Array.isArray(value) && value.length === length && value.every(isNumber) ? (value as Tuple) : undefined
}

export function choiceOf<const Choice>(...choices: readonly Choice[]): Reader<Choice> {
  return (value) => choices.find((choice) => choice === value)
}

/** The entries that can be used; undefined when there are none. */
export function listOf<T>(readEntry: Reader<T>, longest = Number.POSITIVE_INFINITY): Reader<T[]> {
  return (value) => {
    if (!Array.isArray(value)) return undefined
    const list: T[] = []
    for (const stored of value) {
      const entry = readEntry(stored)
      if (entry !== undefined) list.push(entry)
      if (list.length === longest) break
    }
    return list.length > 0 ? list : undefined
  }
}

/** Also an empty list, and the stored one itself where all of it stays: long ones are compared by identity. */
export function keptListOf<T>(readEntry: Reader<T>): Reader<T[]> {
  return (value) => {
    if (!Array.isArray(value)) return undefined
    return value.every((entry) => readEntry(entry) === entry) ? value : (listOf(readEntry)(value) ?? [])
  }
}

/** The record itself when these of its fields are numbers. */
export function withNumbers<T extends object>(...fields: (keyof T & string)[]): Reader<T> {
  return (value) =>
    isRecord(value) && fields.every((field) => isNumber(value[field])) ? (value as T) : undefined
}

/** The value as it stands, where the schema takes it. */
export function fitting<Value>(schema: z.ZodType<Value>): Reader<Value> {
  return (value) => {
    const { success, error } = schema.safeParse(value)
    if (success) return value as Value
    if (value !== undefined) log.warn('A stored setting does not fit and was left out', error)
    return undefined
  }
}

/** A record whose keys come from outside. */
export function recordByKey<T>(readEntry: Reader<T>): Reader<Record<string, T>> {
  return (value) => {
    if (!isRecord(value)) return undefined
    const entries = Object.entries(value).flatMap(([key, stored]) => {
      const entry = key === '__proto__' ? undefined : readEntry(stored)
      return entry === undefined ? [] : [[key, entry] as const]
    })
    return entries.length > 0 ? Object.fromEntries(entries) : undefined
  }
}

/** For a field that is never missing. */
export function withDefault<T>(read: Reader<T>, fallback: NoInfer<T>): (value: unknown) => T {
  return (value) => read(value) ?? fallback
}

/** The record's readable fields; undefined without any, or where a required one is missing. */
export function recordOf<Readers extends FieldReaders, Needed extends keyof Readers & string = never>(
  readers: Readers,
  required: readonly Needed[] = [],
): Reader<RecordOf<Readers, Needed>> {
  const isRequired = new Set<string>(required)
  const fields = Object.entries(readers)
  return (value) => {
    if (!isRecord(value)) return undefined
    const record: Fields = {}
    let isEmpty = true
    for (const [field, read] of fields) {
      const content = read(Object.hasOwn(value, field) ? value[field] : undefined)
      if (content === undefined) {
        if (isRequired.has(field)) return undefined
        continue
      }
      record[field] = content
      isEmpty = false
    }
    return isEmpty ? undefined : (record as RecordOf<Readers, Needed>)
  }
}

/** For records of several kinds: what the first reader finds that can use the value. */
export function eitherOf<Readers extends Reader<unknown>[]>(
  ...readers: Readers
): Reader<Found<Readers[number]>> {
  return (value) => {
    for (const read of readers) {
      const content = read(value)
      if (content !== undefined) return content as Found<Readers[number]>
    }
    return undefined
  }
}

export const readPoint = recordOf({ x: readNumber, y: readNumber }, ['x', 'y'])
