import { isRecord } from '@quobrix/agent-core/plain-data'
import { parseHexColor } from '@/base/color'
import { type Fields, isNumber } from './stored-fields'

/** What can be used of a stored value; undefined for nothing. */
export type Reader<T> = (value: unknown) => T | undefined

/** One reader for each field, so that none is forgotten. */
export type FieldReaders<T> = { [Field in keyof T]-?: Reader<Exclude<T[Field], undefined>> }

export const readFlag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)

export const readTrue: Reader<true> = (value) => (value === true ? value : undefined)

export const readNumber: Reader<number> = (value) => (isNumber(value) ? value : undefined)

export const readText: Reader<string> = (value) => (typeof value === 'string' && value ? value : undefined)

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

/** The list itself when all of it can be used: long ones are shared and compared by identity. */
export function listWhere<T>(isUsable: (entry: unknown) => boolean): Reader<T[]> {
  return (value) => {
    if (!Array.isArray(value)) return undefined
    return value.every(isUsable) ? value : value.filter(isUsable)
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

/** The record's readable fields; undefined without any, or where a required one is missing. */
export function recordOf<T extends object>(
  readers: FieldReaders<T>,
  required: readonly (keyof T & string)[] = [],
): Reader<T> {
  const fields = Object.entries(readers) as [string, Reader<unknown>][]
  return (value) => {
    if (!isRecord(value)) return undefined
    const record: Fields = {}
    for (const [field, read] of fields) {
      const content = Object.hasOwn(value, field) ? read(value[field]) : undefined
      if (content !== undefined) record[field] = content
    }
    const isUsable = required.every((field) => field in record) && Object.keys(record).length > 0
    return isUsable ? (record as T) : undefined
  }
}
