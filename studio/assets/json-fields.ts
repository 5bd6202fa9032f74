/*
 * Reads single fields out of parsed JSON whose shape is not known yet, and throws a reader error
 * that carries the caller's label when a field has the wrong type or range. An absent field is
 * mostly no error: it yields an empty object, an empty list, a fallback or undefined. Values are
 * handed back as they are, not copied, so a change to a result changes the document.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { throwReaderError } from './bounded-reading'

export type JsonObject = Record<string, unknown>

export function readObjectField(object: JsonObject, key: string, label: string): JsonObject {
  const value = object[key]
  // Only undefined counts as absent; an explicit null is refused below.
  if (value === undefined) return {}
  return isRecord(value) ? value : throwReaderError('malformed', `${label} is not an object.`)
}

export function readObjectList(object: JsonObject, key: string, label: string): JsonObject[] {
  const value = object[key]
  if (value === undefined) return []
  if (!Array.isArray(value)) throwReaderError('malformed', `${label} is not a list.`)
  return value.every(isRecord) ? value : throwReaderError('malformed', `${label} holds a non-object.`)
}

export function checkModelCount(count: number, limit: number, label: string): void {
  // The limit itself is still allowed: with 64, the 65th entry throws.
  if (count > limit) throwReaderError('too_many', `The model has more ${label} than ${limit}.`)
}

export function readWholeNumber(value: unknown, label: string, fallback?: number): number {
  // The fallback replaces only a missing value. A null, −1 or 1.5 throws even if there is one.
  if (value === undefined && fallback !== undefined) return fallback
  if (typeof value === 'number' && Number.isSafeInteger(value) && value >= 0) return value
  throwReaderError('malformed', `${label} is not a whole number.`)
}

export function readOptionalIndex(value: unknown, length: number, label: string): number | undefined {
  if (value === undefined) return undefined
  const index = readWholeNumber(value, label)
  // With a length of 3, index 2 passes and 3 throws; an empty list refuses every index.
  return index < length
    ? index
    : throwReaderError('out_of_range', `${label} points past the end of its list.`)
}

export function readRequiredIndex(value: unknown, length: number, label: string): number {
  // `??` rather than `||`, because 0 is a valid index.
  return readOptionalIndex(value, length, label) ?? throwReaderError('malformed', `${label} is missing.`)
}

export function readFixedNumbers(value: unknown, count: number, label: string): number[] | undefined {
  if (value === undefined) return undefined
  // `Number.isFinite` converts nothing, so a string such as "1" fails here, as do NaN and the
  // infinities.
  const fits = Array.isArray(value) && value.length === count && value.every(Number.isFinite)
  return fits ? value : throwReaderError('malformed', `${label} is not ${count} numbers.`)
}

export function readNameList(object: JsonObject, key: string, label: string): string[] {
  const value = object[key]
  if (value === undefined) return []
  const fits = Array.isArray(value) && value.every((name) => typeof name === 'string')
  return fits ? value : throwReaderError('malformed', `${label} is not a list of names.`)
}

export function readExtensionEntry(object: JsonObject, extension: string): JsonObject | undefined {
  const { extensions } = object
  if (extensions === undefined) return undefined
  if (!isRecord(extensions)) {
    throwReaderError('malformed', 'An extensions field is not an object.')
  }
  // Looks at own keys only; otherwise a name such as `constructor` would find what every object
  // inherits.
  const entry = Object.hasOwn(extensions, extension) ? extensions[extension] : undefined
  if (entry === undefined || isRecord(entry)) return entry
  throwReaderError('malformed', `The ${extension} entry is not an object.`)
}
